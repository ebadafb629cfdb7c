/*
 * Checks `LocalizeService` and its pipes in two settings. The first group has no back-end and
 * looks at languages, dates and numbers as they are written. The second replaces the session, the
 * router and the API: a test sets `answers` and calls `start`, which builds the service, ends the
 * first navigation and waits until the languages and their texts have been asked for. After that
 * it signs users in through `sessions` or serves dictionary files through `files`.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { NavigationEnd, Router } from '@angular/router';
import { AppConfig } from '@core/config/app-config';
import { pause } from '@core/util/pause';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { from, Subject } from 'rxjs';
import { ApiService } from '../api/api.service';
import { AuthService } from '../auth/auth.service';
import { CapitalizePipe } from './capitalize.pipe';
import { DictionaryLoader, provideDictionaries } from './dictionary.loader';
import { LocalizePipe } from './localize.pipe';
import { LocalizeService } from './localize.service';

const languages = [
  { idreg: 1, isoName: 'Spanish', nativeName: 'Español', isoCode: 'es', langCode: 'es-ES' },
  { idreg: 2, isoName: 'Catalan', nativeName: 'Català', isoCode: 'ca', langCode: 'ca-ES' },
  { idreg: 3, isoName: 'English', nativeName: 'English', isoCode: 'en', langCode: 'en-EN' },
];

describe('LocalizeService', () => {
  let localize: LocalizeService;
  let pipe: LocalizePipe;
  beforeEach(() => {
    // Must be set before the service is injected: its constructor throws without a default
    // language, and it takes the currency settings when it is built.
    AppConfig.language = { default: languages[0], available: languages };
    AppConfig.currency = { code: 'EUR', display: 'symbol', digitsInfo: '1.2-2' };
    TestBed.configureTestingModule({
      providers: [provideHttpClient(), provideHttpClientTesting(), provideTranslateService(), LocalizePipe],
    });
    localize = TestBed.inject(LocalizeService);
    pipe = TestBed.inject(LocalizePipe);
  });

  it('finds a language by number or code, and refuses others', () => {
    localize.setLanguage(2);
    expect(localize.language.isoCode).toBe('ca');
    localize.setLanguage('en');
    expect(localize.language.idreg).toBe(3);
    // The text '2' is compared with the codes, not with the numbers, so it matches nothing
    // although language 2 exists. The error comes before anything is changed, and English stays.
    expect(() => localize.setLanguage('2')).toThrow(
      'No se ha podido obtener la definición del idioma indicado: 2',
    );
    expect(localize.language.idreg).toBe(3);
  });

  it.each([
    ['ca', 'LL', '2027-03-01', '1 de març de 2027'],
    ['ca', 'LLLL', '2027-04-01 08:05', 'dijous 1 d’abril de 2027 a les 8:05'],
    ['ca', 'MMMM YYYY', '2027-03-01', 'març 2027'],
    ['es', 'll', '2027-01-02', '2 ene 2027'],
    ['en', 'L', '2026-01-22', '22/01/2026'],
    ['en', 'LLLL', '2026-01-22 18:30', 'Thursday, 22 January 2026 18:30'],
  ])('writes dates as people there do: %s %s', (code, format, date, written) => {
    localize.setLanguage(code);
    expect(localize.localizedDateTime(date, format)).toBe(written);
  });

  it.each([
    ['es', ',', '.', true],
    ['ca', ',', '.', true],
    ['en', '.', ',', false],
  ])('knows the separators of %s', (code, decimal, group, european) => {
    localize.setLanguage(code);
    expect([localize.decimalSep, localize.groupSep, localize.isEuropeanNumericSystem]).toEqual([
      decimal,
      group,
      european,
    ]);
  });

  // 12.5 with '1.0-0' has no room for decimals and becomes 13; a text that is no number and a
  // missing value both give an empty text, not "NaN" or zero.
  it.each([
    [12.5, 'currency', undefined, '12,50 €'],
    [12.5, 'currency', '1.0-0', '13 €'],
    [0.1, 'percent', undefined, '10 %'],
    [2.6, 'integer', undefined, '3'],
    ['x', 'decimal', undefined, ''],
    [null, 'currency', undefined, ''],
    ['2027-01-05 09:07:00', 'shortDateHour', undefined, '05/01/2027 09:07'],
    ['2027-01-05 09:07:00', 'YYYY-MM-DD', undefined, '2027-01-05'],
    ['', 'shortDateHour', undefined, ''],
  ])('writes %j as %s %j: %j', (value, kind, options, expected) => {
    // Between amount and sign stands a no-break space, which the table writes as a plain one.
    expect(pipe.transform(value, kind, options).replace(/\u00a0/g, ' ')).toBe(expected);
  });

  it('capitalizes words, single letters, and nothing else', () => {
    expect(['BARCELONA', 'a', 5].map((value) => new CapitalizePipe().transform(value))).toEqual([
      'Barcelona',
      'A',
      '',
    ]);
  });
});

describe('LocalizeService with the back-end', () => {
  const french = { idreg: 4, isoName: 'French', nativeName: 'Français', isoCode: 'fr', langCode: 'fr-FR' };
  let sessions: Subject<{ isAuthenticated: boolean; user: { idLang: number } | null }>;
  let answers: Record<string, unknown>;
  let asked: string[];
  let localize: LocalizeService;
  let files: HttpTestingController;
  let translate: TranslateService;

  afterEach(() => vi.useRealTimers());

  async function start(browser = 'es-ES') {
    vi.spyOn(navigator, 'language', 'get').mockReturnValue(browser);
    const pages = new Subject<NavigationEnd>();
    AppConfig.language = { default: languages[0], available: languages };
    asked = [];
    sessions = new Subject();
    // Records each address before it answers, so that failed requests count as well. An address
    // missing from `answers` rejects, which is how a test plays a back-end that does not respond.
    const answer = async (url: string) => {
      asked.push(url);
      if (url in answers) return answers[url];
      throw new Error('no answer');
    };
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        provideHttpClientTesting(),
        provideDictionaries(),
        { provide: AuthService, useValue: { authenticationChanged: sessions } },
        { provide: Router, useValue: { events: pages } },
        { provide: ApiService, useValue: { get: (url: string) => from(answer(url)), post: answer } },
      ],
    });
    localize = TestBed.inject(LocalizeService);
    files = TestBed.inject(HttpTestingController);
    translate = TestBed.inject(TranslateService);
    localize.start();
    // `start` alone sends nothing to the API; the questions begin once the first navigation has
    // ended.
    expect(asked).toEqual([]);
    pages.next(new NavigationEnd(1, '/login', '/login'));
    // One request for the list of languages and one for the texts of each: 1 + 3 with the three
    // languages above, 1 + 4 when French is added.
    await vi.waitFor(() => expect(asked).toHaveLength(1 + AppConfig.language.available.length));
    await pause();
  }

  it('lays edited texts over its own, whichever come first, and loses none to a blank', async () => {
    // The blank `undo` must not hide the shipped word, and the text 'x' must not replace the whole
    // `menu` section.
    const edited = { buttons: { save: 'Archivar', undo: '' }, menu: 'x' };
    answers = { 'i18n?lang=1': edited, 'i18n?lang=2': { buttons: { save: 'Arxivar' } } };
    await start();
    const file = { buttons: { save: 'Guardar', undo: 'Deshacer' }, menu: { logout: 'Salir' } };
    files.expectOne('./assets/i18n/es.json').flush(file);
    const read = () => ['buttons.save', 'buttons.undo', 'menu.logout'].map((key) => translate.instant(key));
    expect(read()).toEqual(['Archivar', 'Deshacer', 'Salir']);

    localize.setLanguage('ca');
    files.expectOne('./assets/i18n/ca.json').flush({ buttons: { undo: 'Desfer' } });
    // Catalan has `save` only from the back-end and `undo` only from its file; `menu.logout` is in
    // neither, so it comes from the Spanish default.
    expect(read()).toEqual(['Arxivar', 'Desfer', 'Salir']);
    // Changing to Catalan adds no request: its texts were asked for during the start.
    expect(asked).toEqual(['search/lang', 'i18n?lang=1', 'i18n?lang=2', 'i18n?lang=3']);
  });

  it('asks again for words that did not come, but not for a file that is not there', async () => {
    answers = { 'search/lang': [], 'i18n?lang=2': {}, 'i18n?lang=3': {} };
    // The fake clock still runs along with real time, so that the waiting inside `start` comes to
    // an end.
    vi.useFakeTimers({ shouldAdvanceTime: true });
    await start();
    files.match(() => true);
    const read: unknown[] = [];
    const loader = TestBed.inject(DictionaryLoader);
    for (const code of ['ca', 'fr']) loader.getTranslation(code).subscribe((texts) => read.push(texts));
    files.expectOne('./assets/i18n/ca.json').flush(null, { status: 503, statusText: 'x' });
    files.expectOne('./assets/i18n/fr.json').flush(null, { status: 404, statusText: 'x' });
    // Five seconds cover the two that the loader waits after the 503. The 404 is not repeated but
    // gives an empty dictionary at once, which is why `{}` comes first in `read`.
    await vi.advanceTimersByTimeAsync(5_000);
    files.expectOne('./assets/i18n/ca.json').flush({ menu: 'Menú' });
    expect(read).toEqual([{}, { menu: 'Menú' }]);
    expect(asked.filter((url) => url === 'i18n?lang=1')).toHaveLength(2);
  });

  it.each([
    ['an empty answer', []],
    ['no answer', undefined],
  ])('keeps its languages after %s', async (_, list) => {
    answers = list ? { 'search/lang': list } : {};
    await start();
    expect(AppConfig.language.available).toEqual(languages);
  });

  it.each([
    ['ca-ES', 'ca'],
    ['en', 'en'],
    ['fr-FR', 'es'],
  ])("speaks the browser's %s before anybody signs in, as far as it can", async (browser, isoCode) => {
    answers = {};
    await start(browser);
    expect([localize.language.isoCode, document.documentElement.lang]).toEqual([isoCode, isoCode]);
  });

  it("speaks the signed-in user's language, and the default one when theirs is not in use", async () => {
    answers = { 'search/lang': [...languages, french] };
    await start();
    const signIn = (idLang: number) => {
      sessions.next({ isAuthenticated: true, user: { idLang } });
      sessions.next({ isAuthenticated: false, user: null });
      return localize.language.isoCode;
    };
    // Number 9 is not in the list and falls back to Spanish; 4 is found because the back-end's
    // list has replaced the configured one.
    expect([signIn(2), signIn(9), signIn(4)]).toEqual(['ca', 'es', 'fr']);
  });

  it('turns to a language that the back-end names after its user signed in', async () => {
    answers = { 'search/lang': [...languages, french] };
    // Not awaited yet: `start` runs up to its first wait, by which time the service listens to
    // `sessions` but the list with French has not come.
    const started = start();
    sessions.next({ isAuthenticated: true, user: { idLang: 4 } });
    expect(localize.language.isoCode).toBe('es');
    await started;
    expect(localize.language.isoCode).toBe('fr');
  });
});
