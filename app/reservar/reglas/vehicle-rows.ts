import { hydrateAtributos, isDefaultAtributos, mergeAtributos } from '@app/atributos/reglas/atributos';
import { pasajeroOf } from '@app/servicios/reglas/display';
import { isOrdered } from '@app/servicios/reglas/involvement';
import { passengerPays } from '@app/servicios/reglas/payments';
import { availablePasajeros } from '@app/servicios/reglas/prices';
import { newPrestacion } from '@app/servicios/reglas/vehicles';
import type { Prestacion, Servicio, TripCliente, TripPerson } from '@app/servicios/servicio.model';
import { COBRO_PROVEEDOR } from '@core/constants/payments';
import { PASAJERO_ANONIMO, PASAJERO_CLIENTE, PRESTACION_EN_CURSO } from '@core/constants/trips';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { NEW } from '@core/entity/entity-schema';
import { differs } from '@core/pages/detail/pristine';
import { asRemoved, storedKey } from '@core/util/rows';

/** What tells a vehicle from the others on the screen, also while it isn't stored or is to be removed. */
export const vehicleKey = ({ idreg, idregNew }: Pick<Prestacion, 'idreg' | 'idregNew'>): string =>
  idreg === NEW ? `new ${idregNew}` : String(storedKey({ idreg }));

/** A driver's own vehicle, with the passenger already in it. */
export const ownPrestacion = (idregNew: number, idProveedor?: number, idVehiculo?: number | null) =>
  newPrestacion(idregNew, {
    idProveedor: idProveedor ?? null,
    idVehiculo: idVehiculo ?? null,
    estado: PRESTACION_EN_CURSO,
    cobro: COBRO_PROVEEDOR,
    tipoPasajero: PASAJERO_ANONIMO,
    cargoPasajero: passengerPays(null, PASAJERO_ANONIMO),
    valoracionConductor: 0,
  });

/** Without one of its vehicles; one that is stored stays, marked for removal. */
export function withoutPrestacion(prestaciones: readonly Prestacion[], removed: Prestacion): Prestacion[] {
  const key = vehicleKey(removed);
  return prestaciones.flatMap((one) => {
    if (vehicleKey(one) !== key) return one;
    return one.idreg === NEW ? [] : Object.assign(one, asRemoved(one));
  });
}

// Passengers

const NOBODY: TripPerson = {};

/** Who is shown as travelling; nothing while that was never said. Nobody is the client twice. */
export function travellerOf(
  vehicle: Prestacion,
  cliente: TripCliente | null | undefined,
  index: number,
): TripPerson | undefined {
  const traveller = pasajeroOf(vehicle, { cliente: index ? undefined : cliente });
  return traveller === 'anonymous' ? NOBODY : traveller;
}

export const hasPasajero = (vehicle: Prestacion, cliente?: TripCliente | null): boolean =>
  vehicle.tipoPasajero === PASAJERO_ANONIMO ||
  (vehicle.tipoPasajero === PASAJERO_CLIENTE && !!cliente?.user) ||
  availablePasajeros(vehicle).length > 0;

export interface PassengerTerms {
  isCliente: boolean;
  /** The user may leave passengers unnamed. */
  permitirAnonimo: boolean;
  /** Whoever opened the page wants them unnamed. */
  forceAnonimo: boolean;
}

/** Who travels in the first vehicle of a new trip; "persona" is to be asked for, "nadie" left as it is. */
export function firstPasajero(
  trip: Pick<Servicio, 'tipo' | 'cliente'>,
  { isCliente, permitirAnonimo, forceAnonimo }: PassengerTerms,
): 'anonimo' | 'cliente' | 'persona' | 'nadie' {
  if (forceAnonimo && permitirAnonimo) return 'anonimo';
  if (isCliente || trip.cliente?.user) return 'cliente';
  if (trip.cliente && permitirAnonimo) return 'anonimo';
  return isOrdered(trip) ? 'persona' : 'nadie';
}

// What is asked of driver, vehicle and passenger

type Definitions = readonly JsonFieldDefinition[];
export const REQUISITOS = ['Persona', 'Vehiculo', 'Conductor'] as const;
export type RequisitosDefinitions = Record<(typeof REQUISITOS)[number] | 'Cliente', Definitions>;

/** One record of what several ask for; a kind without definitions has none. */
export function createRequisitos(
  name: keyof RequisitosDefinitions,
  definitions: RequisitosDefinitions,
  sources: readonly unknown[],
): Record<string, unknown> {
  const defined = definitions[name];
  const values = defined.length
    ? hydrateAtributos({ ...mergeAtributos(sources), idreg: NEW }, defined)
    : undefined;
  return { [`requisitos${name}`]: values, [`idRequisitos${name}`]: values ? NEW : null };
}

/**
 * What a vehicle has to bring for this client's company and this person, if anybody is named, and besides what was ticked
 * for it.
 */
export function requisitosFor(
  definitions: RequisitosDefinitions,
  cliente?: TripCliente | null,
  persona?: TripPerson | null,
  ticked: Partial<Prestacion> = {},
): Partial<Prestacion> {
  const all = (name: string) => [ticked[name as keyof Prestacion], cliente?.empresa?.[name], persona?.[name]];
  return {
    ...createRequisitos('Persona', definitions, [ticked.requisitosPersona, persona?.['atributosPersona']]),
    ...createRequisitos('Vehiculo', definitions, all('requisitosVehiculo')),
    ...createRequisitos('Conductor', definitions, all('requisitosConductor')),
  };
}

/** What a vehicle has to bring: as it was worked out last, and what of it was ticked by hand. */
export interface VehicleNeeds {
  ticked: Partial<Prestacion>;
  all: Partial<Prestacion>;
}

/** What was ticked for a vehicle by hand until now, as far as it can still be asked for. */
export function tickedRequisitos(
  vehicle: Prestacion,
  definitions: RequisitosDefinitions,
  before?: VehicleNeeds,
): Partial<Prestacion> {
  const tickedOf = (name: (typeof REQUISITOS)[number]) => {
    const field = `requisitos${name}` as const;
    const [now, all, ticked] = [vehicle[field], before?.all[field], before?.ticked[field]];
    const isNew = (key: string) => differs(now?.[key] ?? null, all?.[key] ?? null);
    const keys = definitions[name].map(({ key }) => key).filter((key) => isNew(key) || key in (ticked ?? {}));
    return [field, Object.fromEntries(keys.map((key) => [key, (isNew(key) ? now : ticked)?.[key] ?? null]))];
  };
  return Object.fromEntries(REQUISITOS.map(tickedOf));
}

export const hasRequisitos = (prestacion: Prestacion): boolean =>
  REQUISITOS.some((name) => !isDefaultAtributos(prestacion[`requisitos${name}`]));
