import {
  PRESTACION_ACEPTADA,
  SERVICIO_CANCELADO_ADMIN,
  SERVICIO_CANCELADO_USUARIO,
  SERVICIO_EN_CURSO,
} from '@core/constants/trips';
import { HOUR_MS, MINUTE_MS, minuteText, timeOf } from '@core/util/timestamp';
import type { Prestacion, Servicio } from '../servicio.model';
import type { TripContext, TripSettings } from './context';

const STEP_MS = 5 * MINUTE_MS;

/** Moves on to the next multiple of five minutes; a time on a multiple moves on, too. */
export function roundMinutes(time: Date | number): Date {
  return new Date((Math.floor(Number(time) / STEP_MS) + 1) * STEP_MS);
}

/** Seconds, where nobody knows how long the drive takes. */
const USUAL_RIDE_S = 3600;

/** The arrival after a drive of some seconds, as a trip keeps it. */
export const arrivalAfter = (recogida: string, seconds: number | null = USUAL_RIDE_S): string =>
  minuteText(roundMinutes(timeOf(recogida) + (seconds || USUAL_RIDE_S) * 1000));

/** The same where nobody knows how long it takes: it lies as far from the new pickup as from the old one. */
export const arrivalMoved = (llegada: string, from: string, to: string): string =>
  minuteText(new Date(timeOf(llegada) + timeOf(to) - timeOf(from)));

/** A missing value has the default's meaning; 0 only where it counts as missing. */
function setting(value: number | string | null | undefined, fallback: number, zeroCounts = true): number {
  const number = value === null || value === undefined || value === '' ? NaN : Number(value);
  return Number.isNaN(number) || (!zeroCounts && number === 0) ? fallback : number;
}

/** Minutes before the pickup until which a client may cancel. */
export const umbralCancelacion = ({ booking }: TripSettings): number =>
  setting(booking?.minutosUmbralCancelacion, 60);
/** The same where cancelling costs: there a threshold of 0 is none. */
const umbralPenalizacion = ({ booking }: TripSettings): number =>
  setting(booking?.minutosUmbralCancelacion, 60, false);
/** Hours during which a driver payment can be annulled. */
export const horasUmbralAnularPago = ({ booking }: TripSettings): number =>
  setting(booking?.horasUmbralAnularPago, 24, false);
/** Minutes from now that a client's booking has to lie ahead. */
export const umbralCreacionReserva = ({ booking }: TripSettings): number =>
  setting(booking?.minutosUmbralCreacion, 60, false);

type Pickup = Pick<Servicio, 'recogida'>;

const isBefore = ({ now }: TripContext, { recogida }: Pickup, minutes: number) =>
  now.getTime() < timeOf(recogida) - minutes * MINUTE_MS;
const isWithin = ({ now }: TripContext, { recogida }: Pickup, minutes: number) =>
  now.getTime() > timeOf(recogida) - minutes * MINUTE_MS;

export const validUmbralCancelacion = (context: TripContext, servicio: Pickup): boolean =>
  isBefore(context, servicio, umbralCancelacion(context.settings));
/** Cancelling now costs nothing. */
export const cancelsInTime = (context: TripContext, servicio: Pickup): boolean =>
  isBefore(context, servicio, umbralPenalizacion(context.settings));

export function validUmbraEnCamino(
  context: TripContext,
  servicio: Pickup,
  { vehiculo }: Prestacion,
): boolean {
  const minutes = vehiculo?.empresa?.flota?.flotasConfig?.minutosUmbralMostrarEnCamino;
  return isWithin(context, servicio, setting(minutes, 30));
}

export const validUmbralLlegando = (context: TripContext, servicio: Pickup): boolean =>
  isWithin(context, servicio, setting(context.settings.tracking?.preTracking?.llegando?.minutos, 30));

/** Accepted, and its driver has still time until setting off. */
export const isForLater = (context: TripContext, servicio: Pickup, prestacion: Prestacion): boolean =>
  prestacion.estado === PRESTACION_ACEPTADA &&
  !validUmbraEnCamino(context, servicio, prestacion) &&
  !validUmbralLlegando(context, servicio);

export const isRecent = (created: string, hours: number, now: Date): boolean =>
  timeOf(created) + hours * HOUR_MS > now.getTime();

/** Of what a trip tells, the newest of some kinds; those of one second follow each other by their keys. */
export const latestOf = (
  notifications: Servicio['notifications'] = [],
  ...types: readonly number[]
): NonNullable<Servicio['notifications']>[number] | undefined =>
  notifications
    .filter(({ idNotificationType }) => types.includes(idNotificationType))
    .sort((a, b) => a.created.localeCompare(b.created) || Number(a.idreg) - Number(b.idreg))
    .at(-1);

/** A trip that should have begun: nobody is in the taxi though the pickup has passed, or is unknown. */
export function isLate(
  servicio: Pick<Servicio, 'recogida' | 'estado'> | null | undefined,
  now: Date,
): boolean {
  if (!servicio || servicio.estado >= SERVICIO_EN_CURSO) return false;
  const pickup = timeOf(servicio.recogida);
  return Number.isNaN(pickup) || pickup < now.getTime();
}

/** The earliest pickup that may be chosen: staff, and trips under way, have no limit. */
export function minDate(
  context: TripContext,
  servicio: Pick<Servicio, 'idreg' | 'estado'>,
): Date | undefined {
  const { user, now, settings } = context;
  if (user.isAdmin || user.isSuper || user.isSupervisor || user.isOperador) return undefined;
  if (servicio.idreg !== 'new' && servicio.estado >= SERVICIO_EN_CURSO) return undefined;
  return roundMinutes(now.getTime() + umbralCreacionReserva(settings) * MINUTE_MS);
}

/** The latest pickup that may be chosen: a year from now. */
export function maxDate({ now }: TripContext): Date {
  const date = new Date(now);
  date.setFullYear(date.getFullYear() + 1);
  return roundMinutes(date);
}

export const isCancelled = ({ estado }: { estado: number }): boolean =>
  estado === SERVICIO_CANCELADO_USUARIO || estado === SERVICIO_CANCELADO_ADMIN;
