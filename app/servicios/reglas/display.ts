import { ALERTA_SERVICIO_LLEGANDO } from '@core/constants/notifications';
import {
  PASAJERO_ANONIMO,
  PASAJERO_CLIENTE,
  PASAJERO_PERSONA,
  PRESTACION_ASIGNADA,
  PRESTACION_EN_CURSO,
  PRESTACION_EN_CAMINO,
  PRESTACION_ESPERANDO,
  PRESTACION_LLEGANDO,
  SERVICIO_ASIGNADO,
  SERVICIO_EN_CAMINO,
  SERVICIO_ESPERANDO,
  SERVICIO_REALIZADO,
  TIPO_SERVICIO_CALLE,
  TIPO_SERVICIO_PARADA,
  TIPO_SERVICIO_RESERVA,
  TIPO_SERVICIO_SOLICITUD,
} from '@core/constants/trips';
import { readJson } from '@core/util/json';
import { fullName } from '@core/util/text';
import type {
  Prestacion,
  PrestacionRow,
  Servicio,
  TripCliente,
  TripPerson,
  Ubicacion,
} from '../servicio.model';
import { isOfStaff, type TripUser } from './context';
import { availablePasajeros } from './prices';
import { latestOf } from './times';

/** The person, or the company that books. */
export const clienteName = (cliente: TripCliente | null | undefined): string =>
  fullName(cliente?.user) || cliente?.empresa?.razonSocial || '';

/** Fleets and call centers call a town by its short name. */
export function aliasLocality(user: TripUser, ubicacion: Ubicacion | null | undefined): string | undefined {
  const town = ubicacion?.poblacion;
  return (isOfStaff(user) && town?.aliasLocality) || town?.locality;
}

/** A driver learns where a trip goes once it is his, or may always know. */
export function canVerDestino(user: TripUser, { estado, prestaciones = [] }: Servicio): boolean {
  const own = user.proveedor?.idreg;
  return (
    !user.isConductor ||
    estado >= SERVICIO_ASIGNADO ||
    (!!own && prestaciones.some(({ idProveedor }) => idProveedor === own)) ||
    user.hasPermission('servicios.verDestino')
  );
}

/** The same for a row of the trips list. */
export const canVerDestinoRow = (user: TripUser, { estado }: Pick<Prestacion, 'estado'>): boolean =>
  !user.isConductor || estado >= PRESTACION_ASIGNADA || user.hasPermission('servicios.verDestino');

/** Drivers and collaborators learn a passenger's number only where they may ring; clients their driver's. */
export const mayCallPassenger = (user: TripUser): boolean =>
  !(user.isConductor || user.isColaborador) || user.hasPermission('servicios.conductorPuedeLlamarAlPasajero');
export const mayCallDriver = (user: TripUser): boolean =>
  !user.isCliente || user.hasPermission('servicios.clientePuedeLlamarAlConductor');

const isStateBetween =
  (first: number, end: number) =>
  ({ servicio }: PrestacionRow) =>
    servicio.estado >= first && servicio.estado < end;

/** Its taxi has set off, and nobody is in it yet. */
export const isComing = ({ estado }: Prestacion): boolean =>
  estado >= PRESTACION_EN_CAMINO && estado <= PRESTACION_ESPERANDO;

export const servicioEnCamino = isStateBetween(SERVICIO_EN_CAMINO, SERVICIO_ESPERANDO);
export const realizandoServicio = isStateBetween(SERVICIO_ESPERANDO, SERVICIO_REALIZADO);
/** Given to a driver who has not answered yet; the client needn't know. */
export const isAsignada = (user: TripUser, { estado }: Pick<Prestacion, 'estado'>): boolean =>
  isOfStaff(user) && estado === PRESTACION_ASIGNADA;

/**
 * Who travels in the vehicle: the client, a named person, or somebody unknown ("anonymous"). Nothing when it was
 * never said.
 */
export function pasajeroOf(
  prestacion: Prestacion,
  { cliente }: Pick<Servicio, 'cliente'>,
): TripPerson | 'anonymous' | undefined {
  const { tipoPasajero } = prestacion;
  if (tipoPasajero === PASAJERO_CLIENTE) return cliente?.user ?? 'anonymous';
  if (tipoPasajero === PASAJERO_PERSONA) return availablePasajeros(prestacion)[0]?.persona ?? 'anonymous';
  return tipoPasajero === PASAJERO_ANONIMO ? 'anonymous' : undefined;
}

const TYPE_ICONS = new Map([
  [TIPO_SERVICIO_RESERVA, 'assets/icon/reserva.svg'],
  [TIPO_SERVICIO_SOLICITUD, 'assets/icon/taxi-solicitud3.svg'],
  [TIPO_SERVICIO_PARADA, 'assets/icon/parada-taxi.svg'],
  [TIPO_SERVICIO_CALLE, 'assets/icon/calle.svg'],
]);

/** Of one of the `tiposServicio`. */
export const servicioIcon = (tipo: number): string | undefined => TYPE_ICONS.get(tipo);

/** A flight number in its two parts; nothing unless letters are followed by digits. */
export function parseFlight(
  text: string | null | undefined,
): { carrier: string; number: string } | undefined {
  const [, carrier, number] = /^([a-z]+)(\d+)$/i.exec((text ?? '').replace(/\s/g, '')) ?? [];
  return carrier ? { carrier: carrier.toUpperCase(), number } : undefined;
}

/** The page of a flight on the flight-status site, for the day of the pickup. */
export function flightPath(trackingNum: string | null | undefined, recogida: string): string | undefined {
  const flight = parseFlight(trackingNum);
  const [year, month, date] = recogida.slice(0, 10).split('-').map(Number);
  return (
    flight && `/v2/flight-details/${flight.carrier}/${flight.number}?year=${year}&month=${month}&date=${date}`
  );
}

export interface Arrival {
  idPrestacion: number;
  /** When the driver said that he is arriving. */
  initial: string;
  /** Seconds that it was to take. */
  duration: number;
}

/** Of an arriving vehicle, what its countdown counts; nothing while that is unknown. */
export function arrivalOf({ notifications = [] }: Servicio, prestacion: Prestacion): Arrival | undefined {
  if (prestacion.estado !== PRESTACION_LLEGANDO) return undefined;
  // Another driver may have been on his way before.
  const told = latestOf(
    notifications.filter(({ idPrestacion }) => idPrestacion === prestacion.idreg),
    ALERTA_SERVICIO_LLEGANDO,
  );
  const duration = (readJson(told?.data) as { duration?: unknown } | null | undefined)?.duration;
  if (!told || typeof duration !== 'number') return undefined;
  return { idPrestacion: prestacion.idreg as number, initial: told.created, duration };
}

/** Who asked for the trip: somebody of the staff, or the client. */
export const creatorOf = ({ creador, cliente }: Servicio) => creador?.user ?? cliente?.user ?? undefined;

/** Whether the driver was in his shift; nothing before the ride. */
export const estadoConductorIcon = ({ estado, fueraTurno }: Prestacion): string | undefined =>
  estado < PRESTACION_EN_CURSO
    ? undefined
    : `assets/icon/conductor-${fueraTurno ? 'fuera-turno' : 'en-turno'}.svg`;

/** The taxi belongs to another company than its driver. */
export function vehiculoOtraEmpresa({ vehiculo, proveedor }: Prestacion): boolean {
  if (!vehiculo || !proveedor) return false;
  return vehiculo.idEmpresa
    ? vehiculo.idEmpresa !== proveedor.idEmpresa
    : !!proveedor.vehiculoPropio && !!proveedor.idEmpresa;
}
