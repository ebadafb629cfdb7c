import type { Row, Values } from '../engine/entity.ts';
import { type Store, timestamp } from '../engine/store.ts';
import { fleetsServing } from '../entities/empresas.ts';
import { fleetOf, fleetOfDriver } from '../entities/own-fleet.ts';
import { notify, type Notice } from '../notify.ts';

export const vehiclesOf = (store: Store, trip: Row): readonly Row[] =>
  store.table('prestaciones').by('idServicio', trip.idreg);

/** The person who asked for the trip, if known by name. */
export const clientOf = (store: Store, trip: Row): number[] =>
  [Number(store.table('clientes').get(trip['idCliente'])?.['idUser'])].filter(Boolean);

export const driverOf = (store: Store, vehicle: Row): number[] =>
  [Number(store.table('proveedores').get(vehicle['idProveedor'])?.['idUser'])].filter(Boolean);

/** Whoever looks after a fleet's trips: its administrators, and the call centers that operate it. */
export function staffOfFleets(store: Store, idFlotas: Iterable<unknown>): number[] {
  const fleets = new Set(idFlotas);
  const administrators = store
    .table('users')
    .by('idAbstractRole', 5)
    .filter((user) => fleets.has(fleetOf(store, user)));
  const operators = store
    .table('flotasOperadas')
    .all()
    .filter((link) => fleets.has(link['idFlota']))
    .map((link) => Number(store.table('proveedores').get(link['idProveedor'])?.['idUser']));
  return [...new Set([...administrators.map((user) => user.idreg), ...operators])];
}

/** Whoever looks after the trip now. */
export const staffOf = (store: Store, trip: Row): number[] =>
  staffOfFleets(
    store,
    store
      .table('flotasAsignadas')
      .by('idServicio', trip.idreg)
      .map((link) => link['idFlota']),
  );

const plateOf = (store: Store, vehicle: Row) =>
  (store.table('vehiculos').get(vehicle['idVehiculo'])?.['matricula'] as string | undefined) ?? '';

/** A notification about a trip. Nobody is told what they did themselves. */
export function tellAbout(
  store: Store,
  trip: Row,
  type: number,
  to: readonly number[],
  { by, vehicle, data, ...notice }: Partial<Notice> & { by?: Row | null; vehicle?: Row; data?: Values } = {},
): void {
  const about = vehicle && { idPrestacion: vehicle.idreg, vehiculo: plateOf(store, vehicle) };
  const { estado } = store.table('servicios').get(trip.idreg) ?? trip;
  notify(store, {
    ...notice,
    type,
    data: { idServicio: trip.idreg, estado, ...about, ...data },
    idProveedor: by && store.table('proveedores').by('idUser', by.idreg)[0]?.idreg,
    idConductor: vehicle?.['idProveedor'],
    to: to.filter((idUser) => idUser !== by?.idreg),
  });
}

const ORDER = 4;

/** A driver's order to take a vehicle, which has to be answered. */
export const tellOrder = (store: Store, trip: Row, vehicle: Row, by: Row | null): void =>
  tellAbout(store, trip, ORDER, driverOf(store, vehicle), { by, vehicle, needToSolve: 3 });

/** The orders to take a vehicle are settled once it was accepted, refused or taken away. */
export function settleOrders(store: Store, { idreg }: Row, by: Row | null = null): void {
  const notified = store.table('notified');
  for (const order of store.table('notifications').by('idPrestacion', idreg)) {
    if (order['idNotificationType'] !== ORDER) continue;
    for (const one of notified.by('idNotification', order.idreg))
      if (!one['attended'])
        notified.change(one.idreg, { attended: timestamp(), idAttended: by?.idreg ?? null });
  }
}

/** Whoever could take a trip that is no fleet's own: the fleets of the pickup's area, else all of them. */
export function fleetsAround(
  store: Store,
  trip: Row | Values,
  tried: ReadonlySet<unknown> = new Set(),
): number[] {
  const place =
    store.table('ubicaciones').get(trip['recogidaIdUbicacion']) ??
    (trip['recogidaUbicacion'] as Values | undefined);
  const areas = store.table('areasPoblaciones').by('idPoblacion', place?.['idPoblacion']);
  const near = areas.flatMap((area) => store.table('areasFlotas').by('idArea', area['idArea']));
  const others = (ids: readonly unknown[]) => [...new Set(ids.map(Number))].filter((id) => !tried.has(id));
  const found = others(near.map((link) => link['idFlota']));
  const all = store.table('flotas').all();
  return found.length ? found : others(all.map(({ idreg }) => idreg));
}

/** The fleets that a trip goes to: those that serve its client, else the one that took it in, else whoever is near. */
export function fleetsFor(store: Store, trip: Row): number[] {
  const client = store.table('clientes').get(trip['idCliente']);
  const serving = client ? fleetsServing(store, client) : [];
  if (serving.length) return serving;
  const creator = store.table('proveedores').get(trip['idCreador']);
  const own = fleetOfDriver(store, creator);
  return own ? [own] : fleetsAround(store, trip);
}
