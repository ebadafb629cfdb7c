import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton, IonFooter, IonIcon, IonToolbar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { checkmark } from 'ionicons/icons';

addIcons({ checkmark });

/** The foot of a dialog that answers what was written in it, or nothing. */
@Component({
  selector: 'dialog-buttons',
  imports: [IonButton, IonFooter, IonIcon, IonToolbar, TranslatePipe],
  styles: `
    :host {
      display: contents;
    }
    div {
      display: flex;
      gap: var(--space-2);
      justify-content: flex-end;
      padding-inline: var(--space-2);
    }
  `,
  template: `
    <ion-footer>
      <ion-toolbar>
        <div>
          <ion-button fill="clear" (click)="cancelled.emit()">{{ 'buttons.cancel' | translate }}</ion-button>
          <ion-button
            id="saveRowButton"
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
  @Input({ transform: booleanAttribute }) canAccept = false;
  @Output() readonly accepted = new EventEmitter<void>();
  @Output() readonly cancelled = new EventEmitter<void>();
}
