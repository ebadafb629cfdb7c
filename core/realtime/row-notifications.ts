import { inject, Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { CachedNotification, ToastNotificationOptions } from './notification-data';
import { NotificationsService } from './notifications.service';

/** What a record page asks of the notifications service about the row it shows. */
@Injectable({ providedIn: 'root', useFactory: () => inject(NotificationsService) })
export abstract class RowNotifications {
  /** The signed-in user's notifications, newest first. */
  abstract readonly cache: { rows: CachedNotification[] };
  /** The one that must be dealt with before any other. */
  abstract readonly mandatoryPending?: CachedNotification | null;
  abstract readonly notificationReceivedSubject: Observable<CachedNotification>;
  abstract readonly executeNotificationSubject: Observable<CachedNotification>;
  /** Answers whether the user tapped the toast. */
  abstract toastNotification(
    notification: CachedNotification,
    options?: ToastNotificationOptions,
  ): Promise<boolean>;
  abstract markAsAttended(notification: CachedNotification): Promise<unknown>;
}
