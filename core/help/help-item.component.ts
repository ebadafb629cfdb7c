/*
 * Draws a menu entry that opens a help topic through the click handling it inherits. While the
 * text is on the way a spinner takes the icon's place, and an empty label falls back to
 * "common.help".
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { helpCircleOutline } from 'ionicons/icons';
import { AbstractHelpTrigger } from './abstract-help-trigger';

addIcons({ helpCircleOutline });

/** The help entry of a side menu. */
@Component({
  selector: 'help-item',
  imports: [IonIcon, IonItem, IonLabel, IonSpinner, TranslatePipe],
  template: `
    <ion-item [button]="true" [detail]="false" [disabled]="disabled">
      @if (loading) {
        <ion-spinner slot="start" name="lines-small" />
      } @else {
        <ion-icon slot="start" aria-hidden="true" [color]="color" [icon]="icon" />
      }
      <ion-label>{{ label || 'common.help' | translate }}</ion-label>
    </ion-item>
  `,
})
export class HelpItemComponent extends AbstractHelpTrigger {
  /**
   * The transform lets the bare attribute count as true and the text "false" as false.
   */
  @Input({ transform: booleanAttribute }) disabled = false;
  /** Translation key. */
  @Input() label = 'common.help';
}
