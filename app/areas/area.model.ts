import type { EntityRow } from '@core/entity/entity-schema';

export interface AreaFlota extends EntityRow {
  idFlota: number;
  flota?: { nombre: string };
}

export interface AreaPoblacion extends EntityRow {
  idPoblacion: number;
  poblacion?: { locality: string; aliasLocality?: string };
}

/** A named group of towns to which fleets are linked. */
export interface Area extends EntityRow {
  nombre: string;
  precioCerrado: number | boolean;
  areasFlotas?: AreaFlota[];
  areasPoblaciones?: AreaPoblacion[];
}
