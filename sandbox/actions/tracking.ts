/*
 * Lets sockets follow rows and drivers over the channel, and lets drivers report positions and
 * alarms. Joining and leaving work out the room from the same arguments, so a leave has to repeat
 * those of its join. Both reports pass checkOwn before anything reaches the sandbox.
 */
import { roomOf } from '../channel.ts';
import { apiError, channelAction, type ChannelCall } from '../engine/action.ts';
import { followRoom, raiseAlarm, seen, snapshot } from '../tracking.ts';

export const subscribeRowAction = channelAction('subscribeRowAction', ({ socket }, entity) => {
  void socket.join(roomOf(entity));
});

export const unsubscribeRowAction = channelAction('unsubscribeRowAction', ({ socket }, entity) => {
  void socket.leave(roomOf(entity));
});

export const subscribeTracking = channelAction(
  'subscribeTracking',
  ({ socket, store, user }, idProveedor) => {
    void socket.join(followRoom(store, user, idProveedor));
    return snapshot(store, user, idProveedor);
  },
);

export const unsubscribeTracking = channelAction(
  'unsubscribeTracking',
  ({ socket, store, user }, idProveedor) => {
    void socket.leave(followRoom(store, user, idProveedor));
  },
);

/** People speak for themselves, whomever their message names. */
function checkOwn({ store, user }: ChannelCall, idProveedor: number): void {
  // An unknown idProveedor gives undefined, which matches no idreg, so a missing driver and
  // somebody else's get the same 404.
  if (store.table('proveedores').get(idProveedor)?.['idUser'] !== user.idreg)
    throw apiError(404, 404, 'No se ha encontrado el conductor.');
}

export const trackingChanged = channelAction('trackingChanged', (call, sample) => {
  checkOwn(call, sample.idProveedor);
  // Only these named fields go on to seen; whatever else the message carries is dropped here.
  const { idProveedor, location, estado, dispositivo, background, occurredAt } = sample;
  seen(call.sandbox, idProveedor, location, { estado, dispositivo, background, occurredAt });
});

export const redButtonPressed = channelAction('redButtonPressed', (call, payload) => {
  checkOwn(call, payload.idProveedor);
  raiseAlarm(call.sandbox, payload);
});
