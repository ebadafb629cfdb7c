/*
 * Pins down what a page may expect of the form controls, by mounting four of them in one reactive
 * form. The tests play the user by setting a field's value and sending the Ionic events by hand,
 * then compare the form's values with the events that the page heard. Much depends on timing: what
 * is checked before an await must happen within the event itself, while what is checked after
 * `later` may take some ticks.
 */
import { Component, ViewChild } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, ReactiveFormsModule, Validators } from '@angular/forms';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { CheckboxComponent } from './checkbox.component';
import { InputComponent } from './input.component';
import { NumericInputComponent } from './numeric-input.component';
import { ToggleComponent } from './toggle.component';

/**
 * The page under test. Its handlers push a word into `heard`, so that a test can check the order
 * of the events as well as their number.
 */
@Component({
  imports: [CheckboxComponent, InputComponent, NumericInputComponent, ReactiveFormsModule, ToggleComponent],
  template: `
    <div [formGroup]="frm">
      <app-input
        formControlName="nombre"
        placeholder="common.nombre"
        required
        [invalid]="invalid"
        [isNew]="isNew"
        (ionBlur)="heard.push('blur')"
        (ionChange)="heard.push('change')"
        (ionFocus)="heard.push('focus')"
        (valueChanged)="heard.push('valueChanged')"
      />
      <app-checkbox formControlName="activo" (valueChanged)="heard.push('ticked')" />
      <app-toggle falseValue="no" formControlName="respuesta" trueValue="si" />
      <app-numeric-input formControlName="valor" [format]="format" />
    </div>
  `,
})
class Host {
  /**
   * The start values are edge cases: 5 isn't the 1 that the box stores, yet it shows as ticked;
   * 'SI' differs from the trueValue 'si' in case, and the toggle shows off; 3 is beyond the limit
   * as a percentage, but not as an amount.
   */
  frm = new FormGroup({
    nombre: new FormControl<string | null>('Ana', Validators.required),
    activo: new FormControl<unknown>(5),
    respuesta: new FormControl<unknown>('SI'),
    valor: new FormControl<unknown>(3),
  });
  format: 'currency' | 'percent' = 'percent';
  /**
   * True and false decide the row's error mark outright; with an empty text it follows the field's
   * own validity.
   */
  invalid: boolean | string = '';
  isNew = false;
  heard: string[] = [];
  @ViewChild(InputComponent) input!: InputComponent;
  @ViewChild(CheckboxComponent) checkbox!: CheckboxComponent;
  @ViewChild(ToggleComponent) toggle!: ToggleComponent;
}

type Field = HTMLElement & { value?: unknown; checked?: boolean };

describe('the control contract', () => {
  let fixture: ComponentFixture<Host>;
  let host: Host;
  // The assertion hides a null: a selector that matches nothing fails where the result is first
  // used.
  const find = (selector: string) => (fixture.nativeElement as HTMLElement).querySelector<Field>(selector)!;
  /** The event as the screen kit's field sends it. */
  const send = (field: Field, type: string) => field.dispatchEvent(new CustomEvent(type, { bubbles: true }));
  // The value has to be set first, since the event carries no detail of its own.
  const type = (text: string) => {
    find('ion-input').value = text;
    send(find('ion-input'), 'ionInput');
  };
  // Several rounds, because a control may put work off to a later tick that puts off more in its
  // turn. The view is refreshed last, to show the outcome.
  const later = async () => {
    for (let tick = 0; tick < 3; tick++) await settle();
    fixture.detectChanges();
  };

  // The first pass creates the controls and binds them to the form; `later` lets their start-up
  // work finish, so that it can't mix with the events of a test.
  beforeEach(async () => {
    TestBed.configureTestingModule({ providers: provideCore() });
    fixture = TestBed.createComponent(Host);
    host = fixture.componentInstance;
    fixture.detectChanges();
    await later();
  });

  it('writes the model at every keystroke, and tells the page once about each event', async () => {
    const written: unknown[] = [];
    host.frm.controls.nombre.valueChanges.subscribe((value) => written.push(value));
    const field = find('ion-input');
    send(field, 'ionFocus');
    for (const text of ['E', 'Ev', 'Eva']) type(text);
    // Checked without waiting: each keystroke has written to the form before its event returns.
    expect(written).toEqual(['E', 'Ev', 'Eva']);
    send(field, 'ionChange');
    await later();
    // The same text is committed again. The page hears 'change' a second time, but no second
    // 'valueChanged', as the value is still 'Eva'.
    send(field, 'ionChange');
    await later();
    send(field, 'ionBlur');
    expect(host.heard).toEqual(['focus', 'change', 'valueChanged', 'change', 'blur']);
    expect(host.frm.controls.nombre.touched).toBe(true);
  });

  it('says nothing of a change that the user has already walked away from', async () => {
    send(find('ion-input'), 'ionFocus');
    type('Eva');
    send(find('ion-input'), 'ionChange');
    // No wait between change and blur, so the blur comes before the postponed 'valueChanged' and
    // suppresses it. The text itself has reached the form already.
    send(find('ion-input'), 'ionBlur');
    await later();
    expect(host.heard).toEqual(['focus', 'change', 'blur']);
    expect(host.frm.value.nombre).toBe('Eva');
  });

  it('tells what is chosen again after the form held something else', async () => {
    const commit = async (text: string) => {
      type(text);
      send(find('ion-input'), 'ionChange');
      await later();
    };
    send(find('ion-input'), 'ionFocus');
    await commit('Eva');
    // This breaks the repetition: the next 'Eva' is a new choice compared with 'Ana' and is told
    // again.
    host.frm.controls.nombre.setValue('Ana');
    await commit('Eva');
    // What the page makes of a text that it hasn't been told of doesn't stand for it.
    type('eva');
    host.frm.controls.nombre.setValue('EVA');
    send(find('ion-input'), 'ionChange');
    await later();
    // One for the first 'Eva', one for the 'Eva' after 'Ana', and one for 'eva', which the form
    // had turned into 'EVA' before the page was told.
    expect(host.heard.filter((event) => event === 'valueChanged')).toHaveLength(3);
  });

  // There is no wait and no refresh between the write and the check. A text field differs here
  // from a box, which keeps its state while it has the focus.
  it('shows at once what the page writes into a text that is being edited', () => {
    send(find('ion-input'), 'ionFocus');
    host.frm.controls.nombre.setValue('Berta');
    expect(find('ion-input').value).toBe('Berta');
  });

  it('checks an amount again once it is one, and no percentage', () => {
    const { valor } = host.frm.controls;
    expect(valor.errors).toEqual({ beyond: true });
    host.format = 'currency';
    // The new format alone must make the validator run again, for the value stays 3 and nobody
    // sets it.
    fixture.detectChanges();
    expect([valor.errors, valor.value]).toEqual([null, 3]);
  });

  // Two separate sources disable a field. If the form's were written into the input, enabling the
  // form again could undo what the page had asked for.
  it('lets the form disable the field without touching the page’s own input', async () => {
    host.frm.controls.nombre.disable();
    await later();
    expect([(find('ion-input') as { disabled?: boolean }).disabled, host.input.disabled]).toEqual([
      true,
      false,
    ]);
  });

  // The form control is required, so null is an error in itself. It shows only for an empty
  // `invalid` on a record that isn't new; true marks even the valid 'Ana', while false and the
  // text 'activo' leave a missing value unmarked.
  it.each([
    [{ invalid: true, isNew: false }, 'Ana', true],
    [{ invalid: false, isNew: false }, null, false],
    [{ invalid: '', isNew: false }, null, true],
    [{ invalid: '', isNew: true }, null, false],
    [{ invalid: 'activo', isNew: false }, null, false],
  ])('with %j and the value %j the row is in error: %s', (inputs, value, marked) => {
    Object.assign(host, inputs);
    host.frm.controls.nombre.setValue(value);
    fixture.detectChanges();
    expect(find('app-input .control').classList.contains('error')).toBe(marked);
    expect(find('ion-input').classList.contains('ion-invalid')).toBe(marked);
  });

  // The placeholder is empty while there is a value, and the star goes as soon as the field isn't
  // required.
  it('asks for a missing value in the placeholder, with a star', () => {
    expect(host.input.placeholderText).toBe('');
    host.frm.controls.nombre.setValue(null);
    expect(host.input.placeholderText).toBe('common.nombre *');
    host.input.required = false;
    expect(host.input.placeholderText).toBe('common.nombre');
  });

  // A bare file name gets the icon folder in front; a name without an extension and a full path
  // stay as they are, and an empty name gives no icon.
  it.each([
    ['pencil', 'pencil'],
    ['assets/icon/recogida.svg', 'assets/icon/recogida.svg'],
    ['recogida.svg', 'assets/icon/recogida.svg'],
    ['', undefined],
  ])('takes the icon "%s" for %s', (name, icon) => {
    expect(host.input.resolveIcon(name)).toBe(icon);
  });

  it('stores two-state fields as 1 and 0, or as the page’s own values', async () => {
    const box = find('ion-checkbox');
    expect([box.checked, find('ion-toggle').checked]).toEqual([true, false]);
    box.checked = false;
    send(box, 'ionChange');
    await later();
    // Without the focus the change is stored as 0, but the page isn't told; the same step after
    // ionFocus below is told as 'ticked'.
    expect([host.frm.value.activo, host.heard]).toEqual([0, []]);
    send(box, 'ionFocus');
    box.checked = true;
    send(box, 'ionChange');
    await later();
    expect([host.frm.value.activo, host.heard]).toEqual([1, ['ticked']]);
    host.frm.controls.respuesta.setValue('si');
    expect(find('ion-toggle').checked).toBe(true);
    host.frm.controls.respuesta.setValue(null);
    expect(find('ion-toggle').checked).toBe(false);
  });

  it('moves no box under the user’s hand, and shows what the form holds once it has left', async () => {
    const box = find('ion-checkbox');
    send(box, 'ionFocus');
    host.frm.controls.activo.setValue(0);
    // The form holds 0 by now, yet the box stays ticked until the blur.
    expect(box.checked).toBe(true);
    send(box, 'ionBlur');
    await later();
    expect(box.checked).toBe(false);
    // The blur follows the change at once. Catching up with the form must not bring back the old 0
    // over the tick just made.
    box.checked = true;
    send(box, 'ionChange');
    send(box, 'ionBlur');
    await later();
    expect([box.checked, host.frm.value.activo]).toEqual([true, 1]);
  });

  // Destroying the page must take its controls off the shared stack, and a later write to the form
  // must not reach a destroyed control in a way that throws.
  it('leaves nothing behind', () => {
    fixture.destroy();
    expect(TestBed.inject(ActiveComponentsService).stack).toEqual({});
    expect(() => host.frm.controls.nombre.setValue('x')).not.toThrow();
  });
});
