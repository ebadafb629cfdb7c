/*
 * Turns the clause tree of a search into a test on rows. `compile()` walks the tree: a list that
 * starts with text becomes a comparison in `terminal()`, an object is split by key in `member()`,
 * and `all()` and `any()` join the resulting tests. Null in place of a test means that the part
 * asks nothing and drops out, while a test that returns null means unknown; in the end only true
 * finds a row. A malformed clause throws a QueryError while compiling, not while rows are tested.
 */
import type { Row } from '../engine/entity.ts';
import { compileExpression, compileSteps, QueryError, Several, walk, type Scope } from './expression.ts';
import { findInScope } from './joins.ts';
import { fold } from './text.ts';

/** True, false, or null for "unknown", as databases have it: `NOT (x = 1)` doesn't find rows without x. */
type Test = (row: Row) => boolean | null;

/**
 * Written as `terminal()` normalizes them, in lower case with single spaces. The default branch of
 * `comparison()` counts on this list to let only `<`, `>`, `<=` and `>=` through to it.
 */
const OPERATORS = ['=', '<', '>', '<=', '>=', '<>', 'is', 'is not', 'in', 'not in', 'like', 'not like'];

/** Compiles the clause tree of a search; nothing given finds every row. */
export function compileClause(clause: unknown, scope: Scope): (row: Row) => boolean {
  const test = compile(clause, scope);
  return test ? (row) => test(row) === true : () => true;
}

function compile(clause: unknown, scope: Scope): Test | null {
  if (clause === null || clause === undefined || clause === '') return null;
  if (Array.isArray(clause)) {
    if (typeof clause[0] === 'string') return terminal(clause, scope);
    return all(clause, scope);
  }
  if (typeof clause !== 'object') throw new QueryError(`${String(clause)} is no clause`);
  return all(
    Object.entries(clause).map(([key, value]) => ({ key, value })),
    scope,
    ({ key, value }) => member(key, value, scope),
  );
}

/** The clauses of an AND or OR; a single clause counts as a list of one. */
const members = (value: unknown): readonly unknown[] =>
  Array.isArray(value) && typeof value[0] !== 'string' ? value : [value];

function member(key: string, value: unknown, scope: Scope): Test | null {
  // Without this an empty group would compile to null, ask nothing and find every row.
  if (/^(and|or)$/i.test(key) && Array.isArray(value) && !value.length)
    throw new QueryError(`'${key}' groups no clause`);
  switch (key.toUpperCase()) {
    case 'AND':
      return all(members(value), scope);
    case 'OR':
      return any(members(value), scope);
    case 'NOT': {
      const test = compile(value, scope);
      return test && negate(test);
    }
  }
  // A column wins over a relation of the same name. A key that is neither falls through to
  // `terminal()`, where it is read as an expression or refused.
  if (value !== null && typeof value === 'object' && !scope.table.hasColumn(key)) {
    const place = findInScope(scope.store, scope.table, scope.relations, key);
    if (place) return throughRelation(place, value, scope);
  }
  return terminal([key, Array.isArray(value) ? 'in' : value === null ? 'is' : '=', value], scope);
}

/** `{"user": ["idreg", "=", 5]}`: the clause speaks of the related rows. */
function throughRelation(
  place: NonNullable<ReturnType<typeof findInScope>>,
  clause: unknown,
  scope: Scope,
): Test {
  const { joins, relations } = place;
  const { table } = joins[joins.length - 1];
  // An empty clause asks only that a related row exists. Conditions inside are tested on one and
  // the same related row: `idEmpresa` 4 and `idreg` 2 under `clientes` need a row with both,
  // whereas the paths `clientes.idEmpresa` and `clientes.idreg` may each hold for a different row.
  const test = compile(clause, { ...scope, table, relations, isBeyond: true }) ?? (() => true);
  const steps = compileSteps(joins, 'idreg', scope);
  return (row) => walk(steps, row).some((one) => test(one) === true);
}

function all<T>(members: readonly T[], scope: Scope, build = (one: T) => compile(one, scope)): Test | null {
  const tests = members.map(build).filter((test) => test !== null);
  if (tests.length < 2) return tests[0] ?? null;
  return (row) => {
    let result: boolean | null = true;
    for (const test of tests) {
      const one = test(row);
      if (one === false) return false;
      // Unknown doesn't end the loop, since a later false still makes the whole false.
      if (one === null) result = null;
    }
    return result;
  };
}

function any(members: readonly unknown[], scope: Scope): Test | null {
  // A part that asks nothing drops out and doesn't make the OR true: null beside `tipo = 1` leaves
  // just `tipo = 1`.
  const tests = members.map((one) => compile(one, scope)).filter((test) => test !== null);
  if (tests.length < 2) return tests[0] ?? null;
  return (row) => {
    let result: boolean | null = false;
    for (const test of tests) {
      const one = test(row);
      if (one) return true;
      if (one === null) result = null;
    }
    return result;
  };
}

const negate =
  (test: Test): Test =>
  (row) => {
    const result = test(row);
    return result === null ? null : !result;
  };

function terminal(clause: readonly unknown[], scope: Scope): Test {
  // Two items mean equality, so `['banned', null]` is `banned = null` and finds nothing. A single
  // item leaves the operator undefined and is refused below.
  const [field, operator, value] = clause.length === 2 ? [clause[0], '=', clause[1]] : clause;
  const name = String(operator).trim().toLowerCase().replace(/\s+/g, ' ');
  if (clause.length > 3 || !OPERATORS.includes(name))
    throw new QueryError(`${JSON.stringify(clause)} is no clause`);
  const read = compileExpression(String(field), scope);
  const test = comparison(name, value);
  return (row) => {
    const found = read(row);
    // One value that fits is enough, also for `<>`: a row whose path gives 4 and 5 passes `<> 5`
    // because of the 4.
    if (!(found instanceof Several)) return test(found);
    let result: boolean | null = false;
    for (const one of found.values) {
      const holds = test(one);
      if (holds) return true;
      if (holds === null) result = null;
    }
    return result;
  };
}

type Comparison = (found: unknown) => boolean | null;

function comparison(operator: string, value: unknown): Comparison {
  switch (operator) {
    case 'is':
      return isSame(value);
    case 'is not': {
      const test = isSame(value);
      return (found) => !test(found);
    }
    case 'in':
    case 'not in': {
      // A null in the list matches nothing and doesn't make the result unknown, so 3 passes `not
      // in [1, null]`. With an empty list `in` finds no row, and `not in` finds each row that has
      // a value.
      const tests = (Array.isArray(value) ? value : [value]).map((one) => equals(one));
      const wanted = operator === 'in';
      return (found) => (found === null ? null : tests.some((test) => test(found)) === wanted);
    }
    case 'like':
      return like(String(value));
    case 'not like': {
      const test = like(String(value));
      return (found) => (found === null ? null : !test(found));
    }
    case '=':
      return equals(value);
    case '<>': {
      const test = equals(value);
      return (found) => {
        const same = test(found);
        return same === null ? null : !same;
      };
    }
    default:
      return (found) => {
        if (found === null || value === null || value === undefined) return null;
        const order = compareValues(found, value);
        if (operator.startsWith('<')) return order < 0 || (order === 0 && operator === '<=');
        return order > 0 || (order === 0 && operator === '>=');
      };
  }
}

const isSame = (value: unknown): ((found: unknown) => boolean) => {
  if (value === null || value === undefined || value === 'null') return (found) => found === null;
  const test = equals(value);
  return (found) => test(found) === true;
};

function equals(value: unknown): Comparison {
  if (value === null || value === undefined) return () => null;
  const wanted = plain(value);
  const text = typeof wanted === 'string' ? fold(wanted) : null;
  return (found) => {
    if (found === null) return null;
    const own = plain(found);
    if (text !== null && typeof own === 'string') return fold(own) === text;
    // A text and a number are equal by size, as '2' and 2 are. Empty text is left out because
    // `Number('')` is 0 and would equal a zero.
    return own === wanted || (own !== '' && wanted !== '' && Number(own) === Number(wanted));
  };
}

/** Flags are 1 and 0 in columns, true and false in JSON, and "true" and "false" when asked for in JSON. */
const plain = (value: unknown): unknown => {
  if (value === true || value === 'true') return 1;
  if (value === false || value === 'false') return 0;
  return value;
};

/** Order of two values that are not null: numbers by size, texts without accents and letter case. */
export function compareValues(a: unknown, b: unknown): number {
  const [left, right] = [plain(a), plain(b)];
  // One number is enough to compare by size, so '10' comes after 9. Two texts are compared as
  // text, which puts '10' before '9'; so is a pair whose difference is not a number.
  if (typeof left === 'number' || typeof right === 'number') {
    const difference = Number(left) - Number(right);
    if (!Number.isNaN(difference)) return difference;
  }
  const [first, second] = [fold(String(left)), fold(String(right))];
  return first < second ? -1 : first > second ? 1 : 0;
}

const BINARY = /^binary\s+/i;

/** "%" stands for any text, "_" for one character; "BINARY " in front respects accents and letter case. */
function like(pattern: string): Comparison {
  const binary = BINARY.test(pattern);
  const prepare = binary ? (text: string) => text : fold;
  const bare = prepare(pattern.replace(BINARY, ''));
  // Plain text between two `%` needs no regular expression: `%SCA%` folds to `sca`, which is
  // sought in `oscar`. The word is empty for `%%`, hence the check against undefined.
  const word = /^%([^%_\\]*)%$/.exec(bare)?.[1];
  if (word !== undefined) return (found) => (found === null ? null : prepare(String(found)).includes(word));
  // An escaped character stands for itself, so a backslash before `%` asks for a percent sign.
  // Characters with a meaning in regular expressions are escaped in turn.
  const source = bare.replace(/\\(.)|[%_]|[.*+?^${}()|[\]]/g, (match, escaped?: string) => {
    if (escaped) return escaped.replace(/[.*+?^${}()|[\]\\]/, '\\$&');
    return match === '%' ? '.*' : match === '_' ? '.' : `\\${match}`;
  });
  const expression = new RegExp(`^${source}$`, 's');
  return (found) => (found === null ? null : expression.test(prepare(String(found))));
}
