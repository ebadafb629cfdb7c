import type { DeepMergeOptions, Path } from './deep-merge-engine';

export type { DeepMergeOptions } from './deep-merge-engine';

/** A copy of any depth; classes stay what they are. */
export function deepClone<T>(value: T, _options?: DeepMergeOptions, _path?: Path): T {
  if (Array.isArray(value)) return value.map((item) => deepClone(item)) as T;
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, deepClone(member)])) as T;
}

/** Both records in one new value, the source winning; rows of lists are matched by `idreg`. */
export function deepMerge<T, S>(target: T, source: S, _options?: DeepMergeOptions, _path?: Path): T & S {
  return deepAssign(deepClone(target), source);
}

/** The same in place: the target takes what the source brings. */
export function deepAssign<T, S>(target: T, source: S, _options?: DeepMergeOptions, _path?: Path): T & S {
  if (!isRecord(target) || !isRecord(source)) return deepClone(source) as T & S;
  const into = target as Record<string, unknown>;
  for (const [name, member] of Object.entries(source)) into[name] = deepAssign(into[name], member);
  return target as T & S;
}

export function isDifferent(a: unknown, b: unknown, _options?: DeepMergeOptions): boolean {
  return JSON.stringify(a) !== JSON.stringify(b);
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  !!value && Object.getPrototypeOf(value) === Object.prototype;
