/*
 * Keeps track of which sockets listen to the walkie-talkie in each sandbox and passes audio on to
 * them. Subscribing stores a Listener by socket, leaving removes it, and both then send the new
 * list of listeners through tellWhoListens. Drivers in their taxis are added to that list from the
 * tables, but they have no entry here and so receive no audio from walkieSendAudio.
 */
import type { WalkieSubscriptorPayload } from '../../core/realtime/channel-contract.ts';
import type { ChannelSocket } from '../channel.ts';
import { apiError, channelAction, type ChannelCall } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import { permissionsOf } from '../entities/roles.ts';
import type { Sandbox } from '../sandbox.ts';

/** Whoever listens, on each of their consoles, and to what. */
interface Listener {
  /**
   * Taken when the socket subscribes; later changes to the user's name or fleet show after
   * subscribing again.
   */
  who: WalkieSubscriptorPayload;
  hearsFleet: boolean;
  hearsAll: boolean;
}
/**
 * Weak keys let a sandbox's listeners go once nothing else holds that sandbox.
 */
const listeners = new WeakMap<Sandbox, Map<ChannelSocket, Listener>>();

function listenersOf(sandbox: Sandbox): Map<ChannelSocket, Listener> {
  const found = listeners.get(sandbox) ?? new Map<ChannelSocket, Listener>();
  listeners.set(sandbox, found);
  return found;
}

function describe(store: Store, user: Row): WalkieSubscriptorPayload {
  const idFlota = fleetOf(store, user);
  return {
    idreg: user.idreg,
    nombre: String(user['nombre']),
    apellidos: String(user['apellidos']),
    idAbstractRole: Number(user['idAbstractRole']),
    idRole: Number(user['idRole']),
    idFlota,
    flotaNombre: String(store.table('flotas').get(idFlota)?.['nombre'] ?? ''),
  };
}

/** Drivers listen in their taxis while they are at work, if they have it switched on. Who has a console speaks by it. */
function inTaxis(store: Store): WalkieSubscriptorPayload[] {
  return store
    .table('deviceWalkie')
    .all()
    .flatMap(({ activateFlota, activateSuper, idUser }) => {
      const [driver] = store.table('proveedores').by('idUser', idUser);
      // Being a driver isn't enough: fueraServicio must also be unset.
      const isAtWork = driver?.['esConductor'] && !driver['fueraServicio'];
      const listens = isAtWork && (activateFlota || activateSuper);
      // A single row in devices takes the user out of this list, whichever device it is.
      const user = listens && !store.table('devices').by('idUser', idUser).length;
      return user ? [describe(store, store.table('users').get(idUser) as Row)] : [];
    });
}

/**
 * The ids last sent for each sandbox, joined as text, to compare the next list with.
 */
const told = new WeakMap<Sandbox, string>();

/** Says who listens to whoever does. Without news nobody is disturbed. */
export function tellWhoListens(sandbox: Sandbox, hasNews = true): void {
  const all = listenersOf(sandbox);
  if (!all.size) return;
  const listening = [...[...all.values()].map(({ who }) => who), ...inTaxis(sandbox.store)];
  // Somebody with two consoles is listed once: ids 5, 7, 5 become 5, 7.
  const users = [...new Map(listening.map((who) => [who.idreg, who])).values()];
  const keys = users.map(({ idreg }) => idreg).join();
  // Only calls without news may be skipped. A second console of the same person leaves the ids as
  // they were, yet its socket still needs the list, so subscribing counts as news.
  if (!hasNews && told.get(sandbox) === keys) return;
  told.set(sandbox, keys);
  for (const socket of all.keys()) socket.emit('walkieUserList', users);
}

function leave({ sandbox, socket, user }: ChannelCall): void {
  // Stops when the socket isn't listening, so a disconnect after an unsubscribe announces nothing
  // twice.
  if (!listenersOf(sandbox).delete(socket)) return;
  socket.emit('userWalkieDisconnected', user.idreg);
  tellWhoListens(sandbox);
}

function checkRadio({ store, user }: ChannelCall): void {
  if (!permissionsOf(store, user).includes('features.walkie'))
    throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
}

export const subscribeWalkie = channelAction('subscribeWalkie', (call, hearsFleet, hearsAll) => {
  checkRadio(call);
  const { sandbox, socket, store, user } = call;
  const all = listenersOf(sandbox);
  // Subscribing again while listening only replaces the flags, without adding another disconnect
  // handler.
  if (!all.has(socket)) socket.on('disconnect', () => leave(call));
  all.set(socket, { who: describe(store, user), hearsFleet, hearsAll });
  socket.emit('userWalkieConnected', user.idreg);
  tellWhoListens(sandbox);
});

/**
 * No permission is checked here, so whoever has lost the right to the radio can still leave it.
 */
export const unsubscribeWalkie = channelAction('unsubscribeWalkie', leave);

/** To a person, to a fleet (-1: those of none), or to all who listen to everybody. */
export const walkieSendAudio = channelAction('walkieSendAudio', (call, { audio, idUser, idFlota }) => {
  checkRadio(call);
  const { sandbox, socket, user } = call;
  for (const [other, { who, hearsFleet, hearsAll }] of listenersOf(sandbox)) {
    // Skips the speaking socket alone; another console of the same user may still receive the
    // audio.
    if (other === socket) continue;
    // A person goes before a fleet, and a fleet before everybody. With idFlota -1, a listener
    // whose fleet is null counts as -1 and matches if hearsFleet is set.
    const isMeant = idUser
      ? who.idreg === idUser
      : idFlota
        ? hearsFleet && (who.idFlota ?? -1) === idFlota
        : hearsAll;
    // The idUser sent on is the speaker's, not the addressee's.
    if (isMeant) other.emit('walkieReceiveAudio', { audio, idUser: user.idreg });
  }
});
