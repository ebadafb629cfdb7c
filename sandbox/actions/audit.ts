/*
 * Answers a console with the trips and notifications changed since the time it names. Trips come
 * from the channel's journal and are narrowed to those asked for and visible to the user;
 * notifications are found by their own times.
 */
import type { AuditAnswer, AuditRequest, ChannelRow } from '../../core/realtime/channel-contract.ts';
import { action } from '../engine/action.ts';
import { deliveries } from '../notify.ts';
import { wholeTrip } from '../trips/live.ts';

/** The trips and notifications that a console has missed since it was last sure of the channel. */
export const auditoria = action<AuditRequest>(
  'POST auditoria',
  ({ store, sandbox, user, body }): AuditAnswer => {
    const { lastAuditTime, auditServicios: trips } = body;
    // Compares as text, so the times must share a format that sorts by date. Missing times are
    // passed over.
    const isSince = (...times: unknown[]) => times.some((time) => time && String(time) >= lastAuditTime);
    const table = store.table('servicios');
    // Stays undefined without a user or a visibility rule, and then no trip is held back.
    const isSeen = user && table.declaration.visible?.(user, store);
    const isWanted = (id: number) => trips === true || (trips as number[]).includes(id);
    const changed = trips ? sandbox.channel.journal.since(lastAuditTime, 'servicios') : [];
    const missed = store
      .table('notifiedUsers')
      .by('idUser', user?.idreg)
      .filter(({ idNotified }) => {
        const notified = store.table('notified').get(idNotified);
        const notification = store.table('notifications').get(notified?.['idNotification']);
        return isSince(notified?.['attended'], notification?.['created']);
      });
    return {
      servicios: changed.filter(isWanted).flatMap((id): ChannelRow[] => {
        const trip = table.get(id);
        // A negative id tells that the trip is gone; a deleted row that still exists keeps its
        // contents beside it.
        if (!trip) return [{ idreg: -id }];
        if (isSeen && !isSeen(trip)) return [];
        return [{ ...wholeTrip(store, trip, user), idreg: trip['deleted'] ? -id : id }];
      }),
      notifiedUsers: deliveries(store, missed),
    };
  },
);
