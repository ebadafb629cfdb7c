/*
 * Draws the frame of a search dialog and leaves the searching to the component passed in as
 * `search`. The same object goes to the RecordFormDirective on the host, which the view provides
 * as ControlContainer, so the `words` input of the template finds its form there. Both accept
 * buttons and Enter in an input end in `search.onSubmit()`, both closing buttons in
 * `search.dismiss()`. The buttons follow `search.isValid`, and the frame itself holds nothing but
 * its inputs.
 */
import { Component, Input } from '@angular/core';
import { ControlContainer, ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonFooter,
  IonHeader,
  IonIcon,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmarkCircle, closeCircle, search } from 'ionicons/icons';
import { RecordFormDirective } from '../detail/record-form.directive';
import type { AbstractSearchComponent } from './abstract-search.component';

// Runs once, when the module loads: the template names its icons as strings, which ion-icon looks
// up among the registered ones. `checkmarkCircle` is found there as `checkmark-circle`.
addIcons({ checkmarkCircle, closeCircle, search });

/** The dialog around an advanced search: close, title and accept above, the fields, last the
 * words where the form has them, and the search button. */
@Component({
  selector: 'search-frame',
  hostDirectives: [{ directive: RecordFormDirective, inputs: ['record: search'] }],
  imports: [
    ...FormControlsBarrel,
    IonButton,
    IonButtons,
    IonContent,
    IonFooter,
    IonHeader,
    IonIcon,
    IonTitle,
    IonToolbar,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  viewProviders: [{ provide: ControlContainer, useExisting: RecordFormDirective }],
  styles: `
    :host {
      display: contents;
    }
    form {
      --label-column: 9rem;
      padding: 1rem;
    }
  `,
  host: { '[attr.title]': 'null' },
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          <ion-button
            id="dismissModalButton"
            [attr.aria-label]="'buttons.close' | translate"
            (click)="search.dismiss()"
          >
            <ion-icon slot="icon-only" name="close-circle" />
          </ion-button>
        </ion-buttons>
        <ion-title>{{ title | translate }}</ion-title>
        <ion-buttons slot="end">
          <ion-button
            id="acceptSearchButton"
            [attr.aria-label]="'buttons.accept' | translate"
            [disabled]="!search.isValid"
            (click)="search.onSubmit()"
          >
            <ion-icon slot="icon-only" name="checkmark-circle" />
          </ion-button>
        </ion-buttons>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <form novalidate autocomplete="off" (keydown.enter)="submitFromField($event)">
        <ng-content />
        @if (search.frm.contains('words')) {
          <app-input
            formControlName="words"
            enterkeyhint="search"
            label="common.searchEntitiesByWords"
            labelPlacement="stacked"
            placeholder="common.searchEntitiesByWordsPlaceholder"
          />
        }
      </form>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="dialog-foot">
          <ion-button class="dialog-button" fill="outline" (click)="search.dismiss()">
            {{ 'buttons.cancel' | translate }}
          </ion-button>
          <ion-button
            id="searchButton"
            class="dialog-button"
            [color]="search.isValid ? 'primary' : 'secondary'"
            [disabled]="!search.isValid"
            (click)="search.onSubmit()"
          >
            <ion-icon slot="start" aria-hidden="true" [icon]="icon" />
            {{ action | translate }}
          </ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class SearchFrame {
  /**
   * One binding serves two: the host directive takes this input as its `record`. With only four
   * members picked, a caller may pass any object that has them.
   */
  @Input({ required: true }) search!: Pick<
    AbstractSearchComponent,
    'dismiss' | 'frm' | 'isValid' | 'onSubmit'
  >;
  /**
   * A translation key. The host binding clears the `title` attribute, which would otherwise stay
   * on the element and show as a tooltip.
   */
  @Input() title = 'common.busquedaAvanzada';
  /** What the button below does, where it is something else than a search. */
  @Input() action = 'buttons.search';
  /**
   * An icon name, not a translation key: one that differs from the default must be registered with
   * addIcons as well.
   */
  @Input() icon = 'search';

  /** Enter searches from a text field; in a list or a button it has its own meaning. */
  submitFromField(event: Event): void {
    // A textarea is no HTMLInputElement, so Enter still breaks the line there.
    if (!(event.target instanceof HTMLInputElement)) return;
    // A browser may submit a form on Enter even without a submit button, and that would load the
    // page anew.
    event.preventDefault();
    this.search.onSubmit();
  }
}
