import type { Ubicacion } from '@app/mapas/direccion.model';
import type { Zona } from '@app/zonas/zona.model';
import type { EntityRow } from '@core/entity/entity-schema';

/** `tipo` of a point: where a trip is picked up, and where it arrives. */
export const PUNTO_RECOGIDA = 1;
export const PUNTO_LLEGADA = 2;

/** A fixed point of an airport, a station or a port. */
export interface ZonaUbicacion extends EntityRow {
  idZona: number;
  tipo: number;
  zona?: Omit<Zona, 'polygon'> | null;
  ubicacion?: Ubicacion | null;
}
