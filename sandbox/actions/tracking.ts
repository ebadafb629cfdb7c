import { roomOf } from '../channel.ts';
import { channelAction } from '../engine/action.ts';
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

export const trackingChanged = channelAction('trackingChanged', ({ sandbox }, sample) => {
  const { idProveedor, location, estado, dispositivo, background, occurredAt } = sample;
  seen(sandbox, idProveedor, location, { estado, dispositivo, background, occurredAt });
});

export const redButtonPressed = channelAction('redButtonPressed', ({ sandbox }, payload) =>
  raiseAlarm(sandbox, payload),
);
