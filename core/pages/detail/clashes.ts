import type { EntityRow } from '@core/entity/entity-schema';
import { differs } from './pristine';
import {
  byKey,
  type FieldText,
  isEntries,
  isRecord,
  isRows,
  isWritten,
  type Joining,
  joiningOf,
  keyOf,
  type Members,
} from './rebase';

/** Two people have given the same field a value of their own, or one has removed a row on which the other has written. */
export interface Clash {
  /** Members, and keys of rows in lists. */
  path: readonly (string | number)[];
  /** One that speaks for itself nowhere on the page; nothing for a row as a whole. */
  field?: FieldText;
  /** What the row is called; only rows that people write on have it. */
  title?: NonNullable<Joining['written']>['title'];
}

const isClash = (mine: unknown, base: unknown, now: unknown): boolean =>
  differs(base, mine) && differs(base, now) && differs(mine, now);

/** Where joining both loses something that one of them has typed. */
export function clashesOf(
  mine: unknown,
  base: unknown,
  now: unknown,
  joining: Joining = {},
  path: Clash['path'] = [],
): Clash[] {
  if (!isClash(mine, base, now)) return [];
  if (isRows(mine) && isRows(now)) return rowClashes(mine, isRows(base) ? base : [], now, joining, path);
  if (isEntries(mine) && isEntries(now)) return [];
  if (!isRecord(mine) || !isRecord(now)) return [{ path }];
  const from: Members = isRecord(base) ? base : {};
  const { together = [], whole = [], within = {}, written } = joining;
  for (const group of whole) {
    const parts = [mine, from, now].map((side) => group.map((name) => side[name])) as [[], [], []];
    if (isClash(...parts)) return [{ path }];
  }
  const found = new Map(
    Object.keys({ ...now, ...mine }).map((name): [string, Clash[]] => {
      const sides = [mine[name], from[name], now[name]] as const;
      const at = [...path, name];
      const field = written?.fields?.[name];
      if (field) return [name, isClash(...sides) ? [{ path: at, field }] : []];
      return [name, clashesOf(...sides, joiningOf(within[name], mine), at)];
    }),
  );
  // What belongs to another field goes with it.
  for (const [first, ...others] of together)
    if ([mine, now].some((side) => differs(from[first], side[first])))
      for (const name of others) found.delete(name);
  return [...found.values()].flat();
}

const isThere = (row: EntityRow | undefined): row is EntityRow => !!row && !(Number(row.idreg) < 0);

function rowClashes(
  mine: readonly EntityRow[],
  base: readonly EntityRow[],
  now: readonly EntityRow[],
  joining: Joining,
  path: Clash['path'],
): Clash[] {
  const [own, theirs] = [byKey(mine), byKey(now)];
  const { title } = joining.written ?? {};
  return base.flatMap((before): Clash[] => {
    const key = keyOf(before)!;
    const at = [...path, key];
    const sides = [own.get(key), theirs.get(key)];
    const left = sides.filter(isThere);
    if (left.length === 1) return isWritten(left[0], before, joining) ? [{ path: at, title }] : [];
    const found = clashesOf(sides[0], before, sides[1], joining, at);
    if (!title) return found;
    return found.flatMap((clash) => (clash.field || clash.path === at ? { ...clash, title } : []));
  });
}

/** What stands there in a record; nothing for a row that is marked for removal. */
export function valueAt(record: unknown, path: Clash['path']): unknown {
  return path.reduce<unknown>((value, step) => {
    if (!Array.isArray(value)) return (value as Members | null | undefined)?.[step];
    const rows = value as EntityRow[];
    return rows.find((row) => isThere(row) && (row.idreg === step || row.idregNew === step));
  }, record);
}
