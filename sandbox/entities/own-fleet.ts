import { isOutside, isStaff, type Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';

/** Abstract role of whoever asks for taxis. */
export const CLIENT = 6;

/** Accounts that a fleet knows: its own people, and clients who came with one of its referral codes. */
export function usersOfFleet(store: Store, idFlota: unknown): Set<unknown> {
  const ids = new Set<unknown>();
  for (const empresa of store.table('empresas').by('idFlota', Number(idFlota))) {
    for (const proveedor of store.table('proveedores').by('idEmpresa', empresa.idreg))
      ids.add(proveedor['idUser']);
    for (const cliente of store.table('clientes').by('idEmpresa', empresa.idreg)) ids.add(cliente['idUser']);
  }
  for (const link of store.table('referidosFlotas').by('idFlota', Number(idFlota))) {
    for (const cliente of store.table('clientes').by('idReferido', link['idReferido']))
      ids.add(cliente['idUser']);
  }
  return ids;
}

/** Who runs a fleet: its administrators, and the super users. */
export const managersOf = (store: Store, idFlota: unknown): number[] =>
  [...store.table('users').by('idAbstractRole', 2), ...store.table('users').by('idAbstractRole', 5)]
    .filter((user) => user['idAbstractRole'] === 2 || fleetOf(store, user) === idFlota)
    .map((user) => user.idreg);

/** Everybody who may help a driver in danger: those who run the fleet, and the operators. */
export const guardiansOf = (store: Store, idFlota: unknown): number[] => [
  ...managersOf(store, idFlota),
  ...[3, 4].flatMap((role) => store.table('users').by('idAbstractRole', role)).map((user) => user.idreg),
];

export const fleetOfDriver = (store: Store, driver: Row | undefined) =>
  (store.table('empresas').get(driver?.['idEmpresa'])?.['idFlota'] as number | undefined) ?? null;

export const fleetOf = (store: Store, user: Row): number | null =>
  fleetOfDriver(store, store.table('proveedores').by('idUser', user.idreg)[0]);

/** May somebody of the staff act for this fleet? */
export const ownsFleet = (user: Row, idFlota: unknown, store: Store): boolean =>
  isStaff(user) && (!isOutside(user) || (!!idFlota && Number(idFlota) === fleetOf(store, user)));

/** What belongs to a fleet: the people of others don't see it, and clients nothing of the kind. */
export function ofOwnFleet(user: Row, store: Store): ((row: Row) => boolean) | null {
  if (!isOutside(user)) return null;
  const own = user['idAbstractRole'] === CLIENT ? null : fleetOf(store, user);
  return (row) => own !== null && Number(row['idFlota']) === own;
}
