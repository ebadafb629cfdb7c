import type { CuponUser } from '@app/cupones/cupon.model';
import type { PriceOffer } from '@app/servicios/reglas/prices';
import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import { IMPORTE_TARIFA } from '@core/constants/trips';
import { round } from '@core/util/number';
import { vehicleKey } from './vehiculos';

/** What the back-end says of a trip's day: it can be, and this is what it costs. */
export interface DateAnswer extends PriceOffer {
  prestaciones?: Prestacion[];
  precioCerradoData?: unknown;
  cuponesUsers?: CuponUser[];
}

/** What becomes of a vehicle. A new destination doesn't take away what its vehicle costs more. */
export function priced(
  vehicle: Prestacion,
  answer: DateAnswer,
  addsSuplemento: boolean,
): Prestacion | undefined {
  const found = answer.prestaciones?.find((one) => vehicleKey(one) === vehicleKey(vehicle));
  const suplemento = addsSuplemento && round(Number(vehicle.vehiculo?.suplemento ?? 0));
  if (!found || !suplemento || found.tipoImporte !== IMPORTE_TARIFA) return found;
  return {
    ...found,
    importe: round(Number(found.importe) + suplemento),
    suplemento: round(Number(found.suplemento ?? 0) + suplemento),
  };
}

export const isApplied = ({ idServicio }: CuponUser): boolean => !!idServicio;

/** The coupons now offered; those that were applied stay so. */
export function offeredCupones(trip: Servicio, { cuponesUsers = [] }: DateAnswer): CuponUser[] {
  const applied = ((trip.cuponesUsers ?? []) as CuponUser[]).filter(isApplied).map(({ idreg }) => idreg);
  return applyCupones(trip, cuponesUsers, ({ idreg }) => applied.includes(idreg));
}

export const applyCupones = (
  { idreg }: Servicio,
  cupones: readonly CuponUser[],
  isWanted: (cupon: CuponUser) => boolean,
): CuponUser[] =>
  cupones.map(({ checked, ...cupon }) => ({
    ...cupon,
    idServicio: isWanted({ ...cupon, checked }) ? (idreg as number) : null,
  }));
