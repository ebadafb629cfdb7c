import { memoByText } from '../util/memo';
import { sanitizePropertyName } from './names';

/** A name with its group of columns in parentheses, or anything up to the next comma. */
const ITEMS = /[^(,]*\([^)]*\)|[^(,]+/g;

const splitItems = memoByText((text) =>
  Object.freeze((text.match(ITEMS) ?? []).map((item) => item.trim()).filter(Boolean)),
);

export const isGroup = (item: string) => item.startsWith('(') || item.startsWith('-(');
export const isConcat = (item: string) => /^CONCAT\(/i.test(item);

/** The columns of a group such as "-(nombre,apellidos)", without its direction. */
export const ungroup = (item: string) => item.replace(/[()-]/g, '');

/** Cuts field lists at the commas outside parentheses; `expand` replaces a group by its members. */
export function splitEntities(value: string | readonly string[], expand = true): readonly string[] {
  const items = typeof value === 'string' ? splitItems(value) : value.flatMap(splitItems);
  return expand && items.some(isGroup) ? items.flatMap(expandGroup) : items;
}

function expandGroup(item: string): readonly string[] {
  if (!isGroup(item)) return [item];
  const direction = item.startsWith('-') ? '-' : '';
  return splitItems(ungroup(item)).map((member) => direction + member);
}

interface TableAndFields {
  table: string;
  columns: string[];
  direction: '' | '-';
  optional: boolean;
}

export interface SplitFieldsOptions {
  /** Name the table as rows do: without marks, by its alias. */
  sanitizeNames?: boolean;
  /** Of a path with "|", keep what follows it: the back-end knows only that part. */
  trimNestedChildren?: boolean;
}

export function splitTableAndFields(
  text: string,
  { sanitizeNames = false, trimNestedChildren = false }: SplitFieldsOptions = {},
): TableAndFields {
  if (text.includes('(')) {
    const [head, columns] = text.replace(')', '').split('(');
    return { ...readHead(head), columns: columns.split(',').map(trim).filter(Boolean) };
  }
  const path = trimNestedChildren ? trimParents(text) : text;
  if (path.includes('.')) {
    const [head, ...rest] = path.split('.');
    const table = readHead(head);
    if (sanitizeNames) table.table = sanitizePropertyName(table.table);
    return { ...table, columns: [rest.join('.')] };
  }
  return { table: '', columns: [path.replace(/\?$/, '')], direction: '', optional: path.endsWith('?') };
}

const trim = (text: string) => text.trim();

/** "cliente|?.user.nombre" gives "user.nombre". */
export function trimParents(path: string): string {
  const mark = path.indexOf('|');
  return mark < 0
    ? path
    : path
        .slice(mark + 1)
        .replace(/^\?/, '')
        .replace(/^\./, '');
}

function readHead(text: string): Omit<TableAndFields, 'columns'> {
  const head = text.replace(/[?|]+$/, '');
  const table = head.startsWith('-') ? head.slice(1) : head.replace(/-$/, '');
  return { table, direction: table === head ? '' : '-', optional: /\?\|?$/.test(text) };
}
