import { getRowValue } from '@core/entity/row-value';

export interface RowGroup<Row = object> {
  /** The grouped value; nothing for rows without one. */
  key: unknown;
  rows: Row[];
  /** Room for the page to add up amounts, in `mapGroupRow`. */
  sum: Record<string, number>;
  /** What the groups are ordered by, taken from the group's first row. */
  orderBy?: unknown;
}

/** What the view draws: the filtered rows in order, under their groups. */
export interface ShownRows<Row> {
  groups: RowGroup<Row>[];
  count: number;
}

interface GroupingHost<Row = object> {
  mapGroupRow?(group: RowGroup<Row>, row: Row): void;
}

/** A path ("nombre,apellidos" joins values with a blank), or a function of row and page. */
export type RowAccessor<Row, Host = unknown> = string | ((row: Row, host: Host) => unknown);

export interface GroupByTypeComplex<Row = object, Host = unknown> {
  property?: RowAccessor<Row, Host> | null;
  host?: Host;
}

/** The rows under their grouped values, in the order in which the values first appear. */
export function groupRows<Row extends object, Host>(
  rows: readonly Row[],
  { property, host }: GroupByTypeComplex<Row, Host>,
  orderAccessor?: RowAccessor<Row, Host> | null,
): RowGroup<Row>[] {
  if (!property || !rows.length) return [{ key: '', rows: [...rows], sum: {} }];
  const keyOf = typeof property === 'function' ? property.bind(host) : reader(property);
  const orderBy = orderAccessor ?? (typeof property === 'string' ? property : undefined);
  const orderOf = typeof orderBy === 'string' ? reader(orderBy) : orderBy;
  const addUp = (host as GroupingHost<Row> | undefined)?.mapGroupRow?.bind(host);
  const groups = new Map<unknown, RowGroup<Row>>();
  for (const row of rows) {
    const value = keyOf(row, host as Host);
    const key = value === '' || value === null ? undefined : value;
    let group = groups.get(key);
    if (!group) {
      group = { key, rows: [], sum: {}, ...(orderOf && { orderBy: orderOf(row, host as Host) }) };
      groups.set(key, group);
    }
    group.rows.push(row);
    addUp?.(group, row);
  }
  return [...groups.values()];
}

const reader = (path: string) => (row: object) => getRowValue(row, path);
