import { serverClock } from '@core/util/server-clock';
import dayjs, { type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat';
import utc from 'dayjs/plugin/utc';

dayjs.extend(customParseFormat);
dayjs.extend(utc);

/**
 * A date and a time as they stand on a wall: no time zone, and no day of 23 or 25 hours. What was typed is what is
 * stored, on the day that the clocks change too.
 */
export type Moment = Dayjs;

const WALL = 'YYYY-MM-DDTHH:mm:ss';
const HAS_OFFSET = /(Z|[+-]\d\d:?\d\d)$/;

export const now = (): Moment => dayjs.utc(dayjs(serverClock.now()).format(WALL));

const NEAR = 31;

/** Further away than a month, an appointment is written with its day of the week: a wrong month is seen at once. */
export const isFarOff = (moment: Moment): boolean => Math.abs(moment.diff(now(), 'day')) > NEAR;

/** A text in a format of one's own; not valid when it can't be read. A time without a date is today's. */
export const readMoment = (text: string, format: string): Moment => dayjs.utc(text, format);

/** An ISO text, with or without its distance from Greenwich, as it stands on the wall here. */
export function momentOf(iso: string): Moment {
  return dayjs.utc(HAS_OFFSET.test(iso) ? dayjs(iso).format(WALL) : iso);
}

/** An ISO text as `isoOf` writes it. */
export const asWritten = (iso: string): Moment => dayjs.utc(iso.slice(0, WALL.length));

/** The moment as ISO text, with the distance from Greenwich that holds here at that time. */
export function isoOf(moment: Moment): string {
  const wall = moment.format(WALL);
  const local = dayjs(wall);
  // In the hour that is left out the clock still goes as before.
  const isLeftOut = local.format(WALL) !== wall;
  return wall + (isLeftOut ? local.subtract(1, 'hour') : local).format('Z');
}

export const joined = (date: Moment, time: Moment): Moment =>
  date.hour(time.hour()).minute(time.minute()).second(time.second());
