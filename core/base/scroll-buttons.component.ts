/*
 * Draws two floating buttons that hold no state of their own: the page object decides whether and
 * where they appear, and a click calls back into it. The allow and build flags together decide
 * whether a button exists at all, while the canScroll flags merely switch its display.
 */
import { Component, ViewEncapsulation } from '@angular/core';
import { IonFab, IonFabButton, IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { arrowDown, arrowUp } from 'ionicons/icons';

/** What the buttons ask of the page that they float over. */
interface ScrollablePage {
  /**
   * Changing this hides or shows the button through its display style, so the element stays in the
   * DOM while the user scrolls.
   */
  readonly canScrollToTop: boolean;
  readonly canScrollToBottom: boolean;
  readonly buildScrollToTopFabButton: boolean;
  readonly buildScrollToBottomFabButton: boolean;
  readonly allowScrollToTop: boolean;
  readonly allowScrollToBottom: boolean;
  readonly scrollToBottomVerticalPosition: 'top' | 'bottom' | 'center';
  scrollToTop(): unknown;
  scrollToBottom(): unknown;
}

/** The buttons that jump to the top and to the bottom of a long page. */
@Component({
  selector: 'scroll-buttons',
  imports: [IonFab, IonFabButton, IonIcon],
  encapsulation: ViewEncapsulation.None,
  // Over the content, not at its end.
  host: { slot: 'fixed' },
  styles: `
    scroll-buttons {
      display: contents;
    }
    scroll-buttons ion-fab {
      opacity: 0.9;
    }
    scroll-buttons ion-icon {
      font-size: 20px;
    }
    .has-scroll-to-top ion-list:last-of-type {
      padding-bottom: 100px;
    }
  `,
  template: `
    @if (page.allowScrollToTop && page.buildScrollToTopFabButton) {
      <ion-fab
        vertical="bottom"
        horizontal="end"
        class="scroll-to-top"
        [style.display]="page.canScrollToTop ? 'block' : 'none'"
      >
        <ion-fab-button color="dark" size="small" (click)="page.scrollToTop()">
          <ion-icon name="arrow-up" />
        </ion-fab-button>
      </ion-fab>
    }
    @if (page.allowScrollToBottom && page.buildScrollToBottomFabButton) {
      <ion-fab
        [vertical]="page.scrollToBottomVerticalPosition"
        horizontal="center"
        class="scroll-to-bottom"
        [style.display]="page.canScrollToBottom ? 'block' : 'none'"
      >
        <ion-fab-button color="dark" size="small" (click)="page.scrollToBottom()">
          <ion-icon name="arrow-down" />
        </ion-fab-button>
      </ion-fab>
    }
  `,
})
export class ScrollButtons {
  /**
   * This is a plain field, not an input, so whoever creates the component has to assign it before
   * the first change detection; the template reads it without a null check.
   */
  page!: ScrollablePage;

  constructor() {
    // addIcons also registers camelCase names in kebab case, which is how the template finds
    // arrow-up and arrow-down.
    addIcons({ arrowDown, arrowUp });
  }
}
