import {
  TIPO_UBICACION_DIRECCION,
  TIPO_UBICACION_POBLACION,
  TIPO_UBICACION_ZONA,
} from '@core/constants/places';
import { DIAS, TODO_EL_DIA } from '@core/constants/fleets';
import { NEW } from '@core/entity/entity-schema';
import type { FieldRule } from '@core/pages/detail/field-rules';
import { type End, ENDS, type Horario, type PrecioTarifa, type Tarifa } from './tarifa.model';

/** A whole day has no hours of its own. */
export const wholeDay = <Row extends Horario>(row: Row): Row =>
  row.horario === TODO_EL_DIA ? { ...row, horaInicio: '00:00', horaFin: '00:00' } : row;

/** There is a day on which its prices hold. */
export const everHolds = (tarifa: Partial<Tarifa>): boolean =>
  !!tarifa.usarEnFestivos || DIAS.some((dia) => tarifa[dia]);

const KINDS = {
  Poblacion: TIPO_UBICACION_POBLACION,
  Zona: TIPO_UBICACION_ZONA,
  Ubicacion: TIPO_UBICACION_DIRECCION,
};
export type Place = keyof typeof KINDS;
export const PLACES = Object.keys(KINDS) as Place[];

/** The control that holds the key of a place at one end of the trip. */
export const placeKey = (end: End, place: Place) => `${end}Id${place}` as const;

const isPlaceOf = (place: Place, tipo: unknown): boolean => KINDS[place] === tipo;

export interface PrecioSituation {
  row: PrecioTarifa;
  ofEmpresa: boolean;
  /** Prices from town to town, as they once were. */
  usesTowns: boolean;
}

/** Each end needs the place of its kind, and no other. */
const places = ENDS.flatMap((end) =>
  PLACES.map((place): [string, FieldRule<PrecioSituation>] => {
    const shown = ({ row, usesTowns }: PrecioSituation) =>
      isPlaceOf(place, row[`${end}Tipo`]) && (place !== 'Poblacion' || usesTowns);
    return [placeKey(end, place), { shown, required: true }];
  }),
);
export const PRECIO: Record<string, FieldRule<PrecioSituation>> = {
  ...Object.fromEntries(places),
  comisionCliente: { shown: (of) => of.ofEmpresa },
};

/** A stored price says what its ends are by the keys that it has. */
export function endKind(row: PrecioTarifa, end: End): number {
  return KINDS[placeOf(row, end)];
}

const placeOf = (row: PrecioTarifa, end: End): Place =>
  PLACES.find((place) => row[placeKey(end, place)]) ?? 'Ubicacion';

/** How a price's end is called: by the place that it has, or by the one of a kind. */
export function endText(row: PrecioTarifa, end: End, place = placeOf(row, end)): string {
  if (place === 'Poblacion') return row[`${end}Poblacion`]?.locality ?? '';
  if (place === 'Zona') return row[`${end}Zona`]?.descripcion ?? '';
  const ubicacion = row[`${end}Ubicacion`];
  return ubicacion?.descripcion || ubicacion?.direccion || '';
}

/** Each end keeps the key of its kind alone. A place that is still to be stored travels along whole. */
export function priceToSave(
  form: PrecioTarifa,
  shown: PrecioTarifa,
  owner: Pick<PrecioTarifa, 'idFlota' | 'idEmpresa'>,
): PrecioTarifa {
  const saved: PrecioTarifa = { ...form, ...owner };
  for (const end of ENDS) {
    const tipo = form[`${end}Tipo`];
    for (const place of PLACES) if (!isPlaceOf(place, tipo)) saved[placeKey(end, place)] = null;
    delete saved[`${end}Poblacion`];
    delete saved[`${end}Zona`];
    delete saved[`${end}Ubicacion`];
    delete saved[`${end}Tipo`];
    if (saved[`${end}IdUbicacion`] === NEW) saved[`${end}Ubicacion`] = shown[`${end}Ubicacion`];
  }
  return saved;
}
