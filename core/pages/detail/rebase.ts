import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { isSameContent } from '@core/entity/same-content';
import { differs } from './pristine';

export type Members = Record<string, unknown>;
type Name<Row> = keyof Row & string;

/** What a translation key says. */
export type Say = (key: string) => string;

type Format = 'currency' | 'decimal' | 'mediumDateHour' | 'percent' | 'shortDate';

/** How a field is called, and how its value is written. */
export interface FieldText {
  /** Translation key. */
  label: string;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the record that has the field
  as?: ((record: any, say: Say) => string | null | undefined) | Format;
}

/**
 * What a record says of itself, so that the changes of two people can be joined. It stands beside the record and knows
 * no screen. Whatever it doesn't name is joined member by member.
 */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any record has one
export interface Joining<Row extends object = any> {
  /** What belongs to the first of each, such as an arrival to its pickup: both come from one side. */
  together?: readonly (readonly Name<Row>[])[];
  /** What says one thing: whoever has changed any of it has said all of it. */
  whole?: readonly (readonly Name<Row>[])[];
  /** What nobody types: worked out from the joined row, once both sides have changed it. */
  follows?: (joined: Row, mine: Row, now: Row) => Partial<Row>;
  /** What people choose and type in it, where that has no field on the record's page that speaks for itself. */
  written?: {
    /** What a row in a list is called; one that has been written on outlives its removal by others. */
    title?: (row: Row, say: Say) => string;
    fields?: Partial<Record<Name<Row>, FieldText>>;
  };
  /** Of the rows and parts in it. */
  within?: { [Member in Name<Row>]?: Joining | JoiningFor<Row> };
}
/** What holds for a record, or a part of it, may depend on the record. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any record has one
export type JoiningFor<Row = any> = (joined: Row) => Joining;
const NOTHING: Joining = {};

export const isRecord = (value: unknown): value is Members =>
  !!value && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype;
/** Names something by its key, such as a town in a list of settings, or a pair of them. */
const isEntry = (value: unknown): boolean =>
  Array.isArray(value) ? !!value.length && value.every(isEntry) : isRecord(value) && 'id' in value;
export const isEntries = (value: unknown): value is unknown[] => Array.isArray(value) && value.every(isEntry);
const isOther = ({ idreg }: Members, { idreg: before }: Members) =>
  idreg != null && before != null && idreg !== before && Number(idreg) !== -Number(before);
export const isRows = (value: unknown): value is EntityRow[] =>
  Array.isArray(value) && value.every((row) => isRecord(row) && 'idreg' in row);

/**
 * What somebody has made of `base`, on top of what it has become since. Of linked rows each side keeps what it added,
 * removed and changed; where both have changed the same, the person in front of the screen wins.
 */
export function rebase<T>(mine: T, base: T, now: T, joining: Joining = NOTHING): T {
  if (!differs(base, mine)) return now;
  if (!differs(base, now)) return mine;
  if (isRows(mine) && isRows(now)) return rebaseRows(mine, isRows(base) ? base : [], now, joining) as T;
  if (isEntries(mine) && isEntries(now)) return rebaseEntries(mine, isEntries(base) ? base : [], now) as T;
  if (!isRecord(mine) || !isRecord(now)) return mine;
  const from: Members = isRecord(base) ? base : {};
  // Members of two different rows don't make one.
  if (isOther(mine, from) || isOther(now, from)) return mine;
  return rebaseRecord(mine, from, now, joining) as T;
}

function rebaseRecord(mine: Members, base: Members, now: Members, joining: Joining): Members {
  const { follows, together = [], whole = [], within = {} } = joining;
  const joined: Members = {};
  const join = (name: string) => {
    const value = rebase(mine[name], base[name], now[name], joiningOf(within[name], joined));
    if (value !== undefined) joined[name] = value;
  };
  const names = [...new Set([...Object.keys(now), ...Object.keys(mine)])];
  // What holds for the rows in it may depend on what the record itself has become.
  for (const name of names) if (!(name in within)) join(name);
  for (const name of names) if (name in within) join(name);
  const changes = (side: Members) => (name: string) => differs(base[name], side[name]);
  for (const group of [...together, ...whole]) {
    const deciding = whole.includes(group) ? group : group.slice(0, 1);
    const side = [mine, now].find((one) => deciding.some(changes(one)));
    if (!side) continue;
    for (const name of group) {
      if (side[name] === undefined) delete joined[name];
      else joined[name] = side[name];
    }
  }
  const following: Members = follows?.(joined, mine, now) ?? {};
  // What neither side has changed stands as it was stored, however one would work it out today.
  const isChanged = Object.keys(following).some((name) => changes(mine)(name) || changes(now)(name));
  return isChanged ? { ...joined, ...following } : joined;
}

export const joiningOf = (declared: Joining | JoiningFor | undefined, joined: object) =>
  typeof declared === 'function' ? declared(joined) : declared;

function rebaseEntries(mine: unknown[], base: unknown[], now: unknown[]): unknown[] {
  const isIn = (list: unknown[]) => (entry: unknown) => list.some((other) => !differs(other, entry));
  const [mineHas, knew, nowHas] = [mine, base, now].map(isIn);
  return [
    ...mine.filter((entry) => nowHas(entry) || !knew(entry)),
    ...now.filter((entry) => !knew(entry) && !mineHas(entry)),
  ];
}

/** Rows marked for removal have a negated key. */
export const keyOf = ({ idreg }: EntityRow) =>
  idreg === NEW || idreg == null ? undefined : Math.abs(Number(idreg));
export const byKey = (rows: readonly EntityRow[]) => new Map(rows.map((row) => [keyOf(row), row]));

/** Somebody has typed in it. */
export function isWritten(
  row: EntityRow,
  before: EntityRow | undefined,
  { whole = [], written }: Joining,
): boolean {
  if (!before || !written?.title) return false;
  const names = [...Object.keys(written.fields ?? {}), ...whole.flat()];
  return names.some((name) => differs((before as Members)[name], (row as Members)[name]));
}

function rebaseRows(mine: EntityRow[], base: EntityRow[], now: EntityRow[], joining: Joining): EntityRow[] {
  const [before, present] = [byKey(base), byKey(now)];
  const rows: EntityRow[] = [];
  for (const row of mine) {
    const key = keyOf(row) ?? keyOfStored(row, now, before);
    const current = present.get(key);
    if (key !== undefined && !current) {
      // One that others have removed is gone, unless somebody has written on it here: then it is a new one.
      if (Number(row.idreg) > 0 && isWritten(row, before.get(key), joining))
        rows.push({ ...row, idreg: NEW, idregNew: key });
      continue;
    }
    present.delete(key);
    if (!current) rows.push(row);
    else if (Number(row.idreg) < 0) rows.push({ ...current, idreg: row.idreg });
    else rows.push({ ...rebase(row, before.get(key) ?? row, current, joining), idreg: current.idreg });
  }
  // What is left was added by others, or taken out here.
  for (const [key, row] of present) if (!before.has(key)) rows.push(row);
  return rows;
}

/** A new row that a save without an answer has stored all the same. */
function keyOfStored(row: EntityRow, now: EntityRow[], before: ReadonlyMap<unknown, unknown>) {
  const stored = now.find((other) => !before.has(keyOf(other)) && isSameContent(row, other));
  return stored && keyOf(stored);
}
