import { parseRelations } from '../query/relations.ts';
import type { Store, Table } from './store.ts';

/** A key column: rows of `table` point with it to rows of `target`. */
export interface Reference {
  table: Table;
  column: string;
  target: Table;
}

const known = new WeakMap<Store, ReadonlyMap<string, Reference>>();

/** All key columns: a declared relation says where one leads, else its name does. */
function referencesIn(store: Store): ReadonlyMap<string, Reference> {
  const found = known.get(store);
  if (found) return found;
  const all = new Map<string, Reference>();
  const add = (table: Table, column: string, target: Table) =>
    all.set(`${table.name}.${column}`, { table, column, target });
  for (const table of store.tables) {
    for (const column of Object.keys(table.declaration.columns)) {
      const [, name] = /(?:^i|I)d([A-Z]\w*)$/.exec(column) ?? [];
      const target = name && store.find(name.charAt(0).toLowerCase() + name.slice(1));
      if (target) add(table, column, target);
    }
  }
  for (const parent of store.tables) {
    for (const { table: name, join } of parseRelations(parent.declaration.relations?.join(','))) {
      const related = store.find(name);
      if (!related || !join) continue;
      if (parent.hasColumn(join)) add(parent, join, related);
      else add(related, join, parent);
    }
  }
  known.set(store, all);
  return all;
}

/** Where a key column leads. */
export const targetOf = (store: Store, table: Table, column: string): Table | undefined =>
  referencesIn(store).get(`${table.name}.${column}`)?.target;

/** The key columns that lead to rows of this table, and those that lead from them elsewhere. */
export const referencesTo = (store: Store, target: Table): readonly Reference[] =>
  [...referencesIn(store).values()].filter((one) => one.target === target);
export const referencesFrom = (store: Store, table: Table): readonly Reference[] =>
  [...referencesIn(store).values()].filter((one) => one.table === table);
