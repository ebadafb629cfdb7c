import { TestBed } from '@angular/core/testing';
import { LocalizeService } from '@core/localization/localize.service';
import { provideCore } from '@core/testing/core-testing';
import {
  checkDigitsInfo,
  editedText,
  fromNumericModel,
  NumericSettings,
  readNumber,
  shownText,
  toNumericModel,
} from './numeric-text';

const settings = (changes: Partial<NumericSettings> = {}): NumericSettings => ({
  format: 'decimal',
  digitsInfo: '1.0-2',
  symbol: '',
  ...changes,
});

describe('numeric text', () => {
  let localize: LocalizeService;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    localize = TestBed.inject(LocalizeService);
  });

  it.each([
    ['12,5', 12.5],
    ['12.5', 12.5],
    ['12,', 12],
    [',5', 0.5],
    ['-3,25', -3.25],
    ['1.234,56', 1234.56],
    ['1,234.56', 1234.56],
    ['1.234.567,8', 1234567.8],
    ['1.234.567', 1234567],
    ['1 234,56 €', 1234.56],
    ['€12.50', 12.5],
    ['7 km', 7],
    ['12a', 12],
    ['21,555', 21.56],
    ['a12', NaN],
    ['', NaN],
    [null, NaN],
  ])('reads %j as %d', (text, number) => {
    expect(readNumber(text, settings({ symbol: 'km' }))).toBe(number);
  });

  it.each<[string, Partial<NumericSettings>, unknown, string, string]>([
    ['es', {}, 12345.678, '12.345,68', '12345,68'],
    ['ca', {}, 12345.678, '12.345,68', '12345,68'],
    ['en', {}, 12345.678, '12,345.68', '12345.68'],
    ['es', { format: 'percent' }, 0.215, '21,5 %', '21,5'],
    ['en', { format: 'percent' }, 0.215, '21.5%', '21.5'],
    ['es', { format: 'currency', digitsInfo: '1.2-2' }, 12.5, '12,50 €', '12,50'],
    ['es', { symbol: 'km' }, '12.5', '12,5 km', '12,5'],
    ['es', {}, null, '0', '0'],
    ['es', {}, 'twelve', '0', '0'],
  ])('in %s %j shows %j as "%s" and edits it as "%s"', (language, changes, model, shown, edited) => {
    localize.setLanguage(language);
    const format = settings(changes);
    const value = fromNumericModel(model, format);
    expect(shownText(value, format, localize).replace(/\s/g, ' ')).toBe(shown);
    expect(editedText(value, format, localize)).toBe(edited);
  });

  it('stores a percentage as its fraction, and no number as nothing', () => {
    expect(toNumericModel(30, 'percent')).toBe(0.3);
    expect(toNumericModel(21.56, 'percent')).toBe(0.2156);
    expect(toNumericModel(NaN, 'decimal')).toBeNull();
    expect(shownText(NaN, settings(), localize)).toBe('');
  });

  it('refuses a number format that it would misread', () => {
    expect(() => checkDigitsInfo('1.0')).toThrow("Invalid format ('1.0') for 'digitsInfo' value.");
    expect(checkDigitsInfo('1.0-10')).toBe('1.0-10');
  });
});
