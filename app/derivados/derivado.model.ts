import type { Flag } from '@core/auth/driver-state';
import type { EntityRow } from '@core/entity/entity-schema';

interface NamedFleet {
  idreg?: number;
  nombre: string;
}

/** To whom a fleet hands trips on, and how the two share what there is to share. */
export interface Derivado extends EntityRow {
  idFlotaEmisora: number | null;
  idFlotaReceptora: number | null;
  /** The giver's part, from 0 to 1. */
  comision: number;
  automatica: Flag | boolean;
  flotaEmisora?: NamedFleet | null;
  flotaReceptora?: NamedFleet | null;
}

export interface DerivadoRow extends Derivado {
  /** What the other fleet is to the one that looks. */
  tipo?: 'emisora' | 'receptora';
  /** The other fleet's name. */
  flota?: string;
}
