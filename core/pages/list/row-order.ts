import { splitEntities, splitTableAndFields } from '@core/entity/fields';
import { sanitizePropertyName } from '@core/entity/names';
import { type OrderDirection, resolveDirection } from '@core/entity/order';
import { compare } from '@core/util/compare';
import { foldAccents } from './fold';

/** A declared order field: a property ("-" in front: descending), or the nested field of a related record. */
export type OrderField = string | { [table: string]: OrderField };

/** What a row is compared by, for pages that order by a derived value. */
type OrderValue<Row = object> = (row: Row, value: unknown) => unknown;

/** What a page compares in place of a row's own value; asked without a receiver. */
type OrderValueResolver = (order: OrderBySection, row: never, value: unknown, page: never) => unknown;

export interface OrderBySection {
  pipe?: string | readonly OrderField[] | OrderDirection | null;
  /** Called with `host` after every sort. */
  callback?: ((page: never) => void) | null;
  host?: unknown;
}

const NOT_PROPERTIES =
  'Invalid arguments for sorting an array of objects. An array of properties was expected.';
const ONE_COLUMN =
  'No se admiten múltiples campos en la notación con paréntesis para las cláusulas del pipe OrderBy.';

/** Brings "servicio(-tipo)", "-servicio.tipo" and "precio desc" to one form. */
export function normalizeOrderField(field: OrderField): OrderField {
  if (typeof field !== 'string') {
    const [table, inner] = Object.entries(field)[0];
    return { [sanitizePropertyName(table)]: normalizeOrderField(inner) };
  }
  if (!/[(.]/.test(field)) {
    const [name, word] = field.trim().split(/\s+/);
    const descending = word?.toLowerCase() === 'desc' || resolveDirection(name) < 0;
    return (descending ? '-' : '') + sanitizePropertyName(name);
  }
  const { table, columns, direction } = splitTableAndFields(field.trim(), { sanitizeNames: true });
  if (columns.length > 1) throw new Error(ONE_COLUMN);
  const inner = normalizeOrderField(columns[0]);
  return { [sanitizePropertyName(table)]: direction ? descending(inner) : inner };
}

function descending(field: OrderField): OrderField {
  if (typeof field === 'string') return resolveDirection(field) < 0 ? field : `-${field}`;
  const [table, inner] = Object.entries(field)[0];
  return { [table]: descending(inner) };
}

/** Reads an order field out of a row; the field is looked at once, not for every row. */
export function orderFieldReader(field: OrderField): (row: unknown) => unknown {
  if (typeof field === 'string') {
    const name = sanitizePropertyName(field);
    // A column that was left out is an empty one.
    return (row) => (row ? ((row as Record<string, unknown>)[name] ?? null) : undefined);
  }
  if (!field || typeof field !== 'object') {
    throw new Error(`Invalid type '${typeof field}' of property for compare in OrderByPipe`);
  }
  const [table, inner] = Object.entries(field)[0];
  const read = orderFieldReader(inner);
  return (row) => read((row as Record<string, unknown> | null | undefined)?.[table]);
}

/** How rows are told apart: their values read and folded once, then compared as often as sorting needs. */
export function rowOrder<Row extends object>(fields: readonly OrderField[], orderValue?: OrderValue<Row>) {
  const columns = fields.map((field) => ({
    read: orderFieldReader(field),
    direction: resolveDirection(field),
  }));
  return {
    keys: (row: Row): unknown[] =>
      columns.map(({ read }) => {
        const value = read(row);
        const key = orderValue ? orderValue(row, value) : value;
        return typeof key === 'string' ? foldAccents(key.toLocaleLowerCase()) : key;
      }),
    /** The first field that differs decides; a row without a value there stays where it is. */
    compare: (a: readonly unknown[], b: readonly unknown[]): number => {
      for (let i = 0; i < columns.length; i++) {
        const order = compareKeys(a[i], b[i]);
        if (order) return order * columns[i].direction;
      }
      return 0;
    },
  };
}

/** Sorts in place, so that list order and shown order agree. */
export function sortRows<Row extends object>(
  rows: Row[],
  fields: readonly OrderField[],
  orderValue?: OrderValue<Row>,
): Row[] {
  const { keys, compare } = rowOrder(fields, orderValue);
  const keyed = rows.map((row) => ({ row, keys: keys(row) }));
  keyed.sort((a, b) => compare(a.keys, b.keys));
  keyed.forEach(({ row }, index) => (rows[index] = row));
  return rows;
}

/** Rows in the order that a list declares, sorted in place. */
export function orderRows<Row extends object>(rows: Row[], order: OrderBySection | string): Row[] {
  const section = typeof order === 'string' ? { pipe: order } : order;
  if (rows.length) sortRows(rows, orderFields(section.pipe), orderValueOf(section));
  return rows;
}

function orderFields(pipe: unknown): OrderField[] {
  const fields = typeof pipe === 'string' ? splitEntities(pipe) : pipe;
  if (!Array.isArray(fields) || !fields.length) throw new Error(NOT_PROPERTIES);
  return fields.map(normalizeOrderField);
}

export function orderValueOf(section?: OrderBySection): OrderValue | undefined {
  const host = section?.host as { resolveOrderByValue?: OrderValueResolver } | undefined;
  const resolve = host?.resolveOrderByValue;
  return resolve && ((row, value) => resolve(section!, row as never, value, host as never));
}

function compareKeys(a: unknown, b: unknown): number {
  if (a === b || a === undefined || b === undefined) return 0;
  if (typeof a === 'string' && typeof b === 'string') return a < b ? -1 : 1;
  return compare(a, b);
}
