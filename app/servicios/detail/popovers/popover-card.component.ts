import { type AfterViewInit, Component, ElementRef, inject, Input, type OnDestroy } from '@angular/core';
import { type EditingPage, UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { TranslatePipe } from '@ngx-translate/core';
import type { Subscription } from 'rxjs';

/**
 * The small windows in which one thing about a vehicle is decided: title, fields, and buttons marked `answer`.
 * What has been changed in one is not lost by a click beside it.
 */
@Component({
  selector: 'popover-card',
  imports: [TranslatePipe],
  styles: `
    :host {
      display: grid;
      gap: var(--space-3);
      padding: var(--space-4);
    }
    h2 {
      font-size: var(--text-large);
      font-weight: 650;
      margin: 0;
    }
    /* Title, fields and buttons share one edge. */
    :host ::ng-deep .control.control {
      padding-inline: 0;
    }
    .answers {
      display: flex;
      flex-flow: row-reverse wrap;
      gap: var(--space-2);
    }
  `,
  host: { '[attr.title]': 'null', '(input)': 'isTouched = true', '(ionChange)': 'ticked($event)' },
  template: `
    @if (title) {
      <h2>{{ title | translate }}</h2>
    }
    <ng-content />
    <div class="answers"><ng-content select="[answer]" /></div>
  `,
})
export class PopoverCard implements AfterViewInit, EditingPage, OnDestroy {
  @Input() title?: string;
  isTouched = false;
  readonly elementRef = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly unsaved = inject(UnsavedChangesGuard);
  private watching?: Subscription;

  get popover(): HTMLIonPopoverElement | null {
    return this.elementRef.nativeElement.closest('ion-popover');
  }

  ngAfterViewInit(): void {
    this.watching = this.unsaved.watch(this);
  }
  ngOnDestroy(): void {
    this.watching?.unsubscribe();
  }

  /** A text field says that it has changed also when its figure is only written in full. */
  protected ticked({ target }: Event): void {
    if ((target as HTMLElement).matches('ion-checkbox, ion-range, ion-toggle')) this.isTouched = true;
  }

  hasUnsavedChanges(): boolean {
    return this.isTouched;
  }
}
