/*
 * Supplies the deep clone, compare and merge engine with resolvers that answer with a function
 * when a form node is involved and with undefined otherwise. Copying walks the tree through
 * `copyNode`, which merging also uses, so no node of the source ends up in a result. `mergeForms`
 * and `mergeGroups` call each other down nested groups. `mergeInNewInstance` decides whether the
 * target's nodes are changed or new ones are built, and callers must use the returned node, since
 * even a merge in place may answer with a fresh one.
 */
import { type AbstractControl, FormArray, FormControl, FormGroup } from '@angular/forms';
import type {
  CloneResolver,
  DeepMergeOptions,
  DifferenceResolver,
  MergeResolver,
  ResolvedDeepMergeOptions,
} from './deep-types';
import { deepClone, isDifferent, resolveDeepMergeOptions } from './deep-merge-engine';

/**
 * How forms take part in copying, merging and comparing: by their values and validators, never by the
 * hundred members a form node has.
 */

const SILENT = { emitEvent: false };

const isFormNode = (value: unknown): value is AbstractControl =>
  value instanceof FormControl || value instanceof FormGroup || value instanceof FormArray;

/** A copy with the same validators, values and disabled parts, and with nobody listening. */
export function cloneForm<T extends AbstractControl>(node: T): T {
  return copyNode(node, 'Error cloning Form: unexpected control value') as T;
}

function copyNode(node: AbstractControl, complaint = 'Unexpected control value for clone'): AbstractControl {
  const validators = { validators: node.validator, asyncValidators: node.asyncValidator };
  let copy: AbstractControl;
  if (node instanceof FormGroup) {
    const controls = Object.entries<AbstractControl>(node.controls);
    const copies = controls.map(([name, control]) => [name, copyNode(control, complaint)] as const);
    copy = new FormGroup(Object.fromEntries(copies), validators);
  } else if (node instanceof FormArray) {
    copy = new FormArray(
      node.controls.map((control) => copyNode(control, complaint)),
      validators,
    );
  } else if (node instanceof FormControl) copy = copyControl(node);
  else throw new Error(complaint);
  // Done at each level of the recursion, so one disabled control inside an enabled group comes out
  // disabled as well.
  if (node.disabled) copy.disable(SILENT);
  return copy;
}

/** An enabled control with the same value, validators and value to go back to. */
function copyControl({ value, defaultValue, validator, asyncValidator, updateOn }: FormControl): FormControl {
  const options = { validators: validator, asyncValidators: asyncValidator, updateOn };
  // A control that resets to null can start with its present value. A non-nullable one takes its
  // first value as its default: with default 1 and value 5 it is built from 1 and then set to 5,
  // so that a reset still gives 1.
  if (defaultValue === null) return new FormControl(value, options);
  const copy = new FormControl(defaultValue, { ...options, nonNullable: true });
  if (value !== defaultValue) copy.setValue(value, SILENT);
  return copy;
}

export const formControlsCustomClone: CloneResolver = (value) =>
  isFormNode(value) ? cloneFormNode : undefined;
formControlsCustomClone.objectsOnly = true;

function cloneFormNode(value: unknown): AbstractControl {
  if (!isFormNode(value)) throw new Error('Unexpected value for custom clone.');
  return copyNode(value);
}

export const formControlsCustomIsDifferent: DifferenceResolver = (a, b) =>
  isFormNode(a) || isFormNode(b) ? formsDiffer : undefined;
formControlsCustomIsDifferent.objectsOnly = true;

function formsDiffer(a: unknown, b: unknown, options: DeepMergeOptions): boolean {
  // Validators and disabled states don't count. The value of an enabled group leaves out its
  // disabled controls, so a change in one of those goes unseen here.
  return !sameKind(a, b) || isDifferent(a.value, (b as AbstractControl).value, options);
}

function sameKind(a: unknown, b: unknown): a is AbstractControl {
  return [FormGroup, FormArray, FormControl].some((kind) => a instanceof kind && b instanceof kind);
}

export const formControlsCustomMerge: MergeResolver = (target, source) =>
  isFormNode(target) || isFormNode(source) ? mergeForms : undefined;
formControlsCustomMerge.objectsOnly = true;

function mergeForms(target: unknown, source: unknown, given: DeepMergeOptions): unknown {
  const options = resolveDeepMergeOptions(given);
  const preserve = options.propertyMerge === 'preserve';
  const inPlace = !options.mergeInNewInstance;
  // Groups come before the shortcut for 'preserve', because a preserved group may still gain
  // controls that only the source has.
  if (target instanceof FormGroup && source instanceof FormGroup) return mergeGroups(target, source, options);
  if (inPlace && preserve) return target;
  if (target instanceof FormControl && source instanceof FormControl) {
    if (!inPlace) return copyControl(preserve ? target : source);
    // Validators go first, as setting them checks nothing by itself: `setValue` then validates by
    // the new ones. It is not silent, so listeners hear of the new value.
    target.setValidators(source.validator);
    target.setAsyncValidators(source.asyncValidator);
    target.setValue(source.value);
    return target;
  }
  if (target instanceof FormArray && source instanceof FormArray && !preserve) {
    return mergeFormArrays(target, source, options);
  }
  // Reached by nodes of different kinds, by a form node against a plain value, and by arrays to be
  // preserved in a new instance: one side wins whole.
  const winner = preserve ? target : source;
  return isFormNode(winner) ? copyNode(winner) : deepClone(winner);
}

function mergeGroups(target: FormGroup, source: FormGroup, options: ResolvedDeepMergeOptions): FormGroup {
  const inPlace = !options.mergeInNewInstance;
  const result: FormGroup = inPlace ? target : new FormGroup({});
  // A copy, because merging in place removes and replaces entries of `target.controls` while both
  // loops still ask what was there at the start.
  const before: Record<string, AbstractControl> = { ...target.controls };
  const after: Record<string, AbstractControl> = source.controls;
  // A name on one side alone counts as different, since `sameKind` fails on undefined. With
  // `supressEqualProperties`, {a: 1, b: 2} and {b: 2, c: 3} lose `b`, while `a` and `c` depend on
  // the options for missing properties.
  const keeps = (name: string, onBoth: boolean, alone: boolean) =>
    (onBoth ? options.propertyMerge !== 'supress' : alone) &&
    !(options.supressEqualProperties && !formsDiffer(before[name], after[name], options));

  for (const name of Object.keys(before)) {
    if (!keeps(name, name in after, options.copyTargetPropertiesMissingOnSource)) {
      if (inPlace) result.removeControl(name, SILENT);
    } else if (!inPlace) result.addControl(name, copyNode(before[name]), SILENT);
  }
  for (const name of Object.keys(after)) {
    if (!keeps(name, name in before, options.copySourcePropertiesMissingOnTarget)) continue;
    const merged = name in before ? mergeForms(before[name], after[name], options) : copyNode(after[name]);
    // A child merged in place is the node the group already holds; only a fresh one has to be set.
    if (result.controls[name] !== merged) result.setControl(name, merged as AbstractControl, SILENT);
  }
  result.updateValueAndValidity(SILENT);
  return result;
}

function mergeFormArrays(
  target: FormArray,
  source: FormArray,
  { mergeInNewInstance, arrayMerge }: ResolvedDeepMergeOptions,
): FormArray {
  const result = mergeInNewInstance ? new FormArray<AbstractControl>([]) : target;
  const copies = source.controls.map((control) => copyNode(control));
  const kept = mergeInNewInstance ? target.controls.map((control) => copyNode(control)) : target.controls;
  // With target [a, b, c] and source [x], 'clone' gives [x], 'overwrite' [x, b, c], and any other
  // setting [a, b, c, x]. Each is a new array, so changing `result` below does not disturb the
  // loop.
  const controls =
    arrayMerge === 'clone'
      ? copies
      : arrayMerge === 'overwrite'
        ? [...copies, ...kept.slice(copies.length)]
        : [...kept, ...copies];
  controls.forEach((control, i) => {
    if (result.at(i) !== control) result.setControl(i, control, SILENT);
  });
  // Only 'clone' in place can leave a surplus: from three controls to one, the last two are
  // removed here.
  while (result.length > controls.length) result.removeAt(-1, SILENT);
  result.updateValueAndValidity(SILENT);
  return result;
}
