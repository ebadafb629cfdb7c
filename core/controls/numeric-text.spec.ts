/*
 * Checks the way of a number between model, shown text, edited text and typed keys, in several
 * languages and formats. Reading is tested alone first, then together with writing, as each text
 * written must read back to the same number. The last tests cover single keys, storing and the
 * check of `digitsInfo`.
 */
import { TestBed } from '@angular/core/testing';
import { LocalizeService } from '@core/localization/localize.service';
import { provideCore } from '@core/testing/core-testing';
import {
  checkDigitsInfo,
  editedText,
  fromNumericModel,
  inOwnMarks,
  mayBecomeNumber,
  NumericSettings,
  readNumber,
  shownText,
  toNumericModel,
  typedInAll,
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
    ['1.234', 1234],
    ['1,234', 1.23],
    ['0.500', 0.5],
    ['1.234,56', 1234.56],
    ['1,234.56', 1234.56],
    ['1.234.567,8', 1234567.8],
    ['1.234.567', 1234567],
    ['1 234,56 €', 1234.56],
    ['-€12.50', -12.5],
    ['12,50 EUR', 12.5],
    ['7 km', 7],
    ['21,555', 21.56],
    ['', null],
    [' ', null],
    [null, null],
    ['a12', NaN],
    ['12a', NaN],
    ['12 %', NaN],
    ['1.23,4', NaN],
    ['12.34.56', NaN],
    [',', NaN],
    ['-', NaN],
    ['12345678901234567890', NaN],
  ])('reads %j as %d', (text, number) => {
    // `toBe` compares with Object.is, so NaN matches NaN. Marks decide most cases: '1.234' is a
    // thousand, as the dot groups here, while '1,234' is a decimal rounded to 1.23 and '0.500'
    // cannot be a group after a zero. '12 %' fails because the percent sign is a unit only in
    // percent format, and the twenty digits exceed the largest safe integer.
    expect(readNumber(text, settings({ symbol: 'km' }), localize)).toBe(number);
  });

  it.each<[string, Partial<NumericSettings>, string, number]>([
    ['es', { format: 'currency' }, '1.234', 1234],
    ['es', { format: 'currency' }, '1,234', 1.234],
    ['es', { format: 'currency' }, '0.125', 0.125],
    ['en', { format: 'currency' }, '1,234', 1234],
    ['en', { format: 'currency' }, '1.234', 1.234],
    ['es', {}, '1.234', 1.234],
  ])('with four decimals, in %s %j, "%s" is %d', (language, changes, text, number) => {
    localize.setLanguage(language);
    // With four decimals '1.234' could be either number in Spanish: money takes it as 1234, a
    // plain decimal as 1.234.
    expect(readNumber(text, settings({ digitsInfo: '1.2-4', ...changes }), localize)).toBe(number);
  });

  it.each<[string, Partial<NumericSettings>, unknown, string, string]>([
    ['es', {}, 12345.678, '12.345,68', '12345,68'],
    ['ca', {}, 12345.678, '12.345,68', '12345,68'],
    ['en', {}, 12345.678, '12,345.68', '12345.68'],
    ['es', { format: 'percent' }, 0.215, '21,5 %', '21,5'],
    ['en', { format: 'percent' }, 0.215, '21.5%', '21.5'],
    ['es', { format: 'currency', digitsInfo: '1.2-2' }, 12.5, '12,50 €', '12,50'],
    ['es', { format: 'currency', digitsInfo: '1.2-2' }, -1234.5, '-1.234,50 €', '-1234,50'],
    ['es', { format: 'currency', digitsInfo: '1.2-4' }, 1234, '1.234,00 €', '1234,00'],
    ['es', { format: 'currency', digitsInfo: '1.2-4' }, 0.125, '0,125 €', '0,125'],
    ['es', { symbol: 'km' }, '12.5', '12,5 km', '12,5'],
    ['es', { digitsInfo: '1.0-10' }, 12345, '12345', '12345'],
    ['es', { digitsInfo: '1.0-10' }, 12345.678, '12.345,678', '12345,678'],
    ['es', {}, 0, '0', '0'],
    ['es', {}, null, '', ''],
    ['es', {}, 'twelve', '', ''],
  ])(
    'in %s %j shows %j as "%s", edits it as "%s" and reads both back',
    (language, changes, model, ...texts) => {
      localize.setLanguage(language);
      const format = settings(changes);
      // The number is rounded here, so 12345.678 reads back as 12345.68 and not as the model. With
      // ten decimals, 12345 is shown without groups, because '12.345' would read back as 12.345.
      const value = fromNumericModel(model, format);
      const written = [shownText(value, format, localize), editedText(value, format, localize)];
      // Formatted numbers may hold no-break spaces, which `\s` matches too; they are made plain to
      // compare with the table.
      expect(written.map((text) => text.replace(/\s/g, ' '))).toEqual(texts);
      for (const text of written) expect(readNumber(text, format, localize)).toBe(value);
    },
  );

  it.each([
    ['es', '12.5', '12,5'],
    ['es', '1.234', '1.234'],
    ['es', '1.234,50', '1.234,50'],
    ['es', '1,234.50', '1.234,50'],
    ['es', '1.234.567', '1.234.567'],
    ['en', '12,5', '12.5'],
    ['en', '1,234.50', '1,234.50'],
  ])('in %s "%s", typed key by key, stands as "%s"', (language, keys, text) => {
    localize.setLanguage(language);
    let [typed, shown] = ['', ''];
    for (const key of keys) {
      expect(mayBecomeNumber(shown + key)).toBe(true);
      // The raw keys are kept apart from the shown text, since a mark can change its meaning
      // later. In Spanish '1.23' is shown as '1,23', and the next key, 4, turns it into '1.234';
      // read from the shown text it would stay a decimal.
      typed = typedInAll(typed, shown, shown + key);
      shown = inOwnMarks(typed, settings(), localize);
    }
    expect(shown).toBe(text);
  });

  it('refuses a mark that would end the number', () => {
    const texts = ['12,5,', '12,5.', '12.3.5', '1.234,5.', '12345.6,'];
    // Each has two marks or more with a group before the last one that is not three digits long,
    // such as the 5 in '12,5,'.
    expect(texts.filter(mayBecomeNumber)).toEqual([]);
  });

  it('stores a percentage as its fraction, and no number as nothing', () => {
    expect(toNumericModel(30, 'percent')).toBe(0.3);
    // The result is rounded to ten decimals, so noise from dividing by 100 does not reach the
    // model.
    expect(toNumericModel(21.56, 'percent')).toBe(0.2156);
    expect(toNumericModel(NaN, 'decimal')).toBeNull();
    expect(shownText(NaN, settings(), localize)).toBe('');
  });

  it('refuses a number format that it would misread', () => {
    // The range of decimals is required; its upper end may have two digits, as in '1.0-10'.
    expect(() => checkDigitsInfo('1.0')).toThrow("Invalid format ('1.0') for 'digitsInfo' value.");
    expect(checkDigitsInfo('1.0-10')).toBe('1.0-10');
  });
});
