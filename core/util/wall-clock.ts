import dayjs, { type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat';
import utc from 'dayjs/plugin/utc';
import { serverClock } from './server-clock';
import { getLocalISOString } from './text';
import { secondText, timeOf } from './timestamp';

dayjs.extend(customParseFormat);
dayjs.extend(utc);

/**
 * A date and a time as they stand on a wall: no time zone, and no day of 23 or 25 hours. For reckoning by the calendar,
 * and for writing what is stored; how long something takes, `timeOf` knows.
 */
export type Moment = Dayjs;

const WALL = 'YYYY-MM-DDTHH:mm:ss';
const HAS_OFFSET = /(Z|[+-]\d\d:?\d\d)$/;

export const now = (): Moment => dayjs.utc(serverClock.at());

const NEAR = 31;

/** Further away than a month, an appointment is written with its day of the week: a wrong month is seen at once. */
export const isFarOff = (moment: Moment): boolean => Math.abs(moment.diff(now(), 'day')) > NEAR;

/** A text in a format of one's own; not valid when it can't be read. A time without a date is today's. */
export const readMoment = (text: string, format: string): Moment => dayjs.utc(text, format);

/** An ISO text, or a moment of the world, as it stands on the back-end's wall. */
export function momentOf(given: string | number | Date): Moment {
  const isWritten = typeof given === 'string' && !HAS_OFFSET.test(given);
  return dayjs.utc(isWritten ? given : secondText(new Date(given)));
}

/** An ISO text as `isoOf` writes it. */
export const asWritten = (iso: string): Moment => dayjs.utc(iso.slice(0, WALL.length));

const momentTime = (moment: Moment): Date => new Date(timeOf(moment.format(WALL)));

/** The moment as ISO text, with the distance from Greenwich that holds there at that time. */
export const isoOf = (moment: Moment): string =>
  moment.format(WALL) + getLocalISOString(momentTime(moment)).slice(-'+00:00'.length);

/** The same, but where the clocks leave an hour out: no clock ever shows 02:30 then, but 03:30. */
export const existing = (moment: Moment): Moment => momentOf(momentTime(moment));

export const joined = (date: Moment, time: Moment): Moment =>
  date.hour(time.hour()).minute(time.minute()).second(time.second());
