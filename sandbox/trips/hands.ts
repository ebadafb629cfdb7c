import { apiError } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { fleetOf, fleetOfDriver } from '../entities/own-fleet.ts';
import { fleetsAround, staffOfFleets, tellAbout } from './people.ts';
import { settleCommissions, shareOf } from './shares.ts';
import { PENDING } from './codes.ts';

/** In whose hands a vehicle of a trip is: one fleet's, or those of several of which the first to take it has it. */

export const [DERIVED, RELEASED] = [1, 2];

/** The fleets whose trips somebody of the staff looks after; null for all. */
export function fleetsLookedAfter(store: Store, user: Row): readonly unknown[] | null {
  const role = Number(user['idAbstractRole']);
  if (role === 2) return null;
  if (role === 5) return [fleetOf(store, user)];
  const [operator] = store.table('proveedores').by('idUser', user.idreg);
  return store
    .table('flotasOperadas')
    .by('idProveedor', operator?.idreg)
    .map((link) => link['idFlota']);
}

const linksOf = (store: Store, vehicle: Row) =>
  store.table('flotasAsignadas').by('idPrestacion', vehicle.idreg);
const driverFleet = (store: Store, vehicle: Row) =>
  fleetOfDriver(store, store.table('proveedores').get(vehicle['idProveedor']));

/** The vehicle is with a fleet that this person of the staff looks after. */
export function isInHandsOf(store: Store, user: Row, vehicle: Row): boolean {
  const fleets = fleetsLookedAfter(store, user);
  if (!fleets) return true;
  const own = driverFleet(store, vehicle);
  return (
    (own !== null && fleets.includes(own)) ||
    linksOf(store, vehicle).some((link) => fleets.includes(link['idFlota']))
  );
}

/**
 * Where several fleets drive, the trip as a whole is the client's own fleet's: the one that has a vehicle which nobody
 * handed to it.
 */
export function hasWholeTrip(store: Store, user: Row, vehicles: readonly Row[]): boolean {
  const own = vehicles.filter((vehicle) => isInHandsOf(store, user, vehicle));
  const isHanded = ({ idreg }: Row) => store.table('colaboraciones').by('idPrestacion', idreg).length > 0;
  return own.length === vehicles.length || own.some((vehicle) => !isHanded(vehicle));
}

interface Passing {
  store: Store;
  trip: Row;
  vehicle: Row;
  query: Readonly<Record<string, string>>;
  by: Row | null;
}

/** Hands a vehicle on to the fleets named, or lets it go for whoever takes it; it waits there to be confirmed. */
export function passOn(tipo: number, { store, trip, vehicle, query, by }: Passing): Values {
  const chain = store.table('colaboraciones').by('idPrestacion', vehicle.idreg);
  const links = linksOf(store, vehicle);
  const giver = (by && fleetOf(store, by)) ?? Number(links[0]?.['idFlota']);
  const named = (query['flotasReceptoras'] ?? '').split(',').map(Number).filter(Boolean);
  if (named.includes(giver)) throw apiError(400, 474, 'Esta flota ya tiene el servicio.');
  const givers = chain.map((link) => link['idFlotaEmisora']);
  const isAgreed = (id: number) =>
    store
      .table('derivados')
      .by('idFlotaEmisora', giver)
      .some((one) => one['idFlotaReceptora'] === id);
  if (!named.every(isAgreed)) throw apiError(400, 474, 'No hay ninguna derivación definida con esta flota.');
  const receivers =
    tipo === DERIVED ? named : fleetsAround(store, trip, new Set<unknown>([giver, ...givers]));
  if (!receivers.length) throw apiError(400, 474, 'Indique la flota que realizará el servicio.');

  const idFlotaReceptora = tipo === DERIVED && receivers.length === 1 ? receivers[0] : null;
  const link = { idPrestacion: vehicle.idreg, tipo, idFlotaEmisora: giver, idFlotaReceptora };
  const client = store.table('clientes').get(trip['idCliente']);
  const share = shareOf((plural) => store.table(plural), client, link, chain.at(-1));
  store.table('colaboraciones').add({ ...link, ...share });
  for (const { idreg } of links) store.table('flotasAsignadas').remove(idreg);
  for (const idFlota of receivers)
    store.table('flotasAsignadas').add({ idServicio: trip.idreg, idPrestacion: vehicle.idreg, idFlota });

  // Whoever gave it away before is told that it is back.
  const [back, others] = [true, false].map((isBack) =>
    receivers.filter((id) => givers.includes(id) === isBack),
  );
  tellAbout(store, trip, tipo === DERIVED ? 38 : 39, staffOfFleets(store, others), { by, vehicle });
  if (back.length) tellAbout(store, trip, 41, staffOfFleets(store, back), { by, vehicle });
  return { ...(tipo === DERIVED ? { derivada: 1 } : { liberada: 1 }), estado: PENDING };
}

/** Whoever takes a vehicle on has it, and the other fleets that could have taken it lose it. */
export function takeOn(store: Store, vehicle: Row, by: Row | null): void {
  const links = linksOf(store, vehicle);
  const chain = store.table('colaboraciones').by('idPrestacion', vehicle.idreg);
  const last = chain.at(-1);
  const isOpen = !!last && !last['idFlotaReceptora'];
  if (links.length < 2 && !isOpen) return;
  const own = by && fleetsLookedAfter(store, by);
  const fleet =
    driverFleet(store, vehicle) ??
    links.find((link) => own?.includes(link['idFlota']))?.['idFlota'] ??
    (links.length === 1 ? links[0]['idFlota'] : null);
  if (!fleet || !links.some((link) => link['idFlota'] === fleet)) return;
  for (const link of links) if (link['idFlota'] !== fleet) store.table('flotasAsignadas').remove(link.idreg);
  if (!isOpen) return;
  const trip = store.table('servicios').get(vehicle['idServicio']);
  const client = store.table('clientes').get(trip?.['idCliente']);
  const taken = { ...last, idFlotaReceptora: fleet };
  const share = shareOf((plural) => store.table(plural), client, taken, chain.at(-2));
  store.table('colaboraciones').change(last.idreg, { idFlotaReceptora: fleet, ...share });
  settleCommissions(store, vehicle);
}
