import { permissionsOf } from '../entities/roles.ts';
import { ApiFailure, apiError, type Call } from './action.ts';
import { isStaff, isSuper, type Row, type Values } from './entity.ts';
import { referencesFrom, referencesTo } from './references.ts';
import type { Store, Table } from './store.ts';

/**
 * Who may change which rows. Saves, deletes, links, child rows and actions all ask here, so a row that is refused on
 * one way is refused on every other.
 */
const REFUSALS = {
  add: [482, 'crear filas en'],
  change: [483, 'actualizar filas de'],
  delete: [484, 'eliminar filas de'],
} as const;

type Asking = Pick<Call, 'user' | 'store'>;

export const notFound = () => new ApiFailure(404, 404, 'No se ha encontrado el registro.');

export function refused(table: Table, does: keyof typeof REFUSALS): ApiFailure {
  const [code, what] = REFUSALS[does];
  return apiError(400, code, `No tiene permisos para ${what} la entidad '${table.name}'.`);
}

/** The row with this key, provided that the signed-in user may see it. */
export function seenRow({ user, store }: Asking, table: Table, id: unknown): Row {
  const row = table.get(id);
  const sees = user && table.declaration.visible?.(user, store);
  if (!row || (sees && !sees(row))) throw notFound();
  return row;
}

/** The same for an action that is about to change it. */
export function ownRow(call: Asking, plural: string, id: unknown): Row {
  const table = call.store.table(plural);
  const row = seenRow(call, table, id);
  if (!mayWrite(call, table, row)) throw refused(table, 'change');
  return row;
}

export function mayWrite({ user, store }: Asking, table: Table, row: Row | undefined): boolean {
  const { part, writers = part ? isSuper : isStaff } = table.declaration;
  if (!user) return false;
  if (typeof writers === 'function') return writers(user, row, store);
  return writers === 'everybody' || permissionsOf(store, user).includes(writers);
}

/**
 * A row that is saved by itself must be in sight before and after: nobody moves one to another fleet or client, nor
 * adds one there. `within` its parent that has been answered already.
 */
export function checkSave(
  call: Asking,
  table: Table,
  before: Row | undefined,
  sent: Values,
  within: boolean,
) {
  const { user, store } = call;
  const { columns, part, visible, seenLater } = table.declaration;
  // Who signs up brings rows of their own.
  if (!user) {
    if (before) throw refused(table, 'change');
    return;
  }
  if (within && part) return;
  // Unchanged rows come along with the record that they hang on.
  if (within && before && !differs(table, before, sent)) return;
  if (before && !within) seenRow(call, table, before.idreg);
  const does = before ? 'change' : 'add';
  if (!mayWrite(call, table, before)) throw refused(table, does);
  const sees = !within && (before || !seenLater) && visible?.(user, store);
  const after = { ...columns, ...before, ...sent, idreg: before?.idreg ?? 0 };
  if (sees && !sees(after)) throw refused(table, does);
}

/** Whoever points to a row reads what comes along with it: only what is in sight is pointed to. */
export function checkKeys(call: Asking, table: Table, before: Row | undefined, sent: Values): void {
  const { leadsAnywhere = [] } = table.declaration;
  for (const { column, target } of referencesFrom(call.store, table)) {
    const key = sent[column];
    if (!key || Number(key) === before?.[column] || leadsAnywhere.includes(column)) continue;
    if (!mayPointTo(call, target, key)) throw refused(table, before ? 'change' : 'add');
  }
}

export function mayPointTo({ user, store }: Asking, target: Table, key: unknown): boolean {
  const { part, personal, visible, seenLater } = target.declaration;
  const row = target.get(key);
  if (!row || (part && !personal)) return true;
  // Who signs up has nothing yet.
  if (!user) return !personal;
  const sees = visible?.(user, store);
  return !sees || sees(row) || (!!seenLater && isNobodys(store, target, row));
}

/** Nothing leads there yet: it waits for the link that brings it into its author's sight. */
const isNobodys = (store: Store, table: Table, { idreg }: Row) =>
  referencesTo(store, table).every((one) => !one.table.by(one.column, idreg).length);

const text = (value: unknown) =>
  typeof value === 'boolean'
    ? String(Number(value))
    : value && typeof value === 'object'
      ? JSON.stringify(value)
      : String(value ?? '');

export const differs = (table: Table, before: Row, sent: Values) =>
  Object.entries(sent).some(
    ([name, value]) => name in table.declaration.columns && text(value) !== text(before[name]),
  );
