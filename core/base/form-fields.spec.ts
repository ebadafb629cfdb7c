/*
 * Runs the form helpers against one small form that has a required, an optional, a boolean, a
 * disabled and a nested control. Each test gets a fresh form and an empty list of complaints,
 * which a spy on console.error fills instead of printing.
 */
import { UntypedFormControl as Control, UntypedFormGroup as Group, Validators } from '@angular/forms';
import { controlCssError, controlHasError, namedControls, resolveForeignForm } from './form-fields';

const createForm = () =>
  new Group({
    nombre: new Control('', Validators.required),
    notas: new Control(''),
    activo: new Control(false),
    cerrado: new Control({ value: '', disabled: true }, Validators.required),
    passwords: new Group({ password: new Control('', Validators.required) }),
  });

describe('form fields', () => {
  let form: Group;
  let complaints: string[];
  beforeEach(() => {
    form = createForm();
    complaints = [];
    vi.spyOn(console, 'error').mockImplementation((text: string) => void complaints.push(text));
  });

  // The number counts console errors. 'cerrado' is disabled, so the group's value lacks it and the
  // lookup complains once, while 'cerrado?' stays quiet. 'nombre.password' finds its first
  // segment, but that is no group, which gives one complaint too.
  it.each([
    ['nombre', true, 0],
    ['passwords.password', true, 0],
    ['notas', false, 0],
    ['cerrado', false, 1],
    ['cerrado?', false, 0],
    ['claves.password', false, 1],
    ['claves?.password', false, 0],
    ['nombre.password', false, 1],
  ])('%s is wrong: %s, with %i complaints', (path, wrong, count) => {
    expect([controlHasError(form, path), complaints.length]).toEqual([wrong, count]);
  });

  it('finds the group that holds the last segment', () => {
    expect(resolveForeignForm(form, 'passwords.password')).toBe(form.controls['passwords']);
  });

  it('shows an error once touched where that is asked for, beside the given classes', () => {
    expect([controlHasError(form, 'nombre', true), controlCssError(form, 'nombre', true)]).toEqual([
      false,
      null,
    ]);
    form.controls['nombre'].markAsTouched();
    expect(controlHasError(form, 'nombre', true)).toBe(true);
    expect(controlCssError(form, 'nombre', true, { wide: true })).toEqual({ error: true, wide: true });
    expect(controlCssError(form, 'notas', false, { wide: true })).toEqual({ wide: true });
    // A boolean in place of a path is taken as the verdict itself, with no control looked up.
    expect([controlCssError(form, true), controlCssError(form, false)]).toEqual([{ error: true }, null]);
  });

  it('names the controls that pages read', () => {
    // 'notas' is left out as a plain control with no validator and a text value. 'activo' counts
    // for its boolean, and 'cerrado' is there because controls are walked, not the group's value.
    expect([...namedControls(form)].map(([name]) => name)).toEqual([
      'nombre',
      'activo',
      'cerrado',
      'passwords',
      'passwords.password',
    ]);
  });
});
