/** Dates and times as the back-end writes them: what the clock on the wall shows, without a time zone. */

const TIMESTAMP = /^(\d{4})-(\d\d)-(\d\d)(?:[ T](\d\d):(\d\d)(?::(\d\d))?)?/;

export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;

/** The moment that such a text names, in milliseconds; NaN when it names none. */
export function timeOf(text: string | null | undefined): number {
  const parts = TIMESTAMP.exec(text ?? '');
  if (!parts) return NaN;
  const [year, month, day, hour = 0, minute = 0, second = 0] = parts
    .slice(1)
    .map((part) => Number(part ?? 0));
  return new Date(year, month - 1, day, hour, minute, second).getTime();
}

/** "7" as a clock shows it: "07". */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** "YYYY-MM-DD" */
export const dayText = (date: Date): string =>
  `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
/** "YYYY-MM-DD HH:mm" */
export const minuteText = (date: Date): string =>
  `${dayText(date)} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
/** "YYYY-MM-DD HH:mm:ss" */
export const secondText = (date: Date): string => `${minuteText(date)}:${twoDigits(date.getSeconds())}`;
