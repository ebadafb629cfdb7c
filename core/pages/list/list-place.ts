import type { EntityRow } from '@core/entity/entity-schema';
import type { RowGroup } from './row-groups';

type KeyOf = (row: EntityRow) => unknown;
type Groups = readonly RowGroup<EntityRow>[];

/** Where a row stood when it was opened. */
export interface Place {
  group: unknown;
  key: unknown;
  /** Keys of the rows below it, and of those above, the nearest first. */
  around: readonly unknown[];
}

/** As many neighbours as may have gone while one looked at a record. */
const NEAR = 20;

export function placeOf(key: unknown, groups: Groups, keyOf: KeyOf): Place | undefined {
  for (const { key: group, rows } of groups) {
    const at = rows.findIndex((row) => keyOf(row) === key);
    if (at < 0) continue;
    const below = rows.slice(at + 1, at + 1 + NEAR);
    const above = rows.slice(Math.max(0, at - NEAR), at).reverse();
    return { group, key, around: [...below, ...above].map(keyOf) };
  }
  return undefined;
}

/** The row itself while it is in its group; after that the one that has taken its place. */
export function rowAtPlace(
  { group, key, around }: Place,
  groups: Groups,
  keyOf: KeyOf,
): EntityRow | undefined {
  const rows = groups.find((one) => one.key === group)?.rows ?? [];
  const byKey = new Map(rows.map((row) => [keyOf(row), row]));
  return [key, ...around].map((one) => byKey.get(one)).find((row) => !!row);
}
