import type { Row } from '../engine/entity.ts';
import type { Store, Table } from '../engine/store.ts';
import { targetOf } from '../engine/references.ts';
import { parseRelations, type Relation } from './relations.ts';

/** How a related table hangs on its parent: `parent[from] = related[to]`. */
export interface Join {
  /** Name under which the related rows stand in their parent. */
  as: string;
  parent: Table;
  table: Table;
  from: string;
  to: string;
  /** The related rows hold the key, so there may be several. */
  many: boolean;
}

export const keyOf = (name: string) => `id${name.charAt(0).toUpperCase()}${name.slice(1)}`;

export const isCalled = (table: Table, name: string) => {
  const { plural, singular, names = [] } = table.declaration;
  return name === plural || name === singular || names.includes(name);
};

export function related(join: Join, row: Row): readonly Row[] {
  const key = row[join.from];
  if (join.to !== 'idreg') return join.table.by(join.to, key);
  const found = join.table.get(key);
  return found ? [found] : [];
}

/**
 * The join of one relation item, or nothing when there is none: a key leads to its row, and a row to those that name it
 * by such a key, as the entities have it.
 */
export function resolveJoin(store: Store, parent: Table, relation: Relation): Join | null {
  const join = readJoin(store, parent, relation);
  if (!join) return null;
  const [from, to] = join.many ? [join.table, parent] : [parent, join.table];
  return targetOf(store, from, join.many ? join.to : join.from) === to ? join : null;
}

function readJoin(store: Store, parent: Table, relation: Relation): Join | null {
  const { alias, join } = relation;
  const declared = declaredRelation(parent, alias || relation.table);
  const table = store.find(relation.table) ?? (declared && store.find(declared.table));
  if (!table || table.declaration.internal) return null;
  const { plural, singular } = table.declaration;
  const joined = (from: string, to: string): Join => {
    const many = to !== 'idreg';
    // Without an alias, one row stands under the singular name and several under the plural one.
    const known = relation.table === plural || relation.table === singular;
    const as = alias || (known ? (many ? plural : singular) : relation.table);
    return { as, parent, table, from, to, many };
  };

  if (join.includes('=')) {
    const [left, right] = join.split('=').map((side) => side.trim().split('.'));
    const isOwn = (side: string[]) => side.length > 1 && isCalled(table, side[0]);
    // When a table is joined with itself, the alias tells the sides apart.
    const relatedIsLeft = left[0] === alias || (right[0] !== alias && isOwn(left) && !isOwn(right));
    const [to, from] = (relatedIsLeft ? [left, right] : [right, left]).map((side) => side[side.length - 1]);
    return joined(from, to);
  }
  if (join) {
    const [column, owner] = join.split('.').reverse();
    const relatedHas = table.hasColumn(column);
    const keyOfParent = column === keyOf(parent.declaration.singular);
    const ofParent = owner !== undefined && owner !== alias && isCalled(parent, owner);
    if (parent.hasColumn(column) && (ofParent || !keyOfParent || !relatedHas)) return joined(column, 'idreg');
    return relatedHas ? joined('idreg', column) : null;
  }
  if (declared?.join) return resolveJoin(store, parent, { ...declared, alias: alias || declared.alias });
  for (const name of [alias || relation.table, relation.table, singular]) {
    if (parent.hasColumn(keyOf(name))) return joined(keyOf(name), 'idreg');
  }
  const { singular: parentName, names = [] } = parent.declaration;
  const back = [parentName, ...names].map(keyOf).find((column) => table.hasColumn(column));
  return back ? joined('idreg', back) : null;
}

function declaredRelation(parent: Table, name: string): Relation | undefined {
  const { relations } = parent.declaration;
  return (
    relations && parseRelations(relations.join(',')).find(({ alias, table }) => (alias || table) === name)
  );
}

/** A member's join when no relation text says more: declared, or told by the column names. */
export function joinByName(store: Store, parent: Table, name: string): Join | null {
  const declared = declaredRelation(parent, name);
  return resolveJoin(
    store,
    parent,
    declared ?? { table: name, alias: '', join: '', columns: '', children: [] },
  );
}

export interface Place {
  joins: Join[];
  relations: readonly Relation[];
}

/**
 * Finds what the first part of a path means. All joined tables share one space of names, as in the
 * back-end's own queries: `users.nombre` reaches a user two relations away.
 */
export function findInScope(
  store: Store,
  table: Table,
  relations: readonly Relation[],
  name: string,
): Place | null {
  const places = joinedPlaces(store, table, relations);
  const byAlias = places.find(({ joins }) => joins[joins.length - 1].as === name);
  if (byAlias) return byAlias;
  const join = joinByName(store, table, name);
  if (join) return { joins: [join], relations: [] };
  return places.find(({ joins }) => isCalled(joins[joins.length - 1].table, name)) ?? null;
}

/** Every table that the relations join, the nearest first. */
function joinedPlaces(store: Store, table: Table, relations: readonly Relation[]): Place[] {
  const places: Place[] = [];
  const open: { table: Table; place: Place }[] = [{ table, place: { joins: [], relations } }];
  for (const { table: parent, place } of open) {
    for (const relation of place.relations) {
      const join = resolveJoin(store, parent, relation);
      if (!join) continue;
      const next = { joins: [...place.joins, join], relations: relation.children };
      places.push(next);
      open.push({ table: join.table, place: next });
    }
  }
  return places;
}
