import { apiError, type Call } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { notFound, refused, seenRow } from '../engine/rights.ts';
import { deleteRow } from '../engine/save.ts';
import type { Table } from '../engine/store.ts';
import { compileClause } from '../query/clauses.ts';
import { QueryError, type Scope } from '../query/expression.ts';
import { resolveJoin, type Join } from '../query/joins.ts';
import { inOrder } from '../query/order.ts';
import { Reader } from '../query/reader.ts';
import { parseRelations } from '../query/relations.ts';
import { compileShape } from '../query/shape.ts';

/** Parameters that shape an answer; any other narrows the rows by the column of its name. */
const SHAPING = new Set([
  'id',
  'rel',
  'fields',
  'orderBy',
  'limit',
  'offset',
  'groupBy',
  'blobs',
  'userSettings',
]);

/** Rows of a page at most, whatever is asked for: users choose up to so many. */
const PAGE = 200;

/** `search/users`, `search(OR)/users` and `users` speak of the same table. */
export const tableName = (path: string) => path.replace(/^search(\(OR\))?\//, '').replaceAll('-', '_');

/**
 * Answers what every entity answers: lists, searches, single rows, saves and deletes. `undefined` means
 * that no table is called so.
 */
export function answerEntity(call: Call): unknown {
  const search = /^search(?:\((OR)\))?\//.exec(call.path);
  const name = tableName(call.path);
  const table = call.store.find(name);
  if (!table || table.declaration.internal) return undefined;
  try {
    const clause = search ? (search[1] ? { OR: call.body } : call.body) : null;
    const oneRow = name === table.declaration.singular && name !== table.declaration.plural;
    if (search || call.method === 'GET') {
      const isOne = oneRow || call.query['id'];
      if (isOne && call.query['groupBy']) return groupedRow(call, table, clause);
      if (isOne) return search ? searchRow(call, table, clause) : readRow(call, table);
      return list(call, table, clause);
    }
    if (call.method === 'DELETE') return remove(call, table);
    return save(call, table);
  } catch (error) {
    if (error instanceof QueryError) throw apiError(400, 465, error.message);
    throw error;
  }
}

function list(call: Call, table: Table, clause: unknown): Values[] {
  const { rel = '', fields = '', orderBy, limit, offset, groupBy } = call.query;
  const relations = parseRelations(rel);
  const reader = new Reader(call.store, call.user);
  const scope = { store: call.store, table, relations, reader };
  const narrowed = narrow(call, table);
  const shape = compileShape(call.store, table, fields, relations, call.user);
  const first = Number(offset) || 0;
  const last = first + (limit ? Math.min(Number(limit), table.declaration.page ?? PAGE) : Infinity);

  const heads = groupBy ? headsOf(scope, groupBy) : null;
  const matches = compileClause(heads ? ofHeads(clause, heads) : clause, scope);
  const source =
    heads && table.declaration.groups?.includes(heads.table.name) ? withEmpty(table, heads) : undefined;

  // What was deleted is listed only for who asks for it.
  const hidesDeleted = table.declaration.softDelete && !/deleted/.test(JSON.stringify(clause ?? ''));

  const rows: Row[] = [];
  for (const row of inOrder(orderBy, scope, rel, source)) {
    if (rows.length >= last && !heads) break;
    if (hidesDeleted && row['deleted']) continue;
    if (narrowed(row) && matches(row)) rows.push(row);
  }
  if (heads) {
    return groupsOf(rows, heads)
      .slice(first, last)
      .map((links) => {
        const members = links.map(shape);
        const head = members[0][heads.as] as Values;
        for (const member of members) delete member[heads.as];
        return { ...head, [table.name]: links[0].idreg ? members : [] };
      });
  }
  if (rel.length > table.listRelations.length) table.listRelations = rel;
  return rows.slice(first).map(shape);
}

/** `groupBy=referidos` turns links into one row for each code, with its links inside. */
function headsOf({ store, table, relations }: Scope, groupBy: string): Join {
  const heads = store.find(groupBy);
  const joins = relations.map((relation) => resolveJoin(store, table, relation));
  const join = joins.find((one) => one?.table === heads && !one?.many);
  if (!join) throw new QueryError(`${table.name} can't be grouped by ${groupBy}`);
  return join;
}

/** Whoever sees one row for each code means the code's key. */
function ofHeads(clause: unknown, heads: Join): unknown {
  if (Array.isArray(clause)) return clause[0] === 'idreg' ? [heads.from, ...clause.slice(1)] : clause;
  if (!clause || typeof clause !== 'object') return clause;
  const groups = Object.entries(clause as Record<string, unknown[]>);
  return Object.fromEntries(groups.map(([name, of]) => [name, of.map((one) => ofHeads(one, heads))]));
}

/** One of the rows that a grouped list shows, by its key there. */
function groupedRow(call: Call, table: Table, clause: unknown): Values {
  const { id, ...query } = call.query;
  const key: unknown[] = ['idreg', '=', Number(id)];
  const [row] = list({ ...call, query }, table, clause ? { AND: [clause, key] } : key);
  if (!row) throw notFound();
  return row;
}

function groupsOf(rows: readonly Row[], { table, from }: Join): Row[][] {
  const groups = new Map<unknown, Row[]>();
  for (const row of rows) {
    const key = row[from];
    const group = groups.get(key);
    if (group) group.push(row);
    else if (table.get(key)) groups.set(key, [row]);
  }
  return [...groups.values()];
}

/** The links, and one without a key of its own for each head that has none. */
function withEmpty(table: Table, { table: heads, from }: Join): Row[] {
  const empty = heads.all().filter((head) => !table.by(from, head.idreg).length);
  return [
    ...table.all(),
    ...empty.map((head) => ({ ...table.declaration.columns, idreg: 0, [from]: head.idreg })),
  ];
}

function readRow(call: Call, table: Table): Values {
  const narrowed = narrow(call, table);
  const { id } = call.query;
  const row = id ? table.get(id) : table.all().find(narrowed);
  if (!row || !narrowed(row)) throw notFound();
  return call.answer(table.name, row);
}

/** Reads a row again as long as it still matches the search that listed it. */
function searchRow(call: Call, table: Table, clause: unknown): Values | Values[] {
  const reader = new Reader(call.store, call.user);
  const scope = { store: call.store, table, relations: parseRelations(call.query['rel']), reader };
  const row = table.get(call.query['id']);
  if (!row || !narrow(call, table)(row) || !compileClause(clause, scope)(row)) return [];
  return call.answer(table.name, row);
}

function save(call: Call, table: Table): Values {
  const sent = call.body ?? {};
  const isChange = call.method === 'PUT' || call.method === 'PATCH';
  const before = isChange ? seenRow(call, table, call.query['id'] ?? sent['idreg']) : undefined;
  if (!call.user) throw refused(table, before ? 'change' : 'add');
  return call.answer(table.name, call.save(table.name, { ...sent, idreg: before?.idreg }));
}

function remove(call: Call, table: Table): Values {
  const { idreg } = seenRow(call, table, call.query['id']);
  deleteRow(call, table, idreg);
  return { idreg };
}

/** What the signed-in user may see, and parameters such as `idFlota=7`; an empty one narrows nothing. */
function narrow(call: Call, table: Table): (row: Row) => boolean {
  const { visible, params = {}, flags = {}, hidden = [] } = table.declaration;
  const tests: ((row: Row) => boolean)[] = [];
  const sees = call.user && visible?.(call.user, call.store);
  if (sees) tests.push(sees);
  for (const [name, value] of Object.entries(call.query)) {
    const flag = Object.hasOwn(flags, name) && call.user;
    if (flag) tests.push(flags[name](flag, call.store));
    if (SHAPING.has(name) || value === '') continue;
    const own = params[name];
    if (hidden.includes(name)) throw new QueryError(`${table.name} has no column ${name}`);
    if (own) tests.push(own(call.store, value, call.user));
    else if (table.hasColumn(name)) tests.push((row) => String(row[name]) === value);
  }
  return (row) => tests.every((test) => test(row));
}
