import type { ReglasOwner } from '@app/zonas/zona-regla.model';
import type { EntityRow } from '@core/entity/entity-schema';

/** The box on which a fleet's maps open, in degrees. */
export interface MapBounds {
  north: number;
  south: number;
  east: number;
  west: number;
}

/** The unit that owns drivers, vehicles, zones, tariffs and trips. */
export interface Flota extends ReglasOwner {
  nombre: string;
  idEmpresa?: number | null;
  /** The fleet of one self-employed driver, who has no company. */
  singular?: boolean | number;
  /** Shares: 0.15 is 15 %. */
  comisionDerivacion?: number;
  comisionLiberacion?: number;
  /** JSON text as the back-end sends it; parsed in the list of all fleets. */
  mapBounds?: MapBounds | string | null;
  logo?: string;
  idFlotaConfig?: number;
  /** The company that owns the fleet. */
  empresa?: { razonSocial?: string; entidad?: number } | null;
  areasFlotas?: (EntityRow & { idArea: number; area?: { nombre: string } })[];
  referidosFlotas?: (EntityRow & { idReferido: number; referido?: { codigoReferido: string } })[];
}

/** Reads a fleet's box; text that is no JSON counts as none. */
export function parseMapBounds(bounds: Flota['mapBounds']): MapBounds | null {
  if (typeof bounds !== 'string') return bounds || null;
  try {
    return (JSON.parse(bounds) as MapBounds) || null;
  } catch {
    return null;
  }
}

/** Where the device remembers the address of the own pictures of a client's fleet. */
export const LOGO_KEY = 'logoFlota';
