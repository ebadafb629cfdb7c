import { NEW } from './entity-schema';

/** Its keys, and how far it has come by now. */
const NOT_SENT = ['idreg', 'idregNew', 'estado'];
/** Where a key is still to be given, the stored row has one. */
const isPlain = (value: unknown) =>
  value !== null && value !== undefined && value !== NEW && typeof value !== 'object';
/** Flags are 1 and 0 on the server, which may also trim what was typed. */
const asStored = (value: unknown) =>
  String(typeof value === 'boolean' ? Number(value) : value)
    .trim()
    .toLowerCase();

/** Whether a stored row holds what was sent as a new one, as far as it tells. */
export function isSameContent(sent: object, stored: object): boolean {
  const shared = Object.entries(sent).filter(
    ([name, value]) => !NOT_SENT.includes(name) && isPlain(value) && value !== '' && name in stored,
  );
  return (
    shared.length > 0 &&
    shared.every(([name, value]) => asStored(value) === asStored((stored as Record<string, unknown>)[name]))
  );
}

const isColumn = (value: unknown) => value === null || typeof value !== 'object';

/**
 * Whether two answers about a row tell of different states: in its own columns, or in those of the rows that belong to
 * it. What it refers to is others' business, and not everybody is told all of it.
 */
export function isOtherState(one: object, other: object): boolean {
  const theirs = other as Record<string, unknown>;
  return Object.entries(one).some(([name, value]) => {
    if (!(name in other)) return false;
    const now = theirs[name];
    if (!Array.isArray(value) || !Array.isArray(now))
      return isColumn(value) && isColumn(now) && value !== now;
    return (
      value.length !== now.length ||
      value.some((row, at) =>
        isColumn(row) ? row !== now[at] : isOtherState(row as object, now[at] as object),
      )
    );
  });
}
