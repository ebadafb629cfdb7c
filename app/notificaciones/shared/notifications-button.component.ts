import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { NotificationsService } from '@core/realtime/notifications.service';
import { IonBadge, IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

/**
 * The way to the notifications, with the number of those that wait. It is named by what it shows: a label of its own
 * would be a moment behind the number.
 */
@Component({
  selector: 'notifications-button',
  imports: [IonBadge, IonButton, IonIcon, TranslatePipe],
  host: { style: 'display: flex' },
  template: `
    <ion-button (click)="router.navigate(['/notificaciones'])">
      <ion-icon
        slot="start"
        name="notifications-outline"
        [attr.aria-label]="'notificaciones.notificaciones' | translate"
      />
      @if (notifications.unattendedCount) {
        <ion-badge color="primary">{{ notifications.unattendedCount }}</ion-badge>
      }
    </ion-button>
  `,
})
export class NotificationsButton {
  protected readonly notifications = inject(NotificationsService);
  protected readonly router = inject(Router);
}
