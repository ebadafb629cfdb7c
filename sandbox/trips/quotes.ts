import { apiError } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { timestamp, type Store } from '../engine/store.ts';
import { clientOf, staffOf, tellAbout, vehiclesOf } from './people.ts';
import { isBegun, settleTrip } from './saving.ts';
import { cents } from '../billing/numbers.ts';
import { CLIENT } from '../entities/own-fleet.ts';
import { DONE, QUOTE } from './codes.ts';

const [PENDING, ISSUED, ACCEPTED, REJECTED, CANCELLED] = [0, 1, 2, 3, 4];
const [WAITING, CONFIRMED] = [0, 1];

export const linesOf = (store: Store, quote: Row): readonly Row[] =>
  store.table('detallesPresupuesto').by('idPresupuesto', quote.idreg);

/** The line that prices a vehicle. A quote that was refused or cancelled prices nothing, and can still be read. */
function lineOf(store: Store, vehicle: Row): Row | undefined {
  const line = store.table('detallesPresupuesto').get(vehicle['idDetallePresupuesto']);
  const quote = store.table('presupuestos').get(line?.['idPresupuesto']);
  return quote && [REJECTED, CANCELLED].includes(Number(quote['estado'])) ? undefined : line;
}

const isUnpriced = (store: Store) => (vehicle: Row) =>
  vehicle['tipoImporte'] === QUOTE && !lineOf(store, vehicle);

/** The client has a quote to answer, or will have one. */
export const hasOpenQuote = (store: Store, trip: Row): boolean =>
  vehiclesOf(store, trip).some((vehicle) => {
    const quote = store.table('presupuestos').get(lineOf(store, vehicle)?.['idPresupuesto']);
    return !!quote && [PENDING, ISSUED].includes(Number(quote['estado']));
  });

/** What it costs isn't agreed on yet. */
export const isBeingQuoted = (store: Store, trip: Row): boolean =>
  hasOpenQuote(store, trip) || vehiclesOf(store, trip).some(isUnpriced(store));

/** A quote's amount is the sum of its lines. */
export function totalQuote(store: Store, idPresupuesto: unknown): Row {
  const quotes = store.table('presupuestos');
  const quote = quotes.get(idPresupuesto) as Row;
  const total = linesOf(store, quote).reduce((sum, line) => sum + Number(line['total']), 0);
  return quotes.change(quote.idreg, { importeTotal: cents(total) });
}

/** From its key: one that is gone leaves its number to nobody. */
export const numberOf = (idreg: number) => `P${new Date().getFullYear()}-${String(idreg).padStart(4, '0')}`;

/** Puts the trip's vehicles that are priced by quote on the client's open quote, or on a new one. */
export function quoteTrip(store: Store, trip: Row, by: Row | null): void {
  const quotes = store.table('presupuestos');
  const unpriced = vehiclesOf(store, trip).filter(isUnpriced(store));
  if (!unpriced.length) throw apiError(409, 409, 'Este servicio ya está presupuestado.');
  const { idCliente } = trip;
  let quote = quotes.by('idCliente', idCliente).find((one) => one['estado'] === PENDING);
  if (!quote) {
    const { idreg } = quotes.add({ idCliente });
    quote = quotes.change(idreg, { numero: numberOf(idreg) });
  }
  for (const vehicle of unpriced) {
    const line = store.table('detallesPresupuesto').add(lineFor(store, quote, trip, vehicle));
    store.table('prestaciones').change(vehicle.idreg, { idDetallePresupuesto: line.idreg });
  }
  totalQuote(store, quote.idreg);
  tellAbout(store, trip, 32, staffOf(store, trip), { by, data: { idPresupuesto: quote.idreg } });
}

function lineFor(store: Store, quote: Row, trip: Row | Values, vehicle: Row | Values): Values {
  const place = (end: string) => store.table('ubicaciones').get(trip[`${end}IdUbicacion`])?.['direccion'];
  const importe = Number(vehicle['importe']) || 0;
  return {
    idPresupuesto: quote.idreg,
    idPrestacion: vehicle['idreg'],
    fecha: trip['recogida'],
    concepto: ['Traslado de', place('recogida'), 'a', place('destino') ?? 'disposición'].join(' '),
    cantidad: 1,
    importeUnitario: importe,
    total: importe,
  };
}

/** An amount changed on the trip is the one that the quote names. */
export function repriceLine(store: Store, vehicle: Row): void {
  const line = lineOf(store, vehicle);
  if (!line) return;
  const importeUnitario = Number(vehicle['importe']);
  const total = cents(importeUnitario * Number(line['cantidad']));
  store.table('detallesPresupuesto').change(line.idreg, { importeUnitario, total });
  totalQuote(store, line['idPresupuesto']);
}

/** Takes lines off a quote: their vehicles can be priced anew. */
export function removeLines(store: Store, lines: readonly unknown[]): void {
  const vehicles = store.table('prestaciones');
  for (const id of lines) {
    for (const { idreg } of vehicles.by('idDetallePresupuesto', id)) {
      vehicles.change(idreg, { idDetallePresupuesto: null });
    }
    store.table('detallesPresupuesto').remove(id);
  }
}

interface QuoteStep {
  from: number;
  to: number;
}

const QUOTE_STEPS: Readonly<Record<string, QuoteStep>> = {
  emitir: { from: PENDING, to: ISSUED },
  aceptar: { from: ISSUED, to: ACCEPTED },
  rechazar: { from: ISSUED, to: REJECTED },
  cancelar: { from: ISSUED, to: CANCELLED },
};

/** Its price holds no longer, or a trip should be under way by now; staff know whether its taxi waits. */
function isOutdated(store: Store, quote: Row): boolean {
  const pickups = linesOf(store, quote).map((line) => {
    const trip = store
      .table('servicios')
      .get(store.table('prestaciones').get(line['idPrestacion'])?.['idServicio']);
    return Number(trip?.['estado']) <= DONE && trip?.['recogida'];
  });
  return [quote['vencimiento'], ...pickups].some((moment) => !!moment && String(moment) < timestamp());
}

export function takeQuoteStep(store: Store, name: string, id: unknown, by: Row | null): Row {
  const quote = store.table('presupuestos').get(id);
  if (!quote) throw apiError(404, 404, 'No se ha encontrado el presupuesto.');
  const step = QUOTE_STEPS[name];
  if (quote['estado'] !== step?.from) {
    throw apiError(409, 409, 'El presupuesto ha cambiado mientras tanto: compruebe su estado.');
  }
  if (step.to === ACCEPTED && by?.['idAbstractRole'] === CLIENT && isOutdated(store, quote)) {
    throw apiError(409, 409, 'Este presupuesto ya no se puede aceptar: póngase en contacto con la oficina.');
  }
  const isIssued = step.to === ISSUED;
  const expires = new Date(Date.now() + 30 * 86_400_000);
  const dates = isIssued && { emision: timestamp(), vencimiento: timestamp(expires) };
  const changed = store.table('presupuestos').change(quote.idreg, { estado: step.to, ...dates });
  const trips = new Map<number, Row>();
  for (const line of linesOf(store, changed)) {
    const vehicle = store.table('prestaciones').get(line['idPrestacion']);
    const trip = store.table('servicios').get(vehicle?.['idServicio']);
    // One that has gone to another client, or to another quote, is no longer this one's.
    if (vehicle?.['idDetallePresupuesto'] !== line.idreg || !trip) continue;
    // Whoever accepts the price books the trip.
    const booked = step.to === ACCEPTED && vehicle['estado'] === WAITING && { estado: CONFIRMED };
    // What was paid or billed by then costs what it did.
    const price = !isBegun(vehicle) && { importe: line['total'] };
    store.table('prestaciones').change(vehicle.idreg, { ...price, ...booked });
    if (booked) settleTrip(store, trip.idreg, by);
    trips.set(trip.idreg, trip);
  }
  const [first] = trips.values();
  const data = { idPresupuesto: quote.idreg, estadoPresupuesto: step.to };
  if (first) {
    const to = isIssued || step.to === CANCELLED ? clientOf(store, first) : staffOf(store, first);
    tellAbout(store, first, 36, to, { by, data });
  }
  return changed;
}
