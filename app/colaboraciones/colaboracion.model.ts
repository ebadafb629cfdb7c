import type { Prestacion, Servicio } from '@app/servicios/servicio.model';
import type { EntityRow } from '@core/entity/entity-schema';

interface NamedFleet {
  idreg?: number;
  nombre: string;
}

/** One hand of a vehicle's way: who gave it on, to whom, and what of the fare the giver keeps. Rates are fractions. */
export interface Colaboracion extends EntityRow {
  idPrestacion: number;
  idFlotaEmisora: number | null;
  idFlotaReceptora: number | null;
  /** `COLABORACION_DERIVACION` or `COLABORACION_LIBERACION`. */
  tipo: number;
  nivel: number;
  comision: number;
  /** What was still to be shared out when it was given on. */
  comisionFlotante: number;
  created?: string | null;
  flotaEmisora?: NamedFleet | null;
  flotaReceptora?: NamedFleet | null;
  prestacion?: (Prestacion & { servicio?: Servicio | null; total?: number }) | null;
  /** Of a record alone: all hands of the same vehicle, first hand first. */
  colaboraciones?: Colaboracion[];
}

export interface ColaboracionRow extends Colaboracion {
  mesCreacion?: string | null;
  /** Who got it, in words. */
  flota?: string;
}
