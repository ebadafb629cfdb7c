/*
 * Changes trips and their vehicles, answers the checks of the booking form, and exports or prints
 * trips. A PUT first finds its trip through tripFor; its path then picks an entry of TRIP_ACTIONS
 * for the trip as a whole, or a step of STEPS for the first vehicle sent. The state is in the
 * store: servicios holds the trips, prestaciones their vehicles, and the two are joined by
 * idServicio. Handlers that reshape vehicles for a new client, an accepted offer or a recovered
 * trip end in settleTrip and answer with its result. The checks price and judge what was sent
 * without saving the trip.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import { stringifyRelations } from '../../core/entity/relations.ts';
import type { Row, Values } from '../engine/entity.ts';
import { checkKeys, seenRow } from '../engine/rights.ts';
import { timestamp } from '../engine/store.ts';
import { tripsSheet } from '../trips/export.ts';
import { hasWholeTrip, isInHandsOf } from '../trips/hands.ts';
import { wholeTrip } from '../trips/live.ts';
import { endOffers, isOffered } from '../trips/offers.ts';
import { clientOf, driverOf, staffOf, tellAbout, vehiclesOf } from '../trips/people.ts';
import { hasAmount, tripPrices } from '../trips/prices.ts';
import { quoteTrip } from '../trips/quotes.ts';
import { freeCoupons, refusePaid, settleTrip } from '../trips/saving.ts';
import { agreedPrice, arrivals, cancelTrip, pick, STEPS, takeStep, TOO_LATE } from '../trips/steps.ts';
import { minutesAhead, priceRules, refusalOf } from '../trips/terms.ts';
import { ticket } from '../trips/ticket.ts';
import { tripsOf } from '../trips/visible.ts';
import { CLOSED, DONE, METER, QUOTE, TARIFF } from '../trips/codes.ts';

/**
 * The fields of a trip as the client sends them, with its vehicles beside them. An idreg in here
 * proves nothing yet: changeCliente and the vehicle steps look the vehicle up and compare its
 * idServicio with the trip.
 */
type Body = Values & { prestaciones?: Values[] };

/** A trip that the signed-in user may see. */
function tripFor({ store, user }: Call<unknown>, id: unknown): Row {
  const trip = store.table('servicios').get(id);
  const sees = user && tripsOf(user, store);
  // A trip that doesn't exist, a deleted one and one that the user may not see give the same 404,
  // so the answer doesn't tell them apart. Where tripsOf yields no test, a trip that exists and
  // isn't deleted passes.
  if (!trip || trip['deleted'] || (sees && !sees(trip))) {
    throw apiError(404, 404, 'No se ha encontrado el servicio.');
  }
  return trip;
}

/** What of a vehicle another client begins anew. */
const OF_THE_CLIENT = [
  ...['tipoPasajero', 'cargoPasajero', 'tipoImporte', 'importe', 'suplemento', 'descuento', 'propina'],
  ...['tasas', 'comisionCliente', 'idDetallePresupuesto'],
];

/**
 * A missing body, or a list that is missing or null, reads as an empty list, so callers loop over
 * it or take its first element without a test of their own.
 */
const sentList = (body: Body | null, name: string) => (body?.[name] ?? []) as Values[];

/** Whoever has handed a vehicle on sees it, and leaves it to the fleet that has it. */
function refuseOthers({ user }: Call<unknown>, isTheirs: (user: Row) => boolean): void {
  // Roles 3, 4 and 5 are the ones put to the test. For any other role isTheirs isn't even called,
  // so a rule for drivers belongs in checkDriver instead.
  const isStaff = [3, 4, 5].includes(Number(user?.['idAbstractRole']));
  if (user && isStaff && !isTheirs(user)) throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
}

/** Not for whoever was handed one of several taxis. */
const OF_THE_WHOLE = ['servicios.cancelar', 'servicios.cambiarTipo', 'servicios.edit.changeCliente'];

/** What happens to a whole trip; the answer is the trip as it then is. */
const TRIP_ACTIONS: Readonly<Record<string, (call: Call<Body>, trip: Row) => Row | void>> = {
  'servicios.cancelar': ({ store, body, user }, trip) =>
    cancelTrip(store, trip, sentList(body, 'prestaciones'), user),
  'servicios.cambiarTipo': (call, trip) => edit(call, trip, 'servicio.tipo', ['tipo']),
  'servicios.edit.recogida': (call, trip) => {
    // Whoever reads a new hour expects a taxi.
    if (Number(trip['estado']) > DONE) throw apiError(409, 409, TOO_LATE);
    return edit(call, trip, 'generic.recogida', ['recogida', 'llegada']);
  },
  'servicios.edit.llegada': (call, trip) => edit(call, trip, 'servicio.llegada', ['llegada']),
  'servicios.edit.estado': ({ store, body, user }, trip) => {
    // The trip must stand at 9 or above and the wish must be 0 or 1: a trip at 8 is refused, and
    // so is a wish for 2. A body without estado gives NaN, which the list doesn't contain, so it
    // is refused as well.
    const estado = Number(body['estado']);
    if (Number(trip['estado']) < 9 || ![0, 1].includes(estado)) {
      throw apiError(409, 409, 'Solo se puede recuperar un servicio cancelado.');
    }
    // Driver and vehicle are emptied along with the state. While idProveedor is null, checkDriver
    // goes by the driver that is sent, which lets somebody else take the ride.
    const freed = { estado, idProveedor: null, idVehiculo: null };
    const calledOff = vehiclesOf(store, trip).filter((vehicle) => vehicle['estado'] === 9);
    // Vehicles that carry acordado take precedence. Of three vehicles at 9, two of them with
    // acordado, those two come back and the third stays at 9; if none carries it, all three come
    // back.
    const withTrip = calledOff.filter(({ acordado }) => !!acordado);
    for (const vehicle of withTrip.length ? withTrip : calledOff) {
      // agreedPrice reads the row while acordado still has its value, because arguments are worked
      // out before the change is made. The null stands after the spread so that nothing in there
      // can bring acordado back.
      store
        .table('prestaciones')
        .change(vehicle.idreg, { ...freed, ...agreedPrice(vehicle), acordado: null });
    }
    return settleTrip(store, trip.idreg, user);
  },
  'servicios.edit.changeCliente': (call, trip) => {
    // The rights to the new client and creator, and refusePaid, are checked before the first write
    // below, so a refusal there leaves vehicles and passengers as they were. settleTrip has to
    // come last, when the vehicles and the trip carry their new values.
    const { store, body, user } = call;
    const { idCliente, idCreador } = body;
    checkKeys(call, store.table('servicios'), trip, { idCliente, idCreador });
    refusePaid(store, trip, idCliente);
    freeCoupons(store, trip, sentList(body, 'cuponesUsers'));
    for (const sent of sentList(body, 'prestaciones')) {
      const vehicle = store.table('prestaciones').get(sent['idreg']);
      // A vehicle that is unknown or belongs to another trip is passed over without an error, and
      // the rest of the list is still handled.
      if (vehicle?.['idServicio'] !== trip.idreg) continue;
      // The links between vehicle and passengers go; the people themselves stay in personas, where
      // their own idCliente ties them to a client.
      for (const link of store.table('pasajeros').by('idPrestacion', vehicle.idreg)) {
        store.table('pasajeros').remove(link.idreg);
      }
      store.table('prestaciones').change(vehicle.idreg, pick(sent, ...OF_THE_CLIENT));
    }
    store.table('servicios').change(trip.idreg, { idCliente, idCreador });
    return settleTrip(store, trip.idreg, user);
  },
  'servicios.enviarOfertas': ({ store, user }, trip) => {
    // The trip must still be at 0 and have at least one offer. Each offer of the trip is then
    // marked as sent, those already marked included, and the client is told once for all of them.
    // Nothing is returned, so servicioActions reads the trip anew for its answer.
    const offers = store.table('ofertas').by('idServicio', trip.idreg);
    if (trip['estado'] !== 0) throw apiError(409, 409, 'Esta reserva ya no está pendiente.');
    if (!offers.length) throw apiError(400, 474, 'Añada antes alguna oferta.');
    for (const { idreg } of offers) store.table('ofertas').change(idreg, { enviada: 1 });
    store.table('servicios').change(trip.idreg, {});
    tellAbout(store, trip, 6, clientOf(store, trip), { by: user, mandatory: true, needToSolve: 3 });
  },
  'servicios.aceptarOferta': ({ store, body, user }, trip) => {
    const offer = store.table('ofertas').get(body['idOferta']);
    // An unknown offer, one of another trip and one that is no longer open end in the same
    // refusal, before anything is written.
    if (offer?.['idServicio'] !== trip.idreg || !isOffered(store, offer))
      throw apiError(409, 409, 'ofertas.terminadas');
    endOffers(store, trip.idreg);
    for (const { idreg } of vehiclesOf(store, trip)) store.table('prestaciones').change(idreg, { estado: 1 });
    // The fecha of the offer becomes the pickup hour, and llegada is emptied along with the hour
    // it went with. This must precede settleTrip, whose result is both the answer and the trip
    // that the staff are told about.
    store.table('servicios').change(trip.idreg, { recogida: offer['fecha'], llegada: null });
    const accepted = settleTrip(store, trip.idreg, user);
    tellAbout(store, accepted, 13, staffOf(store, trip), { by: user });
    return accepted;
  },
  'servicios.pagarPorApp': ({ store, user }, trip) => {
    // A vehicle counts as owed until pagada is 1. One at 2, the value that undoPendientesPasarela
    // sets back to 0, is therefore still owed. One owed vehicle is enough for the request, which
    // writes nothing to the trip here but tells the client.
    const isOwed = (one: Row) => hasAmount(one) && one['pagada'] !== 1;
    if (trip['estado'] !== 8 || !vehiclesOf(store, trip).some(isOwed)) throw apiError(409, 409, TOO_LATE);
    tellAbout(store, trip, 23, clientOf(store, trip), { by: user, mandatory: true, needToSolve: 3 });
  },
  'servicios.undoPendientesPasarela': ({ store, body }, trip) => {
    // Keeps the ids that were sent without a true pagada: from vehicle 5 with 0 and vehicle 6 with
    // 1, only 5 remains.
    const undone = sentList(body, 'prestaciones').flatMap(({ idreg, pagada }) => (pagada ? [] : [idreg]));
    for (const { idreg, pagada } of vehiclesOf(store, trip)) {
      // The stored row decides as well: a vehicle that has moved from 2 to 1 in the meantime keeps
      // its 1, even if the sender still lists it as unpaid.
      if (pagada === 2 && undone.includes(idreg)) store.table('prestaciones').change(idreg, { pagada: 0 });
    }
  },
  'servicios.presupuestar': ({ store, user }, trip) => quoteTrip(store, trip, user),
  'servicios.saveConductorPosition': ({ store, body }, trip) => {
    // The position is stored as a row of notifications, with the coordinates inside data as JSON
    // text; the trip itself isn't changed. If the vehicle isn't found, idProveedor is null.
    const { coords, action: name, idPrestacion } = body;
    const data = JSON.stringify({ idServicio: trip.idreg, action: name, pos: coords });
    const vehicle = store.table('prestaciones').get(idPrestacion);
    const idProveedor = vehicle?.['idProveedor'] ?? null;
    const about = { idServicio: trip.idreg, idPrestacion, idProveedor };
    store.table('notifications').add({ idNotificationType: 18, data, ...about });
  },
};

/**
 * Writes those of the given names that the body contains: a field left out keeps its value, while
 * one sent as null becomes null. The first name is the one reported to clients and drivers, so a
 * change of recogida and llegada together is told as a change of recogida.
 */
function edit({ store, body, user }: Call<Body>, trip: Row, field: string, names: readonly string[]): Row {
  const values = Object.fromEntries(names.flatMap((name) => (name in body ? [[name, body[name]]] : [])));
  const edited = store.table('servicios').change(trip.idreg, { ...values, idModifier: user?.idreg });
  const drivers = vehiclesOf(store, trip).flatMap((vehicle) => driverOf(store, vehicle));
  // The former value is taken from the row that the caller passed in, the new one from the row
  // that change returned. Passing in a trip that was read after the change would make both the
  // same.
  const data = { field, oldValue: trip[names[0]], newValue: edited[names[0]] };
  tellAbout(store, edited, 30, [...clientOf(store, trip), ...drivers], { by: user, data });
  return edited;
}

export const llegandoDurations = action('GET servicios.llegandoDurations', ({ store }) => arrivals(store));

/** Who drives acts for the vehicle that is theirs or nobody's yet; the others name drivers that they know. */
function checkDriver(call: Call<unknown>, vehicle: Row, sent: unknown): void {
  const { store, user } = call;
  const drivers = store.table('proveedores');
  // The driver already on the vehicle counts before the one sent. If driver 12 asks for a vehicle
  // that has driver 15, named is 15 and the request fails: with TOO_LATE if 12 was sent, as
  // forbidden if 15 was sent. If the vehicle has no driver yet, 12 is named and passes.
  const named = vehicle['idProveedor'] ?? sent;
  const isDriver = [7, 8].includes(Number(user?.['idAbstractRole']));
  const isOwn = (id: unknown) => drivers.get(id)?.['idUser'] === user?.idreg;
  if (isDriver && !isOwn(named)) {
    // Whoever wanted to take it reads that somebody was quicker.
    throw isOwn(sent) ? apiError(409, 409, TOO_LATE) : apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
  }
  // The driver whom the vehicle has already isn't looked up again; a newly named one must be a
  // driver the user may see.
  if (sent && sent !== vehicle['idProveedor']) seenRow(call, drivers, sent);
}

/** Every action of a trip or of one of its vehicles: the answer is the whole trip. */
export const servicioActions = action<Body>('PUT servicios.*', (call) => {
  const { store, path, query, body, user } = call;
  const trip = tripFor(call, query['id']);
  if (Object.hasOwn(TRIP_ACTIONS, path)) {
    const vehicles = vehiclesOf(store, trip);
    // The three actions in OF_THE_WHOLE need the whole trip in the user's hands; for the others
    // one vehicle is enough. With two taxis, one of them handed to the user's fleet, a change of
    // llegada passes on the strength of that one, while cancelling is up to hasWholeTrip.
    refuseOthers(call, (one) =>
      OF_THE_WHOLE.includes(path)
        ? hasWholeTrip(store, one, vehicles)
        : vehicles.some((vehicle) => isInHandsOf(store, one, vehicle)),
    );
    const changed = TRIP_ACTIONS[path](call, trip);
    // Some handlers return nothing; the trip is then read again, so that the answer shows what
    // they wrote.
    return call.answer('servicios', changed ?? (store.table('servicios').get(trip.idreg) as Row));
  }
  if (!Object.hasOwn(STEPS, path)) throw apiError(404, 404, `No existe la acción '${path}'.`);
  // A step concerns one vehicle, the first in the list; further ones are ignored. The test below
  // also stops an empty list, so from there on both sent and vehicle are present.
  const [sent] = sentList(body, 'prestaciones');
  const vehicle = store.table('prestaciones').get(sent?.['idreg']);
  if (vehicle?.['idServicio'] !== trip.idreg) {
    throw apiError(404, 404, 'Esta prestación ya no forma parte del servicio.');
  }
  // Fleet, driver and passengers are checked in turn before the first write, so a refusal by any
  // of them leaves the trip and the vehicle untouched.
  refuseOthers(call, (one) => isInHandsOf(store, one, vehicle));
  checkDriver(call, vehicle, sent['idProveedor']);
  for (const { idPersona } of (sent['pasajeros'] ?? []) as Values[])
    checkKeys(call, store.table('pasajeros'), undefined, { idPersona });
  // A destination found out at the end of the ride comes along.
  const destination = Object.entries(body).filter(([name]) => name.startsWith('destino'));
  // A destination is filled in when the trip has none, and one that is there isn't replaced. It is
  // saved ahead of takeStep, so that the trip already carries it when the ride is finished.
  if (path === 'servicios.finalizar' && body['destinoIdUbicacion'] && !trip['destinoIdUbicacion']) {
    call.save('servicios', { idreg: trip.idreg, ...Object.fromEntries(destination) });
  }
  return call.answer('servicios', takeStep(store, path, sent['idreg'], { sent, query, by: user }));
});

/**
 * The step is also the beginning of a field name of the trip: 'destino' leads to
 * destinoIdUbicacion, 'recogida' to recogidaIdUbicacion. Another step would need a field named in
 * the same way.
 */
interface AddressCheck {
  direccion: Values;
  step: 'recogida' | 'destino';
  seleccion: number;
  servicio: Values;
}

/** A new address is no stand and no airport. */
const ANYWHERE = { idreg: undefined, parada: 0, infraestructura: 0 };

export const validateDireccion = action<AddressCheck>(
  'POST servicios.validateDireccion',
  ({ store, body }) => {
    const { direccion, seleccion, step, servicio } = body;
    const place = direccion['ubicacion'] as Values | undefined;
    if (!place?.['lat']) throw apiError(400, 474, 'No se ha podido situar esta dirección en el mapa.');
    // A place is known if both coordinates are equal to the last digit; the slightest difference
    // makes a new row.
    const known = store
      .table('ubicaciones')
      .all()
      .find((one) => one['lat'] === place['lat'] && one['lng'] === place['lng']);
    // ANYWHERE comes after the spread so that it wins: an address sent with infraestructura 4 is
    // stored with 0, and an idreg that was sent isn't used for the new row.
    const idUbicacion = known?.idreg ?? store.table('ubicaciones').add({ ...place, ...ANYWHERE }).idreg;
    const stored = store.table('ubicaciones').get(idUbicacion) as Row;
    // Who wants a taxi at once is told at once whether there is one; a booking's hour is asked for later.
    const recogida = servicio['tipo'] === 2 ? timestamp() : null;
    // The address and the hour are laid over the trip that was sent, for this check alone; the
    // trip isn't saved. The hour is replaced in any case, by now for tipo 2 and by null otherwise.
    const asked = { ...servicio, [`${step}IdUbicacion`]: idUbicacion, recogida };
    const refusal = refusalOf(store, asked);
    if (refusal) throw apiError(400, 474, refusal);
    return {
      valid: true,
      direccion: { idUbicacion, ubicacion: { ...place, idreg: idUbicacion } },
      seleccion: Number(stored['infraestructura']) || seleccion,
    };
  },
);

const COUPON = stringifyRelations([
  'cupon',
  ['localize->title{cupon.idLocalizeTitle}', 'localize->description{cupon.idLocalizeDescription}'],
]);

/** What the client holds and has not spent elsewhere, nor let lapse. */
const couponsFor = ({ store, body, answer }: Call<Body>, idUser: unknown): Values[] =>
  store
    .table('cuponesUsers')
    .by('idUser', idUser)
    .filter(({ idServicio, expira }) => {
      // A coupon already tied to this very trip stays on offer while the trip is edited. One
      // without expira doesn't lapse; otherwise the two times are compared as texts, which works
      // as long as expira is written in the form that timestamp() gives.
      const isFree = !idServicio || idServicio === body['idreg'];
      return isFree && (!expira || String(expira) > timestamp());
    })
    .map((row) => answer('cuponesUsers', row, COUPON, ''));

/** Flags as the back-end keeps them. */
const withNumbers = (row: Values): Values =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, typeof value === 'boolean' ? Number(value) : value]),
  );

/** Minutes that a booking may take to fill in: whoever began in time isn't refused at the end. */
const FILLED_IN_WITHIN_MIN = 10;

/**
 * Judges the hour of a trip and prices the vehicles sent with it. The refusals come first and the
 * prices after them. The trip isn't saved, but the session keeps the client in booksFor.
 */
export const validateFecha = action<Body>('POST servicios.validateFecha', (call) => {
  const { store, user, body, session } = call;
  // The idreg 'new' becomes NaN and means that there is no trip yet; a number must belong to a
  // trip that the user may see.
  const known = Number(body['idreg']) ? tripFor(call, body['idreg']) : undefined;
  checkKeys(call, store.table('servicios'), known, { idCliente: body['idCliente'] });
  if (session) store.table('sessions').change(session.idreg, { booksFor: body['idCliente'] ?? null });
  const recogida = String(body['recogida'] ?? '').replace('T', ' ');
  const isBooking = body['tipo'] === 1;
  // The hour is kept with a space, as it goes into the answer, and gets its T back for Date, which
  // reads it as local time if it names no zone. A missing or unreadable hour yields NaN, which the
  // next line refuses.
  const minutes = (new Date(recogida.replace(' ', 'T')).getTime() - Date.now()) / 60_000;
  if (Number.isNaN(minutes)) throw apiError(400, 474, 'Indique la fecha de recogida.');
  // This concerns new bookings; a stored one whose hour has passed isn't refused here.
  if (isBooking && body['idreg'] === 'new' && minutes < 0) {
    throw apiError(400, 474, 'La fecha de recogida ya ha pasado.');
  }
  const ahead = minutesAhead(store);
  // With 30 minutes required, role 6 may still send a booking 20 minutes ahead, while 19 is
  // refused; the message names the full 30.
  if (isBooking && user?.['idAbstractRole'] === 6 && minutes < ahead - FILLED_IN_WITHIN_MIN) {
    const text = `Reserve con ${ahead} minutos de antelación como mínimo. Si lo necesita antes, solicite un taxi.`;
    throw apiError(400, 474, text);
  }
  const refusal = refusalOf(store, body);
  if (refusal) throw apiError(400, 474, refusal);
  // Client, company and terms hang on one another. If one of them is missing, so are the terms,
  // and then there is no tariff and the closed price depends on its amount alone.
  const client = store.table('clientes').get(body['idCliente']);
  const company = store.table('empresas').get(client?.['idEmpresa']);
  const terms = store.table('atributosCliente').get(company?.['idAtributosCliente']);
  const prices = tripPrices(store, body);
  const { closedForSubscribers, tariffForPassengers } = priceRules(store);
  // For clients whose terms have usaTarifas, a closed price above 0 isn't enough:
  // closedForSubscribers must be set as well.
  const tarifaDisponible = !!terms?.['usaTarifas'] && prices.tariff > 0;
  const precioCerradoDisponible = prices.closed > 0 && (!terms?.['usaTarifas'] || closedForSubscribers);
  // Vehicles not yet stored come as 'new', stored ones with a positive number; anything else is
  // left out of the answer.
  const priced = sentList(body, 'prestaciones').filter(({ idreg }) => idreg === 'new' || Number(idreg) > 0);
  return {
    precioCerradoDisponible,
    tarifaDisponible,
    precioCerradoData: precioCerradoDisponible ? { importe: prices.closed, fecha: recogida } : null,
    cuponesUsers: client ? couponsFor(call, client['idUser']) : [],
    // Whole vehicles, as they were when they were sent.
    prestaciones: priced.map((sent) => {
      const { tipoImporte, cargoPasajero } = sent;
      const price = {
        ...withNumbers(sent),
        precioCerrado: precioCerradoDisponible ? prices.closed : 0,
        suplemento: 0,
      };
      // The order decides: quote, tariff, closed price, meter. With a tariff of 18 and a closed
      // price of 20, a vehicle sent as CLOSED comes back as TARIFF at 18. If the passenger is
      // charged and tariffForPassengers is off, it stays CLOSED at 20 where that price is
      // available, and otherwise falls to METER at 0.
      if (tipoImporte === QUOTE) return { ...price, tipoImporte, importe: 0 };
      if (tarifaDisponible && (!cargoPasajero || tariffForPassengers))
        return { ...price, tipoImporte: TARIFF, importe: prices.tariff };
      if (tipoImporte === CLOSED && precioCerradoDisponible) {
        return { ...price, tipoImporte, importe: prices.closed };
      }
      return { ...price, tipoImporte: METER, importe: 0 };
    }),
  };
});

export const exportarExcel = action<unknown>('POST servicios.exportarExcel', (call) => tripsSheet(call));

interface TicketBody {
  email: string | null;
  servicio: { idreg: number };
  prestacion: { idreg: number };
}

export const imprimirTicket = action<TicketBody>('POST servicios.imprimirTicket', (call) => {
  const { store, body, user } = call;
  const trip = tripFor(call, body.servicio.idreg);
  // The vehicle is sought among those of this trip, so the number of a vehicle on another trip
  // ends in the 404 below. The comparison is strict: the number must be sent as a number, not as
  // text.
  const vehicle = vehiclesOf(store, trip).find(({ idreg }) => idreg === body.prestacion.idreg);
  if (!vehicle) throw apiError(404, 404, 'No se ha encontrado la prestación.');
  if (body.email) tellAbout(store, trip, 46, clientOf(store, trip), { by: user, vehicle });
  return ticket(store, wholeTrip(store, trip), vehicle.idreg);
});
