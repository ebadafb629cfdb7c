import { matchAtributos } from '@app/atributos/reglas/atributos';
import {
  SERVICIO_CONFIRMADO,
  SERVICIO_PENDIENTE,
  TIPO_SERVICIO_RESERVA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import type { Prestacion, Servicio } from '../servicio.model';
import { idFlotaOf, isStaff, type TripUser } from './context';

/** Somebody has asked for it, unlike a ride that begins with the passenger in the taxi. */
export const isOrdered = ({ tipo }: Pick<Servicio, 'tipo'>): boolean =>
  tipo === TIPO_SERVICIO_RESERVA || tipo === TIPO_SERVICIO_SOLICITUD;

export interface UserInvolvement {
  /** May see the trip. */
  isInvolved: boolean;
  /** May act on it. */
  isEditable: boolean;
  /** Drives it; for a client, asked for it. */
  isAsignado: boolean;
}

const NOBODY: UserInvolvement = { isInvolved: false, isEditable: false, isAsignado: false };
const everything = (holds: boolean): UserInvolvement =>
  holds ? { isInvolved: true, isEditable: true, isAsignado: true } : NOBODY;

/**
 * How the user stands to a trip, or to one vehicle of it. A trip without its list of vehicles is asked together
 * with the vehicle that stands for all of them.
 */
export function isUserInvolved(user: TripUser, servicio: Servicio, prestacion?: Prestacion): UserInvolvement {
  if (user.isCliente) return everything(isOwnTrip(user, servicio));
  const drives = drivesIt(user, servicio, prestacion);
  if (user.isColaborador) {
    // A hotel follows the taxi that it has asked for, whoever drives it.
    return drives ? everything(true) : { ...NOBODY, isInvolved: hasOrdered(user, servicio) };
  }
  if (user.isConductor) return driverInvolvement(user, servicio, prestacion, drives);
  if (user.isSuper) return everything(user.hasPermission('areas.accesoGlobal'));
  if (isStaff(user)) {
    const fleets = fleetsOf(user);
    const isAsignado = user.isAdmin && drives;
    const isEditable = isAsignado || servesFleet(fleets, servicio, prestacion, prestacion?.idreg);
    const isInvolved =
      isEditable ||
      servesFleet(fleets, servicio, prestacion) ||
      hasHandedOn(user, servicio, prestacion) ||
      isReachable(user, servicio);
    return { isInvolved, isEditable, isAsignado };
  }
  return NOBODY;
}

/** Asked for it as somebody who works for a fleet, or with one. */
export const hasOrdered = (user: TripUser, { idCreador }: Pick<Servicio, 'idCreador'>): boolean =>
  !!idCreador && idCreador === user.proveedor?.idreg;

function driverInvolvement(
  user: TripUser,
  servicio: Servicio,
  prestacion: Prestacion | undefined,
  drives: boolean,
): UserInvolvement {
  if (drives || !user.hasPermission('servicios.verPendientesAsignar')) return everything(drives);
  const { estado } = servicio;
  const isOpen =
    estado === SERVICIO_PENDIENTE ||
    estado === SERVICIO_CONFIRMADO ||
    user.hasPermission('servicios.verAsignadosOtrosConductores');
  const isFit = () =>
    user.hasPermission('servicios.autoAsignarSinCoincidirRequisitos') ||
    vehiclesOf(servicio, prestacion).some((one) => matchRequisitosPrestacion(user, servicio, one));
  if (!isOpen || !isFit()) return NOBODY;
  const isEditable = servesFleet([idFlotaOf(user)], servicio, prestacion, prestacion?.idreg);
  return { isInvolved: isEditable || isReachable(user, servicio), isEditable, isAsignado: false };
}

const vehiclesOf = ({ prestaciones }: Servicio, prestacion?: Prestacion): readonly Prestacion[] =>
  prestaciones ?? (prestacion ? [prestacion] : []);

/** Asked for by the user, or for a company whose trips the user looks after. */
function isOwnTrip(user: TripUser, { idCliente, cliente }: Servicio): boolean {
  if (!cliente && !idCliente) return false;
  if (cliente?.idUser === user.idreg) return true;
  return user.clientes.some(
    (own) =>
      own.idreg === idCliente ||
      (!!own['esAdminEmpresa'] && !!own.idEmpresa && own.idEmpresa === cliente?.idEmpresa),
  );
}

function drivesIt(user: TripUser, servicio: Servicio, prestacion?: Prestacion): boolean {
  const own = user.proveedor?.idreg;
  const drives = ({ idProveedor, proveedor }: Prestacion) => (idProveedor ?? proveedor?.idreg) === own;
  if (!own) return false;
  return prestacion ? drives(prestacion) : vehiclesOf(servicio).some(drives);
}

/** The fleets whose trips somebody of the staff looks after. */
export const fleetsOf = (user: TripUser): readonly (number | null | undefined)[] =>
  user.isAdmin
    ? [idFlotaOf(user)]
    : (user.proveedor?.flotasOperadas ?? []).map(({ idFlota, flota }) => idFlota ?? flota?.idreg);

/** Whoever gave a vehicle to another fleet goes on seeing what becomes of it. */
export function hasHandedOn(user: TripUser, servicio: Servicio, prestacion?: Prestacion): boolean {
  const fleets = fleetsOf(user);
  return vehiclesOf(servicio, prestacion).some(({ colaboraciones = [] }) =>
    colaboraciones.some(({ idFlotaEmisora }) => !!idFlotaEmisora && fleets.includes(idFlotaEmisora)),
  );
}

/**
 * Where several fleets drive, each has its own vehicles: the trip as a whole is the client's own fleet's, which has one
 * that nobody handed to it.
 */
export function hasWholeTrip(user: TripUser, servicio: Servicio): boolean {
  if (user.isSuper) return true;
  const fleets = fleetsOf(user);
  const vehicles = vehiclesOf(servicio);
  const own = vehicles.filter((one) => servesFleet(fleets, servicio, one, one.idreg));
  return own.length === vehicles.length || own.some(({ colaboraciones }) => !colaboraciones?.length);
}

/** Given to one of the fleets, or driven by somebody who works for one; `idPrestacion` asks for that vehicle only. */
function servesFleet(
  fleets: readonly (number | null | undefined)[],
  servicio: Servicio,
  prestacion?: Prestacion,
  idPrestacion?: unknown,
): boolean {
  const isOurs = (idFlota: number | null | undefined) => !!idFlota && fleets.includes(idFlota);
  const isAssigned = servicio.flotasAsignadas?.some(
    (link) => isOurs(link.idFlota) && (idPrestacion === undefined || link.idPrestacion === idPrestacion),
  );
  const asked = prestacion && idPrestacion !== undefined ? [prestacion] : vehiclesOf(servicio, prestacion);
  return !!isAssigned || asked.some(({ proveedor }) => isOurs(proveedor?.empresa?.idFlota));
}

/** Seen though another fleet may serve it: the trip waits for anybody, or user or fleet brought it in. */
function isReachable(user: TripUser, servicio: Servicio): boolean {
  const { idCliente, cliente, estado } = servicio;
  const hasClient = !!cliente || !!idCliente;
  return (
    (hasClient && !cliente?.idReferido && estado === SERVICIO_PENDIENTE) ||
    hasOrdered(user, servicio) ||
    isReferredClient(user, { cliente })
  );
}

/** The client came with a referral code of the user's fleet. */
export const isReferredClient = (user: TripUser, { cliente }: Pick<Servicio, 'cliente'>): boolean =>
  !!cliente && user.isReferido(cliente.idReferido);

/** Whether the user's own driver record and vehicle meet what a vehicle of the trip requires. */
export function matchRequisitosPrestacion(
  user: TripUser,
  servicio: Servicio,
  prestacion: Prestacion,
): boolean {
  const driver = (user.proveedor ?? {}) as Record<string, unknown>;
  const car = (user.proveedor?.vehiculo ?? {}) as Record<string, unknown>;
  const either = (required: unknown, name: string) =>
    matchAtributos(required, driver[name]) || matchAtributos(required, car[name]);
  return (
    either(servicio.requisitosCliente, 'requisitosCliente') &&
    either(prestacion.requisitosPersona, 'requisitosPersona') &&
    matchAtributos(prestacion.requisitosVehiculo, car['atributosVehiculo']) &&
    matchAtributos(prestacion.requisitosConductor, driver['atributosConductor'])
  );
}

/** The signed-in user drives it. */
export const miPrestacion = (user: TripUser, { proveedor }: Pick<Prestacion, 'proveedor'>): boolean =>
  !!proveedor?.idUser && proveedor.idUser === user.idreg;
