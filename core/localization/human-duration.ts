import { timeOf } from '@core/util/timestamp';
import dayjs from 'dayjs';
import duration from 'dayjs/plugin/duration';
import relativeTime from 'dayjs/plugin/relativeTime';

dayjs.extend(duration);
dayjs.extend(relativeTime);

/** About how long, in the words of the current language: 372 seconds are "6 minutos". */
export const humanDuration = (seconds = 0): string => dayjs.duration(seconds, 'seconds').humanize();

/** The same between two moments. */
export const humanSpan = (from: string, until: string): string =>
  dayjs(timeOf(from)).from(timeOf(until), true);
