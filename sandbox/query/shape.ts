import type { Row, Values } from '../engine/entity.ts';
import type { Store, Table } from '../engine/store.ts';
import { related, resolveJoin } from './joins.ts';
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
  const pickColumns = compileColumns(table, columns);
  const computed = Object.entries(table.declaration.computed ?? {});
  const shown = Object.entries(table.declaration.shown ?? {});
  const nested = relations.map((relation) => nest(store, table, relation, user));
  return (row) => {
    const answer = pickColumns(row);
    for (const [name, read] of shown) if (name in answer) answer[name] = read(row, store, user);
    for (const [name, compute] of computed) answer[name] = compute(row, store);
    for (const { as, read } of nested) answer[as] = read(row);
    return answer;
  };
}

function nest(
  store: Store,
  parent: Table,
  relation: Relation,
  user?: Row | null,
): { as: string; read: (row: Row) => unknown } {
  const join = resolveJoin(store, parent, relation);
  if (!join) return { as: relation.alias || relation.table, read: () => null };
  const { as, many } = join;
  const shape = compileShape(store, join.table, relation.columns, relation.children, user);
  const sees = user && join.from === 'idreg' && join.table.declaration.visible?.(user, store);
  const find = (row: Row) => (sees ? related(join, row).filter(sees) : related(join, row));
  if (many) return { as, read: (row) => find(row).map(shape) };
  return {
    as,
    read: (row) => {
      const [found] = find(row);
      return found ? shape(found) : null;
    },
  };
}

/** `a,b` names the columns to answer, `-a,b` those to leave out; `idreg` always comes along. */
function compileColumns(table: Table, text: string): Shape {
  const { hidden = [] } = table.declaration;
  const names = text
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean);
  if (names.length && !names[0].startsWith('-')) {
    const wanted = names.filter((name) => !hidden.includes(name) && name !== 'idreg');
    return (row) => {
      const answer: Values = { idreg: row.idreg };
      for (const name of wanted) answer[name] = row[name] ?? null;
      return answer;
    };
  }
  const left = new Set([...hidden, ...names.map((name) => name.replace(/^-/, ''))]);
  left.delete('idreg');
  if (!left.size) return (row) => ({ ...row });
  return (row) => {
    const answer: Values = {};
    for (const name in row) if (!left.has(name)) answer[name] = row[name];
    return answer;
  };
}
