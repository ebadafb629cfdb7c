import { provideHttpClient } from '@angular/common/http';
import { provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AppConfig } from '@core/config/app-config';
import { provideTranslateService } from '@ngx-translate/core';
import { CapitalizePipe } from './capitalize.pipe';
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
    expect(() => localize.setLanguage('2')).toThrow(
      'No se ha podido obtener la definición del idioma indicado: 2',
    );
    expect(localize.language.idreg).toBe(3);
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
