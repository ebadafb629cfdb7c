/*
 * Tells at runtime which form of search clause a value has, by its shape alone. The small guards
 * for operators and values carry the one for terminal clauses, and isApiSearchClause joins that
 * with the forms for NOT, OR and AND. Whether a field exists isn't checked.
 */
import type { ApiSearchClause, ClauseOperator, ClauseTerm, ClauseValue } from '../../entity/clauses';

/**
 * Kept in lower case, because the guard lowers its input before it looks here: 'IS NOT' is found
 * as 'is not'.
 */
const OPERATORS = ['=', '<', '>', '<=', '>=', '<>', 'is', 'in', 'like', 'is not', 'not in', 'not like'];

const isScalar = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value);
const isObject = (value: unknown): value is object => !!value && typeof value === 'object';

/** The value under the name, when the record has no other member. */
const onlyMember = (value: unknown, name: string): unknown =>
  isObject(value) && Object.keys(value).length === 1 ? (value as Record<string, unknown>)[name] : undefined;

export const isApiConjunctionType = (value: unknown): value is 'AND' | 'OR' =>
  value === 'AND' || value === 'OR';

export const isApiSearchOpType = (value: unknown): value is ClauseOperator =>
  typeof value === 'string' && OPERATORS.includes(value.toLowerCase());

/**
 * Null is a value by itself but not inside a list: [1, null] fails, while an empty list passes.
 */
export const isApiSearchValueType = (value: unknown): value is ClauseValue =>
  value === null || isScalar(value) || (Array.isArray(value) && value.every(isScalar));

export function isApiSearchTerminalClause(value: unknown): value is ClauseTerm | Record<string, ClauseValue> {
  if (!isObject(value)) return false;
  // An empty record passes, since there is no value to fail.
  if (!Array.isArray(value)) return Object.values(value).every(isApiSearchValueType);
  const [field, operator] = value;
  // The last item is the value in both lengths. In ['estado', 5] the second item is that value, so
  // it isn't tested as an operator; ['estado'] fails by its length.
  return (
    typeof field === 'string' &&
    isApiSearchValueType(value.at(-1)) &&
    (value.length === 2 || (value.length === 3 && isApiSearchOpType(operator)))
  );
}

export const isApiSearchNotClause = (value: unknown): value is { NOT: ApiSearchClause } =>
  isObject(value) && Object.keys(value).join() === 'NOT';

export const isApiSearchOrConcatClause = (value: unknown): value is { OR: ApiSearchClause[] } =>
  Array.isArray(onlyMember(value, 'OR'));

export const isApiSearchAndConcatClause = (value: unknown): value is { AND: ApiSearchClause[] } =>
  Array.isArray(onlyMember(value, 'AND'));

/** What stands inside AND, OR and NOT isn't looked at. */
export const isApiSearchClause = (value: unknown): value is ApiSearchClause =>
  isApiSearchTerminalClause(value) ||
  isApiSearchNotClause(value) ||
  isApiSearchOrConcatClause(value) ||
  isApiSearchAndConcatClause(value);

/**
 * Without the test for length {} would pass, as `every` holds for no values.
 */
export const isApiSearchEntitiesClauses = (value: unknown): value is Record<string, ApiSearchClause> =>
  isObject(value) && Object.keys(value).length > 0 && Object.values(value).every(isApiSearchClause);

/**
 * The answers overlap: { NOT: ['a', 1] } is a NOT clause and, as a record with a list of plain
 * values, a terminal one too. Whoever picks one form has to ask for the special ones first.
 */
export const informApiSearchClauseOrType = (value: unknown) => ({
  isConjunctionType: isApiConjunctionType(value),
  isOpType: isApiSearchOpType(value),
  isValueType: isApiSearchValueType(value),
  isTerminalClause: isApiSearchTerminalClause(value),
  isNotClause: isApiSearchNotClause(value),
  isOrConcatClause: isApiSearchOrConcatClause(value),
  isAndConcatClause: isApiSearchAndConcatClause(value),
  isSearchClause: isApiSearchClause(value),
  isEntitiesClauses: isApiSearchEntitiesClauses(value),
});
