import { joinByName, resolveJoin, type Join } from '../query/joins.ts';
import type { Relation } from '../query/relations.ts';
import { apiError, type Call } from './action.ts';
import type { Row, Values } from './entity.ts';
import { referencesTo } from './references.ts';
import { checkUnused, removeRow, restoreRow } from './removal.ts';
import { checkKeys, checkSave, differs, mayPointTo, mayWrite, notFound, refused, seenRow } from './rights.ts';
import type { Store, Table } from './store.ts';

/** What hangs on a sent row. */
interface Related {
  join: Join;
  /** What was asked of it. */
  relation?: Relation;
}

/** A single row to which a sent one points. */
interface Part extends Related {
  sent: Values;
  /** It belongs to the row that points to it. */
  isOwn: boolean;
}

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
  checkKeys(call, table, before, sent);
  const own = { ...sent };
  const children: (Related & { rows: Values[] })[] = [];
  const parts: Part[] = [];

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
      const isOwn = Boolean(join.table.declaration.part || table.declaration.owns?.includes(name));
      parts.push({ join, relation, sent: value as Values, isOwn });
    }
  }
  // A refused child leaves nothing behind.
  for (const part of parts) {
    const { from } = part.join;
    const key = savePart(call, part, { former: before?.[from], sent: sent[from] });
    if (key !== undefined) own[from] = key;
  }
  for (const [column, value] of Object.entries(own)) {
    if (value === 'new' && column.startsWith('id')) own[column] = null;
  }

  // When a row was changed is for nobody to say.
  delete own['updated'];
  // Rows are deleted by asking for that, not by a save.
  if (!before?.['deleted']) delete own['deleted'];
  const values = table.declaration.saving?.(own, before, call) ?? own;
  for (const column of table.declaration.required ?? []) {
    if ((column in values || !before) && (values[column] ?? '') === '') {
      throw apiError(400, 474, `Se requiere un valor para el campo '${column}'.`);
    }
  }
  const row = before ? table.change(before.idreg, values) : table.add({ ...values, idreg: undefined });
  for (const { rows, ...related } of children) {
    for (const child of rows) saveChild(call, related, child, row);
  }
  if (before?.['deleted'] && !row['deleted']) restoreRow(call.store, table, before);
  const stored = table.get(row.idreg) ?? row;
  table.declaration.saved?.(stored, before, call);
  return stored;
}

/** A related row that the parent points to. Tells the parent's new key, or nothing when it keeps its own. */
function savePart(
  call: Call,
  { join, relation, sent, isOwn }: Part,
  keys: { former: unknown; sent: unknown },
): number | null | undefined {
  const id = sent['idreg'];
  const { former } = keys;
  // Where the parent points now counts, not where it pointed: another place leaves the former one as it is.
  const parentKey = keys.sent ?? former;
  if (Number(id) < 0) {
    if (-Number(id) === former) join.table.remove(former);
    return null;
  }
  const isNew = id === 'new' || (id === undefined && isOwn && !Number(parentKey));
  if (!isNew && !isOwn) return undefined;
  const key = isNew ? undefined : Number(id ?? parentKey);
  const known = join.table.get(key);
  if (known && key !== former) {
    // Pointing to a row of others doesn't change what stands in it.
    if (!mayPointTo(call, join.table, key)) throw notFound();
    return known.idreg;
  }
  // Nor does whoever points there together with others: theirs is one of its own from now on.
  if (known && !mayWrite(call, join.table, known) && isShared(call.store, join.table, known))
    return differs(join.table, known, sent)
      ? saveRow(call, join.table, { ...known, ...sent, idreg: undefined }, relation?.children ?? [], true)
          .idreg
      : known.idreg;
  return saveRow(call, join.table, { ...sent, idreg: key }, relation?.children ?? [], true).idreg;
}

const isShared = (store: Store, table: Table, { idreg }: Row) =>
  referencesTo(store, table).flatMap((one) => one.table.by(one.column, idreg)).length > 1;

/** Child rows are their parent's own: one that hangs elsewhere is nobody's to send along. */
function checkChild(call: Call, { table, from, to }: Join, sent: Values, parent: Row | undefined): void {
  const known = table.get(Math.abs(Number(sent['idreg'])));
  const owner = known?.[to] ?? null;
  if (!known) return;
  if (owner === null) seenRow(call, table, known.idreg);
  else if (owner !== parent?.[from]) throw notFound();
  if (!(Number(sent['idreg']) < 0)) return;
  if (!table.declaration.part && !mayWrite(call, table, known)) throw refused(table, 'delete');
  checkUnused(call.store, table, known);
}

/** Whatever a child row says of its owner, often still "new": it belongs to the record that it came with. */
function saveChild(call: Call, { join, relation }: Related, sent: Values, parent: Row): void {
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
