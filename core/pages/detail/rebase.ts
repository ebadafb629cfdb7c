import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { isSameContent } from '@core/entity/same-content';
import type { LocalizeService } from '@core/localization/localize.service';
import { isRemoved, storedKey } from '@core/util/rows';
import type { Clash } from './clashes';
import { differs, saysOtherwise } from './pristine';

export type Members = Record<string, unknown>;
type Name<Row> = keyof Row & string;

/** What a translation key says. */
export type Say = (key: string) => string;

type Format = 'currency' | 'decimal' | 'mediumDateHour' | 'percent' | 'shortDate';
/** Writes a value as the console does. */
export type Write = Pick<LocalizeService, Format>;

/** How a field is called, and how its value is written. */
export interface FieldText {
  /** Translation key. */
  label: string;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the record that has the field
  as?: ((record: any, say: Say, write: Write) => string | null | undefined) | Format;
}

/**
 * What a record says of itself, so that the changes of two people can be joined. It stands beside the record and knows
 * no screen. Whatever it doesn't name is joined member by member.
 */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any record has one
export interface Joining<Row extends object = any> {
  /** What belongs to the first of each, such as an arrival to its pickup: both come from one side. */
  together?: readonly (readonly Name<Row>[])[];
  /**
   * What says one thing, such as a time and whether it counts: whoever has changed any of it has said all of it. The
   * first of each has a text in `written`, unless the fields on the page tell it by themselves.
   */
  whole?: readonly (readonly Name<Row>[])[];
  /** What nobody types: worked out from the joined row, once both sides have changed it. */
  follows?: (joined: Row, mine: Row, now: Row, base: Row) => Partial<Row>;
  /** What people choose and type in it, where that has no field on the record's page that speaks for itself. */
  written?: {
    /** What a row in a list is called; one that has been written on outlives its removal by others. */
    title?: (row: Row, say: Say, write: Write) => string;
    fields?: Partial<Record<Name<Row>, FieldText>>;
  };
  /** Of the rows and parts in it. */
  within?: { [Member in Name<Row>]?: Joining | JoiningFor<Row> };
}
/** What holds for a record, or a part of it, may depend on the record. */
// eslint-disable-next-line @typescript-eslint/no-explicit-any -- any record has one
export type JoiningFor<Row = any> = (joined: Row) => Joining;
const NOTHING: Joining = {};

/** What two people have made of something, and where one of them would lose what he has typed. */
interface Joined<T> {
  value: T;
  clashes: Clash[];
}
type Path = Clash['path'];

const isRecord = (value: unknown): value is Members =>
  !!value && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype;
/** Names something by its key, such as a town in a list of settings, or a pair of them. */
const isEntry = (value: unknown): boolean =>
  Array.isArray(value) ? !!value.length && value.every(isEntry) : isRecord(value) && 'id' in value;
const isEntries = (value: unknown): value is unknown[] => Array.isArray(value) && value.every(isEntry);
const isRows = (value: unknown): value is EntityRow[] =>
  Array.isArray(value) && value.every((row) => isRecord(row) && 'idreg' in row);
const isOther = (row: Members, before: Members) => {
  const [key, known] = [row, before].map(storedKey);
  return !!key && !!known && key !== known;
};

/**
 * What somebody has made of `base`, on top of what it has become since. Of linked rows each side keeps what it added,
 * removed and changed; where both have changed the same, the person in front of the screen wins, and it is a clash.
 */
export function join<T>(mine: T, base: T, now: T, joining: Joining = NOTHING, path: Path = []): Joined<T> {
  const only = (value: T, ...clashes: Clash[]): Joined<T> => ({ value, clashes });
  // What both have created is one: that which is stored.
  const isCreated = mine === NEW && !!now && base == null;
  // Where there was nothing a page fills in "no": nobody has said so.
  const isSaid = (side: T) => differs(base, side) && (base !== undefined || !!side);
  if (isCreated || !saysOtherwise(base, mine) || !saysOtherwise(mine, now)) return only(now);
  if (!isSaid(now)) return only(mine);
  if (!isSaid(mine)) return only(now);
  if (isRows(mine) && isRows(now))
    return joinRows(mine, isRows(base) ? base : [], now, joining, path) as Joined<T>;
  if (isEntries(mine) && isEntries(now))
    return only(joinEntries(mine, isEntries(base) ? base : [], now) as T);
  if (!isRecord(mine) || !isRecord(now)) return only(mine, { path });
  const from: Members = isRecord(base) ? base : {};
  // Members of two different rows don't make one.
  if (isOther(mine, from)) return only(mine, ...(isOther(now, from) ? [{ path }] : []));
  if (isOther(now, from)) return only(mine, { path });
  return joinRecord(mine, from, now, joining, path) as Joined<T>;
}

/** The same for whoever has nobody to ask. */
export const rebase = <T>(mine: T, base: T, now: T, joining?: Joining): T =>
  join(mine, base, now, joining).value;

function joinRecord(
  mine: Members,
  base: Members,
  now: Members,
  joining: Joining,
  path: Path,
): Joined<Members> {
  const { follows, together = [], whole = [], within = {}, written } = joining;
  const value: Members = {};
  const clashes = new Map<string, Clash[]>();
  const isChanged = (name: string, ...sides: Members[]) =>
    sides.every((side) => differs(base[name], side[name]));
  const names = [...new Set([...Object.keys(now), ...Object.keys(mine)])];
  // What holds for the rows in it may depend on what the record itself has become.
  for (const name of [...names.filter((one) => !(one in within)), ...names.filter((one) => one in within)]) {
    const [own, theirs] = [mine[name], now[name]];
    const at = [...path, name];
    const joined = join(own, base[name], theirs, joiningOf(within[name], value), at);
    if (joined.value !== undefined) value[name] = joined.value;
    const field = written?.fields?.[name];
    const isOne = field && isChanged(name, mine, now) && differs(own, theirs);
    clashes.set(name, field ? (isOne ? [{ path: at, field }] : []) : joined.clashes);
  }
  const take = (group: readonly string[], side: Members) => {
    for (const name of group) {
      if (side[name] === undefined) delete value[name];
      else value[name] = side[name];
    }
  };
  for (const group of together) {
    const [first, ...others] = group;
    const side = [mine, now].find((one) => isChanged(first, one));
    if (!side) continue;
    take(group, side);
    for (const name of others) clashes.delete(name);
  }
  for (const group of whole) {
    const sides = [mine, now].filter((one) => group.some((name) => isChanged(name, one)));
    if (!sides.length) continue;
    take(group, sides[0]);
    for (const name of group) clashes.delete(name);
    if (sides.length < 2 || !group.some((name) => differs(mine[name], now[name]))) continue;
    const field = written?.fields?.[group[0]];
    const isToldByRow = !!written?.title && !field;
    clashes.set(group[0], [isToldByRow ? { path } : { path: [...path, group[0]], field, group }]);
  }
  const following: Members = follows?.(value, mine, now, base) ?? {};
  // What neither side has changed stands as it was stored, however one would work it out today.
  if (Object.keys(following).some((name) => isChanged(name, mine) || isChanged(name, now)))
    Object.assign(value, following);
  return { value, clashes: [...clashes.values()].flat() };
}

export const joiningOf = (declared: Joining | JoiningFor | undefined, joined: object) =>
  typeof declared === 'function' ? declared(joined) : declared;

function joinEntries(mine: unknown[], base: unknown[], now: unknown[]): unknown[] {
  const isIn = (list: unknown[]) => (entry: unknown) => list.some((other) => !differs(other, entry));
  const [mineHas, knew, nowHas] = [mine, base, now].map(isIn);
  return [
    ...mine.filter((entry) => nowHas(entry) || !knew(entry)),
    ...now.filter((entry) => !knew(entry) && !mineHas(entry)),
  ];
}

/** Somebody has typed in it. */
function isWritten(row: EntityRow, before: EntityRow | undefined, { whole = [], written }: Joining) {
  if (!before || !written?.title) return false;
  const names = [...Object.keys(written.fields ?? {}), ...whole.flat()];
  return names.some((name) => differs((before as Members)[name], (row as Members)[name]));
}

function joinRows(
  mine: readonly EntityRow[],
  base: readonly EntityRow[],
  now: readonly EntityRow[],
  joining: Joining,
  path: Path,
): Joined<EntityRow[]> {
  const value: EntityRow[] = [];
  const clashes: Clash[] = [];
  const { title } = joining.written ?? {};
  const left = new Set(now);
  for (const row of mine) {
    const before = find(base, row);
    const current = find(now, row) ?? now.find((other) => !find(base, other) && isTwin(row, other));
    if (current) left.delete(current);
    const key = storedKey(current ?? row) ?? row.idregNew;
    const at = [...path, key!];
    const [isHere, isThere] = [row, current].map((one) => !!one && !isRemoved(one));
    if (isHere !== isThere && isWritten(isHere ? row : (current ?? row), before, joining))
      clashes.push({ path: at, title });
    if (current && isHere) {
      const joined = join(row, before ?? row, current, joining, at);
      value.push({ ...joined.value, idreg: current.idreg });
      if (!isThere) continue;
      for (const clash of joined.clashes)
        if (!title) clashes.push(clash);
        else if (clash.field || clash.path === at) clashes.push({ ...clash, title });
    } else if (current) value.push({ ...current, idreg: row.idreg });
    else if (!before) value.push(row);
    // One that others have removed is gone, unless somebody has written on it here: then it is a new one.
    else if (isHere && isWritten(row, before, joining)) value.push({ ...row, idreg: NEW, idregNew: key });
  }
  // What is left was added by others, or taken out here.
  for (const row of left) {
    const before = find(base, row);
    if (!before) value.push(row);
    else if (!isRemoved(row) && isWritten(row, before, joining))
      clashes.push({ path: [...path, storedKey(row)!], title });
  }
  return { value, clashes };
}

/** The same row: by its key, or by what tells it from the others before it has one. */
const find = (rows: readonly EntityRow[], row: EntityRow) => {
  const key = storedKey(row);
  return (
    rows.find((other) => other === row || (!!key && storedKey(other) === key)) ??
    rows.find(({ idregNew }) => idregNew != null && idregNew === row.idregNew)
  );
};
/** A new row that a save without an answer has stored all the same. */
const isTwin = (row: EntityRow, stored: EntityRow) => !storedKey(row) && isSameContent(row, stored);
