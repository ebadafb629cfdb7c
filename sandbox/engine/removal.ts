/*
 * Works out which rows must go along with a deleted one, refuses when something else still needs
 * one of them, and otherwise marks or removes them together. removeRow takes its list from
 * checkUnused, which takes it from goingWith, so a refusal comes before this deletion has written
 * anything. restoreRow keeps no such list: it follows the same references again and goes by the
 * deletion time that the rows share.
 */
import { usedBy } from '../data/uses.ts';
import { apiError, type Call } from './action.ts';
import type { Row } from './entity.ts';
import { referencesFrom, referencesTo } from './references.ts';
import { timestamp, type Store, type Table } from './store.ts';

interface Stored {
  table: Table;
  row: Row;
}

/** A row with all that goes with it. */
function goingWith(store: Store, first: Stored): Stored[] {
  const going: Stored[] = [first];
  // The array grows while this loop reads it, so rows added below are visited in turn and the
  // cascade reaches any depth; skipping known rows is what ends a circle of references.
  for (const { table, row } of going) {
    const { cascade = [] } = table.declaration;
    const add = (other: Table, rows: readonly (Row | undefined)[]) => {
      for (const one of rows)
        if (one && !one['deleted'] && !going.some((known) => known.table === other && known.row === one))
          going.push({ table: other, row: one });
    };
    for (const { table: links, column } of referencesTo(store, table))
      if (cascade.includes(links.name)) add(links, links.by(column, row.idreg));
    for (const { target, column } of referencesFrom(store, table)) {
      const pointed = cascade.includes(target.name) && target.get(row[column]);
      if (pointed && !target.declaration.stays?.(pointed)) add(target, [pointed]);
    }
  }
  return going;
}

/** Nothing goes while something open needs it: the refusal says what, and how much of it. */
export function checkUnused(store: Store, first: Table, row: Row): Stored[] {
  const going = goingWith(store, { table: first, row });
  const isGoing = new Set(going.map(({ row }) => row));
  const uses = new Map<Table, Set<number>>();
  for (const { table, row } of going) {
    const { heldBy, cascade = [] } = table.declaration;
    for (const { table: other, column } of referencesTo(store, table)) {
      const { name, declaration } = other;
      // Where heldBy is declared it replaces the default rule, by which a table holds unless it is
      // in the cascade or internal.
      const holds = heldBy ? heldBy.includes(name) : !cascade.includes(name) && !declaration.internal;
      if (!holds) continue;
      for (const one of other.by(column, row.idreg)) {
        if (one['deleted'] || isGoing.has(one) || declaration.isOver?.(one, store)) continue;
        // A set of keys counts a row once even when two of its columns point to what is going.
        uses.set(other, (uses.get(other) ?? new Set()).add(one.idreg));
      }
    }
  }
  const [use] = uses;
  if (use) throw apiError(409, 409, usedBy(use[0].name, use[1].size));
  return going;
}

/**
 * Deletes a row with what goes with it, or refuses. Where rows are only marked, their links stay and come back with
 * them; what still points to a row that is really gone lets go of it.
 */
export function removeRow(call: Call, table: Table, row: Row): void {
  const { store } = call;
  const going = checkUnused(store, table, row);
  for (const one of going) one.table.declaration.removing?.(one.row, call);
  // One time for all: restoreRow tells by it what went together, so a child deleted earlier stays
  // deleted.
  const deleted = timestamp();
  // The first row decides for tables without soft deletion: under a row that is only marked,
  // theirs stay untouched.
  const isMarked = table.declaration.softDelete;
  for (const { table: from, row: one } of going.reverse()) {
    if (from.declaration.softDelete) from.change(one.idreg, { deleted });
    else if (!isMarked) {
      from.remove(one.idreg);
      for (const { table: other, column } of referencesTo(store, from))
        for (const { idreg } of [...other.by(column, one.idreg)]) other.change(idreg, { [column]: null });
    }
  }
}

/** What went with a row comes back with it. */
export function restoreRow(store: Store, table: Table, before: Row): void {
  const { deleted } = before;
  const { cascade = [] } = table.declaration;
  const bringBack = (other: Table, rows: readonly (Row | undefined)[]) => {
    for (const one of [...rows]) {
      if (!one || one['deleted'] !== deleted) continue;
      other.change(one.idreg, { deleted: null });
      // Rows are replaced, not altered, so `one` still has the deletion time that the next level
      // compares.
      restoreRow(store, other, one);
    }
  };
  for (const { table: links, column } of referencesTo(store, table))
    if (cascade.includes(links.name)) bringBack(links, links.by(column, before.idreg));
  for (const { target, column } of referencesFrom(store, table))
    if (cascade.includes(target.name)) bringBack(target, [target.get(before[column])]);
}
