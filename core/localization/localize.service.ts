import {
  formatCurrency,
  formatNumber,
  formatPercent,
  getCurrencySymbol,
  registerLocaleData,
} from '@angular/common';
import ca from '@angular/common/locales/ca';
import en from '@angular/common/locales/en';
import es from '@angular/common/locales/es';
import { inject, Injectable } from '@angular/core';
import { AppConfig, type CurrencyRecord, type LanguageRecord } from '@core/config/app-config';
import { TranslateService } from '@ngx-translate/core';
import dayjs, { type ConfigType } from 'dayjs';
import 'dayjs/locale/ca';
import 'dayjs/locale/es';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import { DictionaryLoader } from './dictionary.loader';

dayjs.extend(localizedFormat);
for (const locale of [es, ca, en]) registerLocaleData(locale);

export type Idioma = LanguageRecord;
export type DateValue = ConfigType;
export type NumericValue = number | string | null | undefined;

export interface CurrencyOptions {
  currencyCode?: string;
  /** "symbol" shows the currency's sign, "code" its code. */
  display?: string;
  digitsInfo?: string;
  locale?: string;
}

export interface DigitsOptions {
  digitsInfo?: string;
  locale?: string;
}

/** The console's current language, and every date, amount and number written in it. */
@Injectable({ providedIn: 'root' })
export class LocalizeService {
  private readonly translate = inject(TranslateService);
  private readonly dictionaries = inject(DictionaryLoader);

  language: Idioma;
  currencySettings: CurrencyRecord | null = AppConfig.currency;
  numberSeparators?: { decimal: string; group: string };

  constructor() {
    const fallback = AppConfig.language?.default;
    if (!fallback) throw new Error("No existe un idioma por defecto definido en el archivo 'config'.");
    this.language = { ...fallback };
    this.translate.setFallbackLang(fallback.isoCode);
    this.translate.use(fallback.isoCode);
    dayjs.locale(fallback.isoCode);
  }

  findLanguage(idOrCode: number | string): Idioma {
    const found = AppConfig.language.available.find((language) =>
      typeof idOrCode === 'number' ? Number(language.idreg) === idOrCode : language.isoCode === idOrCode,
    );
    if (!found) throw new Error(`No se ha podido obtener la definición del idioma indicado: ${idOrCode}`);
    return found;
  }

  setLanguage(idOrCode?: number | string | null): void {
    if (!idOrCode) return;
    this.language = this.findLanguage(idOrCode);
    dayjs.locale(this.language.isoCode);
    this.translate.use(this.language.isoCode);
    this.discoverNumberSeparators();
  }

  /** Lays the back-end's texts of a language over the ones that came with the client. */
  installTranslations(isoCode: string, texts: Record<string, never>): void {
    this.dictionaries.setEdited(isoCode, texts);
    if (this.translate.getLangs().includes(isoCode)) this.translate.setTranslation(isoCode, texts, true);
  }

  hour(value: DateValue, meridiem = false): string {
    return this.localizedDateTime(value, meridiem ? 'LT' : 'HH:mm');
  }
  time(value: DateValue, meridiem = false): string {
    return this.localizedDateTime(value, meridiem ? 'LTS' : 'HH:mm:ss');
  }
  shortDate(value: DateValue): string {
    return this.localizedDateTime(value, 'L');
  }
  mediumDate(value: DateValue): string {
    return this.localizedDateTime(value, 'll');
  }
  longDate(value: DateValue): string {
    return this.localizedDateTime(value, 'LL');
  }
  shortDateHour(value: DateValue, meridiem = false): string {
    return `${this.shortDate(value)} ${this.hour(value, meridiem)}`;
  }
  mediumDateHour(value: DateValue, meridiem = false): string {
    return `${this.mediumDate(value)} ${this.hour(value, meridiem)}`;
  }
  longDateHour(value: DateValue): string {
    return this.localizedDateTime(value);
  }
  shortDateTime(value: DateValue, meridiem = false): string {
    return `${this.shortDate(value)} ${this.time(value, meridiem)}`;
  }
  mediumDateTime(value: DateValue, meridiem = false): string {
    return `${this.mediumDate(value)} ${this.time(value, meridiem)}`;
  }
  longDateTime(value: DateValue): string {
    return this.localizedDateTime(value);
  }
  localizedDateTime(value: DateValue, format = 'LLLL'): string {
    return value ? dayjs(value).locale(this.language.isoCode).format(format) : '';
  }

  currency(value: NumericValue, options: CurrencyOptions = {}): string {
    const amount = toNumber(value);
    if (amount === null || !this.currencySettings) return '';
    const code = options.currencyCode ?? this.currencySettings.code;
    const display = options.display ?? this.currencySettings.display;
    const locale = options.locale ?? this.language.isoCode;
    const sign = display === 'code' ? code : getCurrencySymbol(code, 'narrow', locale);
    return formatCurrency(amount, locale, sign, code, options.digitsInfo ?? this.currencySettings.digitsInfo);
  }
  percent(value: NumericValue, options: DigitsOptions = {}): string {
    const share = toNumber(value);
    return share === null ? '' : formatPercent(share, this.localeOf(options), options.digitsInfo ?? '1.0-2');
  }
  decimal(value: NumericValue, options: DigitsOptions = {}): string {
    const number = toNumber(value);
    return number === null ? '' : formatNumber(number, this.localeOf(options), options.digitsInfo ?? '1.0-2');
  }
  integer(value: NumericValue): string {
    return this.decimal(value, { digitsInfo: '1.0-0' });
  }

  get decimalSep(): string {
    return (this.numberSeparators ?? this.discoverNumberSeparators()).decimal;
  }
  get groupSep(): string {
    return (this.numberSeparators ?? this.discoverNumberSeparators()).group;
  }
  get isEuropeanNumericSystem(): boolean {
    return this.decimalSep === ',';
  }
  discoverNumberSeparators(): { decimal: string; group: string } {
    const decimal = this.decimal(0.5, { digitsInfo: '1.1-1' }).replace('0', '').replace('5', '');
    return (this.numberSeparators = { decimal, group: decimal === ',' ? '.' : ',' });
  }

  private localeOf(options: DigitsOptions): string {
    return options.locale ?? this.language.isoCode;
  }
}

function toNumber(value: NumericValue): number | null {
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}
