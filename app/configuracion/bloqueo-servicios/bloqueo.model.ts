import type { Flag } from '@core/auth/driver-state';
import type { EntityRow, NEW } from '@core/entity/entity-schema';
import { timeOf } from '@core/util/timestamp';

/** From one moment to another a fleet takes no trips of a kind. */
export interface PeriodoBloqueo {
  /** Negated once it has been removed: the next save deletes it. */
  idreg: number | typeof NEW;
  idFlota?: number | null;
  /** `TIPO_SERVICIO_RESERVA` or `TIPO_SERVICIO_SOLICITUD`. */
  tipo: number;
  /** "YYYY-MM-DD HH:mm" */
  inicio: string;
  final: string;
}

/** What a fleet takes at which hours; each half, and each kind of period, has a page of its own. */
export interface BloqueoDiario extends EntityRow {
  idFlota?: number | null;
  reservasActivo?: Flag;
  solicitudesActivo?: Flag;
  periodos?: PeriodoBloqueo[];
}

export const isValidPeriod = ({ inicio, final }: Pick<PeriodoBloqueo, 'inicio' | 'final'>): boolean =>
  timeOf(inicio) < timeOf(final);
