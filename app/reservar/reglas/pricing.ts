import type { CuponUser } from '@app/cupones/cupon.model';
import { isOver } from '@app/servicios/reglas/payments';
import type { PriceOffer } from '@app/servicios/reglas/prices';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { IMPORTE_TARIFA } from '@core/constants/trips';
import { round } from '@core/util/number';
import { timeOf } from '@core/util/timestamp';
import { vehicleKey } from './vehicle-rows';

/** What the back-end says of a trip's day: it can be, and this is what it costs. */
export interface DateAnswer extends PriceOffer {
  prestaciones?: Prestacion[];
  precioCerradoData?: unknown;
  cuponesUsers?: CuponUser[];
}

/** The back-end's word, whatever was typed before. */
const PRICE: readonly (keyof Prestacion)[] = ['importe', 'tipoImporte', 'precioCerrado', 'suplemento'];
const OWN: readonly (keyof Prestacion)[] = ['idreg', 'idregNew'];

/** What a vehicle's price is for: it stands until any of this is another. */
export function pricedFor(trip: Servicio, vehicle: Prestacion): string {
  const { destinoIdUbicacion, idCliente, recogida, recogidaIdUbicacion } = trip;
  const needs = Object.entries(vehicle.requisitosVehiculo ?? {})
    .filter(([name, value]) => name !== 'idreg' && value && value !== '0')
    .map(([name, value]) => `${name}: ${Number(value) || String(value)}`);
  const basis = [recogidaIdUbicacion, destinoIdUbicacion, timeOf(recogida), idCliente];
  return [...basis.map(Number), Number(!!vehicle.cargoPasajero), ...needs.sort()].join();
}

/** The price that a vehicle has. */
export const priceOf = (vehicle: Prestacion): Partial<Prestacion> =>
  Object.fromEntries(PRICE.map((name) => [name, vehicle[name]]));

/** Driven, paid or billed, a vehicle costs what it did, whatever becomes of its way: that is put right on the trip itself. */
export const isSettled = (vehicle: Prestacion): boolean =>
  isOver(vehicle) || !!vehicle.pagada || !!vehicle.idDetalleFactura;

interface PricedOptions {
  /** A new destination doesn't take away what its vehicle costs more. */
  addsSuplemento?: boolean;
  /** The user has changed this member, maybe while the answer was on its way. */
  isTouched: (name: keyof Prestacion) => boolean;
}

/**
 * What the answer changes of a vehicle: always its price, and anything else only where the user has changed nothing.
 * Records that hang on it stay as the screen has them.
 */
export function priced(
  vehicle: Prestacion,
  answer: DateAnswer,
  { addsSuplemento, isTouched }: PricedOptions,
): Partial<Prestacion> | undefined {
  const found = answer.prestaciones?.find((one) => vehicleKey(one) === vehicleKey(vehicle));
  if (!found) return undefined;
  const isRecord = (value: unknown) => !!value && typeof value === 'object';
  const changes: Partial<Prestacion> = Object.fromEntries(
    (Object.keys(found) as (keyof Prestacion)[]).flatMap((name) => {
      const value = found[name];
      if (PRICE.includes(name)) return [[name, value]];
      const now = vehicle[name];
      if (OWN.includes(name) || isTouched(name) || isRecord(value) || isRecord(now)) return [];
      // Flags are numbers there.
      return [[name, typeof now === 'boolean' ? !!value : value]];
    }),
  );
  const suplemento = addsSuplemento && round(Number(vehicle.vehiculo?.suplemento ?? 0));
  if (!suplemento || found.tipoImporte !== IMPORTE_TARIFA) return changes;
  return {
    ...changes,
    importe: round(Number(found.importe) + suplemento),
    suplemento: round(Number(found.suplemento ?? 0) + suplemento),
  };
}

export const isApplied = ({ idServicio }: CuponUser): boolean => !!idServicio;

const isAmong = (cupones: unknown) => {
  const keys = ((cupones ?? []) as CuponUser[]).map(({ idreg }) => idreg);
  return ({ idreg }: CuponUser) => keys.includes(idreg);
};

/** The coupons one can choose from: those that the trip names, and what else is on offer. */
export function knownCupones({ cuponesUsers }: Servicio, offered: readonly CuponUser[] = []): CuponUser[] {
  const isNamed = isAmong(cuponesUsers);
  return [...((cuponesUsers ?? []) as CuponUser[]), ...offered.filter((one) => !isNamed(one))];
}

/**
 * What a trip says of coupons: which it takes, and which of those stored with it are given back. What has been spent on
 * another trip is left there.
 */
export const applyCupones = (
  { idreg }: Servicio,
  cupones: readonly CuponUser[],
  isWanted: (cupon: CuponUser) => boolean,
  stored?: Servicio,
): CuponUser[] =>
  cupones
    .filter(({ idServicio }) => !idServicio || idServicio === idreg)
    .map(({ checked, ...cupon }) => ({
      ...cupon,
      idServicio: isWanted({ ...cupon, checked }) ? (idreg as number) : null,
    }))
    .filter((cupon) => isApplied(cupon) || isAmong(stored?.cuponesUsers)(cupon));

/** Those that were applied stay so, unless they were another client's. */
export function keptCupones(trip: Servicio, offered: readonly CuponUser[] = [], stored?: Servicio) {
  const [isOffered, isStored] = [isAmong(offered), isAmong(stored?.cuponesUsers)];
  const isHis = (one: CuponUser) => isOffered(one) || (isStored(one) && stored?.idCliente === trip.idCliente);
  const own = (trip.cuponesUsers ?? []) as CuponUser[];
  return applyCupones(trip, own, (one) => isApplied(one) && isHis(one), stored);
}
