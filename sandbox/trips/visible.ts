import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import { permissionsOf } from '../entities/roles.ts';
import { CONFIRMED } from './codes.ts';
import { fleetsLookedAfter, hasWholeTrip, isInHandsOf } from './hands.ts';

type Test = (trip: Row) => boolean;

/** The trips that a driver may take: open ones, with needs that driver and taxi meet. */
function takenBy(store: Store, user: Row, driver: Row | undefined): Test {
  const allowed = permissionsOf(store, user);
  if (!allowed.includes('servicios.verPendientesAsignar')) return () => false;
  const seesTaken = allowed.includes('servicios.verAsignadosOtrosConductores');
  const takesAny = allowed.includes('servicios.autoAsignarSinCoincidirRequisitos');
  const taxi = store.table('vehiculos').get(driver?.['idVehiculo']);
  const meets = (kind: string, needs: unknown, offers: unknown) => {
    const [wanted, offered] = [needs, offers].map((id) => store.table(`atributos${kind}`).get(id));
    // Of what is counted, such as seats, more will do.
    const isEnough = (value: unknown, has: unknown) =>
      typeof value === 'string' ? has === value : Number(has ?? 0) >= Number(value);
    return Object.entries(wanted ?? {}).every(
      ([name, value]) => OF_THE_ROW.includes(name) || !value || isEnough(value, offered?.[name]),
    );
  };
  const either = (kind: string, needs: unknown) =>
    [driver, taxi].some((one) => meets(kind, needs, one?.[`idRequisitos${kind}`]));
  return (trip) =>
    (seesTaken || Number(trip['estado']) <= CONFIRMED) &&
    (takesAny ||
      (either('Cliente', trip['idRequisitosCliente']) &&
        store
          .table('prestaciones')
          .by('idServicio', trip.idreg)
          .some(
            (one) =>
              either('Persona', one['idRequisitosPersona']) &&
              meets('Vehiculo', one['idRequisitosVehiculo'], taxi?.['idAtributosVehiculo']) &&
              meets('Conductor', one['idRequisitosConductor'], driver?.['idAtributosConductor']),
          )));
}
const OF_THE_ROW = ['idreg', 'created', 'updated', 'deleted'];

/** The trips that concern a user; null when all do. */
export function tripsOf(user: Row, store: Store): Test | null {
  const role = Number(user['idAbstractRole']);
  const [driver] = store.table('proveedores').by('idUser', user.idreg);
  const vehicles = store.table('prestaciones');
  if (role === 2) return null;
  if (role === 6) {
    const links = store.table('clientes').by('idUser', user.idreg);
    const own = new Set(links.map((link) => link.idreg));
    const companies = new Set(
      links.filter((link) => link['esAdminEmpresa']).map((link) => link['idEmpresa']),
    );
    companies.delete(null);
    return ({ idCliente }) =>
      own.has(Number(idCliente)) ||
      companies.has(store.table('clientes').get(idCliente)?.['idEmpresa'] ?? undefined);
  }
  const driven = new Set(vehicles.by('idProveedor', driver?.idreg).map((vehicle) => vehicle['idServicio']));
  // A hotel sees the taxis that it has asked for.
  if (role === 8) return (trip) => driven.has(trip.idreg) || (!!driver && trip['idCreador'] === driver.idreg);
  const fleets = role < 6 ? (fleetsLookedAfter(store, user) ?? []) : [fleetOf(store, user)];
  const assigned = new Set(
    fleets.flatMap((idFlota) =>
      store
        .table('flotasAsignadas')
        .by('idFlota', idFlota)
        .map((link) => link['idServicio']),
    ),
  );
  const codes = new Set(
    fleets.flatMap((idFlota) =>
      store
        .table('referidosFlotas')
        .by('idFlota', idFlota)
        .map((link) => link['idReferido']),
    ),
  );
  // Whoever has handed a vehicle on goes on seeing what became of it.
  const handedOn = new Set(
    fleets.flatMap((idFlota) =>
      store
        .table('colaboraciones')
        .by('idFlotaEmisora', idFlota)
        .map((link) => vehicles.get(link['idPrestacion'])?.['idServicio']),
    ),
  );
  const isFit = role === 7 ? takenBy(store, user, driver) : () => true;
  return (trip) => {
    if (role < 6 && handedOn.has(trip.idreg)) return true;
    // Somebody else may have sent one of their drivers.
    if (role < 6 && vehicles.by('idServicio', trip.idreg).some((one) => isInHandsOf(store, user, one)))
      return true;
    if (driven.has(trip.idreg)) return true;
    if (!isFit(trip)) return false;
    if (assigned.has(trip.idreg)) return true;
    if (driver && trip['idCreador'] === driver.idreg) return true;
    const client = store.table('clientes').get(trip['idCliente']);
    return !!client && (client['idReferido'] ? codes.has(client['idReferido']) : trip['estado'] === 0);
  };
}

/** Who may see a row that belongs to a trip: whoever may see the trip. */
export const seesTrip =
  (tripOf: (row: Row, store: Store) => Row | undefined) =>
  (user: Row, store: Store): Test | null => {
    const sees = tripsOf(user, store);
    if (!sees) return null;
    return (row) => {
      const trip = tripOf(row, store);
      return !!trip && sees(trip);
    };
  };

/** People see more trips than they have a hand in: they change those that they serve, drive or have asked for. */
export const changesTrip =
  (
    tripOf: (row: Row, store: Store) => Row | undefined,
    /** Of rows that belong to one vehicle: the others' are changed by whoever has the whole trip. */
    vehicleOf?: (row: Row, store: Store) => Row | undefined,
  ) =>
  (user: Row, row: Row | undefined, store: Store): boolean => {
    const role = Number(user['idAbstractRole']);
    if (!row || role === 2 || role === 6) return true;
    const trip = tripOf(row, store);
    const [driver] = store.table('proveedores').by('idUser', user.idreg);
    if (!trip || !driver) return false;
    if (trip['idCreador'] === driver.idreg) return true;
    const vehicles = store.table('prestaciones').by('idServicio', trip.idreg);
    const vehicle = vehicleOf?.(row, store);
    if (vehicle && role < 6) return isInHandsOf(store, user, vehicle) || hasWholeTrip(store, user, vehicles);
    return vehicles.some((one) =>
      role < 6 ? isInHandsOf(store, user, one) : one['idProveedor'] === driver.idreg,
    );
  };
