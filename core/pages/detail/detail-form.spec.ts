/*
 * Checks how a row that was read again is patched into a form without losing what the user has
 * typed, and what counts as a change afterwards. Most tests call the patch methods directly on a
 * bare page with forms of their own, so neither a template nor a loaded record is needed. The last
 * ones cover the conversion between flat rows and nested forms, and the comparison with the
 * pristine copy that decides whether there is something to save.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormArray, UntypedFormControl as Control, UntypedFormGroup as Group } from '@angular/forms';
import { EntityModel } from '@core/entity/entity-model';
import type { EntityRow } from '@core/entity/entity-schema';
import { provideCore } from '@core/testing/core-testing';
import { Subject } from 'rxjs';
import { DetailForm } from './detail-form';
import { groupRowByForm, unGroupRowByForm } from './flat-row';
import { differsFromPristine } from './pristine';

@Component({ template: '' })
class Page extends DetailForm {
  readonly model = new EntityModel('lineas');
}

type Line = EntityRow & { texto?: string };
/**
 * Both keys need a control, as getFormGroupRow finds a row by `idreg` or, while it is still new,
 * by `idregNew`.
 */
const line = ({ idreg, idregNew = null, texto = '' }: Line) =>
  new Group({ idreg: new Control(idreg), idregNew: new Control(idregNew), texto: new Control(texto) });

describe('a row that was read again', () => {
  let page: Page;
  beforeEach(() => {
    TestBed.configureTestingModule({ providers: provideCore() });
    page = TestBed.createComponent(Page).componentInstance;
  });

  const held: Line[] = [
    { idreg: 1, texto: 'one' },
    { idreg: 'new', idregNew: 3, texto: 'typed' },
  ];
  const read: Line[] = [
    { idreg: 1, texto: 'uno' },
    { idreg: 2, texto: 'dos' },
  ];

  // "clone" removes from the end, hence the indexes 1 and 0, and then creates rows 1 and 2.
  // "combine" patches row 1 where it stands, leaves the typed row alone and creates just row 2.
  it.each([
    ['clone', {}, ['uno', 'dos'], [1, 0], [1, 2]],
    ['combine', { arrayMerge: 'combine' as const }, ['uno', 'typed', 'dos'], [], [2]],
  ])('reaches the lists of the form by "%s"', (_mode, options, texts, removed, created) => {
    const lines = new FormArray(held.map(line));
    const told = { removed: [] as number[], created: [] as unknown[] };
    const formCreated = new Subject<{ form: Group; row: unknown }>();
    formCreated.subscribe(({ row }) => told.created.push((row as Line).idreg));
    // `unknown` has no control in the form and is passed over.
    page.patchFormGroup(
      new Group({ lines }),
      { lines: read, unknown: 1 },
      { createForm: line, formCreated, formRemoved: (index) => told.removed.push(index), ...options },
    );
    expect(lines.value.map(({ texto }: Line) => texto)).toEqual(texts);
    expect(told).toEqual({ removed, created });
  });

  // A dirty list is combined even though "clone" is the default. The pristine copy knows only row
  // 1, so row 2 counts as added by others and is appended, while the typed row stays. With
  // `preserveChanges` false the list is rebuilt from the two rows read.
  it('adds to a list that the user is editing, unless the page says otherwise', () => {
    const lines = new FormArray(held.map(line));
    lines.at(1).get('texto')!.markAsDirty();
    // The list is looked up here under the `path` option; without it combineLists would return the
    // array untouched.
    page.pristine = { lines: [held[0]] } as never;
    page.patchFormArray(lines, read, { createForm: line, path: 'lines' });
    expect(lines.value.map(({ texto }: Line) => texto)).toEqual(['uno', 'typed', 'dos']);
    page.patchFormArray(lines, read, { createForm: line, preserveChanges: false });
    expect(lines.length).toBe(2);
    expect(lines.at(1).value.texto).toBe('dos');
  });

  // Only an `unreadable` error of exactly true blocks a joined value; with 'in part' the dirty
  // control still takes it.
  it.each([
    [true, 'typed'],
    ['in part', 'joined'],
  ])('leaves a control alone in which nothing can be read: %s', (unreadable, kept) => {
    const form = new Group({ a: new Control('typed', () => ({ unreadable })) });
    form.controls['a'].markAsDirty();
    page.patchFormGroup(form, { a: 'joined' }, { isJoined: true });
    expect(form.value).toEqual({ a: kept });
  });

  // An array is refused, but an object whose members are all plain values, such as a pair of
  // coordinates, may be held by a single control.
  it('refuses what a control cannot hold, and says where', () => {
    const form = new Group({ a: new Group({ b: new Control(null) }) });
    expect(() => page.patchFormGroup(form, { a: { b: [1] } })).toThrow(
      "Error intentant establir un valor no compatible amb un FormControl a 'a.b'.",
    );
    page.patchFormGroup(form, { a: { b: { lat: 1, lng: 2 } } });
    expect(form.value).toEqual({ a: { b: { lat: 1, lng: 2 } } });
  });
});

// `extra` has no control and must survive both ways, or the row would lose it.
it('a flat row and a nested form take each other’s shape', () => {
  const passwords = new Group({ password: new Control(), confirm: new Control() });
  const form = new Group({ nombre: new Control(), passwords });
  const flat = { nombre: 'Ana', password: 'x', confirm: 'y', extra: 1 };
  const nested = { nombre: 'Ana', passwords: { password: 'x', confirm: 'y' }, extra: 1 };
  expect(groupRowByForm(flat, form)).toEqual(nested);
  expect(unGroupRowByForm(nested, form)).toEqual(flat);
});

// An empty string equals a stored null but not a stored 0, so clearing a figure is a change while
// clearing an empty field is none.
it.each([
  ['a figure typed again', 0, '0', false],
  ['another figure', 0, '7', true],
  ['a field emptied again', null, '', false],
  ['an emptied figure', 0, '', true],
  ['a field that the back-end doesn’t have', null, undefined, false],
  ['a toggle pushed twice', 1, true, false],
])('what has been put back by hand is no change: %s', (_case, stored, now, changed) => {
  expect(differsFromPristine({ field: stored }, { field: now })).toBe(changed);
});

// Row and pristine copy both hold null, so comparing them finds nothing; the control's error is
// what makes the change. The form has to be in place before setPristineRow, which works out
// `hasChanges` from it. The row has a key because a new one with an untouched form never counts as
// unsaved.
it('letters in an empty number field count as typed', () => {
  TestBed.configureTestingModule({ providers: provideCore() });
  const page = TestBed.createComponent(Page).componentInstance;
  const amount = new Control(null, () => ({ unreadable: true }));
  page.frm = new Group({ amount });
  page.row = { idreg: 1, amount: null } as EntityRow;
  page.setPristineRow(page.row);
  expect(page.hasUnsavedChanges()).toBe(true);
});
