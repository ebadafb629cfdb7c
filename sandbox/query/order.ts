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

interface Sorted {
  rows: readonly Row[];
  versions: string;
  reads: readonly Table[];
}

/** The rows of a table in each order asked for, kept until one of the tables that decide it changes. */
const kept = new WeakMap<Table, Map<string, Sorted>>();

export function inOrder(orderBy: string | undefined, scope: Scope, relationText: string): readonly Row[] {
  const { table } = scope;
  if (!orderBy) return table.all();
  const orders = kept.get(table) ?? new Map<string, Sorted>();
  kept.set(table, orders);
  const name = `${orderBy}\n${relationText}`;
  const known = orders.get(name);
  if (known && known.versions === versionsOf(known.reads)) return known.rows;

  const reads = new Set([table]);
  const parts = parseOrder(orderBy, { ...scope, reads });
  const rows = sort(known ? refreshed(known.rows, table) : table.all(), parts);
  if (orders.size > 20) orders.clear();
  orders.set(name, { rows, versions: versionsOf([...reads]), reads: [...reads] });
  return rows;
}

const versionsOf = (tables: readonly Table[]) => tables.map((table) => table.version).join();

/** The former order with today's rows: nearly sorted, which is quick to put right. */
function refreshed(rows: readonly Row[], table: Table): readonly Row[] {
  const present = rows.flatMap((row) => table.get(row.idreg) ?? []);
  if (present.length === table.all().length) return present;
  const ids = new Set(present.map((row) => row.idreg));
  return [...present, ...table.all().filter((row) => !ids.has(row.idreg))];
}

function sort(rows: readonly Row[], parts: readonly Part[]): readonly Row[] {
  const keyed = rows.map((row) => ({ row, keys: parts.map((part) => sortKey(single(part.read(row)))) }));
  keyed.sort((a, b) => {
    for (let i = 0; i < parts.length; i++) {
      const order = compareKeys(a.keys[i], b.keys[i]);
      if (order) return parts[i].descending ? -order : order;
    }
    return a.row.idreg - b.row.idreg;
  });
  return keyed.map(({ row }) => row);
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
