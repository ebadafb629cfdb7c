import { Operation } from './deep-operation';
import type { DeepMergeOptions, Path } from './deep-types';

export { combineArrays, resolveDeepMergeOptions } from './deep-operation';
export type * from './deep-types';

/** A copy of any depth. Cycles and shared objects are the same among the copies; classes stay themselves. */
export function deepClone<T>(value: T, options?: DeepMergeOptions, path: Path = []): T {
  return new Operation(options).clone(value, path) as T;
}

/** Both values in one: where both hold something plain, the source wins. */
export function deepMerge<T, S>(target: T, source: S, options?: DeepMergeOptions, path: Path = []): T & S {
  return new Operation(options).merge(target, source, path) as T & S;
}

/** The same in place: the target takes what the source brings, and is the result. */
export function deepAssign<T, S>(
  target: T,
  source: S,
  options: DeepMergeOptions = {},
  path: Path = [],
): T & S {
  options.mergeInNewInstance = false;
  options.host = target;
  return deepMerge(target, source, options, path);
}

export function isDifferent(a: unknown, b: unknown, options?: DeepMergeOptions): boolean {
  return new Operation(options).differ(a, b);
}
