/*
 * Puts deepMerge, deepAssign, deepClone and isDifferent to work on records, lists, dates, cycles,
 * Angular forms and small classes published as a maps library. The rows of the merge table run
 * through both the new-instance merge and the in-place one, so an expected result must hold for
 * both. Much of the rest checks identity, with toBe, to tell a copy from a shared object. Inputs
 * that a test changes are built inside it or by a small factory, so no test sees another's
 * changes.
 */
import { FormArray, FormControl, FormGroup, Validators } from '@angular/forms';
import dayjs from 'dayjs';
import { type DeepMergeOptions, deepAssign, deepClone, deepMerge, isDifferent } from './deep';
import type { CloneResolver } from './deep-types';
import { mapsObjectsCustomClone } from './map-hooks';

describe('deepMerge', () => {
  // Options may be left out of a row. In the nested difference, x and y are kept because z differs
  // (1 against 2), while w is 1 on both sides and falls away at the innermost level, which leaves
  // { x: { y: { z: 2 } } }.
  it.each<[label: string, target: unknown, source: unknown, result: unknown, options?: DeepMergeOptions]>([
    ['absent into a record', { a: 1 }, undefined, undefined],
    ['null over a value', { a: 1, b: 2 }, { b: null }, { a: 1, b: null }],
    ['a new member', { a: 1 }, { b: 2 }, { a: 1, b: 2 }],
    ['the target preserved', { a: 1 }, { a: 2, b: 3 }, { a: 1, b: 3 }, { propertyMerge: 'preserve' }],
    ['what both hold dropped', { a: 1, b: 2 }, { b: 3, c: 4 }, { a: 1, c: 4 }, { propertyMerge: 'supress' }],
    ['equal members dropped', { a: 1, b: 2 }, { a: 1, b: 3 }, { b: 3 }, { supressEqualProperties: true }],
    [
      'the difference of nested records',
      { x: { y: { z: 1, w: 1 } } },
      { x: { y: { z: 2, w: 1 } } },
      { x: { y: { z: 2 } } },
      { supressEqualProperties: true },
    ],
    [
      'only members of the target',
      { a: 1, b: { c: 1 } },
      { b: { c: 2, d: 3 }, e: 4 },
      { a: 1, b: { c: 2 } },
      { copySourcePropertiesMissingOnTarget: false },
    ],
    [
      'only members of the source',
      { a: 1, b: 1 },
      { b: 2 },
      { b: 2 },
      { supressTargetPropertiesMissingOnSource: true },
    ],
    ['plain lists', [1, 2], [2, 3], [1, 2, 3]],
    ['empty places', [null], [null], [null, null]],
    [
      'rows by key',
      [{ idreg: 1, a: 1 }, { idreg: 2 }],
      [{ idreg: 2, b: 1 }, { idreg: 3 }],
      [{ idreg: 1, a: 1 }, { idreg: 2, b: 1 }, { idreg: 3 }],
    ],
    ['keys of another type', [{ idreg: 2 }], [{ idreg: '2' }], [{ idreg: 2 }, { idreg: '2' }]],
    [
      'new rows by their number, apart from stored ones',
      [{ idreg: 'new', idregNew: 5 }, { idreg: 6 }],
      [
        { idreg: 'new', idregNew: 5, a: 1 },
        { idreg: 'new', idregNew: 6 },
      ],
      [{ idreg: 'new', idregNew: 5, a: 1 }, { idreg: 6 }, { idreg: 'new', idregNew: 6 }],
    ],
    ['a list overwritten', [1, 2, 3], [9], [9, 2, 3], { arrayMerge: 'overwrite' }],
    ['lists joined', [1], [1], [1, 1], { arrayMerge: 'concat' }],
    ['a list replaced', [1, 2], [3], [3], { arrayMerge: 'clone' }],
  ])('merges %s', (_, target, source, result, options) => {
    // A snapshot is needed because comparing the inputs with themselves would pass even after a
    // change.
    const before = structuredClone([target, source]);
    // The spread gives each call its own options object, since deepMerge and deepAssign write the
    // form hooks into the one they receive. It also turns absent options into an empty object.
    expect(deepMerge(target, source, { ...options })).toEqual(result);
    // This has to stand before deepAssign, which changes the target on purpose.
    expect([target, source]).toEqual(before);
    expect(deepAssign(target, source, { ...options })).toEqual(result);
  });

  it('changes the target itself, and the rows inside it, when it assigns', () => {
    const row = { idreg: 1, tags: ['a'] };
    const target = { rows: [row], total: 1 };
    // The row with idreg 1 is found by its key and changed where it stands: its tags become 'a'
    // and 'b', and total, which the source lacks, stays at 1.
    expect(deepAssign(target, { rows: [{ idreg: 1, tags: ['b'] }] })).toBe(target);
    expect(target).toEqual({ rows: [{ idreg: 1, tags: ['a', 'b'] }], total: 1 });
    expect(target.rows[0]).toBe(row);
  });

  it('copies what it takes, so that later changes stay on their side', () => {
    const source = { list: [{ idreg: 1, a: { b: 1 } }] };
    const merged = deepMerge({ list: [{ idreg: 1, a: { c: 1 } }] }, source);
    // The merged a holds b from the source and c from the target. Writing to it reaches the source
    // only if the source's own record was taken over.
    merged.list[0].a.b = 2;
    expect(source.list[0].a.b).toBe(1);
  });

  it('ends cycles and keeps shared objects shared', () => {
    const source: Record<string, unknown> = { name: 'b', flota: { idreg: 1 } };
    // self makes a cycle, and otra names the same record as flota, so both ways of meeting an
    // object twice are present.
    Object.assign(source, { self: source, otra: source['flota'] });
    const merged = deepMerge({ name: 'a', kept: true }, source) as Record<string, unknown>;
    expect(merged).toMatchObject({ name: 'b', kept: true });
    // The cycle must close on the merged record, not on a separate copy of the source.
    expect(merged['self']).toBe(merged);
    expect(merged['otra']).toBe(merged['flota']);
    expect(merged['otra']).not.toBe(source['flota']);
  });

  it('lets nothing into the prototype of records', () => {
    // JSON.parse makes __proto__ an ordinary own member, while an object literal would set the
    // prototype. A function is used so that each of the three calls below gets its own input.
    const hostile = () =>
      JSON.parse('{"a":{"__proto__":{"admin":1},"constructor":{"prototype":{"admin":1}}}}');
    // The three routes differ: a is cloned, merged into an existing a, and copied into a target
    // that lacks it.
    for (const result of [deepClone(hostile()), deepMerge({ a: {} }, hostile()), deepAssign({}, hostile())]) {
      expect(Reflect.ownKeys(result.a)).toEqual([]);
      expect(result.a.admin).toBeUndefined();
    }
    // A fresh object would show admin if the prototype shared by all plain objects had been
    // written to.
    expect(({} as { admin?: number }).admin).toBeUndefined();
  });
});

describe('deepClone', () => {
  it('leaves classes alone and binds methods to the copy, copies of copies too', () => {
    class Page {}
    const source = {
      component: Page,
      size: 1,
      getSize() {
        return this.size;
      },
    };
    // Binding a bound function again cannot change its this, so the second copy works only if its
    // method is bound from the original function.
    const copy = deepClone(deepClone(source));
    copy.size = 2;
    // Taken off the object, the function gets its this from the binding alone; 2 shows that it
    // reads the last copy and not the source, whose size is 1.
    const { getSize } = copy;
    expect(getSize()).toBe(2);
    expect(copy.component).toBe(Page);
  });

  it('copies dates, patterns and class instances by their content', () => {
    class Row {
      date = new Date(5);
      moment = dayjs('2024-01-31');
      pattern = /a/gi;
    }
    const source = new Row();
    const copy = deepClone(source);
    // The copy of an instance is a plain record: its members are kept, its class is not.
    expect(Object.getPrototypeOf(copy)).toBe(Object.prototype);
    expect([copy.date, copy.pattern, copy.moment.valueOf()]).toEqual([
      source.date,
      source.pattern,
      source.moment.valueOf(),
    ]);
    expect(copy.date).not.toBe(source.date);
  });

  it('goes to any depth', () => {
    let deep: { in?: object } = {};
    // Wrapping the empty record 100,000 times gives 100,001 levels, enough to exhaust the call
    // stack of a copy made by plain recursion. The depth is counted with a loop for the same
    // reason.
    for (let i = 0; i < 100_000; i++) deep = { in: deep };
    let depth = 0;
    for (let copy: { in?: object } | undefined = deepClone(deep); copy; copy = copy.in) depth++;
    expect(depth).toBe(100_001);
  });

  it('asks hooks first and tells them where they are', () => {
    const paths: string[] = [];
    // Without objectsOnly on the hook, the member names are written into the path it receives.
    const hook: CloneResolver = (value, _, path) => {
      paths.push(path.join('.'));
      return value instanceof Map ? () => new Map(value) : undefined;
    };
    const copy = deepClone({ a: [{ b: new Map([[1, 2]]) }] }, { customClone: [hook] });
    expect(copy.a[0].b.get(1)).toBe(2);
    // The hook sees the top value with an empty path, then the list, its item and the Map. Nothing
    // follows, because the Map's handler delivers a finished copy.
    expect(paths).toEqual(['', 'a', 'a.0', 'a.0.b']);
  });
});

describe('isDifferent', () => {
  // Each call makes a record that holds itself, so comparing two of them ends only if a pair met
  // again is taken as equal.
  const cycle = (name: string) => {
    const record: Record<string, unknown> = { name };
    return Object.assign(record, { self: record });
  };
  // Dates at 1000 and 1999 count as equal and those at 1000 and 2000 do not, so differences within
  // one second are ignored. The order of names in a record does not matter, the order of a list
  // does.
  it.each([
    [NaN, NaN, true],
    [1, '1', true],
    [null, undefined, true],
    [new Date(1000), new Date(1999), false],
    [new Date(1000), new Date(2000), true],
    [dayjs(5), dayjs(5), false],
    [/a/g, /a/i, true],
    [new Date(0), /a/, true],
    [{ a: 1 }, { a: 1, b: undefined }, true],
    [{ a: 1, b: 2 }, { b: 2, a: 1 }, false],
    [{ a: [1, { b: 2 }] }, { a: [1, { b: 3 }] }, true],
    [[1, 2], [2, 1], true],
    [[], {}, true],
    [cycle('a'), cycle('a'), false],
    [cycle('a'), cycle('b'), true],
  ])('of %o and %o is %s', (a, b, answer) => expect(isDifferent(a, b)).toBe(answer));
});

describe('forms inside records', () => {
  const address = () =>
    new FormGroup({
      calle: new FormControl('Mayor', { validators: Validators.required, updateOn: 'blur' }),
      numeros: new FormArray([new FormControl(1)]),
    });

  it('are copied with validators, disabled parts and the values they go back to', () => {
    const search = new FormGroup({
      tipo: new FormControl(1, { nonNullable: true }),
      texto: new FormControl(''),
    });
    // The current 3 now differs from the initial 1, so the later reset shows which of the two the
    // copy goes back to.
    search.setValue({ tipo: 3, texto: 'x' });
    search.controls.texto.disable();
    const form = address();
    const copy = deepClone({ form, search });
    // Emptying the copied control breaks the required rule only if the validator came along, and
    // the original must keep 'Mayor'.
    copy.form.controls.calle.setValue('');
    copy.search.reset();
    expect(copy.form.valid).toBe(false);
    expect(copy.form.controls.calle.updateOn).toBe('blur');
    expect(form.value).toEqual({ calle: 'Mayor', numeros: [1] });
    // getRawValue includes disabled controls; value would leave texto out. The non-nullable tipo
    // returns to 1, the other control to null.
    expect(copy.search.getRawValue()).toEqual({ tipo: 1, texto: null });
    expect(copy.search.controls.texto.disabled).toBe(true);

    form.disable();
    expect(deepClone(form).disabled).toBe(true);
  });

  it('are merged control by control, into a new group or in place', () => {
    const other = () => new FormGroup({ calle: new FormControl('Nueva'), piso: new FormControl(2) });
    const target = address();
    // This validator always reports an error; the null expected below shows that the target's
    // group validator is not carried into a new merged group.
    target.addValidators(() => ({ never: true }));
    const merged: FormGroup = deepMerge(target, other());
    expect(merged).not.toBe(target);
    expect(merged.value).toEqual({ calle: 'Nueva', numeros: [1], piso: 2 });
    expect(merged.validator).toBeNull();

    const heard: unknown[] = [];
    // Listening on the original control shows that it stays in use and reports the new value
    // exactly once.
    target.controls.calle.valueChanges.subscribe((value) => heard.push(value));
    expect(deepAssign(target, other())).toBe(target);
    expect(target.value).toEqual({ calle: 'Nueva', numeros: [1], piso: 2 });
    expect(heard).toEqual(['Nueva']);
  });

  it('differ by their values', () => {
    const options: DeepMergeOptions = {};
    // isDifferent is passed on without the form hooks being added. This call to deepClone writes
    // them into the shared options, and the comparisons below rely on that.
    deepClone({}, options);
    const changed = address();
    changed.controls.numeros.push(new FormControl(2));
    expect(isDifferent({ form: address() }, { form: address() }, options)).toBe(false);
    expect(isDifferent({ form: address() }, { form: changed }, options)).toBe(true);
    expect(isDifferent(address(), { calle: 'Mayor' }, options)).toBe(true);
  });
});

describe('values of the maps library', () => {
  class LatLng {
    constructor(
      private readonly y: number,
      private readonly x: number,
    ) {}
    /**
     * As arrow members, these functions belong to each instance, so two places never share them.
     */
    lat = () => this.y;
    lng = () => this.x;
    equals = (other: LatLng) => other.lat() === this.y && other.lng() === this.x;
  }
  class LibraryMap {
    zoom = 1;
  }

  // The global google must be gone before any other test runs.
  afterEach(() => vi.unstubAllGlobals());

  it('are copied as places, and the map itself is shared', () => {
    vi.stubGlobal('google', { maps: { LatLng, Map: LibraryMap } });
    const source = { place: new LatLng(1, 2), map: new LibraryMap() };
    const copy = deepClone(source, { customClone: [mapsObjectsCustomClone] });
    expect(copy.place).toBeInstanceOf(LatLng);
    expect(copy.place).not.toBe(source.place);
    expect(copy.map).toBe(source.map);
    // Member by member, the places' own lat and lng functions would never match, so equality has
    // to come from the coordinates they answer.
    expect(isDifferent(copy.place, source.place)).toBe(false);
    expect(isDifferent(copy.place, new LatLng(1, 3))).toBe(true);
  });
});
