import { action } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import { deliveries } from '../notify.ts';

interface AuditBody {
  lastAuditTime: string;
  /** All trips, those open on a screen, or none. */
  auditServicios: boolean | number[];
}

const isSince = (moment: string, ...times: unknown[]) => times.some((time) => time && String(time) >= moment);

/** What a console has missed since it was last sure of the channel. */
export const auditoria = action<AuditBody>('POST auditoria', ({ store, user, body, answer }) => {
  const { lastAuditTime: since, auditServicios } = body;
  const trips = store.find('servicios');
  const changed = (row: Row) => isSince(since, row['updated'], row['deleted']);
  const wanted = (row: Row) => auditServicios === true || (auditServicios as number[]).includes(row.idreg);
  const missed = store
    .table('notifiedUsers')
    .by('idUser', user?.idreg)
    .filter(({ idNotified }) => {
      const notified = store.table('notified').get(idNotified);
      const notification = store.table('notifications').get(notified?.['idNotification']);
      return isSince(since, notified?.['attended'], notification?.['created']);
    });
  return {
    servicios:
      trips && auditServicios
        ? trips
            .all()
            .filter((row) => changed(row) && wanted(row))
            .map((row) => answer('servicios', row, trips.declaration.live ?? trips.listRelations, ''))
        : [],
    notifiedUsers: deliveries(store, missed),
  };
});
