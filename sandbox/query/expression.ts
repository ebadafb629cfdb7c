/*
 * Compiles the text of an expression into a function that reads its value from a row. `tokenize()`
 * splits the text, the nested functions of `compileExpression()` parse it, and names go to
 * `compilePath()`, which turns leading parts into joins and leaves the rest to `readColumn()`.
 * Unknown columns and functions are refused while compiling; the compiled function follows the
 * joins and computes. A path through a list gives `Several`, which a clause tests value by value
 * and which `single()` cuts down to its first value for operators, functions and orders.
 */
import type { Row } from '../engine/entity.ts';
import type { Store, Table } from '../engine/store.ts';
import { findInScope, isCalled, related, type Join } from './joins.ts';
import type { Reader } from './reader.ts';
import type { Relation } from './relations.ts';
import { AUDIT } from '../engine/store.ts';

/**
 * The left side of a clause and the parts of an order: a column, a path through relations, or functions
 * and operators over them, such as `CONCAT(user.nombre, ' ', user.apellidos)` or `tipo & 1`.
 */
export type Read = (row: Row) => unknown;

/** The values of a path that passes through a list of rows: a clause holds when it holds for one of them. */
export class Several {
  constructor(readonly values: readonly unknown[]) {}
}

/**
 * What a text is compiled against. `reads` and `isPersonal` work the other way: compiling fills
 * the one and calls the other, and order.ts decides by them whether a sorted list is kept and when
 * it is out of date.
 */
export interface Scope {
  store: Store;
  table: Table;
  relations: readonly Relation[];
  /** Who asks; without anybody every row is read. */
  reader?: Reader;
  /** The table's rows may lie beyond the reader's sight. */
  isBeyond?: boolean;
  /** Tables that the expression reads besides its own. */
  reads?: Set<Table>;
  /** Told of an expression whose value depends on who asks. */
  isPersonal?: () => void;
}

type Token = { kind: 'name' | 'number' | 'text' | 'sign'; value: string };
/**
 * Sticky, so each match starts where the last one ended. A path is one token, including its dots,
 * `?` and the minus in `role.-name`; a minus elsewhere is a sign.
 */
const TOKENS =
  /\s*(?:(\d+(?:\.\d+)?)|'((?:[^'\\]|\\.|'')*)'|([A-Za-z_$\u00c0-\u024f][\w$\u00c0-\u024f]*(?:\??\.-?[\w$\u00c0-\u024f]+)*\??)|([-+*/%&|(),]))/y;

export function compileExpression(text: string, scope: Scope): Read {
  const tokens = tokenize(text);
  let at = 0;
  let insideJson = false;
  const peek = () => tokens[at];
  const takes = (signs: string) => peek()?.kind === 'sign' && signs.includes(peek().value);

  // Each level calls the next tighter one for its operands, so `1 + 2 * 3` gives 7, and the loop
  // groups from the left, so `7 - 2 - 1` gives 4.
  const binary = (signs: string, operand: () => Read): Read => {
    let left = operand();
    while (takes(signs)) {
      const sign = tokens[at++].value;
      // `left` is assigned anew on the next line. The new function must hold the former one as
      // `a`, or it would call itself without end.
      const [a, b] = [left, operand()];
      left = (row) => calculate(sign, single(a(row)), single(b(row)));
    }
    return left;
  };
  const bits = (): Read => binary('&|', sum);
  const sum = (): Read => binary('+-', product);
  const product = (): Read => binary('*/%', operand);
  const operand = (): Read => {
    const token = tokens[at++];
    if (!token) throw new QueryError(`"${text}" ends too early`);
    if (token.kind === 'number') return constant(Number(token.value));
    if (token.kind === 'text') return constant(token.value);
    if (token.kind === 'name')
      return takes('(') ? call(token.value) : compilePath(token.value, scope, insideJson);
    if (token.value === '(') {
      const inner = bits();
      at++;
      return inner;
    }
    if (token.value === '-') {
      const value = operand();
      return (row) => -Number(single(value(row)));
    }
    throw new QueryError(`"${token.value}" is out of place in "${text}"`);
  };
  const call = (name: string): Read => {
    const args: Read[] = [];
    // Set before the arguments are compiled, because that is when `readColumn()` decides what a
    // column of an open table gives.
    insideJson = name.toLowerCase() === 'json_extract';
    at++;
    while (!takes(')') && at < tokens.length) {
      args.push(bits());
      if (takes(',')) at++;
    }
    at++;
    insideJson = false;
    return compileCall(name, args, scope.store);
  };

  const result = bits();
  // In `nombre, pin` parsing stops at the comma, which no operator takes up, and the rest is
  // refused.
  if (at < tokens.length) throw new QueryError(`"${text}" goes on after its end`);
  return result;
}

/** A question that can't be understood; the caller gets it as a refused request. */
export class QueryError extends Error {}

const constant =
  (value: unknown): Read =>
  () =>
    value;

export const single = (value: unknown) => (value instanceof Several ? value.values[0] : value);

function tokenize(text: string): Token[] {
  const tokens: Token[] = [];
  // The pattern is shared between calls and remembers where its last match ended.
  TOKENS.lastIndex = 0;
  while (TOKENS.lastIndex < text.trimEnd().length) {
    const start = TOKENS.lastIndex;
    const match = TOKENS.exec(text);
    if (!match) throw new QueryError(`"${text}" can't be read from "${text.slice(start)}"`);
    const [, number, quoted, name, sign] = match;
    if (number !== undefined) tokens.push({ kind: 'number', value: number });
    else if (quoted !== undefined) {
      tokens.push({ kind: 'text', value: quoted.replace(/\\(.)|''/g, (_, char) => char ?? "'") });
    } else if (name !== undefined) tokens.push({ kind: 'name', value: name });
    else tokens.push({ kind: 'sign', value: sign });
  }
  return tokens;
}

function calculate(sign: string, left: unknown, right: unknown): unknown {
  if (left === null || right === null || left === undefined || right === undefined) return null;
  const [a, b] = [Number(left), Number(right)];
  switch (sign) {
    case '&':
      return a & b;
    case '|':
      return a | b;
    case '+':
      return a + b;
    case '-':
      return a - b;
    case '*':
      return a * b;
    case '%':
      // A divisor of zero, or one that is not a number, gives null.
      return b ? a % b : null;
    default:
      return b ? a / b : null;
  }
}

/** `estado`, `servicio.cliente.user.nombre`, `poblaciones.locality`. */
function compilePath(path: string, scope: Scope, insideJson: boolean): Read {
  // `?` and a minus before or after a name are not part of it: `role?.-name` reads `role.name`.
  const names = path
    .replaceAll('?', '')
    .split('.')
    .map((name) => name.replace(/^-|-$/g, ''));
  let { table, relations } = scope;
  const joins: Join[] = [];
  // Parts are taken off while they name a relation. The first column ends the search, and what
  // follows it is a path into its JSON. `role.parent.name` makes two joins and leaves `name`;
  // `users.nombre` merely loses the table's own name.
  while (names.length > 1 && !table.hasColumn(names[0])) {
    const [name] = names;
    const place = findInScope(scope.store, table, relations, name);
    if (place) {
      joins.push(...place.joins);
      relations = place.relations;
      table = joins[joins.length - 1].table;
    } else if (joins.length || !isCalled(table, name)) break;
    names.shift();
  }
  for (const join of joins) scope.reads?.add(join.table);
  return follow(joins, names[0], readColumn(table, names, insideJson, scope), scope);
}

function readColumn(table: Table, names: string[], insideJson: boolean, scope: Scope): Read {
  const [column, ...rest] = names;
  const { hidden = [], shown = {} } = table.declaration;
  // An open table takes unknown names, and a missing attribute is null. Inside JSON_EXTRACT the
  // whole row stands in for a column it lacks, so `$.wifi` is sought among the attributes.
  if (table.declaration.open) {
    // Attribute values stand beside each other in the row, whatever the caller calls their JSON column.
    return insideJson ? (row) => row[column] ?? row : (row) => row[column] ?? null;
  }
  if ((!table.hasColumn(column) && !AUDIT.has(column)) || hidden.includes(column)) {
    throw new QueryError(`${table.name} has no column ${names.join('.')}`);
  }
  const show = Object.hasOwn(shown, column) && shown[column];
  if (show) {
    scope.isPersonal?.();
    const read = (row: Row) => show(row, scope.store, scope.reader?.user) ?? null;
    return rest.length ? (row) => member(read(row), rest) : read;
  }
  // A missing value becomes null, because the comparisons in clauses.ts check what was found
  // against null alone.
  return rest.length ? (row) => member(row[column], rest) : (row) => row[column] ?? null;
}

/**
 * Steps from a row along its joins, to what may be read there: of a row that another points to whatever comes along,
 * else only what is in sight.
 */
export function compileSteps(joins: readonly Join[], column: string, scope: Scope) {
  const { reader } = scope;
  const steps = joins.map((join, index) => {
    // The column to be read from the joined row: the key of the next join or, at the end, the
    // column asked for. In `role.parent.name` that is `idParent` for the role and `name` for its
    // parent.
    const next = joins[index + 1]?.from ?? column;
    const sees = join.many ? reader?.sight(join.table) : reader?.reads(join.table, next);
    return { join, sees };
  });
  if (steps.some(({ sees }) => sees)) scope.isPersonal?.();
  return steps;
}

function follow(joins: readonly Join[], column: string, read: Read, scope: Scope): Read {
  // The starting row is checked only when it may be out of sight; if it is, its value reads as
  // null.
  const sees = scope.isBeyond && scope.reader?.reads(scope.table, joins[0]?.from ?? column);
  const value = followSeen(joins, column, read, scope);
  return sees ? (row) => (sees(row) ? value(row) : null) : value;
}

function followSeen(joins: readonly Join[], column: string, read: Read, scope: Scope): Read {
  if (!joins.length) return read;
  const steps = compileSteps(joins, column, scope);
  if (joins.every((join) => !join.many)) {
    return (row) => {
      let current: Row | undefined = row;
      for (const { join, sees } of steps) {
        current = join.table.get(current[join.from]);
        if (!current || (sees && !sees(current))) return null;
      }
      return read(current);
    };
  }
  return (row) => {
    const rows = walk(steps, row);
    // A lone null stands for no rows, so that `clientes.idreg is null` finds a user without any.
    return new Several(rows.length ? rows.map(read) : [null]);
  };
}

export function walk(steps: ReturnType<typeof compileSteps>, row: Row): readonly Row[] {
  let rows: readonly Row[] = [row];
  for (const { join, sees } of steps) {
    // A row reached in two ways is kept twice, and a row filtered out at one step leads no
    // further.
    rows = rows.flatMap((one) => related(join, one));
    if (sees) rows = rows.filter(sees);
  }
  return rows;
}

/** A member of a JSON column, kept as text or as an object. */
function member(value: unknown, path: readonly string[]): unknown {
  let current = typeof value === 'string' ? parseJson(value) : value;
  for (const name of path) {
    if (current === null || typeof current !== 'object') return null;
    // Own members only, so that a name such as `constructor` finds nothing in plain data.
    current = Object.hasOwn(current, name) ? (current as Record<string, unknown>)[name] : null;
  }
  return current ?? null;
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

type Compute = (...values: unknown[]) => unknown;
/**
 * Keys are in lower case because names are lowered before the lookup. The date functions cut text
 * by position: from `2024-05-03 10:00:00` they take `2024-05-03`, 2024 and 5.
 */
const BUILT_IN: Record<string, Compute> = {
  concat: (...values) => (values.some((value) => value === null) ? null : values.join('')),
  date: (value) => (value === null ? null : String(value).slice(0, 10)),
  year: (value) => (value === null ? null : Number(String(value).slice(0, 4))),
  month: (value) => (value === null ? null : Number(String(value).slice(5, 7))),
  lower: (value) => (value === null ? null : String(value).toLowerCase()),
  upper: (value) => (value === null ? null : String(value).toUpperCase()),
  ifnull: (value, other) => value ?? other,
  coalesce: (...values) => values.find((value) => value !== null) ?? null,
  json_extract: (value, path) =>
    member(
      value,
      String(path)
        .replace(/^\$\.?/, '')
        .split('.')
        .filter(Boolean),
    ),
};

/**
 * Orders need this to tell `CONCAT(apellidos, nombre)` from a group such as `role(-name)`, which
 * is written alike.
 */
export const isFunction = (name: string, store: Store) =>
  name.toLowerCase() in BUILT_IN || store.functions.has(name.toLowerCase());

function compileCall(name: string, args: readonly Read[], store: Store): Read {
  const own = store.functions.get(name.toLowerCase());
  // A function of the store wins over a built-in one of the same name, and gets the store as its
  // first argument.
  const run: Compute | undefined = own ? (...values) => own(store, ...values) : BUILT_IN[name.toLowerCase()];
  if (!run) throw new QueryError(`There is no function ${name}`);
  return (row) => run(...args.map((arg) => single(arg(row))));
}
