/*
 * Shows a shield or a warning as an icon button, and hands a click to the parent through
 * `validate`. It keeps no state and confirms nothing itself: the parent sets `valid` and `active`
 * and has to update `valid` afterwards.
 */
import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { alertCircleOutline, shieldCheckmarkOutline } from 'ionicons/icons';

// Runs once on import, before the first badge is drawn; the template then finds the icons by their
// names with hyphens.
addIcons({ alertCircleOutline, shieldCheckmarkOutline });

/** Whether a phone number or address has been confirmed, and for whom it may be, the way to do so. */
@Component({
  selector: 'validation-badge',
  imports: [IonButton, IonIcon, TranslatePipe],
  styles: `
    ion-button {
      --padding-start: 0.4rem;
      --padding-end: 0.4rem;
      height: 1.9rem;
      /* Its icon stands below the arrows of other fields. */
      margin-inline-end: -7px;
      opacity: 1;
    }
    /* A frame while there is something to do; what is confirmed stands by. */
    .to-do {
      --background: var(--page);
      --border-color: var(--line);
      --border-style: solid;
      --border-width: 1px;
    }
  `,
  template: `
    <ion-button
      [attr.aria-label]="(valid ? 'user.validated' : 'user.notValidated') | translate"
      fill="clear"
      [class.to-do]="active && !valid"
      [color]="valid ? 'success' : 'danger'"
      [disabled]="!active"
      (click)="validate.emit()"
    >
      <ion-icon
        slot="icon-only"
        aria-hidden="true"
        [name]="valid ? 'shield-checkmark-outline' : 'alert-circle-outline'"
      />
    </ion-button>
  `,
})
export class ValidationBadgeComponent {
  @Input({ transform: booleanAttribute }) valid = false;
  /**
   * Decides whether the button can be clicked, whatever `valid` says; the frame appears only when
   * this is true and `valid` is false.
   */
  @Input({ transform: booleanAttribute }) active = false;
  @Output() readonly validate = new EventEmitter<void>();
}
