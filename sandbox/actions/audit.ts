import type { AuditAnswer, AuditRequest, ChannelRow } from '../../core/realtime/channel-contract.ts';
import { action } from '../engine/action.ts';
import { timestamp } from '../engine/store.ts';
import { deliveries } from '../notify.ts';

/** What a console has missed since it was last sure of the channel. */
export const auditoria = action<AuditRequest>(
  'POST auditoria',
  ({ store, sandbox, user, body }): AuditAnswer => {
    const { lastAuditTime, auditServicios: trips, entities = [] } = body;
    const { journal } = sandbox.channel;
    const isSince = (...times: unknown[]) => times.some((time) => time && String(time) >= lastAuditTime);
    /** The last that was told of an entity's rows, as far as this user may see them. */
    const missedRows = (entity: string) => {
      const table = journal.tables.get(entity) ?? store.find(entity);
      const isSeen = user && table?.declaration.visible?.(user, store);
      const rows = journal.since(lastAuditTime, entity);
      return isSeen ? rows?.filter((row) => isSeen(table?.get(Math.abs(row.idreg)) ?? row)) : rows;
    };
    const isShown = ({ idreg }: ChannelRow) =>
      trips === true || (trips as number[]).includes(Math.abs(idreg));
    const missed = store
      .table('notifiedUsers')
      .by('idUser', user?.idreg)
      .filter(({ idNotified }) => {
        const notified = store.table('notified').get(idNotified);
        const notification = store.table('notifications').get(notified?.['idNotification']);
        return isSince(notified?.['attended'], notification?.['created']);
      });
    return {
      time: timestamp(),
      servicios: trips ? (missedRows('servicios') ?? []).filter(isShown) : [],
      notifiedUsers: deliveries(store, missed),
      rows: Object.fromEntries(
        entities.flatMap((entity) => {
          const rows = missedRows(entity);
          return rows ? [[entity, rows]] : [];
        }),
      ),
    };
  },
);
