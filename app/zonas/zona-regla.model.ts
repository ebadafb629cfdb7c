import type { Flag } from '@core/auth/driver-state';
import type { EntityRow } from '@core/entity/entity-schema';
import type { SummarizedRegla } from './regla-resumen';

/** Which trips its fleet or driver takes, or doesn't: a kind of trip, from and to a zone or town. */
export interface ZonaRegla extends EntityRow, SummarizedRegla {
  activa?: Flag;
  /** The first one comes first among those of the same effect. */
  prioridad?: number | null;
  idFlota?: number | string | null;
  idProveedor?: number | string | null;
  /** A driver's rule is about the zones of the driver's fleet. */
  proveedor?: { empresa?: { idFlota?: number | null } | null } | null;
}

/** A record that has zone rules. */
export interface ReglasOwner extends EntityRow {
  zonasReglas?: ZonaRegla[] | null;
}

/** What the streams of `ZonasService` say of a rule, beside what they say of zones. */
export const ZONAS_REGLAS = 'zonasReglas';

/** The page of a rule hands it back with this; whoever takes it in says so. */
export interface ReglaReport {
  entity: typeof ZONAS_REGLAS;
  row: ZonaRegla;
  /** As it was when its page opened. */
  before?: ZonaRegla;
  taken?: boolean;
}
