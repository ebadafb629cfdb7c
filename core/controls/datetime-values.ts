import dayjs, { type ConfigType, type Dayjs } from 'dayjs';
import customParseFormat from 'dayjs/plugin/customParseFormat';

dayjs.extend(customParseFormat);

export type Presentation = 'date' | 'date-time' | 'month' | 'month-year' | 'time' | 'time-date' | 'year';
/** The view of the date picker. */
export type DatePresentation = 'date' | 'month' | 'month-year' | 'year';

const ISO = 'YYYY-MM-DDTHH:mm:ssZ';
const DATE = 'YYYY-MM-DD';
const TIME = 'HH:mm';

export const hasDatePart = (presentation: Presentation): boolean => presentation !== 'time';
export const hasTimePart = (presentation: Presentation): boolean => presentation.includes('time');

export function datePresentation(presentation: Presentation): DatePresentation | undefined {
  if (presentation === 'time') return undefined;
  return presentation === 'date-time' || presentation === 'time-date' ? 'date' : presentation;
}

export const toIso = (value: ConfigType): string => dayjs(value).format(ISO);

const halvesOf = (format: string): [date: string, time: string] => {
  const blank = format.indexOf(' ');
  return blank < 0 ? [format, ''] : [format.slice(0, blank), format.slice(blank + 1)];
};

/**
 * The values of one date-time control, in its format. A time alone is read on today's date, since neither
 * the date library nor the pickers know a time without one.
 */
export class DatetimeValues {
  constructor(
    readonly presentation: Presentation,
    readonly parseFormat: string,
  ) {}

  private get onlyTime(): boolean {
    return this.presentation === 'time';
  }

  /** The format in which `read` takes a text. */
  get readingFormat(): string {
    return this.onlyTime ? `${DATE} ${this.parseFormat}` : this.parseFormat;
  }

  withDate(model: string): string {
    return this.onlyTime && model ? `${dayjs().format(DATE)} ${model}` : model;
  }

  read(text: string): Dayjs {
    return dayjs(text, this.readingFormat);
  }

  /** What the pickers show for a text; the present moment, as far as the format tells it, for none. */
  iso(text: string | null | undefined): string {
    return toIso(this.read(text || dayjs().format(this.readingFormat)));
  }

  /** A picked value cut to what the format holds. */
  isoOfPicked(picked: string): string {
    return this.iso(dayjs(picked).format(this.readingFormat));
  }

  /** The date of one value with the time of another, as text of the control's format. */
  combine(date: ConfigType, time: ConfigType): string {
    const [dateHalf, timeHalf] = halvesOf(this.parseFormat);
    const text = `${dayjs(date).format(dateHalf || DATE)} ${dayjs(time).format(timeHalf || TIME)}`;
    return dayjs(text, this.parseFormat).format(this.parseFormat);
  }

  isoOfCombined(date: ConfigType, time: ConfigType): string {
    return toIso(dayjs(this.combine(date, time), this.parseFormat));
  }

  /** The text for the form, or null when there is no readable value. */
  model(text: string | null | undefined): string | null {
    const value = text ? this.read(text) : null;
    return value?.isValid() ? value.format(this.parseFormat) : null;
  }

  shownDate(text: string | null | undefined, format: string): string {
    return text && hasDatePart(this.presentation) ? this.read(text).format(format) : '';
  }

  shownTime(text: string | null | undefined, format: string): string {
    return text && hasTimePart(this.presentation) ? this.read(text).format(format) : '';
  }
}

type Minutes = string | number | number[] | undefined;

/** The distance between the first two allowed minutes: "0,5,10" steps by 5. */
export function minuteStep(minuteValues: Minutes): number {
  const [first, second] = String(minuteValues ?? '')
    .split(',')
    .map(Number);
  return second - first || 1;
}

/**
 * The allowed minutes, and the one that is set. A wheel that lacks it would move on by itself and change a time
 * that nobody touched.
 */
export function offeredMinutes(minuteValues: Minutes, isoTime: string): Minutes {
  if (minuteValues === undefined || minuteValues === '') return undefined;
  const minutes = new Set(String(minuteValues).split(',').map(Number)).add(dayjs(isoTime).minute());
  return [...minutes].sort((a, b) => a - b);
}
