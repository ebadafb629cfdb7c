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

/** Nobody changes or deletes somebody above them. */
export const isAbove = (other: Row | undefined, user: Row): boolean =>
  Number(other?.['idAbstractRole'] ?? Infinity) < Number(user['idAbstractRole']);

/** Of what is set of the people who work for a fleet, everybody changes what is of those beside or below them. */
export const setsOfWorker = (user: Row, row: Row | undefined, store: Store): boolean =>
  isStaff(user) &&
  !isAbove(store.table('users').get(store.table('proveedores').get(row?.['idProveedor'])?.['idUser']), user);

/** Which of a table's rows somebody sees; null for all. */
export type Sight = (user: Row, store: Store) => ((row: Row) => boolean) | null;

type Outside = 'fleet' | 'client' | 'driver' | 'hotel';
const OUTSIDE: Readonly<Record<number, Outside>> = { 5: 'fleet', 6: 'client', 7: 'driver', 8: 'hotel' };
const noRows: Sight = () => () => false;

/** Who sees which rows. Roles that aren't named see none; the call center and whoever runs the platform see all. */
export const visibleTo =
  (sights: Partial<Record<Outside | 'staff', Sight>>): Sight =>
  (user, store) => {
    const role = OUTSIDE[Number(user['idAbstractRole'])];
    if (!role) return sights.staff?.(user, store) ?? null;
    return (sights[role] ?? noRows)(user, store);
  };

export const allRows: Sight = () => null;
export const ownRows: Sight = (user) => (row) => row['idUser'] === user.idreg;

/** What belongs to the fleet that somebody works for. */
export const ofOwnFleet: Sight = (user, store) => {
  const own = fleetOf(store, user);
  return (row) => own !== null && Number(row['idFlota']) === own;
};

/** Whoever sees the row that this column names sees those that hang on it. */
export const seenWith =
  (plural: string, column: string): Sight =>
  (user, store) => {
    const table = store.table(plural);
    const sees = table.declaration.visible?.(user, store);
    if (!sees) return null;
    return (row) => {
      const owner = table.get(row[column]);
      return !!owner && sees(owner);
    };
  };

/** The company that somebody works for. */
export const workplaceOf = (store: Store, user: Row): unknown =>
  store.table('proveedores').by('idUser', user.idreg)[0]?.['idEmpresa'];
