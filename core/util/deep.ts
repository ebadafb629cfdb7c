import * as engine from './deep-merge-engine';
import type { DeepMergeOptions, Path } from './deep-types';
import {
  formControlsCustomClone,
  formControlsCustomIsDifferent,
  formControlsCustomMerge,
} from './form-nodes';

export { isDifferent, resolveDeepMergeOptions } from './deep-merge-engine';
export type { DeepMergeOptions } from './deep-types';

/** A copy of any depth, forms included. Cycles and shared objects are the same among the copies. */
export function deepClone<T>(value: T, options?: DeepMergeOptions, path?: Path): T {
  return engine.deepClone(value, withForms(options), path);
}

/**
 * Both values in one new one, forms included: the source wins where both hold something plain, and rows of
 * lists are matched by `idreg`.
 */
export function deepMerge<T, S>(target: T, source: S, options?: DeepMergeOptions, path?: Path): T & S {
  return engine.deepMerge(target, source, withForms(options), path);
}

/** The same in place: the target takes what the source brings, and is the result. */
export function deepAssign<T, S>(target: T, source: S, options?: DeepMergeOptions, path?: Path): T & S {
  return engine.deepAssign(target, source, withForms(options), path);
}

function withForms(options: DeepMergeOptions = {}): DeepMergeOptions {
  options.customClone = include(options.customClone, formControlsCustomClone);
  options.customMerge = include(options.customMerge, formControlsCustomMerge);
  options.customIsDifferent = include(options.customIsDifferent, formControlsCustomIsDifferent);
  return options;
}

const include = <T>(hooks: readonly T[] = [], hook: T) => (hooks.includes(hook) ? hooks : [...hooks, hook]);
