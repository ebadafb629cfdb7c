import { fold } from '@core/util/text';
import { type Moment, now } from '@core/util/wall-clock';

const YEARS_AHEAD = 20;
/** Years from now that are written out where four figures may be an hour. */
const YEARS_NEAR = 2;
/** Days. */
const HALF_A_YEAR = 183;
const HALF_A_MONTH = 15;
const A_MONTH = 31;
/** Hours. */
const HALF_A_DAY = 12;

/** Where a field's dates lie, seen from now: a pickup ahead, a birthday back. Others lie near the field's date. */
export type Looks = 'ahead' | 'back' | undefined;

/** How the console's language writes a date. */
export interface DateWords {
  monthFirst: boolean;
  /** January first. */
  months: readonly string[];
  /** Sunday first. */
  weekdays: readonly string[];
  /** Today, tomorrow and the day after. */
  soon: readonly string[];
  /** Words that say nothing more: "de". */
  others: readonly string[];
}

/** Which of the names a word begins, with three letters at least. */
function indexIn(names: readonly string[], word: string): number {
  const isMeant = (name: string) => fold(name).startsWith(word);
  // "demà" is not "demà passat".
  const exact = names.findIndex((name) => fold(name) === word);
  if (exact >= 0) return exact;
  const isClear = word.length > 2 && names.filter(isMeant).length === 1;
  return isClear ? names.findIndex(isMeant) : -1;
}

/**
 * The date that a person typed: "20", "20/3", "2003", "20.3.26", "20032026", "20 de marzo", "2026-03-20", "mañana",
 * "viernes". What is missing comes from `near`, the date one typed it over, and from where the field looks. Nothing when it
 * can't be read.
 */
export function readDate(text: string, near: Moment, words: DateWords, looks?: Looks): Moment | undefined {
  if (text.includes(':')) return undefined;
  const parts = fold(text).match(/\d+|[a-z]+/g) ?? [];
  const numbers = parts.filter((part) => /\d/.test(part));
  if (!numbers.length) return namedDay(parts.join(' '), words);
  const isInFigures = /\d[./-]\d/.test(text);
  let month: number | undefined;
  let weekday: number | undefined;
  // "mar. 5 ene" is a Tuesday: the month stands last.
  for (const word of parts.filter((part) => /[a-z]/.test(part)).reverse()) {
    const found = isInFigures || month !== undefined ? -1 : indexIn(words.months, word);
    const named = indexIn(words.weekdays, word);
    if (found >= 0) month = found + 1;
    else if (named >= 0) weekday = named;
    else if (!words.others.some((other) => fold(other).startsWith(word))) return undefined;
  }
  const [day, written, year] = inOrder(numbers, words.monthFirst, month);
  if (!day || numbers.length > 3 || (written !== undefined && month !== undefined)) return undefined;
  const inMonth = month ?? (written === undefined ? undefined : Number(written));
  const date = dateOf(Number(day), inMonth, year, near, looks);
  // "lunes 8" is none where the 8th is a Friday; a whole date may have been written over an old one.
  const isOther = inMonth === undefined && weekday !== undefined && date?.day() !== weekday;
  return isOther ? undefined : date;
}

/** "mañana", or the next "viernes". */
function namedDay(word: string, { soon, weekdays }: DateWords): Moment | undefined {
  const today = now();
  const ahead = indexIn(soon, word);
  if (ahead >= 0) return today.add(ahead, 'day');
  const weekday = indexIn(weekdays, word);
  return weekday < 0 ? undefined : today.add((weekday - today.day() + 7) % 7, 'day');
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
  looks?: Looks,
): Moment | undefined {
  if (year !== undefined && !/^(19|20)?\d\d$/.test(year)) return undefined;
  const inYear = (full: number): Moment | undefined => {
    const date = near
      .date(1)
      .year(full)
      .month((month ?? near.month() + 1) - 1)
      .date(day);
    return date.date() === day && (month === undefined || date.month() === month - 1) ? date : undefined;
  };
  const date = inYear(year === undefined ? near.year() : fullYear(Number(year)));
  if (!date || year?.length === 4) return date;
  if (month === undefined) {
    const isLongPast = looks === 'ahead' && now().diff(date, 'day') > HALF_A_MONTH;
    return isLongPast ? dateOf(day, month, year, near.date(1).add(1, 'month')) : date;
  }
  const days = year === undefined ? date.diff(near, 'day') : 0;
  // A field that looks ahead never goes back a year by itself.
  const nearer = days < -HALF_A_YEAR ? 1 : days > HALF_A_YEAR && !looks ? -1 : 0;
  const meant = nearer ? inYear(date.year() + nearer) : date;
  const isToCome = looks === 'back' && meant && meant.diff(now(), 'day') > A_MONTH;
  return isToCome ? inYear(meant.year() - (year === undefined ? 1 : 100)) : meant;
}

/** "26" is 2026, "75" is 1975. */
function fullYear(year: number): number {
  if (year > 99) return year;
  const thisYear = now().year();
  const full = thisYear - (thisYear % 100) + year;
  return full > thisYear + YEARS_AHEAD ? full - 100 : full;
}

export interface Time {
  hour: number;
  minute: number;
}

/** The last of what was typed is an hour, whatever day stands before it. */
const DAY_AND_HOUR = /^(.*?[^\s,])[\s,]+(\d{1,4}(?:[:.,h]\d\d)?(?: ?h| ?[ap]\.?m\.?)?)$/i;

/**
 * What a person typed where a date and a time are asked for: "18:10", "1810", "18.10" and "18h" are an hour, "20", "20/3"
 * and "20032026" a date, "2 1830" and "mañana 8" both.
 */
export function readDateOrTime(
  text: string,
  near: Moment,
  words: DateWords,
  looks?: Looks,
): { date?: Moment; time?: Time } | undefined {
  const typed = text.trim();
  const alone = /^\d{1,2}$|\d\s+\d/.test(typed) ? undefined : readTime(typed);
  if (alone) return { time: alone };
  const [, day = typed, hour] = DAY_AND_HOUR.exec(typed) ?? [];
  const read = (date: string) => (/^\d{3,4}$/.test(date) ? undefined : readDate(date, near, words, looks));
  // Behind a month in words the last figures may belong to the date: "2 de abril de 2027", "April 20".
  const isSpelled = /\p{L}/u.test(day) && !(/^\D+$/.test(day) && read(day));
  const whole = !hour || isSpelled ? read(typed) : undefined;
  if (whole && (!hour || Math.abs(whole.year() - near.year()) <= YEARS_NEAR)) return { date: whole };
  const [date, time] = [read(day), hour && readTime(hour)];
  return date && time ? { date, time } : undefined;
}

export const isLongGone = (moment: Moment): boolean => now().diff(moment, 'hour') >= HALF_A_DAY;

/** An hour typed without its day, where all lies ahead: "0030" shortly before midnight is tomorrow's. */
export const comingHour = (moment: Moment): Moment => (isLongGone(moment) ? moment.add(1, 'day') : moment);

/** The time that a person typed: "9", "930", "1030", "10:30", "10.30", "10h30", "3 pm". */
export function readTime(text: string): Time | undefined {
  const [, hours, minutes = '0', half] =
    /^(\d{1,2}?)(?:[:.,h ]?(\d\d))?\s*h?\s*([ap])?\.?(?:m\.?)?$/i.exec(text.trim()) ?? [];
  if (hours === undefined) return undefined;
  const [hour, minute] = [Number(hours), Number(minutes)];
  if (minute > 59 || hour > 23 || (half && (hour < 1 || hour > 12))) return undefined;
  return { hour: half ? (hour % 12) + (/p/i.test(half) ? 12 : 0) : hour, minute };
}
