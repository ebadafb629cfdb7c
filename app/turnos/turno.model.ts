import type { ShiftTimes } from '@core/auth/shifts';
import { FRANJA_HORARIA, TODO_EL_DIA } from '@core/constants/fleets';
import type { EntityRow } from '@core/entity/entity-schema';
import { fullName } from '@core/util/text';
import { type Moment, now as wallNow } from '@core/util/wall-clock';

/** When a driver works: the same hours on some days of every week, or from one moment to another. */
export interface Turno extends EntityRow, ShiftTimes {
  idProveedor?: number | null;
  descripcion?: string | null;
  proveedor?: {
    idUser?: number;
    user?: { nombre?: string; apellidos?: string } | null;
    empresa?: { idFlota?: number | null } | null;
  } | null;
}

export const isWeekly = ({ horario }: Pick<Turno, 'horario'>): boolean => horario === FRANJA_HORARIA;

export const conductorName = ({ proveedor }: Pick<Turno, 'proveedor'>): string => fullName(proveedor?.user);

/** The kind that a shift isn't of has times to offer, should it be changed: this hour and the next. */
export function withTimes(turno: Turno, now: Moment = wallNow()): Turno {
  const later = now.add(1, 'hour');
  return {
    ...turno,
    inicio: turno.inicio || now.format('YYYY-MM-DD HH:00'),
    final: turno.final || later.format('YYYY-MM-DD HH:00'),
    horaInicio: turno.horaInicio || now.format('HH:00'),
    horaFin: turno.horaFin || later.format('HH:00'),
  };
}

/** Only the times of its kind are stored. */
export const turnoToSave = (turno: Turno): Turno => ({
  ...turno,
  ...(turno.horario === TODO_EL_DIA ? { horaInicio: null, horaFin: null } : { inicio: null, final: null }),
});
