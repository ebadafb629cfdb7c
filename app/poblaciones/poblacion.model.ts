import type { EntityRow } from '@core/entity/entity-schema';

/** A town. The fields are named after the address components of the geocoder that they come from. */
export interface Poblacion extends EntityRow {
  locality: string;
  aliasLocality?: string | null;
  administrative_area_level_1?: string;
  administrative_area_level_2?: string;
  country?: string;
  lat?: number;
  lng?: number;
}
