import type { NotifiedUser } from '../core/realtime/channel-contract.ts';
import type { Row, Values } from './engine/entity.ts';
import type { Store } from './engine/store.ts';
import { parseRelations } from './query/relations.ts';
import { compileShape } from './query/shape.ts';

export interface Notice {
  /** Notification type, 2 to 57. */
  type: number;
  /** What its text and its screen need: `idServicio`, `nombre`… */
  data: Values;
  /** The people who get it. */
  to: readonly number[];
  /** 1 informative, 2 may be acted upon, 3 must be acted upon. */
  needToSolve?: 1 | 2 | 3;
  mandatory?: boolean;
  created?: string;
  attended?: string | null;
  /** Who did it, and the driver whom it is about. */
  idProveedor?: unknown;
  idConductor?: unknown;
}

/** What somebody may have to do something about: a new, refused or cancelled trip, a quote, a trip of another fleet. */
const TO_ACT_ON = new Set([4, 6, 7, 8, 10, 11, 12, 16, 21, 23, 32, 36, 38, 39, 40, 55, 57]);

export const needOf = (type: number): 1 | 2 => (TO_ACT_ON.has(type) ? 2 : 1);

/** Adds a notification and delivers it; who is connected hears of it at once. */
export function notify(store: Store, notice: Notice): void {
  const { type, data, to, needToSolve = needOf(type), mandatory = false, created, attended = null } = notice;
  const { idServicio, idPrestacion } = data;
  const { idProveedor = data['idProveedor'], idConductor } = notice;
  const notification = store.table('notifications').add({
    idNotificationType: type,
    data: JSON.stringify(data),
    idServicio,
    idPrestacion,
    idProveedor: idProveedor ?? null,
    idConductor: idConductor ?? null,
    ...(created && { created }),
  });
  for (const idUser of to) {
    const notified = store.table('notified').add({
      idNotification: notification.idreg,
      action: 'notify',
      mandatory: Number(mandatory),
      needToSolve,
      attended,
      idAttended: attended ? idUser : null,
    });
    store.table('notifiedUsers').add({ idUser, idNotified: notified.idreg });
  }
}

const RELATIONS = parseRelations(
  'notified{idNotified},[notification{idNotification},[notificationType{idNotificationType},[localize{idLocalize}(path,key)]]]',
);

/** Deliveries as the channel carries them, with the title that a phone would show. */
export function deliveries(store: Store, rows: readonly Row[]): NotifiedUser[] {
  const shape = compileShape(store, store.table('notifiedUsers'), '', RELATIONS);
  return rows.map((row) => ({ ...shape(row), title: 'Quendra' }) as unknown as NotifiedUser);
}
