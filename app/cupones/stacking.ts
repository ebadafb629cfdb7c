import {
  CUPON_ACUMULABLE_DISTINTOS,
  CUPON_ACUMULABLE_SIMILARES,
  CUPON_ACUMULABLE_TODOS,
} from '@core/constants/coupons';
import type { CuponUser } from './cupon.model';

/** Whether two coupons can be used on one trip; asked either way round the answer is the same. */
function goTogether(a: CuponUser, b: CuponUser): boolean {
  const modes = [a.cupon?.acumulable, b.cupon?.acumulable];
  if (a.idCupon === b.idCupon) {
    return modes.every((mode) => mode === CUPON_ACUMULABLE_SIMILARES || mode === CUPON_ACUMULABLE_TODOS);
  }
  return modes.every((mode) => mode === CUPON_ACUMULABLE_DISTINTOS || mode === CUPON_ACUMULABLE_TODOS);
}

/** Whether a coupon can be added to those that are chosen for a trip. */
export const canAdd = (candidate: CuponUser, chosen: readonly CuponUser[]): boolean =>
  !!candidate.cupon?.disponible &&
  chosen.every((other) => other.idreg === candidate.idreg || goTogether(candidate, other));

const isExpired = ({ expira }: CuponUser, now: string) => !!expira && expira <= now;

/** Free, or used on this very trip. `now` is written as the back-end writes dates. */
export const isDisponible = (row: CuponUser, now: string, idServicio?: number | string | null): boolean =>
  (!row.idServicio || row.idServicio === idServicio) && !isExpired(row, now);
