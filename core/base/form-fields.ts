import { FormArray, FormControl, FormGroup, type AbstractControl } from '@angular/forms';
import { deepMerge } from '@core/util/deep';

export type CssClasses = Record<string, unknown>;

/**
 * The group that holds the last segment of a dotted path. A segment ending in "?" may be missing without a
 * complaint. A disabled control is not found: the value of a group lacks it.
 */
export function resolveForeignForm(group: FormGroup, path: string): FormGroup | undefined {
  const [segment, ...rest] = path.split('.');
  const name = withoutMark(segment);
  if (!Object.hasOwn(group.value ?? {}, name)) {
    if (segment === name) {
      console.error(`No se encuentra la clave foránea '${path}' en el valor del formulario.`);
    }
    return undefined;
  }
  if (!rest.length) return group;
  const nested = group.controls[name];
  if (nested instanceof FormGroup) return resolveForeignForm(nested, rest.join('.'));
  console.error(`No se encuentra el formulario anidado para la clave foránea '${path}'.`);
  return undefined;
}

export function controlHasError(
  group: FormGroup,
  path: string,
  checkTouched = false,
  errorName = 'required',
): boolean {
  const control = findControl(group, path);
  return !!control?.hasError(errorName) && showsErrors(control, checkTouched);
}

/** The css classes of a field: `error` beside the given ones while it is wrong. */
export function controlCssError(
  group: FormGroup,
  pathOrFlag: string | boolean,
  checkTouched = false,
  classes?: CssClasses | null,
): CssClasses | null {
  const control = typeof pathOrFlag === 'string' ? findControl(group, pathOrFlag) : undefined;
  const wrong = control ? !!control.errors && showsErrors(control, checkTouched) : pathOrFlag === true;
  return wrong ? deepMerge({ error: true }, classes ?? {}) : (classes ?? null);
}

/** The controls of a group and of the groups in it, by dotted path, as far as pages read them by name. */
export function* namedControls(group: FormGroup, prefix = ''): Generator<[string, FormGroup, string]> {
  for (const [key, control] of Object.entries(group.controls)) {
    const name = prefix ? `${prefix}.${key}` : key;
    const plain = control instanceof FormControl;
    if (!plain || control.validator || typeof control.value === 'boolean') yield [name, group, key];
    if (control instanceof FormGroup && !(control instanceof FormArray)) yield* namedControls(control, name);
  }
}

function findControl(group: FormGroup, path: string): AbstractControl | undefined {
  const name = withoutMark(path.slice(path.lastIndexOf('.') + 1));
  return resolveForeignForm(group, path)?.controls[name];
}

const withoutMark = (segment: string) => segment.replace(/\?$/, '');
const showsErrors = (control: AbstractControl, checkTouched: boolean) =>
  !checkTouched || control.touched || control.dirty;
