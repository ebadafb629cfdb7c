import type { RowId } from '../util/rows';
import type { CachedNotification } from './row-notifications';

export type NotificationData = Record<string, unknown>;

export const dataOf = ({ notified }: CachedNotification): NotificationData =>
  (notified.notification.data ?? {}) as NotificationData;

/** Whether it speaks of this record, which `member` names. Rows have numbers as keys, the data may have text. */
export const isAbout = (
  notification: CachedNotification,
  member: string,
  id: RowId | null | undefined,
): boolean => !!id && String(dataOf(notification)[member] ?? '') === String(id);
