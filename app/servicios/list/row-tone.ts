import { type JsonFieldDefinition, sortDefinitions } from '@core/controls/json-fields/json-field';
import {
  IMPORTE_PRECIO_CERRADO,
  IMPORTE_PRESUPUESTO,
  IMPORTE_TARIFA,
  PRESTACION_ACEPTADA,
  SERVICIO_CANCELADO_USUARIO,
  SERVICIO_EN_CAMINO,
  SERVICIO_REALIZADO,
} from '@core/constants/trips';
import { PRESUPUESTO_ACEPTADO } from '@core/constants/quotes';
import type { RowTone } from '@core/pages/list/list-view';
import { isOfStaff, type TripContext, type TripUser } from '../reglas/context';
import {
  canVerDestinoRow,
  isAsignada,
  mayCallDriver,
  mayCallPassenger,
  realizandoServicio,
  servicioEnCamino,
} from '../reglas/display';
import { isAnnulled, paysLater } from '../reglas/payments';
import { isLate } from '../reglas/times';
import type { AtributosValues, PrestacionRow } from '../servicio.model';

/** A trip whose hour has passed: somebody is on the way at least, or nobody is. */
export type Lateness = 'late' | 'missed';

export function lateness({ now }: TripContext, row: PrestacionRow): Lateness | undefined {
  const { servicio } = row;
  if (isAnnulled(row) || !isLate(servicio, now)) return undefined;
  return servicio.estado >= SERVICIO_EN_CAMINO ? 'late' : 'missed';
}

/** The driver's answer counts for more than where the trip stands. */
export function rowTone({ user }: TripContext, row: PrestacionRow): RowTone | undefined {
  if (isAnnulled(row)) return undefined;
  if (isAsignada(user, row)) return 'waiting';
  if (realizandoServicio(row)) return 'busy';
  if (servicioEnCamino(row)) return 'coming';
  return row.servicio.estado === SERVICIO_REALIZADO ? 'done' : undefined;
}

/** Accepted by a driver who has gone home since. */
export const isDriverOut = (row: PrestacionRow): boolean =>
  !!row.proveedor?.fueraServicio && row.estado === PRESTACION_ACEPTADA && !isCancelledRow(row);

/** The trip, or this vehicle of it. */
export const isCancelledRow = (row: PrestacionRow): boolean =>
  row.servicio.estado >= SERVICIO_CANCELADO_USUARIO || isAnnulled(row);

/** How the amount came about, where that is worth a mark. The three exclude each other. */
export function priceMark(
  user: TripUser,
  row: PrestacionRow,
): 'cerrado' | 'abonado' | 'presupuesto' | undefined {
  switch (row.tipoImporte) {
    case IMPORTE_PRECIO_CERRADO:
      return isOfStaff(user) ? 'cerrado' : undefined;
    case IMPORTE_TARIFA:
      return 'abonado';
    case IMPORTE_PRESUPUESTO:
      return row.detallePresupuesto?.presupuesto?.estado === PRESUPUESTO_ACEPTADO ? undefined : 'presupuesto';
    default:
      return undefined;
  }
}

export const showsPayment = ({ pagada, servicio }: PrestacionRow): boolean =>
  !!pagada || paysLater(servicio.cliente);

/** "48131-2": the second vehicle of the trip. */
export function tripNumber({ servicio, numVehiculo }: PrestacionRow): string {
  return Number(servicio.numVehiculos) > 1 ? `${servicio.idreg}-${numVehiculo}` : String(servicio.idreg);
}

/** Something that is asked of vehicle, driver or company for this trip. */
export interface Need {
  key: string;
  icon?: string;
  label: string;
  /** Of what is counted or named. */
  value?: string;
}

const TICKED = new Set<unknown>([true, 1, '1', 'true']);

/** What the values ask for. What nobody filled in, and a number of 0, ask for nothing. */
export function needsOf(
  values: AtributosValues | null | undefined,
  definitions: readonly JsonFieldDefinition[],
): Need[] {
  if (!values) return [];
  return sortDefinitions(definitions).flatMap(({ key, label, icon, type }): Need[] => {
    const value = values[key];
    const isAsked = type === 'boolean' ? TICKED.has(value) : !!value && value !== '0';
    if (!isAsked) return [];
    return [{ key, icon: icon?.name, label, value: type === 'boolean' ? undefined : String(value) }];
  });
}

/** A line below the row that can say why a search found it: each text is shown where it matches. */
export interface Hint {
  icon: string;
  /** A short name, which goes before the others. */
  code?: string | null;
  texts: readonly (string | null | undefined)[];
}

type Person = { nombre_apellidos?: string; telefono?: unknown; email?: unknown } | null | undefined;

export function hintsOf(user: TripUser, row: PrestacionRow): Hint[] {
  const { servicio, proveedor, vehiculo, pasajeros = [] } = row;
  const { cliente, recogidaUbicacion, destinoUbicacion } = servicio;
  const person = (one: Person, isReachable = mayCallPassenger(user)) =>
    [one?.nombre_apellidos, ...(isReachable ? [one?.telefono, one?.email] : [])] as string[];
  const hints: Hint[] = [
    { icon: 'person', texts: person(cliente?.user) },
    ...pasajeros.map(({ persona }) => ({ icon: 'person', texts: person(persona) })),
    { icon: 'business', code: cliente?.empresa?.codigo, texts: [cliente?.empresa?.razonSocial] },
    { icon: 'location', texts: [recogidaUbicacion?.direccion] },
    { icon: 'flag', texts: canVerDestinoRow(user, row) ? [destinoUbicacion?.direccion] : [] },
    {
      icon: 'assets/icon/conductor.svg',
      code: proveedor?.alias,
      texts: person(proveedor?.user, mayCallDriver(user)),
    },
    { icon: 'car-sport', texts: [vehiculo?.matricula] },
  ];
  return hints
    .map((hint) => ({ ...hint, texts: hint.texts.filter(Boolean) }))
    .filter(({ code, texts }) => code || texts.length);
}
