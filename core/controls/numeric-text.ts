import type { LocalizeService } from '@core/localization/localize.service';
import { round } from '@core/util/number';

export type NumericFormat = 'decimal' | 'percent' | 'currency';

/** How a numeric control writes and reads its number. */
export interface NumericSettings {
  format: NumericFormat;
  /** "1.0-2": at least one integer digit, none to two decimals. */
  digitsInfo: string;
  /** A unit after the shown number; never while editing. */
  symbol: string;
}

export function checkDigitsInfo(text: string): string {
  if (!/^\d\.\d-\d{1,2}$/.test(text)) throw new Error(`Invalid format ('${text}') for 'digitsInfo' value.`);
  return text;
}

export const decimalsOf = (digitsInfo: string): number => Number(digitsInfo.split('-')[1]);

/** The number to show, none for a model without one: a percentage is stored as a fraction. */
export function fromNumericModel(model: unknown, { format, digitsInfo }: NumericSettings): number | null {
  const number = typeof model === 'string' && model.trim() ? Number(model) : model;
  if (typeof number !== 'number' || Number.isNaN(number)) return null;
  return round(number * (format === 'percent' ? 100 : 1), decimalsOf(digitsInfo));
}

/** The number to store, or null when the text held none. */
export function toNumericModel(value: number | null | undefined, format: NumericFormat): number | null {
  const model = round((value ?? NaN) / (format === 'percent' ? 100 : 1), 10);
  return Number.isNaN(model) ? null : model;
}

export function shownText(
  value: number | null | undefined,
  settings: NumericSettings,
  localize: LocalizeService,
): string {
  const model = toNumericModel(value, settings.format);
  if (model === null) return '';
  const text = localize[settings.format](model, { digitsInfo: settings.digitsInfo });
  // With three decimals or more, 1.234 km could be read as either number: then a thousand is written without groups.
  const isClear = readNumber(text, settings, localize) === value;
  const written = isClear ? text : text.replaceAll(localize.groupSep, '');
  return settings.symbol ? `${written} ${settings.symbol}` : written;
}

/** The plain number that one edits: the language's decimal separator, no groups and no unit. */
export function editedText(
  value: number | null | undefined,
  settings: NumericSettings,
  localize: LocalizeService,
): string {
  if (Number.isNaN(value ?? NaN)) return '';
  return localize.decimal(value, { digitsInfo: settings.digitsInfo }).replaceAll(localize.groupSep, '');
}

/**
 * The number that a person typed or pasted, wherever it was copied; null for an empty text, NaN for one that
 * holds anything else than a number and its unit.
 */
export function readNumber(
  text: unknown,
  settings: NumericSettings,
  localize: LocalizeService,
): number | null {
  const written = withoutUnit(String(text ?? ''), settings, localize);
  if (!written) return null;
  const [, number, exponent = ''] = /^([-+]?[\d.,]*\d[\d.,]*)(e[-+]?\d+)?$/i.exec(written) ?? [];
  const point = number === undefined ? undefined : decimalPoint(number, settings, localize);
  if (point === undefined) return NaN;
  const plain = number.replace(/[.,]/g, (_mark, at) => (at === point ? '.' : ''));
  const value = round(Number(plain + exponent), decimalsOf(settings.digitsInfo));
  // What is larger would be stored without its last digits.
  return Math.abs(value) <= Number.MAX_SAFE_INTEGER ? value : NaN;
}

function withoutUnit(text: string, { format, symbol }: NumericSettings, localize: LocalizeService): string {
  const code = localize.currencySettings?.code;
  let plain = text.replace(/[\s'’]/g, '').replace('−', '-');
  for (const unit of [symbol.replace(/\s/g, ''), format === 'percent' ? '%' : code]) {
    if (!unit) continue;
    if (plain.endsWith(unit)) plain = plain.slice(0, -unit.length);
    else if (plain.startsWith(unit)) plain = plain.slice(unit.length);
  }
  return plain.replace(/^([-+]?)\p{Sc}|\p{Sc}$/u, '$1');
}

/**
 * Where the decimal point stands, -1 for none; undefined when the marks don't make a number. "," and "." can both
 * be it: with both in the text the last one is, one that stands twice only groups, and so does one that stands
 * where the console itself would write it. Of money nobody types thousandths, whatever its field allows.
 */
function decimalPoint(
  text: string,
  { digitsInfo, format }: NumericSettings,
  { groupSep }: LocalizeService,
): number | undefined {
  const marks = text.replace(/[^.,]/g, '');
  const last = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','));
  const both = marks.includes('.') && marks.includes(',');
  const grouped = /^[-+]?\d{1,3}([.,])\d{3}(\1\d{3})*$/;
  if (both) return grouped.test(text.slice(0, last)) ? last : undefined;
  if (marks.length > 1) return grouped.test(text) ? -1 : undefined;
  const mayGroup = format === 'currency' || decimalsOf(digitsInfo) < 3;
  const isThousand = mayGroup && marks === groupSep && /^[-+]?[1-9]\d{0,2}.\d{3}$/.test(text);
  return isThousand ? -1 : last;
}

/** Whether a number can still go on from this text; a second decimal point ends it. */
export function mayBecomeNumber(text: string): boolean {
  const [first, ...groups] = text.split(/[.,]/);
  if (groups.length < 2) return true;
  const marks = text.replace(/[^.,]/g, '');
  const areGroups = groups.slice(0, -1).every((group) => /^\d{3}$/.test(group));
  return areGroups && /^\D*\d{1,3}$/.test(first) && /^([.,])\1*[.,]?$/.test(marks);
}

/** The typed text with its marks as the console writes them: "12.5" becomes "12,5". */
export function inOwnMarks(text: string, settings: NumericSettings, localize: LocalizeService): string {
  const point = decimalPoint(text, settings, localize);
  if (point === undefined) return text;
  return text.replace(/[.,]/g, (_mark, at) => (at === point ? localize.decimalSep : localize.groupSep));
}

/** What was typed in all, when `before` was shown for `typed`, letter for letter, and has become `after`. */
export function typedInAll(typed: string, before: string, after: string): string {
  if (typed.length !== before.length) return after;
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return typed.slice(0, start) + after.slice(start, after.length - end) + typed.slice(typed.length - end);
}
