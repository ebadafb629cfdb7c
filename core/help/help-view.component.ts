/*
 * Shows one help text, either bare in a popover or under a header with a close button in a modal.
 * A single input carries the whole record and fills the fields that the template reads. Once the
 * view stands, the directive hides parts by permission and the diagrams are drawn into the same
 * elements.
 */
import { Component, Input } from '@angular/core';
import type { SafeHtml } from '@angular/platform-browser';
import { AbstractComponent } from '@core/base/abstract-component';
import { sanitizeHtml } from '@core/util/sanitize-html';
import { IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { close } from 'ionicons/icons';
import { drawDiagrams } from './diagrams';
import { HelpContentDirective } from './help-content.directive';

addIcons({ close });

export interface HelpPresentation {
  /** HTML of the back-end. */
  body?: string;
  present?: 'modal' | 'popover';
  /** Translation key. */
  title?: string;
}

const DIAGRAMS_AFTER_MS = 100;

@Component({
  selector: 'app-help-view',
  imports: [
    HelpContentDirective,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    @if (present === 'popover') {
      <div class="popover-help"><div class="help" helpContent [innerHTML]="body"></div></div>
    } @else {
      <ion-header>
        <ion-toolbar>
          <ion-title>{{ title | translate }}</ion-title>
          <ion-buttons slot="end">
            <ion-button [attr.aria-label]="'buttons.close' | translate" (click)="close()">
              <ion-icon slot="icon-only" name="close" aria-hidden="true" />
            </ion-button>
          </ion-buttons>
        </ion-toolbar>
      </ion-header>
      <ion-content class="ion-padding">
        <div class="help" helpContent [innerHTML]="body"></div>
      </ion-content>
    }
  `,
})
export class HelpViewComponent extends AbstractComponent {
  present: 'modal' | 'popover' = 'modal';
  title = 'common.help';
  body: SafeHtml = '';

  /**
   * Angular doesn't clean a value that has passed the bypass, so sanitizeHtml must stay inside
   * that call. An empty title gets the default as a missing one does, because the template always
   * translates it.
   */
  @Input() set initialize(record: HelpPresentation) {
    // Cleaned here, so that diagrams and permission marks survive what the framework would strip.
    this.body = this.sanitizer.bypassSecurityTrustHtml(sanitizeHtml(record.body));
    this.title = record.title || 'common.help';
    this.present = record.present ?? 'modal';
  }

  /**
   * The directive's hook inside the template runs before this one, so parts are already hidden by
   * permission here.
   */
  override ngAfterViewInit(): void {
    super.ngAfterViewInit();
    // Needs the rendered text, since it searches the element for diagram marks. It catches its own
    // failures, so its promise can be dropped.
    this.later(DIAGRAMS_AFTER_MS, () => void drawDiagrams(this.elementRef.nativeElement));
  }
}
