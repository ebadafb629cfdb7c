import { momentOf, type Moment } from '@core/util/wall-clock';

/** Allowed values, as comma-separated text or a list. */
export type Columns = string | number | number[] | undefined;

/** For `minuteValues`: nobody waits for 10:02. */
export const FIVE_MINUTES: Columns = Array.from({ length: 12 }, (_, step) => step * 5);

/** Which dates and times a page lets one choose. */
export interface OfferedDates {
  /** ISO 8601. */
  min?: string;
  max?: string;
  isDateEnabled?: (isoDate: string) => boolean;
  dayValues?: Columns;
  monthValues?: Columns;
  yearValues?: Columns;
  hourValues?: Columns;
  minuteValues?: Columns;
}

const DATE = 'YYYY-MM-DD';

function allows(columns: Columns, value: number): boolean {
  if (columns === undefined || columns === '') return true;
  return String(columns).split(',').map(Number).includes(value);
}

type Unit = 'day' | 'month' | 'year';

/** Whether any of it lies between the first and the last date. */
export function isInRange(
  moment: Moment,
  { min, max }: OfferedDates,
  unit: Unit | 'minute' = 'day',
): boolean {
  return !(min && moment.isBefore(momentOf(min), unit)) && !(max && moment.isAfter(momentOf(max), unit));
}

export function isDayOffered(day: Moment, offered: OfferedDates): boolean {
  return (
    isInRange(day, offered) &&
    allows(offered.dayValues, day.date()) &&
    allows(offered.monthValues, day.month() + 1) &&
    allows(offered.yearValues, day.year()) &&
    (offered.isDateEnabled?.(day.format(DATE)) ?? true)
  );
}

/** Any minute can be typed: the offered ones only say how far a step goes. */
export const isTimeOffered = (time: Moment, { hourValues }: OfferedDates): boolean =>
  allows(hourValues, time.hour());

/** The distance between the first two offered minutes: "0,5,10" steps by 5. */
export function stepMinutes(minuteValues: Columns): number {
  const [first, second] = String(minuteValues ?? '')
    .split(',')
    .map(Number);
  return second - first || 1;
}

const WEEKS = 6;

/** Six weeks, whatever the month: nothing below or above ever moves. */
export function weeksOf(month: Moment, firstDayOfWeek: number): Moment[][] {
  const first = month.date(1);
  const start = first.subtract((first.day() - firstDayOfWeek + 7) % 7, 'day');
  return Array.from({ length: WEEKS }, (_week, week) =>
    Array.from({ length: 7 }, (_day, day) => start.add(week * 7 + day, 'day')),
  );
}
