/*
 * Writes values in the current language from inside a template. The kind chooses the
 * `LocalizeService` method: amounts, percentages and numbers are settled first, then the named
 * date kinds, and a kind left over is taken for a date pattern. Options may come as an object or
 * as one string, whose meaning depends on the kind.
 */
import { inject, Pipe, type PipeTransform } from '@angular/core';
import {
  type CurrencyOptions,
  type DateValue,
  type DigitsOptions,
  LocalizeService,
} from './localize.service';

/**
 * Each name is also that of the `LocalizeService` method it calls.
 */
const DATE_KINDS = [
  'hour',
  'time',
  'shortDate',
  'mediumDate',
  'longDate',
  'shortDateHour',
  'mediumDateHour',
  'longDateHour',
  'shortDateTime',
  'mediumDateTime',
  'longDateTime',
] as const;

type Options = (CurrencyOptions & DigitsOptions & { meridiem?: boolean }) | string;

/** Writes a value in the current language: a date, an amount, a percentage, a number, or by a date pattern. */
@Pipe({ name: 'localize' })
export class LocalizePipe implements PipeTransform {
  private readonly localize = inject(LocalizeService);

  transform(value: unknown, kind: string, options?: Options): string {
    const given = typeof options === 'string' ? undefined : options;
    const number = value as number | string | null | undefined;
    switch (kind) {
      case 'currency':
        return this.localize.currency(
          number,
          typeof options === 'string' ? readCurrencyText(options) : given,
        );
      case 'percent':
      case 'decimal':
        return this.localize[kind](number, typeof options === 'string' ? { digitsInfo: options } : given);
      case 'integer':
        return this.localize.integer(number);
    }
    // Stands after the numeric kinds because 0 is a number to write; for dates it also keeps
    // `shortDateHour` from joining two empty texts into a single space.
    if (!value) return '';
    const dateKind = DATE_KINDS.find((name) => name === kind);
    return dateKind
      ? this.localize[dateKind](value as DateValue, given?.meridiem)
      : this.localize.localizedDateTime(value as DateValue, kind);
  }
}

function readCurrencyText(text: string): CurrencyOptions {
  if (/^\d.\d-\d$/.test(text)) return { digitsInfo: text };
  if (/^[a-z]{2}-[a-z]{2}$/i.test(text)) return { locale: text };
  if (/^[a-z]{3}|\d{3}$/i.test(text)) return { currencyCode: text };
  return {};
}
