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
import { idFlotaOf, isCallCenter, isFlota, isStaff, type TripContext, type TripUser } from './context';
import { fleetsOf, hasHandedOn, isReferredClient, isUserInvolved, miPrestacion } from './involvement';
import { isFacturado } from './payments';
import { isCancelled } from './times';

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

/** The call center looks after the trips of several fleets, and super users after all. */
const isLookedAfter = (user: TripUser, servicio: Servicio): boolean =>
  (user.isSuper || isCallCenter(user)) && isUserInvolved(user, servicio).isEditable;
const drivesForThem = (user: TripUser, { proveedor }: Prestacion): boolean =>
  user.isSuper || (isCallCenter(user) && fleetsOf(user).includes(proveedor?.empresa?.idFlota));

/** A ride that is done can be corrected until its invoice; to one that was cancelled nobody comes. */
export function canEditRecogida({ user }: TripContext, servicio: Servicio): boolean {
  const driven = (servicio.prestaciones ?? []).filter(({ idProveedor }) => !!idProveedor);
  return (
    (isConcerned(user, servicio) || isLookedAfter(user, servicio)) &&
    user.hasPermission('servicios.edit.recogida') &&
    !isCancelled(servicio) &&
    !isFacturado(servicio) &&
    (!driven.length || esParaMi(user, servicio) || driven.some((one) => drivesForThem(user, one)))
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

/** By the action that stores it, what is asked about a vehicle before it is put right. */
export const MONEY_EDITS: Readonly<
  Record<string, (context: TripContext, servicio: Servicio, prestacion: Prestacion) => boolean>
> = {
  'servicios.edit.importe': canEditImporte,
  'servicios.edit.formaPago': (context, _trip, prestacion) => canEditFormaPago(context, prestacion),
  'servicios.edit.cargoPasajero': (context, _trip, prestacion) => canEditFormaPago(context, prestacion),
};

/** What somebody who has handed a vehicle on sees of it, is its new fleet's to change. */
const isInHand = (user: TripUser, servicio: Servicio, prestacion: Prestacion): boolean =>
  isFlota(user) && isUserInvolved(user, servicio, prestacion).isEditable;

export const canEditEstadoConductor = (
  { user }: TripContext,
  servicio: Servicio,
  prestacion: Prestacion,
): boolean =>
  isInHand(user, servicio, prestacion) &&
  user.hasPermission('servicios.edit.estadoConductor') &&
  (isStaff(user) || miPrestacion(user, prestacion));

export const canEditObservacionesConductor = (
  { user }: TripContext,
  servicio: Servicio,
  prestacion: Prestacion,
): boolean =>
  isInHand(user, servicio, prestacion) &&
  user.hasPermission('servicios.edit.observacionesConductor') &&
  !!prestacion.idProveedor &&
  (isStaff(user) || (miPrestacion(user, prestacion) && prestacion.estado >= PRESTACION_ACEPTADA));

// Nothing uses this at present.

export const canEditCargoPasajero = canEditFormaPago;
