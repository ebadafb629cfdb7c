/*
 * Keeps the current language and writes dates, amounts and numbers in it. A change of language
 * ends in `turnTo`, which sets it in this service, in dayjs, on the page and in the translations
 * together. `start` puts the browser's language in place, follows the signed-in user and, after
 * the first screen, asks the back-end for its languages and edited texts. Those texts go to
 * `DictionaryLoader`, which lays them over the shipped files. The writing methods read `language`
 * when they are called, so a change holds for the next text written.
 */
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
import { inject, Injectable, Injector } from '@angular/core';
import { Router } from '@angular/router';
import { AppConfig, type CurrencyRecord, type LanguageRecord } from '@core/config/app-config';
import { firstValue } from '@core/util/streams';
import { TranslateService, type TranslationObject } from '@ngx-translate/core';
import { momentOf } from '@core/util/wall-clock';
import dayjs, { type Dayjs } from 'dayjs';
import './written-dates';
import localizedFormat from 'dayjs/plugin/localizedFormat';
import { answered, isRefusal } from '../api/api-error';
import { ApiService } from '../api/api.service';
import { ASK_AGAIN_AFTER_MS } from '../api/until-answered';
import { AuthService } from '../auth/auth.service';
import { ConsoleService } from '../base/console.service';
import { firstScreen } from '../base/first-screen';
import type { ApiSearchClause } from '../entity/clauses';
import { DictionaryLoader } from './dictionary.loader';

dayjs.extend(localizedFormat);
/**
 * The languages whose number rules are registered with Angular, by `isoCode`. `localeOf` looks
 * here before it uses the current language's code, as Angular throws for a locale without data.
 */
const NUMBERS = { es, ca, en };
for (const locale of Object.values(NUMBERS)) registerLocaleData(locale);

const IN_USE: ApiSearchClause = ['active', '=', 1];

export type Idioma = LanguageRecord;
/** A text is shown as it is written, a moment as the back-end's wall clock shows it. */
export type DateValue = string | number | Date | Dayjs | null | undefined;
type NumericValue = number | string | null | undefined;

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
  private readonly injector = inject(Injector);
  /**
   * By `isoCode`, kept also after the request has ended, so later changes to the same language
   * send nothing.
   */
  private readonly requested = new Map<string, Promise<void>>();
  /** The signed-in user's language, while it is not among those in use. */
  private missing?: number;

  language: Idioma;
  /**
   * Taken once, when the service is built. Without it `currency` gives an empty text.
   */
  currencySettings: CurrencyRecord | null = AppConfig.currency;
  numberSeparators?: { decimal: string; group: string };

  constructor() {
    const fallback = AppConfig.language?.default;
    if (!fallback) throw new Error("No existe un idioma por defecto definido en el archivo 'config'.");
    this.language = { ...fallback };
    this.translate.setFallbackLang(fallback.isoCode);
    this.turnTo(this.language);
  }

  /**
   * From now on the console speaks the language of whoever is signed in, and before that the browser's, in the words
   * the back-end knows.
   */
  start(): void {
    // "ca-ES" gives "ca". A code that is not available leaves the default language from the
    // constructor in place.
    const [code] = navigator.language.split('-');
    const own = AppConfig.language.available.find(({ isoCode }) => isoCode === code);
    // `turnTo`, not `speak`: nothing is asked of the API before the first screen is there.
    if (own) this.turnTo(own);
    this.injector.get(AuthService).authenticationChanged.subscribe(({ isAuthenticated, user }) => {
      if (isAuthenticated && user?.idLang) this.speakTo(Number(user.idLang));
    });
    // The first screen has its texts already.
    void firstScreen(this.injector.get(Router)).then(() => this.askLanguages());
  }

  findLanguage(idOrCode: number | string): Idioma {
    // A number is compared with `idreg`, converted in case that came as text; a string is compared
    // with `isoCode` alone, so '2' finds nothing.
    const found = AppConfig.language.available.find((language) =>
      typeof idOrCode === 'number' ? Number(language.idreg) === idOrCode : language.isoCode === idOrCode,
    );
    if (!found) throw new Error(`No se ha podido obtener la definición del idioma indicado: ${idOrCode}`);
    return found;
  }

  setLanguage(idOrCode?: number | string | null): void {
    // Without a value the language stays; an unknown one throws before anything has changed.
    if (idOrCode) this.speak(this.findLanguage(idOrCode));
  }

  /** Lays the texts edited in the back-end over those that came with the client. Asks once for each language. */
  requestLanguageTranslations(idreg: number, isoCode: string): Promise<void> {
    const request = this.requested.get(isoCode) ?? this.askTexts(idreg, isoCode);
    this.requested.set(isoCode, request);
    return request;
  }

  private async askTexts(idreg: number, isoCode: string): Promise<void> {
    // Catches its own failures, so the promise kept in `requested` is fulfilled even when the
    // texts did not come, and the loop in `askLanguages` goes on. The repetition runs on its own
    // timer, and nobody waits for it.
    try {
      const texts = this.injector.get(ApiService).get<TranslationObject>(`i18n?lang=${idreg}`);
      this.dictionaries.edit(this.translate, isoCode, await answered(texts));
    } catch (error) {
      this.report('requestLanguageTranslations', error);
      // After a refusal nothing is tried again; other failures are repeated until an answer or a
      // refusal comes.
      if (!isRefusal(error)) setTimeout(() => void this.askTexts(idreg, isoCode), ASK_AGAIN_AFTER_MS);
    }
  }

  private turnTo(language: Idioma): void {
    // Must come first: the separators are found below by writing a number in `this.language`.
    this.language = language;
    dayjs.locale(language.isoCode);
    document.documentElement.lang = language.isoCode;
    this.translate.use(language.isoCode);
    this.discoverNumberSeparators();
  }

  private speak(language: Idioma): void {
    // A choice made now outranks a language still awaited; otherwise `askLanguages` would switch
    // back to that one later.
    this.missing = undefined;
    this.turnTo(language);
    void this.requestLanguageTranslations(language.idreg, language.isoCode);
  }

  /** A user whose language is no longer in use reads the default one. */
  private speakTo(idLang: number): void {
    const { available, default: fallback } = AppConfig.language;
    const own = available.find(({ idreg }) => Number(idreg) === idLang);
    this.speak(own ?? { ...fallback });
    // Set after `speak`, which clears it. When the list arrives, `askLanguages` tries this number
    // once more: with Spanish as the default, user language 4 reads Spanish until French is named.
    if (!own) this.missing = idLang;
  }

  private async askLanguages(): Promise<void> {
    try {
      const inUse = await firstValue(this.injector.get(ApiService).post<Idioma[]>('search/lang', IN_USE));
      // Nobody can work without a language: an empty answer changes nothing.
      if (Array.isArray(inUse) && inUse.length) AppConfig.language.available = inUse;
      if (this.missing) this.speakTo(this.missing);
    } catch (error) {
      this.report('askLanguages', error);
    }
    // Runs also after a failed request, over the languages known so far, and asks for one after
    // another, not for all at once.
    for (const { idreg, isoCode } of AppConfig.language.available) {
      await this.requestLanguageTranslations(idreg, isoCode);
    }
  }

  private report(where: string, error: unknown): void {
    if (AppConfig.debugEnabled)
      this.injector.get(ConsoleService).error(`LocalizeService.${where}() =>`, error);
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
    // 0 counts as no date here, like null and the empty text.
    if (!value) return '';
    // A Dayjs is written as it stands; other values are first read by `momentOf`. The locale is
    // set on this one moment, since a Dayjs made earlier keeps the language it was made in.
    const moment = dayjs.isDayjs(value) ? value : momentOf(value);
    return moment.locale(this.language.isoCode).format(format);
  }

  currency(value: NumericValue, options: CurrencyOptions = {}): string {
    const amount = toNumber(value);
    if (amount === null || !this.currencySettings) return '';
    const code = options.currencyCode ?? this.currencySettings.code;
    const display = options.display ?? this.currencySettings.display;
    const locale = this.localeOf(options);
    // EUR gives "€", or "EUR" when `display` is 'code'.
    const sign = display === 'code' ? code : getCurrencySymbol(code, 'narrow', locale);
    return formatCurrency(amount, locale, sign, code, options.digitsInfo ?? this.currencySettings.digitsInfo);
  }
  percent(value: NumericValue, options: DigitsOptions = {}): string {
    const share = toNumber(value);
    // Takes a share, not a percentage: 0.1 is written as 10 %.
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
  discoverNumberSeparators(): { decimal: string; group: string } {
    // Writes 0.5 with one decimal, "0,5" in Spanish, and strips the two digits, which leaves the
    // decimal sign. The group sign is not read but inferred: a point goes with a decimal comma, a
    // comma with anything else.
    const decimal = this.decimal(0.5, { digitsInfo: '1.1-1' }).replace('0', '').replace('5', '');
    return (this.numberSeparators = { decimal, group: decimal === ',' ? '.' : ',' });
  }

  /** Numbers in a language that the client has no rules for are written as in the default one. */
  private localeOf({ locale }: { locale?: string }): string {
    const { isoCode } = this.language;
    return locale ?? (isoCode in NUMBERS ? isoCode : AppConfig.language.default.isoCode);
  }

  // Nothing uses this at present.

  get isEuropeanNumericSystem(): boolean {
    return this.decimalSep === ',';
  }
}

function toNumber(value: NumericValue): number | null {
  // Needed because `Number('')` and `Number(null)` are 0, and a missing amount would be written as
  // zero.
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
}
