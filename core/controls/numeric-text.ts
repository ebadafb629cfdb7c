import type { LocalizeService } from '@core/localization/localize.service';
import { round } from '@core/util/number';
import type { NativeText } from './text-field';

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

/** The number to show: a percentage is stored as a fraction; what is no number shows as 0. */
export function fromNumericModel(model: unknown, { format, digitsInfo }: NumericSettings): number {
  const number = typeof model === 'number' || (typeof model === 'string' && model) ? Number(model) : 0;
  return round((number || 0) * (format === 'percent' ? 100 : 1), decimalsOf(digitsInfo));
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
  return settings.symbol ? `${text} ${settings.symbol}` : text;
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
 * The number that a person typed or pasted, wherever it was copied: "," and "." both stand for the decimal
 * point. With both in the text the last one does, and one that stands twice only groups. What follows the
 * number is ignored; a text that doesn't begin with one is not a number.
 */
export function readNumber(text: unknown, { digitsInfo, symbol }: NumericSettings): number {
  let plain = String(text ?? '').trim();
  if (symbol && plain.startsWith(symbol)) plain = plain.slice(symbol.length);
  plain = plain.replace(/^\p{Sc}/u, '').replace(/[\s']/g, '');
  const [written, exponent = ''] = /^[-+−]?[\d.,]*(e[-+]?\d+)?/i.exec(plain) ?? [''];
  const point = decimalPoint(written);
  const number = written
    .slice(0, written.length - exponent.length)
    .replace(/[.,]/g, (_mark, at) => (at === point ? '.' : ''))
    .replace('−', '-');
  return round(parseFloat(number + exponent), decimalsOf(digitsInfo));
}

function decimalPoint(text: string): number {
  const marks = [...text.matchAll(/[.,]/g)];
  const last = marks.at(-1);
  const stands = marks.filter(([mark]) => mark === last?.[0]).length;
  return last && stands === 1 ? last.index : -1;
}

/** The text outside the selection: what stays when a key replaces what is selected. */
export function unselectedText({ value, selectionStart, selectionEnd }: NativeText): string {
  return value.slice(0, selectionStart ?? value.length) + value.slice(selectionEnd ?? value.length);
}

/** A second separator would end the number: the key is refused. */
export function refuseSecondSeparator(event: KeyboardEvent): void {
  if (/^[.,]$/.test(event.key) && /[.,]/.test(unselectedText(event.target as NativeText))) {
    event.preventDefault();
  }
}

/**
 * A group separator typed as the decimal point becomes the language's own. Answers the new text, or nothing
 * when it stays as typed.
 */
export function ownSeparator(
  event: KeyboardEvent,
  { decimalSep, groupSep }: LocalizeService,
): string | undefined {
  const field = event.target as NativeText;
  if (event.key !== groupSep || unselectedText(field).includes(decimalSep)) return undefined;
  return field.value.includes(groupSep) ? field.value.replace(groupSep, decimalSep) : undefined;
}
