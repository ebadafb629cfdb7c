/** Dates and times as the back-end writes them: what the clock on its wall shows, without a time zone. */

const TIMESTAMP = /^(\d{4})-(\d\d)-(\d\d)(?:[ T](\d\d):(\d\d)(?::(\d\d))?)?/;

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
/** Clocks are changed at full or half hours. */
const SPAN_MS = HOUR_MS / 2;

let zone: Intl.DateTimeFormat | undefined;
/** How far the wall clock is ahead of Greenwich, for each half hour that was asked for. */
const known = new Map<number, number>();

/** Says where that wall is, such as "Europe/Madrid"; until then it is wherever this device is set to. */
export function keepTimeOf(timeZone: string | undefined): void {
  zone = timeZone ? new Intl.DateTimeFormat('en', { timeZone, timeZoneName: 'longOffset' }) : undefined;
  known.clear();
}

/** How far the wall clock is ahead of Greenwich, in milliseconds. */
export function aheadAt(date: Date): number {
  const moment = date.getTime();
  if (!zone || Number.isNaN(moment)) return -date.getTimezoneOffset() * MINUTE_MS;
  const span = Math.floor(moment / SPAN_MS);
  let ahead = known.get(span);
  if (ahead === undefined) {
    const [, sign, hours = 0, minutes = 0] = /GMT([+-])(\d\d):(\d\d)/.exec(zone.format(moment)) ?? [];
    ahead = (Number(hours) * HOUR_MS + Number(minutes) * MINUTE_MS) * (sign === '-' ? -1 : 1);
    known.set(span, ahead);
  }
  return ahead;
}

/**
 * The moments, in milliseconds, at which the wall clock shows this: two in the hour that comes twice. In the one that is
 * left out the clock goes on as before, so that 02:30 is half an hour after 01:59. None when the text names no time.
 */
export function timesOf(text: string | null | undefined): number[] {
  const parts = TIMESTAMP.exec(text ?? '');
  if (!parts) return [];
  const [year, month, day, hour = 0, minute = 0, second = 0] = parts
    .slice(1)
    .map((part) => Number(part ?? 0));
  const shown = Date.UTC(year, month - 1, day, hour, minute, second);
  const [before, after] = [shown - DAY_MS, shown + DAY_MS].map((time) => aheadAt(new Date(time)));
  if (before === after) return [shown - before];
  const times = [shown - before, shown - after].filter((time) => time + aheadAt(new Date(time)) === shown);
  return times.length ? times : [shown - before];
}

/** The moment that such a text names, in milliseconds; NaN when it names none. */
export const timeOf = (text: string | null | undefined): number => timesOf(text)[0] ?? NaN;

/** "7" as a clock shows it: "07". */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** What the wall clock shows at a moment, as fields of Greenwich. */
const shownAt = (date: Date): Date => new Date(date.getTime() + aheadAt(date));

/** "YYYY-MM-DD" */
export function dayText(date: Date): string {
  const shown = shownAt(date);
  return `${shown.getUTCFullYear()}-${twoDigits(shown.getUTCMonth() + 1)}-${twoDigits(shown.getUTCDate())}`;
}
/** "YYYY-MM-DD HH:mm" */
export function minuteText(date: Date): string {
  const shown = shownAt(date);
  return `${dayText(date)} ${twoDigits(shown.getUTCHours())}:${twoDigits(shown.getUTCMinutes())}`;
}
/** "YYYY-MM-DD HH:mm:ss" */
export const secondText = (date: Date): string =>
  `${minuteText(date)}:${twoDigits(shownAt(date).getUTCSeconds())}`;
