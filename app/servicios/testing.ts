/*
 * Builds users, contexts, vehicles and trips for tests, all set around one fixed moment. The
 * defaults fit together: the client record 500 of a sample client is the one on the trip, and
 * fleet 1 of the other users is the one the trip is given to. Overrides are spread in last, so
 * whatever a test passes replaces the default as it stands, without merging nested objects.
 */
import {
  ROLE_ADMIN,
  ROLE_CLIENTE,
  ROLE_COLABORADOR,
  ROLE_CONDUCTOR,
  ROLE_OPERADOR,
  ROLE_SUPER,
  ROLE_SUPERVISOR,
} from '@core/constants/roles';
import { minuteText } from '@core/util/timestamp';
import type { TripContext, TripSettings, TripUser } from './reglas/context';
import type { Prestacion, Servicio } from './servicio.model';

export const ROLES = {
  super: ROLE_SUPER,
  supervisor: ROLE_SUPERVISOR,
  operador: ROLE_OPERADOR,
  admin: ROLE_ADMIN,
  cliente: ROLE_CLIENTE,
  conductor: ROLE_CONDUCTOR,
  colaborador: ROLE_COLABORADOR,
};
export type RoleName = keyof typeof ROLES;

/** The present moment of all sample trips. */
export const NOW = new Date(2026, 6, 25, 10, 0);
/**
 * Counts from the fixed moment, not from the clock: 120 gives noon of 25 July 2026 in local time,
 * as months count from 0. Negative minutes lie in the past.
 */
export const inMinutes = (minutes: number): string => minuteText(new Date(NOW.getTime() + minutes * 60_000));

/**
 * hasPermission can't be passed in, because it is derived from the denied names.
 */
export interface UserOptions extends Partial<Omit<TripUser, 'hasPermission'>> {
  /** Held by default: everything. */
  denied?: readonly string[];
}

/** Somebody of fleet 1 (or who asks it for taxis), user 5 with the driver record 50 and the client record 500. */
export function sampleUser(role: RoleName, { denied = [], ...more }: UserOptions = {}): TripUser {
  const is = (name: RoleName) => role === name;
  return {
    idreg: 5,
    isSuper: is('super'),
    isSupervisor: is('supervisor'),
    isOperador: is('operador'),
    isAdmin: is('admin'),
    isCliente: is('cliente'),
    isConductor: is('conductor'),
    isColaborador: is('colaborador'),
    canFacturar: true,
    clientes: is('cliente') ? [{ idreg: 500 }] : [],
    proveedor: is('cliente')
      ? undefined
      : { idreg: 50, empresa: { idreg: 10, idFlota: 1 }, flotasOperadas: [{ idFlota: 1 }] },
    hasPermission: (name) => !denied.includes(name),
    // Only the referral id 1 counts as the user's own, unless a test passes another function.
    isReferido: (idReferido) => idReferido === 1,
    ...more,
  };
}

export const sampleContext = (user: TripUser, settings: TripSettings = {}, now = NOW): TripContext => ({
  user,
  settings,
  now,
});

export const sampleVehicle = (more: Partial<Prestacion> = {}): Prestacion => ({
  idreg: 7,
  idServicio: 70,
  numVehiculo: 1,
  estado: 0,
  tipoImporte: 1,
  tipoPasajero: 0,
  importe: 0,
  pagada: 0,
  ...more,
});

/** A booking for two hours from now, of client 500 and given to fleet 1, with one pending vehicle. */
export function sampleTrip(more: Partial<Servicio> = {}, ...vehicles: Partial<Prestacion>[]): Servicio {
  // Without vehicles, one empty override still yields one vehicle. Each takes the state of the
  // trip unless it brings its own: sampleTrip({ estado: 2 }, {}, { estado: 1 }) gives vehicles 7
  // and 8, numbered 1 and 2, in states 2 and 1.
  const prestaciones = (vehicles.length ? vehicles : [{}]).map((vehicle, index) =>
    sampleVehicle({ idreg: 7 + index, numVehiculo: index + 1, estado: more.estado ?? 0, ...vehicle }),
  );
  // Fleet assignments and the vehicle count come from the vehicles built above, so pass vehicles
  // as further arguments: a prestaciones list in the overrides leaves both unchanged.
  return {
    idreg: 70,
    tipo: 1,
    estado: 0,
    recogida: inMinutes(120),
    idCliente: 500,
    cliente: { idreg: 500, idUser: 5 },
    flotasAsignadas: prestaciones.map(({ idreg }) => ({ idFlota: 1, idPrestacion: idreg as number })),
    destinoIdUbicacion: 2,
    numVehiculos: prestaciones.length,
    notifications: [],
    prestaciones,
    ...more,
  };
}

/** Who drives a sample vehicle: by default the sample user. */
export const drivenBy = (idreg = 50, idUser = 5, idFlota = 1): Partial<Prestacion> => ({
  idProveedor: idreg,
  proveedor: { idreg, idUser, empresa: { idreg: 10, idFlota } },
});
