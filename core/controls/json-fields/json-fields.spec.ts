/*
 * Checks how attribute objects are parsed, edited and shown, with the same three definitions for
 * the editor and the viewer. The editor is driven through its methods with made-up events, and
 * what it hands to the form is gathered in `written`. The viewer is driven through its inputs and
 * judged by the chips in the page. Both are created anew before each of their tests, so inputs and
 * values add up within one test but not across tests.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import type { JsonFieldDefinition, JsonValueChangeEvent } from './json-field';
import { JsonFieldsEditorComponent } from './json-fields-editor.component';
import { parseJsonFieldsValue } from './json-fields-value';
import { JsonFieldsViewerComponent } from './json-fields-viewer.component';

/**
 * The orders run against the ids on purpose: sorted, the fields come as c, b, a, with the one
 * without an order first. Later expectations and chip positions rely on this.
 */
const definitions: JsonFieldDefinition[] = [
  { id: 1, key: 'a', label: 'A', type: 'boolean', order: 2 },
  { id: 2, key: 'b', label: 'B', type: 'number', order: 1 },
  { id: 3, key: 'c', label: 'C', type: 'string' },
];
/**
 * Holds nothing but a target, so it serves for handlers called directly; the cast hides the rest
 * of Event from the type check.
 */
const event = (target: object) => ({ target }) as unknown as Event;

describe('attribute objects', () => {
  beforeEach(() => TestBed.configureTestingModule({ providers: provideCore() }));

  it.each([
    [null, {}],
    ['', {}],
    ['{"a":1}', { a: 1 }],
    [{ a: 1 }, { a: 1 }],
  ])('reads %j', (value, object) => expect(parseJsonFieldsValue(value)).toEqual(object));

  // The text 'null' is refused although the value null gives an empty object: only the latter
  // stands for a missing value. '{' fails in JSON.parse itself, the others because they hold no
  // object.
  it.each([['5'], ['true'], ['null'], ['[1]'], ['{'], [5], [[1]]])('refuses %j', (value) =>
    expect(() => parseJsonFieldsValue(value)).toThrow(),
  );

  describe('in the editor', () => {
    let editor: JsonFieldsEditorComponent;
    let written: unknown[];
    const field = (key: string) => editor.fields.find((candidate) => candidate.key === key)!;
    const tick = (on: boolean) => editor.booleanFieldChange(field('a'), event({ checked: on }));
    const enter = (key: string, value: string) => editor.scalarFieldChange(field(key), event({ value }));

    beforeEach(() => {
      const fixture = TestBed.createComponent(JsonFieldsEditorComponent);
      editor = fixture.componentInstance;
      editor.definitions = definitions;
      editor.stringifyValue = false;
      written = [];
      // Registered before `writeValue`, so a write from the form that echoed back would show up in
      // `written` and break the exact lists below.
      editor.registerOnChange((value) => written.push(value));
      editor.writeValue({ idreg: 7, a: true });
      fixture.detectChanges();
    });

    it('keeps keys that no field names, in their place', () => {
      expect(editor.fields.map(({ key }) => key)).toEqual(['c', 'b', 'a']);
      enter('b', '5');
      tick(false);
      // Compared as text because `toEqual` ignores the order of keys. The keys written at first
      // keep their places, and the fields that were missing follow in field order, c before b.
      expect(written.map((value) => JSON.stringify(value))).toEqual([
        '{"idreg":7,"a":true,"c":null,"b":5}',
        '{"idreg":7,"a":false,"c":null,"b":5}',
      ]);
    });

    it('takes what others have ticked around a number that nobody can read yet', () => {
      enter('b', 'abc');
      // The form brings null for b, which must not wipe out the 'abc' still being typed, while a
      // and c take their new values. Further down it brings 5 for b, and a real number does
      // replace the text and clears the error.
      editor.writeValue({ idreg: 7, a: false, b: null, c: 'x' });
      expect(editor.fields.map(({ shown, value }) => shown || value)).toEqual(['x', 'abc', 'false']);
      expect(editor.validate()).toEqual({ unreadable: 'in part' });
      enter('b', '4');
      expect(written.at(-1)).toEqual({ idreg: 7, a: false, b: 4, c: 'x' });
      enter('b', 'abc');
      editor.writeValue({ idreg: 7, a: false, b: 5, c: 'x' });
      expect([field('b').shown, editor.validate()]).toEqual(['5', null]);
    });

    it('leaves empty fields out when asked, but never a zero', () => {
      editor.omitEmptyFields = true;
      enter('b', '0');
      tick(false);
      enter('b', '');
      // Three inputs, three writes: the zero stays, then the unticked a goes, then the emptied b.
      // The key idreg belongs to no field and remains throughout.
      expect(written).toEqual([{ idreg: 7, a: true, b: 0 }, { idreg: 7, b: 0 }, { idreg: 7 }]);
    });

    it('hands text to the form by default, and only its own keys when asked', () => {
      editor.stringifyValue = true;
      editor.preserveUnknownFields = false;
      enter('c', 'x');
      expect(written).toEqual(['{"c":"x","a":true}']);
    });

    it.each([
      ['4,5', 4.5],
      ['4.05', 4.05],
      ['1.234,5', 1234.5],
      ['12 km', null],
      ['', null],
    ])('takes the number "%s" for %j', (text, number) => {
      enter('b', text);
      // The text stays as typed even where no number can be read from it: '12 km' gives null but
      // is still shown.
      expect([field('b').value, field('b').shown]).toEqual([number, text]);
    });

    it('takes no number that is none, and nothing at all while disabled', () => {
      // Too large for a number, it would become Infinity, so null is written. The 3 entered
      // afterwards adds no second entry.
      enter('b', '1e999');
      editor.disabled = true;
      enter('b', '3');
      expect(written).toEqual([{ idreg: 7, a: true, b: null, c: null }]);
    });
  });

  describe('in the viewer', () => {
    let fixture: ComponentFixture<JsonFieldsViewerComponent>;
    // Inputs take effect in the page only after `detectChanges`, so the elements are looked up
    // again on each call. The placeholder has the class chip-placeholder, not chip, and is
    // therefore not among them.
    const chips = () => {
      fixture.detectChanges();
      return [...(fixture.nativeElement as HTMLElement).querySelectorAll<HTMLElement>('.chip')];
    };
    const show = (inputs: Record<string, unknown>) => {
      // `setInput` triggers `ngOnChanges` and marks the OnPush component for checking; assigning
      // to the instance would do neither.
      for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
      return chips().map((chip) => chip.textContent?.trim());
    };
    beforeEach(() => {
      fixture = TestBed.createComponent(JsonFieldsViewerComponent);
      fixture.componentRef.setInput('definitions', definitions);
    });

    it('shows what is set, and nothing for an unreadable value', () => {
      expect(show({ jsonValue: '{"a":"1","b":4,"c":""}' })).toEqual(['B: 4', 'A']);
      expect(show({ jsonValue: { a: false, b: 0 } })).toEqual([]);
      expect(show({ jsonValue: '{broken' })).toEqual([]);
      expect(show({ jsonValue: null, placeholder: 'common.none' })).toEqual([]);
      expect((fixture.nativeElement as HTMLElement).textContent).toContain('common.none');
    });

    it('tells those that share an icon apart by their codes', () => {
      const icon = (name: string) => ({ name, size: { width: '16px', height: '16px' } });
      const languages: JsonFieldDefinition[] = [
        { id: 1, key: 'a', label: 'A', type: 'boolean', code: 'EN', icon: icon('language') },
        { id: 2, key: 'b', label: 'B', type: 'boolean', code: 'FR', icon: icon('language') },
        { id: 3, key: 'c', label: 'C', type: 'boolean', code: 'WIF', icon: icon('wifi') },
      ];
      // EN is written beside its icon although FR, which shares it, is not set: all fields are
      // compared, not just the shown ones. The wifi icon is unique and needs no text.
      expect(show({ definitions: languages, jsonValue: { a: true, c: true } })).toEqual(['EN', '']);
    });

    it.each([
      [undefined, []],
      [null, ['B: 4', 'A']],
      ['{"a":1,"b":0}', ['B: 4']],
    ])('of what is there only %j speaks up', (asked, quiet) => {
      show({ jsonValue: { a: true, b: 4 }, asked });
      const quietOnes = chips().filter(({ classList }) => classList.contains('chip-quiet'));
      expect(quietOnes.map(({ textContent }) => textContent?.trim())).toEqual(quiet);
    });

    it('ticks and clears a chip, and leaves the writing to the page', () => {
      const events: JsonValueChangeEvent[] = [];
      fixture.componentInstance.jsonValueChange.subscribe((change) => events.push(change));
      show({ jsonValue: { b: 2 }, showUnchecked: true, fieldClickable: true });
      // Position 1 is A: b comes first, and c has no value and is no boolean, so `showUnchecked`
      // does not add it.
      chips()[1].click();
      chips()[1].click();
      // The first event still holds a after the second click has removed it, which proves that
      // each event carries its own copy of the values.
      expect(events.map(({ value, values }) => [value, values])).toEqual([
        [true, { a: true, b: 2 }],
        [false, { b: 2 }],
      ]);
    });
  });
});
