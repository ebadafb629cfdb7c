import { apiError } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { DERIVED, passOn, RELEASED, takeOn } from './hands.ts';
import { endOffers } from './offers.ts';
import { clientOf, driverOf, settleOrders, staffOf, tellAbout, tellOrder, vehiclesOf } from './people.ts';
import { discountOf, hasAmount, priceOf, tripPrices } from './prices.ts';
import { hasOpenQuote, isBeingQuoted, repriceLine } from './quotes.ts';
import { driveBetween, positionOf } from './route.ts';
import { isBegun, settleTrip } from './saving.ts';
import { settleCommissions } from './shares.ts';
import { cancelsInTime } from './terms.ts';
import {
  ACCEPTED,
  ANNULLED,
  ARRIVING,
  ASSIGNED,
  CASH,
  CONFIRMED,
  DONE,
  QUOTE,
  ON_THE_WAY,
  PENDING,
  RUNNING,
  TERMINAL,
  WAITING,
} from './codes.ts';

const STATES = [
  ...['pendiente', 'confirmada', 'asignada', 'aceptada', 'en camino', 'llegando', 'esperando', 'en curso'],
  ...['realizada', 'anulada'],
];
const [FREE, BUSY] = [1, 3];
const SUPER = 2;
/** With these a fleet takes on what several could have. */
const TAKES_ON = ['servicios.confirmar', 'servicios.asignar', 'servicios.asignarDisponible'];

export const TOO_LATE = 'El servicio ha cambiado: esta acción ya no es posible.';

/** One vehicle's step: who takes it, with what was sent of the vehicle. */
export interface Taking {
  store: Store;
  trip: Row;
  vehicle: Row;
  sent: Values;
  /** The request's own parameters. */
  query: Readonly<Record<string, string>>;
  /** Who acts; nobody when the sandbox moves by itself. */
  by: Row | null;
}

interface Step {
  /** Vehicle states in which it may be taken; any when left out. */
  from?: readonly number[];
  /** What else stands against it. */
  unless?: (taking: Taking) => boolean;
  to?: number;
  changes?: (taking: Taking) => Values;
  /** Who hears of it, told with the vehicle as it is then. */
  tells?: (taking: Taking) => void;
}

export const pick = (sent: Values, ...names: string[]): Values =>
  Object.fromEntries(names.filter((name) => sent[name] !== undefined).map((name) => [name, sent[name]]));

const tell =
  (type: number, whom: (taking: Taking) => readonly number[], notice: { mandatory?: boolean } = {}) =>
  (taking: Taking) => {
    const { store, trip, vehicle, by } = taking;
    tellAbout(store, trip, type, whom(taking), { by, vehicle, ...notice });
  };
const client = ({ store, trip }: Taking) => clientOf(store, trip);
const driver = ({ store, vehicle }: Taking) => driverOf(store, vehicle);
const staff = ({ store, trip }: Taking) => staffOf(store, trip);

function assignedDriver({ store, sent, trip, vehicle }: Taking): Values {
  const chosen = store.table('proveedores').get(sent['idProveedor']);
  if (!chosen) throw apiError(400, 474, 'Indique el conductor que realizará el servicio.');
  const others = vehiclesOf(store, trip).filter(
    (one) => one.idreg !== vehicle.idreg && Number(one['estado']) < DONE,
  );
  if (others.some((one) => one['idProveedor'] === chosen.idreg))
    throw apiError(409, 409, 'Este conductor ya lleva otro vehículo de este servicio.');
  return { idProveedor: chosen.idreg, idVehiculo: chosen['idVehiculo'] };
}

/** Seconds that the driver still needs to the pickup. */
function secondsToPickup({ store, trip, vehicle }: Taking): number {
  const [tracking] = store.table('trackings').by('idProveedor', vehicle['idProveedor']);
  const from = positionOf(tracking);
  const to = positionOf(store.table('ubicaciones').get(trip['recogidaIdUbicacion']));
  return from && to ? Math.min(driveBetween(from, to).duration, 900) : 240;
}

const paid =
  (idPayment: number): Step['changes'] =>
  ({ vehicle, query }) => {
    if (vehicle['pagada'] === 1) throw apiError(409, 409, 'Esta prestación ya está pagada.');
    if (vehicle['pagada'] === 2 && !query['forzarPago'])
      throw apiError(400, 4402, 'servicios.errorPrestacionPendientePasarela');
    return { pagada: 1, idPayment, idGatewayCredentials: null };
  };

/** The client pays by app no more; `pendiente` tells that with it all that was pending is settled. */
function tellPaid(taking: Taking): void {
  const { store, trip, vehicle, by } = taking;
  const pendiente = !vehiclesOf(store, trip).some((one) => !one['pagada'] && hasAmount(one));
  tellAbout(store, trip, 24, clientOf(store, trip), { by, vehicle, data: { pendiente } });
}

/** Whoever is to pay an invoice doesn't pay in the taxi, too. */
const collected = (idPayment: number): Step => ({
  from: [DONE, ANNULLED],
  unless: ({ vehicle }) => !!vehicle['idDetalleFactura'],
  changes: paid(idPayment),
  tells: tellPaid,
});

/** What was paid only super users put right, and what was billed is put right on its invoice. */
const edited = (field: string, ...names: string[]): Step => ({
  unless: ({ vehicle, by }) =>
    !!vehicle['idDetalleFactura'] || (!!vehicle['pagada'] && !!by && by['idAbstractRole'] !== SUPER),
  changes: ({ sent }) => pick(sent, ...names),
  tells: (taking) => {
    const { store, trip, vehicle, sent, by } = taking;
    const data = { field, newValue: sent[names[0]] ?? null };
    // A client may be paying at this very moment.
    const people = [...client(taking), ...driver(taking), ...staff(taking)];
    tellAbout(store, trip, 30, people, { by, vehicle, data });
  },
});

const isQuoted = ({ store, trip }: Taking) => isBeingQuoted(store, trip);

const keptPrice = ({ importe, cargoPasajero }: Row): Values => ({
  acordado: JSON.stringify({ importe, cargoPasajero }),
});

/** What a vehicle costs that was called off by mistake: what it did, unless money has moved since. */
export function agreedPrice(vehicle: Row): Values {
  const { acordado } = vehicle;
  return acordado && !isBegun(vehicle) ? (JSON.parse(String(acordado)) as Values) : {};
}

const DRIVES = [ACCEPTED, ON_THE_WAY, ARRIVING, WAITING];

export const STEPS: Readonly<Record<string, Step>> = {
  'servicios.confirmar': { from: [PENDING], unless: isQuoted, to: CONFIRMED, tells: tell(2, client) },
  'servicios.asignar': {
    from: [PENDING, CONFIRMED, ASSIGNED, ...DRIVES, RUNNING],
    changes: (taking) => {
      const chosen = assignedDriver(taking);
      const former = taking.vehicle['idProveedor'];
      if (former && former !== chosen['idProveedor']) tell(7, driver)(taking);
      // A driver who takes it on needs no asking.
      const own =
        taking.store.table('proveedores').get(chosen['idProveedor'])?.['idUser'] === taking.by?.idreg;
      return { ...chosen, estado: own ? ACCEPTED : ASSIGNED };
    },
    tells: ({ store, trip, vehicle, by }) => tellOrder(store, trip, vehicle, by),
  },
  'servicios.asignarDisponible': {
    from: [PENDING, CONFIRMED],
    to: ACCEPTED,
    changes: assignedDriver,
    tells: tell(9, staff),
  },
  'servicios.desasignar': {
    from: [ASSIGNED, ACCEPTED],
    to: CONFIRMED,
    changes: (taking) => {
      tell(7, driver)(taking);
      return { idProveedor: null, idVehiculo: null };
    },
  },
  'servicios.aceptar': { from: [ASSIGNED], to: ACCEPTED, tells: tell(9, staff) },
  'servicios.rechazar': {
    from: [ASSIGNED],
    to: CONFIRMED,
    changes: (taking) => {
      tell(10, staff)(taking);
      return { idProveedor: null, idVehiculo: null };
    },
  },
  'servicios.enCamino': { from: [ACCEPTED], to: ON_THE_WAY },
  'servicios.llegando': {
    from: [ACCEPTED, ON_THE_WAY],
    to: ARRIVING,
    tells: (taking) => {
      const { store, trip, vehicle, by } = taking;
      const data = { duration: secondsToPickup(taking) };
      tellAbout(store, trip, 15, clientOf(store, trip), { by, vehicle, data });
      // From now on the taxi can be followed on the map.
      tell(16, client, { mandatory: true })(taking);
    },
  },
  'servicios.esperando': { from: [ACCEPTED, ON_THE_WAY, ARRIVING], to: WAITING, tells: tell(17, client) },
  'servicios.iniciar': { from: DRIVES, to: RUNNING, tells: tell(19, client) },
  'servicios.finalizar': {
    from: [RUNNING],
    to: DONE,
    changes: ({ store, trip, vehicle, sent }) => {
      const importe = Number(sent['importe'] ?? vehicle['importe']);
      const { tipoImporte } = vehicle;
      if (importe > 0 || tipoImporte === QUOTE) return { importe };
      // Where nothing was agreed the meter says it.
      return { importe: priceOf(store, trip, tipoImporte) || tripPrices(store, trip).meter };
    },
    tells: tell(22, client),
  },
  'servicios.anular': {
    from: [CONFIRMED, ASSIGNED, ...DRIVES, RUNNING],
    // The only one goes with its trip.
    unless: ({ store, trip }) => vehiclesOf(store, trip).length < 2,
    to: ANNULLED,
    changes: ({ sent, vehicle }) => ({ ...keptPrice(vehicle), ...pick(sent, 'importe', 'cargoPasajero') }),
    tells: tell(40, (taking) => [...client(taking), ...driver(taking)]),
  },
  'servicios.derivar': {
    from: [PENDING, CONFIRMED],
    unless: isQuoted,
    changes: (taking) => passOn(DERIVED, taking),
  },
  'servicios.liberar': {
    from: [PENDING, CONFIRMED],
    unless: isQuoted,
    changes: (taking) => passOn(RELEASED, taking),
  },
  'servicios.payment.efectivo': collected(CASH),
  'servicios.payment.tpv': collected(TERMINAL),
  'servicios.anularPagoConductor': {
    unless: ({ vehicle }) =>
      vehicle['pagada'] !== 1 ||
      !!vehicle['idDetalleFactura'] ||
      ![CASH, TERMINAL].includes(Number(vehicle['idPayment'])),
    changes: () => ({ pagada: 0, idPayment: null }),
    tells: tell(54, client),
  },
  'servicios.cancelarProcesoPago': {
    unless: ({ vehicle }) => vehicle['pagada'] !== 2,
    changes: () => ({ pagada: 0 }),
  },
  'servicios.suplementos': {
    from: [RUNNING, DONE],
    unless: ({ vehicle }) => !!vehicle['pagada'],
    changes: ({ store, vehicle, sent }) => {
      const needs = sent['requisitosVehiculo'] as Values | null | undefined;
      if (!needs) return {};
      const stored = Number(vehicle['idRequisitosVehiculo']) || undefined;
      return {
        idRequisitosVehiculo: store.table('atributosVehiculo').put({ ...needs, idreg: stored }).idreg,
      };
    },
    tells: tell(31, driver),
  },
  'servicios.valorar': {
    from: [DONE],
    unless: ({ vehicle }) => !!vehicle['valoracionConductor'] || !!vehicle['valoracionVehiculo'],
    changes: ({ sent }) => pick(sent, 'valoracionConductor', 'valoracionVehiculo', 'valoracionObservaciones'),
    tells: tell(28, driver),
  },
  'servicios.edit.importe': edited('generic.importe', 'importe', 'cargoPasajero'),
  'servicios.edit.formaPago': edited('generic.formaPago', 'idPayment', 'cargoPasajero'),
  'servicios.edit.cargoPasajero': edited('reservar.cargoPasajero', 'cargoPasajero'),
  'servicios.edit.pasajero': {
    changes: ({ store, vehicle, sent }) => {
      const links = store.table('pasajeros');
      for (const { idreg, idPersona } of (sent['pasajeros'] ?? []) as Values[]) {
        if (Number(idreg) < 0) links.remove(-Number(idreg));
        else if (idreg === 'new') links.add({ idPrestacion: vehicle.idreg, idPersona });
      }
      return pick(sent, 'tipoPasajero', 'cargoPasajero');
    },
    tells: tell(3, driver),
  },
  'servicios.edit.estadoConductor': { changes: ({ sent }) => pick(sent, 'fueraTurno') },
  'servicios.edit.observacionesConductor': { changes: ({ sent }) => pick(sent, 'observacionesConductor') },
};

/**
 * Takes one vehicle of a trip a step on, with all that follows: the trip's own state, the driver's, and who
 * hears of it. What the vehicle's state doesn't allow is refused.
 */
export function takeStep(store: Store, name: string, idPrestacion: unknown, more: Partial<Taking> = {}): Row {
  const vehicles = store.table('prestaciones');
  const vehicle = vehicles.get(idPrestacion);
  const trip = vehicle && store.table('servicios').get(vehicle['idServicio']);
  if (!vehicle || !trip) throw apiError(404, 404, 'No se ha encontrado la prestación.');
  const step = STEPS[name];
  if (!step) throw apiError(404, 404, `No existe la acción '${name}'.`);
  const { sent = {}, query = {}, by = null } = more;
  refuseStale(vehicle, TAKES_ON.includes(name) ? { ...sent, idProveedor: null } : sent, step);
  const taking = { store, trip, vehicle, sent, query, by };
  if (step.unless?.(taking)) throw apiError(409, 409, TOO_LATE);
  const values: Values = { ...(step.to !== undefined && { estado: step.to }), ...step.changes?.(taking) };
  const { estado, importe } = { ...vehicle, ...values };
  // Coupons count from the end of the ride on.
  if (estado === DONE && (vehicle['estado'] !== DONE || importe !== vehicle['importe']))
    values['descuento'] = discountOf(store, trip, vehicle, Number(importe));
  const changed = vehicles.change(vehicle.idreg, values);
  if (vehicle['estado'] === ASSIGNED) settleOrders(store, vehicle, by);
  settleDriver(store, changed['idProveedor']);
  // Whoever it was taken from carries nobody any more.
  settleDriver(store, vehicle['idProveedor']);
  if (changed['importe'] !== vehicle['importe']) repriceLine(store, changed);
  if (TAKES_ON.includes(name)) takeOn(store, changed, by);
  settleCommissions(store, changed);
  const settled = settleTrip(store, trip.idreg, by);
  step.tells?.({ ...taking, trip: settled, vehicle: changed });
  return settled;
}

/** Nobody acts on a vehicle that somebody else has moved on in the meantime. */
function refuseStale(vehicle: Row, sent: Values, { from }: Step): void {
  const state = Number(vehicle['estado']);
  const seen = sent['estado'] === undefined ? state : Number(sent['estado']);
  const isTheirs = !!from && !!sent['idProveedor'] && sent['idProveedor'] !== vehicle['idProveedor'];
  if (isTheirs) throw apiError(409, 409, TOO_LATE);
  if (seen === state && (!from || from.includes(state))) return;
  throw apiError(409, 409, `No se puede realizar esta acción: la prestación está ${STATES[state]}.`);
}

/** Whoever is on the way or carries a passenger is busy, and free again after the last one. */
function settleDriver(store: Store, idProveedor: unknown): void {
  const drivers = store.table('proveedores');
  const driver = drivers.get(idProveedor);
  if (!driver) return;
  const isBusy = store
    .table('prestaciones')
    .by('idProveedor', driver.idreg)
    .some((one) => Number(one['estado']) >= ON_THE_WAY && Number(one['estado']) <= RUNNING);
  const state = isBusy ? BUSY : driver['disponible'] === BUSY ? FREE : driver['disponible'];
  if (state !== driver['disponible']) drivers.change(driver.idreg, { disponible: state });
}

/** The arrivals under way: since when, and how long they were to take. */
export function arrivals(store: Store): Values[] {
  return store
    .table('prestaciones')
    .by('estado', ARRIVING)
    .flatMap((vehicle) => {
      const told = store
        .table('notifications')
        .by('idPrestacion', vehicle.idreg)
        .filter((one) => one['idNotificationType'] === 15)
        .at(-1);
      if (!told) return [];
      const { duration } = JSON.parse(String(told['data'])) as { duration: number };
      return [{ idPrestacion: vehicle.idreg, initial: told['created'], duration }];
    });
}

/** Cancels a whole trip: by its client, or by staff. Amounts come from what was sent of each vehicle. */
export function cancelTrip(store: Store, trip: Row, sent: readonly Values[], by: Row | null): Row {
  const vehicles = store.table('prestaciones');
  if (Number(trip['estado']) > DONE) throw apiError(409, 409, 'Este servicio ya está cancelado.');
  // A hotel cancels what it has ordered as its guest would.
  const isClient = [6, 8].includes(Number(by?.['idAbstractRole']));
  // Whoever could only be offered other hours owes nothing.
  const isOffered = store
    .table('ofertas')
    .by('idServicio', trip.idreg)
    .some((one) => !!one['enviada']);
  const isTooLate = isClient ? Number(trip['estado']) >= WAITING : vehiclesOf(store, trip).some(isBegun);
  if (isTooLate || hasOpenQuote(store, trip)) throw apiError(409, 409, TOO_LATE);
  // What a cancellation costs the staff decide; clients pay nothing in time, and what was agreed later on.
  const isFree = (isClient && isOffered) || cancelsInTime(store, trip);
  const costs = (vehicle: Row, own: Values | undefined): Values => {
    if (own && !isClient) return pick(own, 'importe', 'cargoPasajero');
    // Whoever cancels a way back along with the way there names the trip alone.
    return isFree && (isClient || !vehicle['pagada']) ? { importe: 0 } : {};
  };
  for (const vehicle of vehiclesOf(store, trip)) {
    if (Number(vehicle['estado']) >= DONE) {
      // One that was called off before comes back with no trip.
      if (vehicle['acordado']) vehicles.change(vehicle.idreg, { acordado: null });
      continue;
    }
    const own = sent.find((one) => Number(one['idreg']) === vehicle.idreg);
    vehicles.change(vehicle.idreg, { estado: ANNULLED, ...keptPrice(vehicle), ...costs(vehicle, own) });
    settleOrders(store, vehicle, by);
    settleDriver(store, vehicle['idProveedor']);
  }
  endOffers(store, trip.idreg);
  const estado = isClient ? 9 : 10;
  const cancelled = store
    .table('servicios')
    .change(trip.idreg, { estado, ...(by && { idModifier: by.idreg }) });
  const drivers = vehiclesOf(store, trip).flatMap((vehicle) => driverOf(store, vehicle));
  const people = [...clientOf(store, trip), ...drivers, ...staffOf(store, trip)];
  tellAbout(store, cancelled, 8, people, { by });
  return cancelled;
}
