/*
 * Draws a cancel and an accept button and reports which was pressed. Neither event carries a
 * value: the dialog around it keeps what was written, and decides through `canAccept` when it may
 * be accepted.
 */
import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton, IonFooter, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';

// Registered as the module loads, so that the template can ask for the icon by its name.
addIcons({ checkmark });

/** The foot of a dialog that answers what was written in it, or nothing. */
@Component({
  selector: 'dialog-buttons',
  imports: [IonButton, IonFooter, IonIcon, IonToolbar, TranslatePipe],
  styles: `
    :host {
      display: contents;
    }
  `,
  template: `
    <ion-footer>
      <ion-toolbar>
        <div class="dialog-foot">
          <ion-button class="dialog-button" fill="outline" (click)="cancelled.emit()">{{
            'buttons.cancel' | translate
          }}</ion-button>
          <ion-button
            id="saveRowButton"
            class="dialog-button"
            [color]="canAccept ? 'primary' : 'secondary'"
            [disabled]="!canAccept"
            (click)="accepted.emit()"
          >
            <ion-icon slot="start" aria-hidden="true" name="checkmark" />
            {{ 'buttons.accept' | translate }}
          </ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
})
export class DialogButtons {
  /**
   * Starts as false, so accepting stays disabled until the dialog says otherwise; cancelling
   * doesn't depend on it. The bare attribute counts as true.
   */
  @Input({ transform: booleanAttribute }) canAccept = false;
  @Output() readonly accepted = new EventEmitter<void>();
  @Output() readonly cancelled = new EventEmitter<void>();
}
