/*
 * Checks the lists of zone rules: adding, changing, removing, moving, saving and joining the work
 * of two people. `stored` and `fresh` make rules with and without a key, and `keys` shortens a
 * list to "key:priority", so that one comparison covers both order and numbering.
 */
import { withoutRow } from '@core/pages/detail/own-rows';
import { join } from '@core/pages/detail/rebase';
import type { ZonaRegla } from '../zona-regla.model';
import { joiningWithReglas, lastNew, reglasOf, reglasToSave, reorderReglas, withRegla } from './reglas';

const [DENY, ALLOW] = [0, 1];
const stored = (idreg: number, efecto: number, prioridad: number): ZonaRegla => ({
  idreg,
  efecto,
  prioridad,
});
/**
 * The priority 1 is only a start; `withRegla` replaces it when it appends the rule.
 */
const fresh = (idregNew: number, efecto = ALLOW): ZonaRegla => ({
  idreg: 'new',
  idregNew,
  efecto,
  prioridad: 1,
});
const keys = (reglas: readonly ZonaRegla[]) =>
  reglas.map(
    ({ idreg, idregNew, prioridad }) => `${idreg === 'new' ? `new${idregNew}` : idreg}:${prioridad}`,
  );

/**
 * The negative key is a removed rule: it keeps its place in the list but is not counted, so the
 * next one that allows gets 3, not 4.
 */
const reglas = [stored(4, ALLOW, 1), stored(5, DENY, 1), stored(6, ALLOW, 2), stored(-7, ALLOW, 3)];

describe("an owner's zone rules", () => {
  it('number new ones by their place among those of the same effect', () => {
    const three = [1, 2, 3].reduce<ZonaRegla[]>((all, id) => withRegla(all, fresh(id)), []);
    expect(keys(three)).toEqual(['new1:1', 'new2:2', 'new3:3']);
    expect(lastNew(three)).toBe(3);
    expect(keys(withRegla(reglas, fresh(1)))).toEqual(['4:1', '5:1', '6:2', '-7:3', 'new1:3']);
  });

  it('change in their place, and a new one is no stored one with its number', () => {
    const all = withRegla(reglas, fresh(4));
    // Index 4 is the appended rule; the stored one with key 4 stands at index 0 and is not
    // touched.
    expect(withRegla(all, { ...fresh(4), tipoServicio: 2 })[4]).toMatchObject({ tipoServicio: 2 });
    expect(keys(withoutRow(all, fresh(4)))).toEqual(keys(reglas));
    // Others have removed it while it was written on.
    expect(keys(withRegla(reglas, stored(99, ALLOW, 1)))).toEqual([...keys(reglas), 'new1:3']);
  });

  it('keep the gap of a removed one, which is sent for deletion', () => {
    const left = withoutRow(reglas, stored(4, ALLOW, 1));
    expect(keys(reglasOf(left, ALLOW))).toEqual(['6:2']);
    // A stored rule stays in the list under its negated key, whereas a new one simply goes.
    expect(reglasToSave(left)[0]).toMatchObject({ idreg: -4 });
  });

  it.each([
    [ALLOW, 1, 0, ['6:1', '5:1', '4:2', '-7:3']],
    [ALLOW, 0, 1, ['6:1', '5:1', '4:2', '-7:3']],
    [DENY, 0, 0, ['4:1', '5:1', '6:2', '-7:3']],
  ])('of effect %i move from %i to %i', (efecto, from, to, expected) => {
    // Rules 4 and 6 exchange the slots 0 and 2, while 5 and -7 keep theirs.
    expect(keys(reorderReglas(reglas, efecto, from, to))).toEqual(expected);
  });

  it('leave what was joined for the screen behind', () => {
    const shown = { ...fresh(1), idZonaRecogida: 3, zonaRecogida: { descripcion: 'Puerto' } };
    expect(reglasToSave([shown])).toEqual([{ idreg: 'new', efecto: 1, prioridad: 1, idZonaRecogida: 3 }]);
  });

  it('say what one person has made of them: a sentence has one author', () => {
    const [base] = [{ ...stored(4, ALLOW, 1), idZonaRecogida: 1, zonaRecogida: { descripcion: 'Port' } }];
    const mine = { ...base, idZonaRecogida: 2, zonaRecogida: { descripcion: 'Hospital' } };
    const theirs = { ...base, tipoServicio: 2, prioridad: 3 };
    const owner = (regla: ZonaRegla) => ({ idreg: 1, zonasReglas: [regla] });
    const sides = [owner(mine), owner(base), owner(theirs), joiningWithReglas] as const;
    const { clashes, value } = join(...sides);
    expect(clashes.map(({ path }) => path)).toEqual([['zonasReglas', 4]]);
    // Both changed the sentence, so it clashes as a whole and mine stands without their
    // `tipoServicio`. The priority is no part of it, so their 3 is taken over.
    expect(value.zonasReglas).toEqual([{ ...mine, prioridad: 3 }]);
  });
});
