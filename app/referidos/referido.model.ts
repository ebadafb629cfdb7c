import type { Flag } from '@core/auth/driver-state';
import type { EntityRow } from '@core/entity/entity-schema';

/** The link of a code to a fleet; one that is to be removed has its key negated. */
export interface ReferidoFlota extends EntityRow {
  idReferido?: number | 'new' | null;
  idFlota?: number | null;
  flota?: { idreg?: number; nombre?: string } | null;
}

/** What a fleet hands to its clients: whoever enters it belongs to that fleet. */
export interface Referido extends EntityRow {
  codigoReferido: string;
  /** Fractions of the fare. */
  comisionDerivacion: number;
  comisionLiberacion: number;
  /** Of one fleet alone. */
  exclusivo: Flag | boolean;
  autoDerivar: number;
  autoLiberar: number;
  referidosFlotas?: ReferidoFlota[];
}
