import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { driveBetween, positionOf } from './route.ts';
import { fleetsFor } from './people.ts';
import { hasClosedPrice, isHoliday, tariffPrice } from './terms.ts';
import { cents } from '../billing/numbers.ts';

/** Euros. Night, weekends and holidays cost a fifth more. */
const TARIFF = { start: 3.2, kilometre: 1.24, minimum: 6.5, airport: 4.5, busy: 1.2 };

function isBusyHour(recogida: string): boolean {
  const date = new Date(recogida.replace(' ', 'T'));
  const [day, hour] = [date.getDay(), date.getHours()];
  return day === 0 || day === 6 || hour < 7 || hour >= 21;
}

/** What a drive costs at an hour. */
export function fare(
  kilometres: number,
  recogida: string,
  { isAirport = false, isHoliday = false } = {},
): number {
  const drive = TARIFF.start + kilometres * TARIFF.kilometre;
  const price = Math.max(TARIFF.minimum, drive * (isHoliday || isBusyHour(recogida) ? TARIFF.busy : 1));
  return cents(price + (isAirport ? TARIFF.airport : 0));
}

export interface TripPrices {
  /** What the meter would show. */
  meter: number;
  /** Agreed beforehand, and 0 where prices aren't fixed. */
  closed: number;
  /** For clients who pay by tariff, and 0 where their fleet has set none for the way. */
  tariff: number;
}

/** Agreed beforehand: rounded up to half a euro. */
export const closedPrice = (meter: number): number => Math.ceil(meter * 2.1) / 2;

const KINDS: Readonly<Record<number, keyof TripPrices>> = { 2: 'closed', 3: 'tariff' };

/** What one of its vehicles costs by the way in which it is priced: nothing yet by meter or quote. */
export const priceOf = (store: Store, trip: Row | Values, tipoImporte: unknown): number =>
  KINDS[Number(tipoImporte)] ? tripPrices(store, trip)[KINDS[Number(tipoImporte)]] : 0;

const AMOUNT = 2;

/** What the trip's coupons take off one of its vehicles once it is done; an amount counts once, for the first one. */
export function discountOf(store: Store, trip: Row, vehicle: Row, importe: number): number {
  const coupons = store.table('cuponesUsers').by('idServicio', trip.idreg);
  const off = coupons.map(({ idCupon }) => {
    const coupon = store.table('cupones').get(idCupon);
    const value = Number(coupon?.['valor'] ?? 0);
    if (coupon?.['tipoValor'] === AMOUNT) return vehicle['numVehiculo'] === 1 ? value : 0;
    return importe * value;
  });
  return cents(
    Math.min(
      importe,
      off.reduce((sum, one) => sum + one, 0),
    ),
  );
}

/** A coupon may cover all of it. */
export const hasAmount = ({ importe, descuento }: Row): boolean =>
  cents(Number(importe) - Number(descuento ?? 0)) > 0;

const AIRPORT = 3;

/** The prices of one vehicle for a trip, stored or still being booked; all 0 without a destination. */
export function tripPrices(store: Store, trip: Row | Values): TripPrices {
  const place = (name: string) => {
    const given = trip[`${name}Ubicacion`] as Values | undefined;
    return positionOf(store.table('ubicaciones').get(trip[`${name}IdUbicacion`]) ?? given);
  };
  const [from, to] = [place('recogida'), place('destino')];
  if (!from || !to) return { meter: 0, closed: 0, tariff: 0 };
  const isAirport = [trip['recogidaSeleccion'], trip['destinoSeleccion']].includes(AIRPORT);
  const recogida = String(trip['recogida']);
  const meter = fare(driveBetween(from, to).distance, recogida, {
    isAirport,
    isHoliday: isHoliday(store.table('festivos').all(), fleetsFor(store, trip as Row)[0], recogida),
  });
  return {
    meter,
    closed: hasClosedPrice(store, trip) ? closedPrice(meter) : 0,
    tariff: tariffPrice(store, trip) ?? 0,
  };
}
