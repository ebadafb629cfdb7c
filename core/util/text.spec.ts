/*
 * Pins down the text, number, phone, comparison and pattern helpers by tables of input and
 * expected result. A row names the function, its arguments and what it gives, so a new case is a
 * new row; patterns have lists of texts to accept and to refuse instead. Errors and local time
 * need more than a comparison and have tests of their own.
 */
import { compare } from './compare';
import { NumberFormat, NumberRound, round } from './number';
import { patterns } from './patterns';
import { normalizePhoneNumber } from './phone';
import { joinObjectValues } from './spare';
import {
  capitalize,
  getLocalISOString,
  matchWords,
  normalizeText,
  toKebabCase,
  toNormalizedKebabCase,
  toNormalizedPascalCase,
  toPascalCase,
  uncapitalize,
} from './text';

describe('texts and numbers', () => {
  // Some rows hold distinctions that are easily lost. 1.005 is stored slightly below its written
  // value, so `round` gives 1 where `NumberRound` gives 1.01. In a format `0` is a digit that is
  // written in any case and `#` one that may be left out: 1234.5 with `0#` ends in ",5".
  // `toPascalCase` takes one separator before a letter, so "foo--bar" keeps a hyphen. "ß" has no
  // accent to split off and stays. An empty phrase is dropped, and a quote that is never closed is
  // skipped while its word counts.
  it.each<[(...args: never[]) => unknown, unknown[], unknown]>([
    [round, [1.005], 1],
    [round, [1.255], 1.25],
    [round, [7.6, 0], 8],
    [round, [-2.5, ''], -2],
    [round, [1234, -2], 1200],
    [round, ['x'], NaN],
    [round, [1, 1.5], NaN],
    [NumberRound, [1.005], 1.01],
    [NumberRound, [1.255], 1.26],
    [NumberRound, [1.2e-7, 7], 1e-7],
    [NumberRound, ['x'], NaN],
    [NumberFormat, [1234.5, 2], '1.234,50'],
    [NumberFormat, [1234.5, '0#'], '1.234,5'],
    [NumberFormat, [1234.5678, '0#'], '1.234,57'],
    [NumberFormat, [1234, '00'], '1.234,00'],
    [NumberFormat, [999.999, '00'], '1.000,00'],
    [NumberFormat, [1234, '#'], '1.234'],
    [NumberFormat, [-1234567, 0, '.'], '-1,234,567'],
    [NumberFormat, [1234.5, 1, undefined, ','], '1,234.5'],
    [NumberFormat, [1234567, 0, ',', ' ', 4], '123 4567'],
    [capitalize, ['ÉCOLE'], 'École'],
    [capitalize, [5], ''],
    [uncapitalize, ['ABC'], 'aBC'],
    [toKebabCase, ['Foo Bar Baz'], 'foo-bar-baz'],
    [toKebabCase, ['fooBar'], 'foo-bar'],
    [toKebabCase, ['ABC'], 'a-b-c'],
    [toNormalizedKebabCase, ['Peña Ñu'], 'pena-nu'],
    [toPascalCase, ['foo-bar baz'], 'FooBarBaz'],
    [toPascalCase, ['foo--bar'], 'Foo-Bar'],
    [toNormalizedPascalCase, ['peña-ñu'], 'PenaNu'],
    [normalizeText, ['Peña àç ß'], 'Pena ac ß'],
    [matchWords, ['Taxi "San Pere, 5" aeropuerto'], ['Taxi', 'San Pere, 5', 'aeropuerto']],
    [matchWords, ["d'Aro-Pals"], ["d'Aro", 'Pals']],
    [matchWords, ['"" ., "abierta'], ['abierta']],
    [matchWords, [null], []],
    [normalizePhoneNumber, ['+34 900 000 000'], '900000000'],
    [normalizePhoneNumber, ['0034 (93) 000-00-00'], '930000000'],
    [normalizePhoneNumber, ['+44 20 0000 0000'], '00442000000000'],
    [normalizePhoneNumber, ['0034'], ''],
    [normalizePhoneNumber, ['600+1'], '600+1'],
    [normalizePhoneNumber, [null], ''],
    [joinObjectValues, [{ a: 'x', b: null, c: 1 }, '-'], 'x--1'],
    [joinObjectValues, ['x'], 'x'],
    [compare, ['Árbol', 'arbol'], 0],
    [compare, ['Árbol', 'arbol', { sensitive: true }], 1],
    [compare, ['a', 'b', { direction: -1 }], 1],
    [compare, [null, 'a', { direction: 5 }], -5],
    [compare, [2, '1'], 0],
    [compare, [NaN, 1], 0],
  ])('%o of %j is %j', (work, args, result) => expect(work(...(args as never[]))).toEqual(result));

  it('refuses a format whose optional digits come first', () => {
    expect(() => NumberFormat(1, '#0')).toThrow("Incorrect format '#0'");
  });

  it('writes local time with its offset from UTC', () => {
    const date = new Date(2024, 0, 2, 3, 4, 5, 6);
    // Positive means behind UTC: 210 minutes are 3 hours and 30 minutes, written "-03:30". The
    // half hour also checks that the minutes of the offset are kept.
    vi.spyOn(date, 'getTimezoneOffset').mockReturnValue(210);
    // Day, hour and minute are left open, since the date is built in the real zone of the machine
    // and written with the mocked offset. On a machine at UTC, 03:04 on the 2nd becomes 23:34 on
    // the 1st.
    expect(getLocalISOString(date)).toMatch(/^2024-01-0\dT..:..:05\.006-03:30$/);
    // Whatever the text shows, it must name the same moment when it is read back.
    expect(new Date(getLocalISOString(date)).getTime()).toBe(date.getTime());
  });
});

describe('patterns', () => {
  // Refused texts mostly lie just beyond a rule: "Clave12" is one character shorter than the
  // accepted "Clave123", and the last two addresses have an ordinary shape but 65 characters
  // before the "@" or 261 after it.
  it.each<[keyof typeof patterns, accepted: string[], refused: string[]]>([
    ['int', ['0', '-15', '+3'], ['01', '1.', '']],
    ['intZeroOrPositive', ['0', '+0', '15'], ['abc15', '-3']],
    ['intPositive', ['+1', '10'], ['0', '-1']],
    ['float', ['.5', '-1.25', '3'], ['1.', '.']],
    ['floatZeroOrPositive', ['0.0', '+1'], ['-1']],
    ['floatPositive', ['.5', '12.0', '0.01'], ['0', '0.00', '-1']],
    ['phoneNumber', ['+34 900 000 000', '(93) 000-00-00'], ['12', 'abc 123456']],
    ['flightNumber', ['VY1234', 'IBE0123A', 'U21234', '2L123'], ['VY12', '1234']],
    ['password', ['Clave123', 'ñÑ aB1234'], ['clave123', 'CLAVE123', 'Clave12']],
    [
      'email',
      ['a@b', "o'neil.x+1@sub.example.com"],
      ['.a@b.c', 'a.@b.c', 'a..b@c.d', 'a@-b.c', `${'x'.repeat(65)}@b.c`, `a@${'b.'.repeat(130)}c`],
    ],
    ['IBAN', ['ES91 2100 0418 4502 0005 1332', 'ES9121000418450200051332'], ['ES91 2100']],
    ['CIF', ['B12345678', 'P1234567J'], ['I12345678', 'B1234567K']],
    ['NIF_NIE', ['12345678Z', 'X1234567L'], ['1234567Z', 'x1234567L']],
  ])('%s', (name, accepted, refused) => {
    // Comparing the offending texts with an empty list makes a failure name them, where a plain
    // true or false would not.
    expect(accepted.filter((text) => !patterns[name].test(text))).toEqual([]);
    expect(refused.filter((text) => patterns[name].test(text))).toEqual([]);
  });
});
