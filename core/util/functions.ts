export type AnyFunction = (...args: never[]) => unknown;

/** Functions made by `bindTo`, and what they call. */
const originals = new WeakMap<AnyFunction, AnyFunction>();

/**
 * A function that sees `owner` as its `this`, as methods of a copied record must. Classes, and functions
 * that carry members of their own (signals, forward references), stay what they are.
 */
export function bindTo(source: AnyFunction, owner: unknown): AnyFunction {
  if (isClass(source) || Reflect.ownKeys(source).some((key) => !OWN_OF_ALL.has(key))) return source;
  const original = originals.get(source) ?? source;
  const bound = function (...args: never[]): unknown {
    return original.apply(owner, args);
  };
  originals.set(bound, original);
  return bound;
}

const OWN_OF_ALL = new Set<PropertyKey>(['length', 'name', 'prototype', 'arguments', 'caller']);

/** Only a class has a `prototype` that can't be replaced. */
const isClass = (value: AnyFunction) =>
  Object.getOwnPropertyDescriptor(value, 'prototype')?.writable === false;
