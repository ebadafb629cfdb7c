import { serverClock } from '@core/util/server-clock';
import { fold } from '@core/util/text';
import type { Moment } from './wall-clock';

const YEARS_AHEAD = 20;
const HALF_A_YEAR = 183;

/** How the console's language writes a date. */
export interface DateWords {
  monthFirst: boolean;
  /** January first. */
  months: readonly string[];
  /** Words that say nothing more: "de", the days of the week. */
  others: readonly string[];
}

/**
 * The date that a person typed: "20", "20/3", "2003", "20.3.26", "20032026", "20 de marzo", "2026-03-20". What is
 * missing comes from `near`, the date one typed it over; of a date long past without its year, the next one is meant.
 * Nothing when it can't be read.
 */
export function readDate(text: string, near: Moment, words: DateWords): Moment | undefined {
  if (text.includes(':')) return undefined;
  const parts = fold(text).match(/\d+|[a-z]+/g) ?? [];
  const numbers = parts.filter((part) => /\d/.test(part));
  let month: number | undefined;
  for (const word of parts.filter((part) => /[a-z]/.test(part))) {
    const found = words.months.findIndex((name) => word.length > 2 && fold(name).startsWith(word));
    if (found >= 0 && month === undefined) month = found + 1;
    else if (!words.others.some((other) => fold(other).startsWith(word))) return undefined;
  }
  const [day, written, year] = inOrder(numbers, words.monthFirst, month);
  if (!day || numbers.length > 3 || (written !== undefined && month !== undefined)) return undefined;
  return dateOf(Number(day), month ?? (written === undefined ? undefined : Number(written)), year, near);
}

type Parts = [day?: string, month?: string, year?: string];

function inOrder(numbers: string[], monthFirst: boolean, month?: number): Parts {
  const [first = '', second, third] = numbers;
  if (month !== undefined) return [first, undefined, second];
  const turn = (a: string, b: string | undefined, year?: string): Parts =>
    monthFirst && b !== undefined ? [b, a, year] : [a, b, year];
  if (numbers.length > 1) return first.length === 4 ? [third, second, first] : turn(first, second, third);
  if (first.length <= 2) return [first];
  // Without marks: two figures each for day and month, then the year.
  return /^(\d{4}|\d{6}|\d{8})$/.test(first)
    ? turn(first.slice(0, 2), first.slice(2, 4), first.slice(4) || undefined)
    : [];
}

function dateOf(
  day: number,
  month: number | undefined,
  year: string | undefined,
  near: Moment,
): Moment | undefined {
  if (year !== undefined && !/^(\d\d|\d{4})$/.test(year)) return undefined;
  const date = near
    .date(1)
    .year(year === undefined ? near.year() : fullYear(Number(year)))
    .month((month ?? near.month() + 1) - 1)
    .date(day);
  if (date.date() !== day || (month !== undefined && date.month() !== month - 1)) return undefined;
  const isLongPast = year === undefined && month !== undefined && near.diff(date, 'day') > HALF_A_YEAR;
  return isLongPast ? dateOf(day, month, String(near.year() + 1), near) : date;
}

/** "26" is 2026, "75" is 1975. */
function fullYear(year: number): number {
  if (year > 99) return year;
  const thisYear = serverClock.now().getFullYear();
  const full = thisYear - (thisYear % 100) + year;
  return full > thisYear + YEARS_AHEAD ? full - 100 : full;
}

export interface Time {
  hour: number;
  minute: number;
}

/** "18:10", "18h", "6 pm", and figures that are no date where a time is asked for as well. */
const HOUR = /^(\d{3,4}|\d{1,2}(:\d*| ?h ?\d*)( ?[ap]\.?m?\.?)?|\d{1,2} ?[ap]\.?m\.?)$/i;
const FIGURES = /^[\d./-]+$/;

/**
 * What a person typed where a date and a time are asked for: "18:10" and "1810" are an hour, "20", "20/3" and "20032026"
 * a date, "2 1830" both.
 */
export function readDateOrTime(
  text: string,
  near: Moment,
  words: DateWords,
): { date?: Moment; time?: Time } | undefined {
  const typed = text.trim();
  if (HOUR.test(typed)) {
    const time = readTime(typed);
    return time && { time };
  }
  const [, first = typed, last = ''] = /^(.*\S)\s+(\S+)$/.exec(typed) ?? [];
  // Behind a month in words four figures are a year.
  const hasHour = HOUR.test(last) && (!/^\d+$/.test(last) || FIGURES.test(first));
  const day = hasHour ? first : typed;
  const date = /^\d{3,4}$/.test(day) ? undefined : readDate(day, near, words);
  const time = hasHour ? readTime(last) : undefined;
  return date && (time || !hasHour) ? { date, time } : undefined;
}

/** The time that a person typed: "9", "930", "1030", "10:30", "10.30", "10h30", "3 pm". */
export function readTime(text: string): Time | undefined {
  const [, hours, minutes = '0', half] =
    /^(\d{1,2}?)(?:[:.,h ]?(\d\d))?h?\s*([ap])?\.?(?:m\.?)?$/i.exec(text.trim()) ?? [];
  if (hours === undefined) return undefined;
  const [hour, minute] = [Number(hours), Number(minutes)];
  if (minute > 59 || hour > 23 || (half && (hour < 1 || hour > 12))) return undefined;
  return { hour: half ? (hour % 12) + (/p/i.test(half) ? 12 : 0) : hour, minute };
}
