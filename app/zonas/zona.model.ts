import type { ZoneCategory } from '@app/mapas/map-toolbar.service';
import type { Flag } from '@core/auth/driver-state';
import {
  ZONA_AEROPUERTO,
  ZONA_BUS,
  ZONA_CUSTOM,
  ZONA_PARADA,
  ZONA_PUERTO,
  ZONA_TREN,
} from '@core/constants/places';
import type { EntityRow } from '@core/entity/entity-schema';

/** A named shape on the map: an airport, a station, a taxi stand, or whatever a fleet draws for its own work. */
export interface Zona extends EntityRow {
  idreg: number;
  /** Nothing for a zone of all fleets. */
  idFlota?: number | null;
  /** One of the `ZONA_` codes. */
  tipo: number;
  descripcion?: string | null;
  /** "POLYGON((lng lat,…))" */
  polygon?: string | null;
  /** "POINT(lng lat)", where its name or its pin stands. */
  labelPoint?: string | null;
  /** "#RRGGBB" */
  color?: string | null;
  activa?: Flag;
  /** Among the fleet's own zones: higher lies above and comes first. */
  zIndex?: number | null;
}

/** What is drawn and written of a zone; all else in it is the back-end's. */
export const DRAWN = ['descripcion', 'polygon', 'labelPoint', 'color'] as const;

export const isSameDrawing = (one: Zona, other: Zona): boolean =>
  one === other || DRAWN.every((field) => (one[field] ?? '') === (other[field] ?? ''));

/**
 * A zone that the back-end doesn't know yet has a key of its own until it is saved. It is far beyond any real one: should
 * it ever get out, nobody's zone is meant by it.
 */
export const FIRST_OWN_KEY = 2 ** 52;
export const isStored = ({ idreg }: Pick<Zona, 'idreg'>): boolean => Number(idreg) < FIRST_OWN_KEY;

/** What is sent of it: all, but no key that the back-end doesn't know. */
export function bodyOf(zona: Zona): Zona {
  const { idreg, ...fields } = zona;
  return isStored({ idreg }) ? zona : (fields as Zona);
}

export const hasName = ({ descripcion }: Pick<Zona, 'descripcion'>): boolean => !!descripcion?.trim();

const CATEGORIES = new Map<number, ZoneCategory>([
  [ZONA_AEROPUERTO, 'infrastructures'],
  [ZONA_TREN, 'infrastructures'],
  [ZONA_PUERTO, 'infrastructures'],
  [ZONA_BUS, 'infrastructures'],
  [ZONA_PARADA, 'stands'],
  [ZONA_CUSTOM, 'business'],
]);

/** By which of the map's switches a zone is shown. */
export const zoneCategory = (tipo: number): ZoneCategory | undefined => CATEGORIES.get(Number(tipo));

const ICONS = new Map<number, string>([
  [ZONA_AEROPUERTO, 'airplane'],
  [ZONA_TREN, 'train'],
  [ZONA_PUERTO, 'boat'],
  [ZONA_BUS, 'bus'],
  [ZONA_PARADA, 'assets/icon/parada-taxi.svg'],
  [ZONA_CUSTOM, 'assets/icon/zona.svg'],
]);

export const zonaTipoIcon = (tipo?: number | null): string | undefined =>
  tipo ? ICONS.get(Number(tipo)) : '';

const LABELS = new Map<number, string>([
  [ZONA_AEROPUERTO, 'zona.tipoAeropuerto'],
  [ZONA_TREN, 'zona.tipoTren'],
  [ZONA_PUERTO, 'zona.tipoPuerto'],
  [ZONA_BUS, 'zona.tipoBus'],
  [ZONA_PARADA, 'zona.tipoParada'],
  [ZONA_CUSTOM, 'zona.tipoCustom'],
]);

/** Translation key. */
export const zonaTipoLabel = (tipo?: number | null): string | undefined => LABELS.get(Number(tipo));
