import { deepClone, isDifferent } from '@core/util/deep';

/** The same value with every boolean in it as the back-end stores it: 1 or 0. */
export function normalizeToMySQL<T>(value: T, seen = new Set<unknown>()): T {
  if (typeof value === 'boolean') return Number(value) as T;
  if (!value || typeof value !== 'object' || seen.has(value)) return value;
  seen.add(value);
  const members = value as Record<string, unknown>;
  for (const [name, member] of Object.entries(members)) {
    if (typeof member === 'boolean' || (member && typeof member === 'object')) {
      members[name] = normalizeToMySQL(member, seen);
    }
  }
  return value;
}

export const pristineCopy = <Row extends object>(row: Row): Row => normalizeToMySQL(deepClone(row));

/**
 * Whether a row is no longer what its pristine copy says. Asked at every keystroke: it stops at the first
 * difference and copies nothing.
 */
export const differsFromPristine = (pristine: object, row: object): boolean =>
  isDifferent(pristine, row, { customIsDifferent: [storedOtherwise], missingIsUndefined: true });

/**
 * A text that was typed and taken away again leaves an empty field, where there was none before; a figure that was
 * typed again is a text, where there was a number.
 */
const asStored = (value: unknown) => {
  if (typeof value === 'boolean' || typeof value === 'number') return String(Number(value));
  return value === '' ? null : (value ?? null);
};
const isNothing = (value: unknown) => value === '' || value == null;
const isOneOfTwo = (value: unknown) => typeof value === 'boolean' || isNothing(value);
const isFigure = (a: unknown, b: unknown) => typeof a === 'number' && typeof b === 'string';
const storedOtherwise = (a: unknown, b: unknown) =>
  isOneOfTwo(a) || isOneOfTwo(b) || isFigure(a, b) || isFigure(b, a)
    ? () => asStored(a) !== asStored(b)
    : undefined;

export const differs = (one: unknown, other: unknown): boolean =>
  differsFromPristine({ of: one }, { of: other });

/** The same, but for members: to say that one is empty is more than not to mention it. */
export const saysOtherwise = (one: unknown, other: unknown): boolean =>
  isDifferent(one, other, { customIsDifferent: [storedOtherwise] });
