import type { EntityRow } from '@core/entity/entity-schema';
import { deepClone } from '@core/util/deep';
import { rowKey } from '@core/util/rows';

/**
 * Merges rows that changed elsewhere into loaded ones: a negative key deletes, a known one replaces, any other is
 * new. The given rows are every page's, so they stay as they are.
 */
export function mergeRows<Row extends EntityRow>(rows: Row[], changed: readonly Row[]): void {
  const places = new Map(rows.map((row, place) => [rowKey(row), place]));
  const gone = new Set<Row>();
  for (const row of changed) {
    const idreg = Number(row.idreg);
    const place = places.get(idreg < 0 ? -idreg : rowKey(row));
    if (idreg < 0) {
      if (place !== undefined) gone.add(rows[place]);
    } else if (place === undefined) {
      places.set(rowKey(row), rows.push(deepClone(row)) - 1);
    } else {
      rows[place] = deepClone(row);
    }
  }
  if (!gone.size) return;
  let kept = 0;
  for (const row of rows) if (!gone.has(row)) rows[kept++] = row;
  rows.length = kept;
}
