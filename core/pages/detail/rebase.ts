import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { isSameContent } from '@core/entity/same-content';
import { differs } from './pristine';

type Members = Record<string, unknown>;

const isRecord = (value: unknown): value is Members =>
  !!value && typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype;
/** Names something by its key, such as a town in a list of settings, or a pair of them. */
const isEntry = (value: unknown): boolean =>
  Array.isArray(value) ? !!value.length && value.every(isEntry) : isRecord(value) && 'id' in value;
const isEntries = (value: unknown): value is unknown[] => Array.isArray(value) && value.every(isEntry);
const isOther = ({ idreg }: Members, { idreg: before }: Members) =>
  idreg != null && before != null && idreg !== before && Number(idreg) !== -Number(before);
const isRows = (value: unknown): value is EntityRow[] =>
  Array.isArray(value) && value.every((row) => isRecord(row) && 'idreg' in row);

/**
 * What somebody has made of `base`, on top of what it has become since. Of linked rows each side keeps what it added,
 * removed and changed; where both have changed the same, the person in front of the screen wins.
 */
export function rebase<T>(mine: T, base: T, now: T): T {
  if (!differs(base, mine)) return now;
  if (!differs(base, now)) return mine;
  if (isRows(mine) && isRows(now)) return rebaseRows(mine, isRows(base) ? base : [], now) as T;
  if (isEntries(mine) && isEntries(now)) return rebaseEntries(mine, isEntries(base) ? base : [], now) as T;
  if (!isRecord(mine) || !isRecord(now)) return mine;
  const from: Members = isRecord(base) ? base : {};
  // Members of two different rows don't make one.
  if (isOther(mine, from) || isOther(now, from)) return mine;
  const names = new Set([...Object.keys(now), ...Object.keys(mine)]);
  const members = [...names].map((name) => [name, rebase(mine[name], from[name], now[name])] as const);
  return Object.fromEntries(members.filter(([, value]) => value !== undefined)) as T;
}

function rebaseEntries(mine: unknown[], base: unknown[], now: unknown[]): unknown[] {
  const isIn = (list: unknown[]) => (entry: unknown) => list.some((other) => !differs(other, entry));
  const [mineHas, knew, nowHas] = [mine, base, now].map(isIn);
  return [
    ...mine.filter((entry) => nowHas(entry) || !knew(entry)),
    ...now.filter((entry) => !knew(entry) && !mineHas(entry)),
  ];
}

/** Rows marked for removal have a negated key. */
const keyOf = ({ idreg }: EntityRow) =>
  idreg === NEW || idreg == null ? undefined : Math.abs(Number(idreg));

function rebaseRows(mine: EntityRow[], base: EntityRow[], now: EntityRow[]): EntityRow[] {
  const before = new Map(base.map((row) => [keyOf(row), row]));
  const present = new Map(now.map((row) => [keyOf(row), row]));
  const rows: EntityRow[] = [];
  for (const row of mine) {
    const key = keyOf(row) ?? keyOfStored(row, now, before);
    const current = present.get(key);
    // One that others have removed is gone.
    if (key !== undefined && !current) continue;
    present.delete(key);
    if (!current) rows.push(row);
    else if (Number(row.idreg) < 0) rows.push({ ...current, idreg: row.idreg });
    else rows.push({ ...rebase(row, before.get(key) ?? row, current), idreg: current.idreg });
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
