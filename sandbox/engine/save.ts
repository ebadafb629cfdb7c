import { joinByName, resolveJoin, type Join } from '../query/joins.ts';
import type { Relation } from '../query/relations.ts';
import { apiError, type Call } from './action.ts';
import type { Row, Values } from './entity.ts';
import { checkUnused, removeRow, restoreRow } from './removal.ts';
import { checkSave, mayWrite, notFound, refused, seenRow } from './rights.ts';
import type { Table } from './store.ts';

/**
 * Stores a sent row with what hangs on it. Among child rows, "new" (or no key) adds, a negative key
 * removes, any other changes the members it carries; children that aren't sent stay as they are.
 */
export function saveRow(
  call: Call,
  table: Table,
  sent: Values,
  relations: readonly Relation[],
  within = false,
): Row {
  const before = table.get(sent['idreg']);
  checkSave(call, table, before, sent, within);
  const own = { ...sent };
  const children: { join: Join; rows: Values[]; relation?: Relation }[] = [];
  const parts: (() => void)[] = [];

  for (const [name, value] of Object.entries(sent)) {
    if (value === null || typeof value !== 'object' || table.hasColumn(name)) continue;
    const asked = relations.map((relation) => ({ relation, join: resolveJoin(call.store, table, relation) }));
    const { relation, join } = asked.find((one) => one.join?.as === name) ?? {
      relation: undefined,
      join: joinByName(call.store, table, name),
    };
    if (!join) continue;
    if (join.many) {
      const rows = (Array.isArray(value) ? value : [value]) as Values[];
      for (const child of rows) checkChild(call, join, child, before);
      children.push({ join, relation, rows });
    } else if (join.to === 'idreg') {
      const isPart = Boolean(join.table.declaration.part || table.declaration.owns?.includes(name));
      parts.push(() => {
        const key = savePart(call, join, value as Values, relation, isPart, before, sent[join.from]);
        if (key !== undefined) own[join.from] = key;
      });
    }
  }
  // A refused child leaves nothing behind.
  for (const save of parts) save();
  for (const [column, value] of Object.entries(own)) {
    if (value === 'new' && column.startsWith('id')) own[column] = null;
  }

  // Rows are deleted by asking for that, not by a save.
  if (!before?.['deleted']) delete own['deleted'];
  const values = table.declaration.saving?.(own, before, call) ?? own;
  for (const column of table.declaration.required ?? []) {
    if ((column in values || !before) && (values[column] ?? '') === '') {
      throw apiError(400, 474, `Se requiere un valor para el campo '${column}'.`);
    }
  }
  const row = before ? table.change(before.idreg, values) : table.add({ ...values, idreg: undefined });
  for (const { join, rows, relation } of children) {
    for (const child of rows) saveChild(call, join, child, row, relation);
  }
  if (before?.['deleted'] && !row['deleted']) restoreRow(call.store, table, before);
  const stored = table.get(row.idreg) ?? row;
  table.declaration.saved?.(stored, before, call);
  return stored;
}

/** A related row that the parent points to. Tells the parent's new key, or nothing when it keeps its own. */
function savePart(
  call: Call,
  join: Join,
  sent: Values,
  relation: Relation | undefined,
  isPart: boolean,
  parent: Row | undefined,
  sentKey: unknown,
): number | null | undefined {
  const id = sent['idreg'];
  const own = parent?.[join.from];
  // Where the parent points now counts, not where it pointed: another place leaves the former one as it is.
  const parentKey = sentKey ?? own;
  if (Number(id) < 0) {
    if (-Number(id) === own) join.table.remove(own);
    return null;
  }
  const isNew = id === 'new' || (id === undefined && isPart && !Number(parentKey));
  if (!isNew && !isPart) return undefined;
  const key = isNew ? undefined : Number(id ?? parentKey);
  // Pointing to a row of others doesn't change what stands in it.
  if (key && key !== own && join.table.get(key)) return key;
  return saveRow(call, join.table, { ...sent, idreg: key }, relation?.children ?? [], true).idreg;
}

/** Child rows are their parent's own: one that hangs elsewhere is nobody's to send along. */
function checkChild(call: Call, { table, from, to }: Join, sent: Values, parent: Row | undefined): void {
  const known = table.get(Math.abs(Number(sent['idreg'])));
  const owner = known?.[to] ?? null;
  if (!known) return;
  if (owner !== null && owner !== parent?.[from]) throw notFound();
  if (!(Number(sent['idreg']) < 0)) return;
  if (!table.declaration.part && !mayWrite(call, table, known)) throw refused(table, 'delete');
  checkUnused(call.store, table, known);
}

/** Whatever a child row says of its owner, often still "new": it belongs to the record that it came with. */
function saveChild(call: Call, join: Join, sent: Values, parent: Row, relation?: Relation): void {
  const id = Number(sent['idreg']);
  const gone = id < 0 && join.table.get(-id);
  if (gone) removeRow(call, join.table, gone);
  if (id < 0) return;
  saveRow(call, join.table, { ...sent, [join.to]: parent[join.from] }, relation?.children ?? [], true);
}

export function deleteRow(call: Call, table: Table, id: number): void {
  const row = seenRow(call, table, id);
  if (!mayWrite(call, table, row)) throw refused(table, 'delete');
  removeRow(call, table, row);
}
