/*
 * Draws a toolbar's help button. The click, the request and the loading state belong to the base
 * class; the template mirrors them, adding a spinner and aria-busy while the text is on the way.
 */
import { Component, Input } from '@angular/core';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { helpCircleOutline } from 'ionicons/icons';
import { AbstractHelpTrigger } from './abstract-help-trigger';

// Registers the icon also as "help-circle-outline", the name that the inherited icon input holds
// by default.
addIcons({ helpCircleOutline });

/** The help icon of a toolbar. */
@Component({
  selector: 'help-button',
  imports: [IonButton, IonIcon, IonSpinner, TranslatePipe],
  template: `
    <ion-button
      fill="clear"
      [attr.aria-busy]="!!loading"
      [attr.aria-label]="'common.help' | translate"
      [class.help-small]="size === 'small'"
      [color]="color"
    >
      <ion-icon
        slot="icon-only"
        aria-hidden="true"
        [class.help-waiting]="loading"
        [icon]="icon"
        [size]="size"
      />
      @if (loading) {
        <ion-spinner name="lines-small" aria-hidden="true" />
      }
    </ion-button>
  `,
})
export class HelpButtonComponent extends AbstractHelpTrigger {
  /**
   * "small" also puts the class help-small on the button.
   */
  @Input() size: 'large' | 'small' = 'large';
}
