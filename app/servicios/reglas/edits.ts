import { NO_PAGADA } from '@core/constants/payments';
import {
  IMPORTE_PRECIO_CERRADO,
  PRESTACION_ACEPTADA,
  PRESTACION_ANULADA,
  PRESTACION_PENDIENTE,
  PRESTACION_REALIZADA,
  SERVICIO_EN_CURSO,
} from '@core/constants/trips';
import type { Prestacion, Servicio } from '../servicio.model';
import { idFlotaOf, isFlota, isStaff, type TripContext, type TripUser } from './context';
import { hasHandedOn, isReferredClient, miPrestacion } from './involvement';
import { isFacturado } from './payments';

const drivesForUs = (user: TripUser, { proveedor }: Prestacion): boolean => {
  const own = idFlotaOf(user);
  return !!own && proveedor?.empresa?.idFlota === own;
};

/** Somebody of the user's fleet drives it. */
export const esParaMi = (user: TripUser, { prestaciones = [] }: Servicio): boolean =>
  prestaciones.some((one) => drivesForUs(user, one));

/** The trip is the user's fleet's to look after; with a vehicle, that vehicle. */
export function esFlotaAsignada(
  user: TripUser,
  { flotasAsignadas = [] }: Servicio,
  prestacion?: Prestacion,
): boolean {
  const own = idFlotaOf(user);
  return (
    !!own &&
    flotasAsignadas.some(
      ({ idFlota, idPrestacion }) => idFlota === own && (!prestacion || idPrestacion === prestacion.idreg),
    )
  );
}

/** Stands to the trip closely enough to correct it. */
export const isConcerned = (user: TripUser, servicio: Servicio): boolean =>
  esFlotaAsignada(user, servicio) ||
  esParaMi(user, servicio) ||
  (isReferredClient(user, servicio) && !hasHandedOn(user, servicio));

export function canEditRecogida({ user }: TripContext, servicio: Servicio): boolean {
  const isUnassigned = !servicio.prestaciones?.some(({ idProveedor }) => !!idProveedor);
  return (
    isConcerned(user, servicio) &&
    user.hasPermission('servicios.edit.recogida') &&
    !isFacturado(servicio) &&
    (isUnassigned || esParaMi(user, servicio))
  );
}

export const canEditLlegada = ({ user }: TripContext, servicio: Servicio): boolean =>
  isConcerned(user, servicio) &&
  user.hasPermission('servicios.edit.llegada') &&
  !isFacturado(servicio) &&
  servicio.estado === SERVICIO_EN_CURSO;

export function canEditImporte({ user }: TripContext, servicio: Servicio, prestacion: Prestacion): boolean {
  const { idDetalleFactura, idProveedor, tipoImporte, pagada, estado } = prestacion;
  // What has been billed is put right on the invoice.
  if (idDetalleFactura) return false;
  if (user.isSuper) return true;
  const isOurs = idProveedor ? drivesForUs(user, prestacion) : esFlotaAsignada(user, servicio, prestacion);
  const [first, last] = isStaff(user)
    ? [PRESTACION_PENDIENTE, PRESTACION_ANULADA]
    : [PRESTACION_ACEPTADA, PRESTACION_REALIZADA];
  return (
    isOurs &&
    isConcerned(user, servicio) &&
    user.hasPermission('servicios.edit.importe') &&
    (isStaff(user) || (miPrestacion(user, prestacion) && tipoImporte !== IMPORTE_PRECIO_CERRADO)) &&
    (pagada ?? NO_PAGADA) === NO_PAGADA &&
    estado >= first &&
    estado <= last
  );
}

/** The method of payment, and who pays: only before the invoice, and only at the top. */
export const canEditFormaPago = ({ user }: TripContext, { idDetalleFactura }: Prestacion): boolean =>
  user.isSuper && !idDetalleFactura;
export const canEditCargoPasajero = canEditFormaPago;

export const canEditEstadoConductor = ({ user }: TripContext, prestacion: Prestacion): boolean =>
  isFlota(user) &&
  user.hasPermission('servicios.edit.estadoConductor') &&
  (isStaff(user) || miPrestacion(user, prestacion));

export const canEditObservacionesConductor = ({ user }: TripContext, prestacion: Prestacion): boolean =>
  isFlota(user) &&
  user.hasPermission('servicios.edit.observacionesConductor') &&
  !!prestacion.idProveedor &&
  (isStaff(user) || (miPrestacion(user, prestacion) && prestacion.estado >= PRESTACION_ACEPTADA));
