import { inject, Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { Notified, NotifiedUser } from './channel-contract';
import { NotificationsService } from './notifications.service';

/** A notification as the console keeps it: `processed` once it has been executed, attended or avoided. */
export interface CachedNotification extends NotifiedUser {
  notified: Notified & {
    header?: { key: string; interpolateParams: Record<string, unknown> };
    /** `header` in words. */
    alert?: string;
  };
  processed?: boolean;
}

export interface ToastNotificationOptions {
  showLoader?: boolean;
  /** Ask in the toast whether the user wants to attend to it. */
  showYesNo?: boolean;
  message?: string;
  /** In seconds. */
  toastDuration?: number;
  /** Somebody is in danger: it is said at once and by itself, whatever else waits. */
  isAlarm?: boolean;
}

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
