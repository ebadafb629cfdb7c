import { NO_PAGADA } from '@core/constants/payments';
import { IMPORTE_TAXIMETRO, PASAJERO_PERSONA, PRESTACION_PENDIENTE } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { normalizePhoneNumber } from '@core/util/phone';
import { asRemoved, isKept } from '@core/util/rows';
import type { AtributosValues, Pasajero, Prestacion, TripCliente, TripPerson } from '../servicio.model';
import { passengerPays } from './payments';
import { availablePasajeros } from './prices';

/** What nothing has been agreed for yet: by meter. */
const UNPRICED: Partial<Prestacion> = {
  tipoImporte: IMPORTE_TAXIMETRO,
  importe: 0,
  propina: 0,
  tasas: 0,
  total: 0,
  comisionCliente: 0,
  descuento: 0,
  suplemento: 0,
};

/** Another client has agreed to nothing: neither to an amount nor to the former one's quote. */
export const forOtherCliente: Partial<Prestacion> = {
  ...UNPRICED,
  idDetallePresupuesto: null,
  detallePresupuesto: null,
};

export const newPrestacion = (idregNew: number, more: Partial<Prestacion> = {}): Prestacion => ({
  idreg: NEW,
  idServicio: NEW,
  idregNew,
  numVehiculo: 1,
  estado: PRESTACION_PENDIENTE,
  cobro: null,
  cargoPasajero: false,
  tipoPasajero: null,
  ...UNPRICED,
  pagada: NO_PAGADA,
  impedirFacturacionCliente: false,
  impedirFacturacionProveedor: false,
  derivada: false,
  liberada: false,
  pasajeros: [],
  detallesFactura: [],
  colaboraciones: [],
  ...more,
});

const own = (values?: AtributosValues | null): AtributosValues => ({ ...values, idreg: NEW });

/** What is asked of passenger, vehicle and driver, in records of its own. */
export const ownRequisitos = (needs: Partial<Prestacion>): Partial<Prestacion> => ({
  idRequisitosPersona: NEW,
  requisitosPersona: own(needs.requisitosPersona),
  idRequisitosVehiculo: NEW,
  requisitosVehiculo: own(needs.requisitosVehiculo),
  idRequisitosConductor: NEW,
  requisitosConductor: own(needs.requisitosConductor),
});

/** Somebody of a client's people; who pays for them is said there. */
export type Persona = TripPerson & { cargoPasajero?: unknown };

/** The links once nobody is to travel: stored ones are marked for removal. */
export const withoutPasajeros = ({ pasajeros = [] }: Pick<Prestacion, 'pasajeros'>): Pasajero[] =>
  pasajeros.flatMap((link) => (link.idreg === NEW ? [] : asRemoved(link)));

/** What changes of a vehicle when somebody else travels in it: the client, nobody known, or a person by name. */
export const travelsIn = (
  prestacion: Prestacion,
  cliente: TripCliente | null | undefined,
  tipoPasajero: number,
  persona?: Persona | null,
): Partial<Prestacion> => {
  const pasajeros = withoutPasajeros(prestacion);
  if (persona && tipoPasajero === PASAJERO_PERSONA)
    pasajeros.push({ idreg: NEW, idPersona: persona.idreg ? Number(persona.idreg) : NEW, persona });
  return { tipoPasajero, pasajeros, cargoPasajero: passengerPays(cliente, tipoPasajero, persona) };
};

/** Links to people whom nobody has stored yet. */
export const newcomers = (prestaciones: readonly Prestacion[] = []): Pasajero[] =>
  prestaciones.flatMap(({ pasajeros = [] }) => pasajeros.filter(({ idPersona }) => idPersona === NEW));

/** Whoever has the number travels in one of the vehicles. */
export function travelsCalled(prestaciones: readonly Prestacion[] = [], telefono?: string): boolean {
  const number = normalizePhoneNumber(telefono);
  const people = prestaciones.filter(isKept).flatMap(availablePasajeros);
  return !!number && people.some(({ persona }) => normalizePhoneNumber(persona?.telefono) === number);
}

/** Those who may still be chosen: nobody twice, and of a caller's phone only who has it. */
export function personasFilter(prestaciones: readonly Prestacion[] = [], telefono?: string): unknown {
  const chosen = prestaciones
    .filter(isKept)
    .flatMap((one) => availablePasajeros(one)[0]?.idPersona ?? [])
    .filter((id) => id !== NEW);
  const others = chosen.length ? [['idreg', 'not in', chosen]] : [];
  const called = telefono ? [['telefono', '=', telefono]] : [];
  if (!others.length) return called[0];
  return { AND: [...others, ...called] };
}
