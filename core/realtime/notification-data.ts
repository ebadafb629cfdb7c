import type { RowId } from '../util/rows';
import type { Notified, NotifiedUser } from './channel-contract';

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

export type NotificationData = Record<string, unknown>;

export const dataOf = ({ notified }: CachedNotification): NotificationData =>
  (notified.notification.data ?? {}) as NotificationData;

export const typeOf = ({ notified }: CachedNotification): number => notified.notification.idNotificationType;

/** Whether it speaks of this record, which `member` names. Rows have numbers as keys, the data may have text. */
export const isAbout = (
  notification: CachedNotification,
  member: string,
  id: RowId | null | undefined,
): boolean => !!id && String(dataOf(notification)[member] ?? '') === String(id);
