import {
  CONDUCTOR_DISPONIBLE,
  CONDUCTOR_NO_DISPONIBLE,
  CONDUCTOR_OCUPADO,
  CONDUCTOR_PENDIENTE,
} from '@core/constants/drivers';
import { inShift, type ShiftTimes } from './shifts';

/** The one place that says what a driver's working state is, looks like and is called. */

/** The back-end sends flags as 1 and 0 or as true and false. */
export type Flag = boolean | number | null;

export interface EstadoConductor {
  /** Out of service: the other two say nothing then. */
  fueraServicio: Flag;
  fueraTurno: Flag;
  disponible: number;
}

/** The taxi's own device: a connected one with its roof light off carries a passenger. */
export interface EstadoDispositivo {
  dispositivoConectado: Flag;
  luzEncendida: Flag;
}

type State = Partial<EstadoConductor> | null | undefined;
type Device = Partial<EstadoDispositivo> | null | undefined;
type Translator = (key: string) => string;

/** The states a person may choose, in the order in which they are offered. */
export const ESTADOS_CONDUCTOR: readonly EstadoConductor[] = [
  { fueraServicio: false, fueraTurno: false, disponible: CONDUCTOR_DISPONIBLE },
  { fueraServicio: false, fueraTurno: false, disponible: CONDUCTOR_PENDIENTE },
  { fueraServicio: false, fueraTurno: false, disponible: CONDUCTOR_OCUPADO },
  { fueraServicio: false, fueraTurno: true, disponible: CONDUCTOR_DISPONIBLE },
  { fueraServicio: false, fueraTurno: true, disponible: CONDUCTOR_PENDIENTE },
  { fueraServicio: false, fueraTurno: true, disponible: CONDUCTOR_OCUPADO },
  { fueraServicio: true, fueraTurno: true, disponible: CONDUCTOR_NO_DISPONIBLE },
];

/** `missingCoords`: this very device has no position; kept by whoever publishes it. */
export const ownDriver = { missingCoords: false };

export function equals(a: State, b: State): boolean {
  return (
    !!a &&
    !!b &&
    a.disponible === b.disponible &&
    !!a.fueraServicio === !!b.fueraServicio &&
    !!a.fueraTurno === !!b.fueraTurno
  );
}

export function estadoIcon(state: State, missingCoords = false): string {
  if (!state) return '';
  if (state.fueraServicio) return 'assets/icon/conductor-en-turno.svg';
  const shift = state.fueraTurno ? 'fuera-turno' : 'en-turno';
  return `assets/icon/conductor-${shift}${missingCoords ? '-no-geo' : ''}.svg`;
}

const carriesPassenger = (device: Device) => !!device?.dispositivoConectado && !device.luzEncendida;

/** Name of a theme colour. */
export function estadoDisponibilidadColor(state: State, device?: Device): string {
  if (!state || state.fueraServicio) return 'medium';
  switch (state.disponible) {
    case CONDUCTOR_DISPONIBLE:
      return carriesPassenger(device) ? 'tertiary' : 'success';
    case CONDUCTOR_PENDIENTE:
      return 'warning';
    case CONDUCTOR_OCUPADO:
      return 'danger';
    default:
      return 'medium';
  }
}

/** Last part of the text's key under `estadoConductor`. */
export function estadoDisponibilidadLabel(state: State, device?: Device): string {
  if (!state || state.fueraServicio) return '';
  switch (state.disponible) {
    case CONDUCTOR_DISPONIBLE:
      return carriesPassenger(device) ? 'ocupado' : 'disponible';
    case CONDUCTOR_PENDIENTE:
      return 'pendiente';
    case CONDUCTOR_OCUPADO:
      return 'ocupado';
    default:
      return '';
  }
}

export function estadoLabel(state: State, device: Device, translate: Translator): string {
  if (!state) return '';
  if (state.fueraServicio) return translate('generic.fueraServicio');
  const shift = translate(`estadoConductor.${state.fueraTurno ? 'fueraTurno' : 'enTurno'}`);
  const availability = estadoDisponibilidadLabel(state, device) || 'noDisponible';
  return `${shift}, ${translate(`estadoConductor.${availability}`)}`;
}

/**
 * A driver with shifts stays within what they say now: a break has marked him as off shift. Only one without any moves in
 * and out by hand.
 */
export function estadosOfrecidos(
  own: { fueraTurno?: Flag; turnos?: readonly ShiftTimes[] | null } | null | undefined,
  now: Date,
): EstadoConductor[] {
  const isOff = own?.turnos?.length ? !inShift(own.turnos, now) : !!own?.fueraTurno;
  return ESTADOS_CONDUCTOR.filter(
    (state) =>
      state.fueraTurno === isOff || state.disponible === CONDUCTOR_NO_DISPONIBLE || own?.turnos?.length === 0,
  );
}

/** Whether `change` would move the driver to another state; a field it lacks stays as it is. */
export function changesState(current: State, change: Partial<EstadoConductor>): boolean {
  const flag = (name: 'fueraServicio' | 'fueraTurno') =>
    change[name] !== undefined && !!change[name] !== !!current?.[name];
  return (
    flag('fueraServicio') ||
    flag('fueraTurno') ||
    (change.disponible !== undefined && change.disponible !== current?.disponible)
  );
}
