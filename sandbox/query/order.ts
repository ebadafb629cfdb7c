import type { Row } from '../engine/entity.ts';
import type { Table } from '../engine/store.ts';
import { compareValues } from './clauses.ts';
import { compileExpression, isFunction, single, type Read, type Scope } from './expression.ts';
import { fold, splitTopLevel } from './text.ts';

interface Part {
  read: Read;
  descending: boolean;
}

/**
 * Parts of an order: `-recogida`, `favorito-`, `servicio.-recogida`, `servicio(-recogida,tipo)`,
 * `-(nombre,apellidos)` and expressions.
 */
function parseOrder(text: string, scope: Scope, flipped = false, prefix = ''): Part[] {
  return splitTopLevel(text).flatMap((item) => {
    const group = /^(-?)([\w>?.-]*)\((.*)\)(-?)$/.exec(item);
    if (group && !isFunction(group[2], scope.store)) {
      const [, before, table, content, after] = group;
      return parseOrder(
        content,
        scope,
        flipped !== Boolean(before || after),
        table ? `${prefix}${table}.` : prefix,
      );
    }
    const descending = /^-|\.-|-$/.test(item);
    const path = item.replace(/^-|-$/g, '').replace('.-', '.');
    const read = compileExpression(prefix + path, scope);
    return [{ read, descending: descending !== flipped }];
  });
}

interface Entry {
  row: Row;
  keys: readonly unknown[];
}

interface Sorted {
  /** In order; `rows` holds their rows alone. */
  entries: Entry[];
  rows: Row[];
  byId: Map<number, Entry>;
  parts: readonly Part[];
  version: number;
  /** Other tables that decide the order, and how they stood. */
  others: readonly Table[];
  otherVersions: string;
}

/** The rows of a table in each order asked for, kept until one of the tables that decide it changes. */
const kept = new WeakMap<Table, Map<string, Sorted>>();

export function inOrder(
  orderBy: string | undefined,
  scope: Scope,
  relationText: string,
  /** In place of the table's own; their order isn't kept. */
  rows?: readonly Row[],
): readonly Row[] {
  const { table } = scope;
  if (!orderBy) return rows ?? table.all();
  if (rows) return sort(orderBy, scope, rows).rows;
  const orders = kept.get(table) ?? new Map<string, Sorted>();
  kept.set(table, orders);
  // Whose sight is narrower reads less, and may find another order.
  const name = `${orderBy}\n${relationText}\n${String(scope.reader?.user?.['idAbstractRole'])}`;
  const known = orders.get(name);
  const changed = known?.otherVersions === versionsOf(known?.others) && table.changedSince(known.version);
  if (known && changed) {
    for (const id of new Set(changed)) move(known, id, table.get(id));
    known.version = table.version;
    return known.rows;
  }
  let isPersonal = false;
  const sorted = sort(orderBy, { ...scope, isPersonal: () => (isPersonal = true) });
  if (isPersonal) return sorted.rows;
  if (orders.size > 20) orders.clear();
  orders.set(name, sorted);
  return sorted.rows;
}

const versionsOf = (tables: readonly Table[] = []) => tables.map((table) => table.version).join();

const entryOf = (row: Row, parts: readonly Part[]): Entry => ({
  row,
  keys: parts.map((part) => sortKey(single(part.read(row)))),
});

function sort(orderBy: string, scope: Scope, all = scope.table.all()): Sorted {
  const { table } = scope;
  const reads = new Set<Table>();
  const parts = parseOrder(orderBy, { ...scope, reads });
  const others = [...reads].filter((one) => one !== table);
  const entries = all.map((row) => entryOf(row, parts));
  entries.sort((a, b) => compareEntries(a, b, parts));
  return {
    entries,
    rows: entries.map(({ row }) => row),
    byId: new Map(entries.map((entry) => [entry.row.idreg, entry])),
    parts,
    version: table.version,
    others,
    otherVersions: versionsOf(others),
  };
}

/** Takes a changed row out of its former place and puts it where it belongs now. */
function move({ entries, rows, byId, parts }: Sorted, id: number, row: Row | undefined): void {
  const former = byId.get(id);
  if (former) {
    const place = placeOf(former, entries, parts);
    entries.splice(place, 1);
    rows.splice(place, 1);
    byId.delete(id);
  }
  if (!row) return;
  const entry = entryOf(row, parts);
  const place = placeOf(entry, entries, parts);
  entries.splice(place, 0, entry);
  rows.splice(place, 0, row);
  byId.set(id, entry);
}

/** Where the entry stands, or would stand. */
function placeOf(entry: Entry, entries: readonly Entry[], parts: readonly Part[]): number {
  let [low, high] = [0, entries.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (compareEntries(entries[middle], entry, parts) < 0) low = middle + 1;
    else high = middle;
  }
  return low;
}

function compareEntries(a: Entry, b: Entry, parts: readonly Part[]): number {
  for (let i = 0; i < parts.length; i++) {
    const order = compareKeys(a.keys[i], b.keys[i]);
    if (order) return parts[i].descending ? -order : order;
  }
  return a.row.idreg - b.row.idreg;
}

const sortKey = (value: unknown) => (typeof value === 'string' ? fold(value) : (value ?? null));

/** Rows without a value come first, as in the back-end. */
function compareKeys(a: unknown, b: unknown): number {
  if (a === b) return 0;
  if (a === null) return -1;
  if (b === null) return 1;
  if (typeof a === 'string' && typeof b === 'string') return a < b ? -1 : 1;
  return compareValues(a, b);
}
