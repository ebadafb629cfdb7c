import { dayText, HOUR_MS, timeOf, twoDigits } from '../util/timestamp';
import { DIAS, FRANJA_HORARIA, TODO_EL_DIA } from '@core/constants/fleets';
import type { Flag } from './driver-state';

/** What says when a shift is worked: a weekly band of hours or one range of dates. */
export interface ShiftTimes extends Partial<Record<(typeof DIAS)[number], Flag>> {
  horario: number;
  /** "HH:mm", for a weekly band. */
  horaInicio?: string | null;
  horaFin?: string | null;
  /** "YYYY-MM-DD HH:mm", for a range of dates. */
  inicio?: string | null;
  final?: string | null;
}

const time = (text: string | null | undefined): [number, number] | null => {
  const match = /^(\d{1,2}):(\d{2})/.exec(text ?? '');
  return match && [Number(match[1]), Number(match[2])];
};

/** Some days from then, as a date of Greenwich. */
const dayFrom = (now: Date, days: number) => new Date(Date.parse(dayText(now)) + days * 24 * HOUR_MS);

const at = (day: Date, [hours, minutes]: [number, number]): number =>
  timeOf(`${day.toISOString().slice(0, 10)} ${twoDigits(hours)}:${twoDigits(minutes)}`);

function inBand(shift: ShiftTimes, now: Date): boolean {
  const [from, to] = [time(shift.horaInicio), time(shift.horaFin)];
  if (!from || !to) return false;
  // A band that ends at or before its start reaches into the next day, so yesterday's counts too.
  const overnight = to[0] * 60 + to[1] <= from[0] * 60 + from[1] ? 1 : 0;
  const moment = now.getTime();
  return [0, -1].some((offset) => {
    const day = dayFrom(now, offset);
    const isWorked = !!shift[DIAS[(day.getUTCDay() + 6) % 7]];
    return isWorked && at(day, from) <= moment && moment < at(dayFrom(now, offset + overnight), to);
  });
}

export function inShift(shifts: readonly ShiftTimes[] | null | undefined, now: Date): boolean {
  return (shifts ?? []).some((shift) => {
    if (shift.horario === FRANJA_HORARIA) return inBand(shift, now);
    if (shift.horario !== TODO_EL_DIA) return false;
    return timeOf(shift.inicio) <= now.getTime() && now.getTime() < timeOf(shift.final);
  });
}
