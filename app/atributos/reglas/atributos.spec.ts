/*
 * Runs the attribute value rules through tables of inputs and expected results: matching, merging,
 * telling blank values, completing by definitions and reading icons. The functions are called
 * directly, so no Angular injector or request takes part. In the match and merge tables the first
 * column only names the case; in the others the title comes from the input itself.
 */
import { ATTR_TIPO } from '@core/constants/attributes';
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import {
  defaultAtributoValue,
  formatIconoAtributo,
  hydrateAtributos,
  isDefaultAtributos,
  matchAtributos,
  mergeAtributos,
  resolveJsonFieldType,
} from './atributos';

describe('attribute values', () => {
  // The type of the required value picks the comparison. A required 2 against '4' is numeric, so 4
  // >= 2 passes, while a required true against 1 needs strict equality and fails. A null offer is
  // no amount, so it fails instead of counting as 0.
  it.each([
    ['a yes is required', { wifi: true }, { wifi: true, plazas: 4 }, true],
    ['1 is not true', { wifi: true }, { wifi: 1 }, false],
    ['of seats more will do', { plazas: 2 }, { plazas: '4' }, true],
    ['fewer will not', { plazas: 5 }, { plazas: 4 }, false],
    ['nor will none', { plazas: 2 }, { plazas: null }, false],
    ['blanks ask for nothing', { wifi: false, itv: null, modelo: '', plazas: 0 }, null, true],
    [
      'what every row has is no attribute',
      { idreg: 7, created: '2026-05-01 10:00:00', updated: '2026-05-01 10:00:00', deleted: 1 },
      {},
      true,
    ],
    ['what has no definition counts too', { blindado: true }, {}, false],
    ['nobody there offers nothing', { wifi: true }, undefined, false],
    ['JSON text is read', '{"wifi":true}', '{"wifi":true}', true],
    ['text that is no JSON asks for nothing', '{"wifi":', {}, true],
  ])('match: %s', (_, required, candidate, matches) =>
    expect(matchAtributos(required, candidate)).toBe(matches),
  );

  // Only A is in both objects, which sets the modes apart: under intersection B and C drop out,
  // having one owner each. Their idreg never reaches a merged result.
  const a = { idreg: 1, A: true, B: 1 };
  const b = { idreg: 2, A: false, C: 'x' };
  // For xor, A is true, false, true: two yes, an even number, hence false. One boolean among the
  // values turns them all into booleans, so 0 and true give true. Among numbers, null and
  // undefined count as 0, which leaves 7 as the largest.
  it.each([
    ['union', [a, b], 'union', undefined, { A: true, B: 1, C: 'x' }],
    ['intersection', [a, b], 'intersection', undefined, { A: true }],
    ['and', [a, b], 'union', 'and', { A: false, B: 1, C: 'x' }],
    ['an odd number of yes', [a, b, a], 'intersection', 'xor', { A: false }],
    ['all alike', [b, b], 'intersection', 'xnor', { A: true, C: 'x' }],
    ['the last', [a, b], 'intersection', 'last', { A: false }],
    ['nothing counts for the union', [null, { A: true }], 'union', undefined, { A: true }],
    ['nothing has no key in common', [null, { A: true }], 'intersection', undefined, {}],
    ['of others the first, even none', [{ C: null }, b], 'union', undefined, { C: null, A: false }],
    ['a flag stays one', [{ A: 0 }, { A: true }], 'union', undefined, { A: true }],
    [
      'of numbers the largest',
      [{ N: 0 }, { N: 7 }, { N: null }, { N: undefined }],
      'union',
      undefined,
      { N: 7 },
    ],
    ['no list', null, 'union', undefined, {}],
  ] as const)('merge: %s', (_, list, mode, boolean, merged) =>
    expect(mergeAtributos(list, mode, { boolean })).toEqual(merged),
  );

  it.each([
    [null, true],
    [[1], true],
    [{ idreg: 5, updated: '2026-05-01', A: false, B: 0, C: '', D: null }, true],
    [{ B: 1 }, false],
  ])('%j is default: %s', (value, isDefault) => expect(isDefaultAtributos(value)).toBe(isDefault));

  it('are completed by their definitions', () => {
    // The index serves as id and picks the key's letter: A is the boolean, B the number, C the
    // string.
    const definitions = [ATTR_TIPO.Boolean, ATTR_TIPO.Number, ATTR_TIPO.String].map(
      (tipo, index): JsonFieldDefinition => ({
        id: index,
        key: 'ABC'[index],
        label: '',
        type: resolveJsonFieldType(tipo),
      }),
    );
    const given = { idreg: 9, A: 1, old: 'x' };
    expect(hydrateAtributos(given, definitions)).toEqual({ idreg: 9, A: true, B: 0, C: null, old: 'x' });
    expect(hydrateAtributos(null, definitions)).toEqual({ idreg: 'new', A: false, B: 0, C: null });
    // The result has A as true, yet the input still holds 1: completing must work on a copy.
    expect(given.A).toBe(1);
    expect(defaultAtributoValue('datetime')).toBeNull();
  });

  const px = (width: string, height = width) => ({ width, height });
  // Small scales the width alone, by 30/45: 24px becomes 16px and 45px becomes 30px, the height
  // staying as it was.
  it.each([
    ['snow-outline', false, { name: 'snow-outline', size: px('24px') }],
    ['silla.svg', true, { name: 'assets/icon/silla.svg', size: px('16px', '24px') }],
    ['img/silla.svg', false, { name: 'img/silla.svg', size: px('24px') }],
    [
      ' {"name":"a.png","size":{"width":"45px","height":"30px"}}',
      true,
      { name: 'assets/icon/a.png', size: px('30px') },
    ],
    ['{"name":', false, undefined],
    ['', false, undefined],
    [null, false, undefined],
  ])('icon %j', (icono, small, icon) => expect(formatIconoAtributo(icono, small)).toEqual(icon));
});
