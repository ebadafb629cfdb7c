import type { Row, Values } from '../engine/entity.ts';
import type { Store, Table } from '../engine/store.ts';
import { related, resolveJoin } from './joins.ts';
import { comesAlong, Reader } from './reader.ts';
import type { Relation } from './relations.ts';

/**
 * Writes a row as the API answers it: the columns asked for and the related rows nested under their
 * names, null (or an empty list) where there are none. For a user, a list of related rows holds those that they may
 * see; the one row that an answered row points to comes along with it.
 */
export type Shape = (row: Row) => Values;

export function compileShape(
  store: Store,
  table: Table,
  columns: string,
  relations: readonly Relation[],
  user?: Row | null,
): Shape {
  return shapeOf(store, table, columns, relations, new Reader(store, user));
}

function shapeOf(
  store: Store,
  table: Table,
  columns: string,
  relations: readonly Relation[],
  reader: Reader,
  /** Of a row beyond the reader's sight only what comes along. */
  isWhole = true,
): Shape {
  const isRead = (name: string) => isWhole || comesAlong(table, name);
  const pickColumns = compileColumns(table, columns, isRead);
  const computed = Object.entries(table.declaration.computed ?? {}).filter(([name]) => isRead(name));
  const shown = Object.entries(table.declaration.shown ?? {});
  const nested = relations.map((relation) => nest(store, table, relation, reader, isWhole));
  return (row) => {
    const answer = pickColumns(row);
    for (const [name, read] of shown) if (name in answer) answer[name] = read(row, store, reader.user);
    for (const [name, compute] of computed) answer[name] = compute(row, store);
    for (const { as, read } of nested) answer[as] = read(row);
    return answer;
  };
}

function nest(
  store: Store,
  parent: Table,
  relation: Relation,
  reader: Reader,
  isWhole: boolean,
): { as: string; read: (row: Row) => unknown } {
  const join = resolveJoin(store, parent, relation);
  if (!join) return { as: relation.alias || relation.table, read: () => null };
  const { as, many, table } = join;
  const { columns, children } = relation;
  const sees = isWhole && table.declaration.comesWith?.includes(parent.name) ? null : reader.sight(table);
  const whole = shapeOf(store, table, columns, children, reader);
  if (many)
    return {
      as,
      read: (row) => (sees ? related(join, row).filter(sees) : related(join, row)).map(whole),
    };
  if (!isWhole && !comesAlong(parent, join.from)) return { as, read: () => null };
  let some: Shape | undefined;
  return {
    as,
    read: (row) => {
      const [found] = related(join, row);
      if (!found) return null;
      if (!sees || sees(found)) return whole(found);
      if (!comesAlong(table, 'idreg')) return null;
      some ??= shapeOf(store, table, columns, children, reader, false);
      return some(found);
    },
  };
}

/** `a,b` names the columns to answer, `-a,b` those to leave out; `idreg` always comes along. */
function compileColumns(table: Table, text: string, isRead: (column: string) => boolean): Shape {
  const { hidden = [] } = table.declaration;
  const names = text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean);
  if (names.length && !names[0].startsWith('-')) {
    const wanted = names.filter((name) => !hidden.includes(name) && name !== 'idreg');
    return (row) => {
      const answer: Values = { idreg: row.idreg };
      for (const name of wanted) answer[name] = isRead(name) ? (row[name] ?? null) : null;
      return answer;
    };
  }
  const left = new Set([...hidden, ...names.map((name) => name.replace(/^-/, ''))]);
  left.delete('idreg');
  return (row) => {
    const answer: Values = {};
    for (const name in row) if (!left.has(name) && isRead(name)) answer[name] = row[name];
    return answer;
  };
}
