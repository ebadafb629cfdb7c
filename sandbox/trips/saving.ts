import { apiError, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { fleetOf } from '../entities/own-fleet.ts';
import { hasWholeTrip } from './hands.ts';
import { endOffers } from './offers.ts';
import { clientOf, driverOf, fleetsFor, settleOrders, staffOf, tellAbout, vehiclesOf } from './people.ts';
import { priceOf } from './prices.ts';
import { refusalOf } from './terms.ts';
import { tripsOf } from './visible.ts';
import { ANNULLED, CANCELLED_BY_STAFF, DONE, REQUEST, STAND, STREET } from './codes.ts';

/** What only the actions change: whoever saves a booking may have read it before somebody else acted. */
const OF_ACTIONS = {
  trip: ['estado', 'idServicioSiguiente', 'deleted'],
  vehicle: [
    ...['estado', 'idProveedor', 'idVehiculo', 'fueraTurno', 'derivada', 'liberada', 'cobro', 'deleted'],
    'acordado',
    ...['pagada', 'idPayment', 'idGatewayCredentials', 'paymentCardId', 'idDetallePresupuesto'],
    ...['idDetalleFactura', 'valoracionConductor', 'valoracionVehiculo', 'valoracionObservaciones'],
  ],
};

/** What somebody has paid, or what stands on an invoice. */
const PRICE = ['importe', 'descuento', 'propina', 'tasas'];

const without = (values: Values, names: readonly string[]): Values =>
  Object.fromEntries(Object.entries(values).filter(([name]) => !names.includes(name)));

/** Clients book for themselves and their companies, all others for nobody or for whom they see. */
function knowsClient(store: Store, user: Row | null, idCliente: unknown): boolean {
  const clients = store.table('clientes');
  const client = clients.get(idCliente);
  const sees = user && clients.declaration.visible?.(user, store);
  return !client || !sees || sees(client);
}

export function savingTrip(values: Values, before: Row | undefined, { store, user }: Call): Values {
  const isOwn =
    user?.['idAbstractRole'] === 6
      ? tripsOf(user, store)?.({ idreg: 0, ...before, ...values })
      : before?.['idCliente'] === values['idCliente'] || knowsClient(store, user, values['idCliente']);
  if (!isOwn) throw apiError(400, 482, "No tiene permisos para crear filas en la entidad 'servicios'.");
  // Whoever asks for a taxi with one touch is asked nothing before.
  const isAtOnce = !before && user && values['tipo'] === REQUEST;
  const refusal = isAtOnce ? refusalOf(store, values) : undefined;
  if (refusal) throw apiError(400, 474, refusal);
  if (before) {
    refusePaid(store, before, values['idCliente'] ?? before['idCliente']);
    refuseMoved(before, values, user);
    leaveQuotes(store, before, values);
  }
  const sent = (values['prestaciones'] ?? []) as Values[];
  for (const one of sent) {
    refuseBegun(store.table('prestaciones').get(-Number(one['idreg'])));
    refuseOtherPrice(store.table('prestaciones').get(one['idreg']), one);
  }
  freeCoupons(store, before, values['cuponesUsers'] as Values[] | undefined);
  // Whoever was to drive a vehicle that is taken off hears that nobody waits for him.
  for (const { idreg } of sent) {
    const vehicle = before && store.table('prestaciones').get(-Number(idreg));
    if (!vehicle) continue;
    settleOrders(store, vehicle, user);
    tellAbout(store, before, 7, driverOf(store, vehicle), { by: user, vehicle });
  }
  return before ? without(values, OF_ACTIONS.trip) : { ...values, estado: 0 };
}

/** A taxi that was given to it comes where and when it was told to: the hour has an action of its own, which tells the driver. */
function refuseMoved(trip: Row, values: Values, user: Row | null): void {
  const given = user?.['idAbstractRole'] === 6 ? 4 : 2;
  if (!user || Number(trip['estado']) < given) return;
  const isOther = (name: string) => name in values && !isSame(values[name], trip[name]);
  if (isOther('recogida') || isOther('recogidaIdUbicacion'))
    throw apiError(409, 409, 'Este servicio ya tiene taxi: la recogida no se puede cambiar.');
}

/** Dates come with or without their seconds. */
const isSame = (one: unknown, other: unknown) => String(one).slice(0, 16) === String(other).slice(0, 16);

/** Money has moved, or an invoice names it. */
export const isBegun = ({ pagada, idDetalleFactura }: Row): boolean => !!pagada || !!idDetalleFactura;

/** What somebody has paid for stays theirs. */
export function refusePaid(store: Store, trip: Row, idCliente: unknown): void {
  if (idCliente !== trip['idCliente'] && vehiclesOf(store, trip).some(isBegun))
    throw apiError(409, 409, 'Este servicio ya está pagado o facturado: no se puede cambiar el cliente.');
}

function refuseOtherPrice(vehicle: Row | undefined, sent: Values): void {
  const isOther = (name: string) => name in sent && Number(sent[name]) !== Number(vehicle?.[name]);
  if (vehicle && isBegun(vehicle) && PRICE.some(isOther))
    throw apiError(409, 409, 'Este servicio ya está pagado o facturado: no se puede cambiar el importe.');
}

/** For another client a vehicle stands on nobody's quote; otherwise only a quote's own steps put it on one, or take it off. */
function leaveQuotes(store: Store, trip: Row, { idCliente = trip['idCliente'], prestaciones }: Values): void {
  if (idCliente === trip['idCliente']) return;
  const vehicles = store.table('prestaciones');
  for (const { idreg, idDetallePresupuesto } of (prestaciones ?? []) as Values[]) {
    if (idDetallePresupuesto === null && vehicles.get(idreg)?.['idServicio'] === trip.idreg)
      vehicles.change(Number(idreg), { idDetallePresupuesto });
  }
}

/** A booking sends every coupon that was offered: in place, so that only those with a trip go with this one. */
export function freeCoupons(store: Store, trip: Row | undefined, sent: Values[] = []): void {
  for (const coupon of sent.filter(({ idServicio }) => !idServicio)) {
    const held = store.table('cuponesUsers').get(coupon['idreg']);
    if (held && held['idServicio'] === trip?.idreg)
      store.table('cuponesUsers').change(held.idreg, { idServicio: null });
    sent.splice(sent.indexOf(coupon), 1);
  }
}

export function savingVehicle(sent: Values, before: Row | undefined, { store, user }: Call): Values {
  const trip = store.table('servicios').get(sent['idServicio'] ?? before?.['idServicio']);
  const isClient = user?.['idAbstractRole'] === 6;
  const values = isClient && trip ? { ...sent, ...pricedFor(store, trip, sent, before) } : sent;
  if (before) return without(values, OF_ACTIONS.vehicle);
  // A driver books a street hail with the passenger already in the taxi.
  if ([STAND, STREET].includes(Number(trip?.['tipo']))) return values;
  return { ...values, estado: 0, pagada: 0 };
}

/** Clients choose among the prices that they are offered; what it costs isn't theirs to say. */
function pricedFor(store: Store, trip: Row, sent: Values, before: Row | undefined): Values {
  const kept = Object.fromEntries(
    ['descuento', 'propina', 'tasas'].map((name) => [name, before?.[name] ?? 0]),
  );
  const tipoImporte = Number(sent['tipoImporte'] ?? before?.['tipoImporte']);
  const agreed = before?.['tipoImporte'] === tipoImporte ? Number(before['importe']) : NaN;
  const isKept = Number(sent['importe'] ?? agreed) === agreed;
  return { ...kept, tipoImporte, importe: isKept ? agreed : priceOf(store, trip, tipoImporte) };
}

/** A taxi that is on its way is cancelled, not taken off; and what was driven is owed. */
export function refuseBegun(vehicle: Row | undefined): void {
  const state = Number(vehicle?.['estado']);
  if (state >= 4 && state <= DONE) throw apiError(409, 409, 'Este servicio está en marcha: cancélelo.');
}

/** A taxi that somebody is driving isn't deleted from under them; clients cancel what has been taken on. */
export function removingTrip(trip: Row, { store, user }: Call): void {
  const state = Number(trip['estado']);
  const isRunning = state >= 4 && state < DONE;
  const role = Number(user?.['idAbstractRole']);
  const [worker] = store.table('proveedores').by('idUser', user?.idreg);
  const isOrderedByOneself = !!worker && trip['idCreador'] === worker.idreg;
  // Whoever drives it, or was handed one of its taxis, has only that.
  const isTheirs =
    !user ||
    role === 6 ||
    isOrderedByOneself ||
    (role < 6 && hasWholeTrip(store, user, vehiclesOf(store, trip)));
  if (!isTheirs) throw apiError(400, 484, "No tiene permisos para eliminar filas de la entidad 'servicios'.");
  if (vehiclesOf(store, trip).some(isBegun))
    throw apiError(409, 409, 'Este servicio ya está pagado o facturado: no se puede eliminar.');
  if (isRunning || (user?.['idAbstractRole'] === 6 && state > 1))
    throw apiError(409, 409, 'Este servicio está en marcha: cancélelo.');
  // Its way back goes on alone, and its coupons can be spent elsewhere.
  const letGo = (plural: string, column: string) => {
    for (const { idreg } of [...store.table(plural).by(column, trip.idreg)])
      store.table(plural).change(idreg, { [column]: null });
  };
  letGo('servicios', 'idServicioAnterior');
  letGo('servicios', 'idServicioSiguiente');
  if (state < DONE) letGo('cuponesUsers', 'idServicio');
  for (const vehicle of vehiclesOf(store, trip)) settleOrders(store, vehicle, user);
}

/** Where a trip stands, from where its vehicles do. */
function stateOfTrip(vehicles: readonly Row[]): number {
  const states = vehicles.map((vehicle) => Number(vehicle['estado'])).filter((state) => state < ANNULLED);
  if (!states.length) return vehicles.length ? CANCELLED_BY_STAFF : 0;
  if (states.every((state) => state === DONE)) return DONE;
  return Math.min(DONE - 1, Math.max(...states));
}

/** Brings the trip in step with its vehicles; `by` is who acted. */
export function settleTrip(store: Store, idServicio: unknown, by?: Row | null): Row {
  const table = store.table('servicios');
  const trip = table.get(idServicio) as Row;
  const state = stateOfTrip(vehiclesOf(store, trip));
  // Who cancelled it stays known.
  const estado = state === CANCELLED_BY_STAFF ? Math.max(state - 1, Number(trip['estado'])) : state;
  if (estado !== 0) endOffers(store, trip.idreg);
  return table.change(trip.idreg, { estado, ...(by && { idModifier: by.idreg }) });
}

function assignFleets(store: Store, trip: Row): void {
  const links = store.table('flotasAsignadas');
  for (const vehicle of vehiclesOf(store, trip)) {
    if (links.by('idPrestacion', vehicle.idreg).length) continue;
    const driver = store.table('users').get(driverOf(store, vehicle)[0]);
    const fleets = driver ? [fleetOf(store, driver)] : fleetsFor(store, trip);
    for (const idFlota of fleets) {
      links.add({ idServicio: trip.idreg, idPrestacion: vehicle.idreg, idFlota });
    }
  }
}

export function savedTrip(row: Row, before: Row | undefined, { store, user }: Call): void {
  const trips = store.table('servicios');
  assignFleets(store, row);
  const trip = settleTrip(store, row.idreg);
  const vehicles = vehiclesOf(store, trip);
  const staff = staffOf(store, trip);
  const several = vehicles.length > 1;
  if (!before) {
    const outward = trips.get(trip['idServicioAnterior']);
    if (outward) trips.change(outward.idreg, { idServicioSiguiente: trip.idreg });
    return tellAbout(store, trip, several ? 12 : 11, staff, { by: user });
  }
  const drivers = vehicles.flatMap((vehicle) => driverOf(store, vehicle));
  return tellAbout(store, trip, several ? 14 : 3, [...clientOf(store, trip), ...drivers, ...staff], {
    by: user,
  });
}
