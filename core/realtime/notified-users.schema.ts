/*
 * Describes how the signed-in user's notifications are fetched, and turns each row into what the
 * screens show. The list passes its rows through `readNotification`, which changes them in place:
 * the data is parsed, the key of the text chosen, and the translated alert stored beside it.
 */
import type { TranslateService } from '@ngx-translate/core';
import type { EntitySchema } from '../entity/entity-schema';
import { textKeyOf } from './notification-words';
import type { CachedNotification } from './notification-data';

/** What the schema asks of whoever reads notifications. */
interface Reader {
  translate: TranslateService;
}

/** The notifications of the signed-in user, newest first. */
export const notifiedUsersSchema: EntitySchema<CachedNotification> = {
  name: { singular: 'notifiedUser', plural: 'notifiedUsers' },
  list: {
    headerTitle: 'notificaciones.notificaciones',
    loadingText: 'notificaciones.loading',
    search: ({ user }: { user: { idreg: number | 'new' } }) => ['idUser', '=', user.idreg],
    fields: 'idreg,idUser,idNotified',
    relations:
      'notified{idNotified}(idNotification,action,mandatory,needToSolve,idAttended,attended),' +
      '[notification(idNotificationType,data,created),[notificationType(idLocalize,description),[localize(path,key)]]]',
    orderBy: 'notified.notification.created-',
    menuId: 'notificaciones-list',
    map: (row: CachedNotification, reader: Reader) => readNotification(row, reader.translate),
  },
};

export function readNotification(row: CachedNotification, translate: TranslateService): CachedNotification {
  const { notified } = row;
  const { notification } = notified;
  // Has to come first, because both the choice of the text and its parameters read the parsed
  // data.
  notification.data = parseData(notification.data);
  const { path, key } = notification.notificationType?.localize ?? { path: '', key: '' };
  const interpolateParams = notification.data as Record<string, unknown>;
  const text = textKeyOf(notification.idNotificationType, key, interpolateParams);
  // Path 'notification' and key 'QUOTE' give 'notification.QUOTE'; for an accepted quote the step
  // replaces the key. It is kept so that the alert can be translated again in another language.
  notified.header = { key: `${path}.${text}`, interpolateParams };
  notified.alert = translate.instant(notified.header.key, interpolateParams);
  row.processed = false;
  return row;
}

/** Text that isn't JSON stays as it is. */
function parseData(data: CachedNotification['notified']['notification']['data']) {
  // Data that has been parsed before passes unchanged, so a row can be read twice.
  if (typeof data !== 'string') return data;
  try {
    return JSON.parse(data) as Record<string, unknown>;
  } catch {
    return data;
  }
}
