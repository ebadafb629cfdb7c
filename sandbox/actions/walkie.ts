import type { WalkieSubscriptorPayload } from '../../core/realtime/channel-contract.ts';
import type { ChannelSocket } from '../channel.ts';
import { channelAction, type ChannelCall } from '../engine/action.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import type { Sandbox } from '../sandbox.ts';

/** Whoever listens, on each of their consoles, and to what. */
interface Listener {
  who: WalkieSubscriptorPayload;
  hearsFleet: boolean;
  hearsAll: boolean;
}
const listeners = new WeakMap<Sandbox, Map<ChannelSocket, Listener>>();

function listenersOf(sandbox: Sandbox): Map<ChannelSocket, Listener> {
  const found = listeners.get(sandbox) ?? new Map<ChannelSocket, Listener>();
  listeners.set(sandbox, found);
  return found;
}

function tellWhoIsThere(sandbox: Sandbox): void {
  const all = listenersOf(sandbox);
  const users = [...new Map([...all.values()].map(({ who }) => [who.idreg, who])).values()];
  for (const socket of all.keys()) socket.emit('walkieUserList', users);
}

function leave({ sandbox, socket, user }: ChannelCall): void {
  if (!listenersOf(sandbox).delete(socket)) return;
  socket.emit('userWalkieDisconnected', user.idreg);
  tellWhoIsThere(sandbox);
}

export const subscribeWalkie = channelAction('subscribeWalkie', (call, hearsFleet, hearsAll) => {
  const { sandbox, socket, store, user } = call;
  const all = listenersOf(sandbox);
  if (!all.has(socket)) socket.on('disconnect', () => leave(call));
  const idFlota = fleetOf(store, user);
  const who = {
    idreg: user.idreg,
    nombre: String(user['nombre']),
    apellidos: String(user['apellidos']),
    idAbstractRole: Number(user['idAbstractRole']),
    idRole: Number(user['idRole']),
    idFlota,
    flotaNombre: String(store.table('flotas').get(idFlota)?.['nombre'] ?? ''),
  };
  all.set(socket, { who, hearsFleet, hearsAll });
  socket.emit('userWalkieConnected', user.idreg);
  tellWhoIsThere(sandbox);
});

export const unsubscribeWalkie = channelAction('unsubscribeWalkie', leave);

/** To a person, to a fleet (-1: those of none), or to all who listen to everybody. */
export const walkieSendAudio = channelAction(
  'walkieSendAudio',
  ({ sandbox, socket, user }, { audio, idUser, idFlota }) => {
    for (const [other, { who, hearsFleet, hearsAll }] of listenersOf(sandbox)) {
      if (other === socket) continue;
      const isMeant = idUser
        ? who.idreg === idUser
        : idFlota
          ? hearsFleet && (who.idFlota ?? -1) === idFlota
          : hearsAll;
      if (isMeant) other.emit('walkieReceiveAudio', { audio, idUser: user.idreg });
    }
  },
);
