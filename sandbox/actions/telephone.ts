/*
 * Ties telephone numbers to people, in both directions. The channel actions deal with extensions:
 * they translate between owner and number through the directory and pause a user at the exchange.
 * whoIsCalling deals with the numbers kept in the tables: it reduces them to comparable digits,
 * searches users, people and companies, and names those whom the asker may know. The GET action
 * passes its user on for that; a call without a user is not limited.
 */
import { action, apiError, channelAction } from '../engine/action.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { CLIENT } from '../entities/own-fleet.ts';
import { tripOfVehicle } from '../entities/servicios.ts';
import { numberOf, ownerOf } from '../telephone/directory.ts';
import { tripsOf } from '../trips/visible.ts';

/** The telephone of a person or a queue, or whose telephone a number is. */
export const resolveVoiceIpExtension = channelAction(
  'resolveVoiceIpExtension',
  ({ sandbox, socket }, owner) => {
    const { ownerId, kind, extension } = owner as { ownerId?: number; kind?: 'user'; extension?: number };
    // An extension takes precedence: if one is sent, its owner is the answer and an ownerId beside
    // it is ignored. An extension that leads to nobody gives an empty object, not an error.
    if (extension !== undefined) {
      const found = ownerOf(String(extension));
      // Numbers from outside begin with the same digits.
      const isThere = found && (found.kind !== 'user' || sandbox.store.table('users').get(found.ownerId));
      return isThere ? found : {};
    }
    if (!ownerId || !kind) throw apiError(400, 400, 'Falta el propietario de la extensión.');
    const state = kind === 'user' && sandbox.exchange.isSpeaking(ownerId) ? 'inuse' : 'idle';
    // Drops the port from the host that the socket was opened with: 'localhost:8080' becomes
    // 'localhost'.
    const host = (socket.handshake.headers.host ?? '').replace(/:\d+$/, '');
    return { host, extension: numberOf({ kind, ownerId }), state, kind, ownerId };
  },
);

export const voiceIpProviderCommand = channelAction(
  'voiceIpProviderCommand',
  ({ sandbox, user }, command) => {
    const owner = ownerOf(String(command['extension'] ?? ''));
    const isPause = command.type === 'pauseMember';
    // Other commands are answered with an empty object before the extension is looked at, so they
    // don't fail for lack of one.
    if (!isPause && command.type !== 'unpauseMember') return {};
    // Users may pause their own extension and no other; somebody else's gives the same 404 as one
    // that doesn't exist.
    if (owner?.kind !== 'user' || owner.ownerId !== user.idreg)
      throw apiError(404, 404, 'No existe esta extensión.');
    sandbox.exchange.pause(owner.ownerId, isPause);
    return {};
  },
);

/** A deleted person's telephone goes with them: the directory asks the users. */
export const deleteVoiceIpUserExtension = channelAction('deleteVoiceIpUserExtension', () => ({}));

/**
 * Makes numbers comparable by their last nine digits: '+34 600 000 000' and '600-000-000' both
 * become '600000000'.
 */
const digits = (telephone: unknown) =>
  String(telephone ?? '')
    .replace(/\D/g, '')
    .slice(-9);

function companyOf(store: Store, empresa: Row) {
  const links = store.table('clientes').by('idEmpresa', empresa.idreg);
  return {
    razonSocial: empresa['razonSocial'],
    telefono: empresa['telefono'],
    clientes: links.map(({ idreg, esAdminEmpresa }) => ({ idreg, esAdminEmpresa })),
  };
}

/** Who rings: a passenger, a client or a company with this number, or a user of the house. */
export const resolveWhoIsCalling = action('GET resolveWhoIsCalling', ({ query, store, user }) =>
  user ? whoIsCalling(store, query, user) : null,
);

/** People are named to whoever sees them or has a trip with them. */
function knownTo(store: Store, user: Row | undefined): (plural: string) => (row: Row) => boolean {
  // Works in three stages, user, table and row, so that the tests of the user's rights are made
  // once and not again for each row.
  const sees = user && tripsOf(user, store);
  const isOnTrip = (plural: string, row: Row) =>
    (plural === 'users' ? tripsWith(store, row) : tripsFor(store, row)).some(
      (trip) => !!trip && !!sees?.(trip),
    );
  return (plural) => {
    // Without a user, or for a table that declares no limit, isSeen is undefined and every row
    // passes. Otherwise a shared trip can still make up for a row that the user doesn't see,
    // except for companies, which tripsWith and tripsFor don't cover.
    const isSeen = user && store.table(plural).declaration.visible?.(user, store);
    return (row) => !isSeen || isSeen(row) || (plural !== 'empresas' && isOnTrip(plural, row));
  };
}

/** The trips that somebody asked for or drives. */
function tripsWith(store: Store, { idreg }: Row): (Row | undefined)[] {
  // Two ways lead to a trip: the person's client links, and their work as a driver by way of the
  // vehicles. A vehicle whose trip isn't found leaves undefined in the list, which isOnTrip skips.
  const trips = store.table('servicios');
  const links = store.table('clientes').by('idUser', idreg);
  const work = store.table('proveedores').by('idUser', idreg);
  return [
    ...links.flatMap((link) => trips.by('idCliente', link.idreg)),
    ...work
      .flatMap((driver) => store.table('prestaciones').by('idProveedor', driver.idreg))
      .map((vehicle) => trips.get(vehicle['idServicio'])),
  ];
}

/** Those on which somebody travels. */
const tripsFor = (store: Store, { idreg }: Row): (Row | undefined)[] =>
  store
    .table('pasajeros')
    .by('idPersona', idreg)
    .map((one) => tripOfVehicle(one, store));

/** Without a user it is the exchange that asks. */
export function whoIsCalling(store: Store, query: { telephone?: string; idUser?: string }, user?: Row) {
  const isKnown = knownTo(store, user);
  const number = digits(query['telephone']);
  // A query without digits must match nobody; without the test of number it would match each row
  // that lacks a telephone.
  const isTheirs = (row: Row) =>
    !row['deleted'] && !!number && [row['telefono'], row['telefono2']].some((one) => digits(one) === number);
  // Rights are applied after the number, and the search goes on past hidden rows: if two people
  // share a number and the first may not be named, the second is found.
  const whose = (plural: string) =>
    number ? store.table(plural).all().filter(isTheirs).find(isKnown(plural)) : undefined;
  // An idUser settles which user it is, and the number isn't tried for users even if that one is
  // missing or hidden. People and companies are still sought by number.
  const found = query['idUser']
    ? [store.table('users').get(query['idUser'])].find((row) => row && isKnown('users')(row))
    : whose('users');
  const [persona, empresa] = [whose('personas'), whose('empresas')];
  if (!found && !persona && !empresa) return null;
  const cliente = persona && store.table('clientes').get(persona['idCliente']);
  const links = found ? store.table('clientes').by('idUser', found.idreg) : [];
  // A user found decides esCliente by role; without one it is true if a company has the number, so
  // a person from personas alone gives false.
  return {
    idUser: found?.idreg ?? null,
    esCliente: found ? found['idAbstractRole'] === CLIENT : Boolean(empresa),
    user: found && {
      idreg: found.idreg,
      idUser: found.idreg,
      nombre: found['nombre'],
      apellidos: found['apellidos'],
      clientes: links.map(({ idreg, deleted, esAdminEmpresa, idReferido }) => ({
        idreg,
        deleted,
        esAdminEmpresa,
        user: { telefono: found['telefono'] },
        referido: store.table('referidos').get(idReferido) ?? null,
      })),
    },
    persona: persona && {
      idreg: persona.idreg,
      nombre: persona['nombre'],
      apellidos: persona['apellidos'],
      telefono: persona['telefono'],
      idCliente: persona['idCliente'],
      cliente: cliente ? { idEmpresa: cliente['idEmpresa'] } : null,
    },
    empresa: empresa && companyOf(store, empresa),
  };
}
