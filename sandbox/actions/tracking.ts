import type { TrackingNotified } from '../../core/realtime/channel-contract.ts';
import { roomOf } from '../channel.ts';
import { channelAction } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import type { Sandbox } from '../sandbox.ts';

const trackingRoom = (idProveedor: number | null) => `tracking:${idProveedor ?? 'all'}`;

/** Who follows this driver, or the whole fleet, hears where and how the driver is. */
export function tellTracking({ channel }: Sandbox, sample: TrackingNotified): void {
  const told = { occurredAt: new Date().toISOString(), ...sample };
  channel.emitTo(trackingRoom(sample.idProveedor), 'trackingNotified', told);
  channel.emitTo(trackingRoom(null), 'trackingNotified', told);
}

export const subscribeRowAction = channelAction('subscribeRowAction', ({ socket }, entity) => {
  void socket.join(roomOf(entity));
});

export const unsubscribeRowAction = channelAction('unsubscribeRowAction', ({ socket }, entity) => {
  void socket.leave(roomOf(entity));
});

export const subscribeTracking = channelAction('subscribeTracking', ({ socket, store }, idProveedor) => {
  void socket.join(trackingRoom(idProveedor));
  const trackings = store.table('trackings');
  const rows = idProveedor === null ? trackings.all() : trackings.by('idProveedor', idProveedor);
  return rows.map((row: Row) => ({
    idProveedor: row['idProveedor'],
    location: { lat: row['lat'], lng: row['lng'] },
    occurredAt: row['occurredAt'],
  }));
});

export const unsubscribeTracking = channelAction('unsubscribeTracking', ({ socket }, idProveedor) => {
  void socket.leave(trackingRoom(idProveedor));
});

export const trackingChanged = channelAction('trackingChanged', ({ store, sandbox }, sample) => {
  const { idProveedor, location, estado, dispositivo, background, occurredAt } = sample;
  const [former] = store.table('trackings').by('idProveedor', idProveedor);
  store
    .table('trackings')
    .put({ idreg: former?.idreg, idProveedor, ...location, ...dispositivo, occurredAt });
  tellTracking(sandbox, { idProveedor, location, estado, dispositivo, background, occurredAt });
});

export const redButtonPressed = channelAction('redButtonPressed', ({ sandbox }, payload) => {
  sandbox.channel.emit('redButtonAlertChanged', [{ ...payload, active: true }]);
});
