import { type EvalExprOptions, type Expression, evalExpr, isExpression } from '../util/expression';

export type ClauseOperator =
  '=' | '<' | '>' | '<=' | '>=' | '<>' | 'is' | 'in' | 'like' | 'is not' | 'not in' | 'not like';
type Scalar = string | number | boolean;
export type ClauseValue = Scalar | null | Scalar[];
export type ClauseTerm =
  | [field: string, value: ClauseValue]
  | [field: string, operator: ClauseOperator | Uppercase<ClauseOperator>, value: ClauseValue];

/** What a search asks of the back-end: one term, or a tree of them. */
export type ApiSearchClause =
  | ClauseTerm
  | { AND: ApiSearchClause[] }
  | { OR: ApiSearchClause[] }
  | { NOT: ApiSearchClause }
  | { [fieldOrEntity: string]: ClauseValue | ApiSearchClause };

/** Where clauses are expected there may be none, an empty list, or a text that computes them. */
export type ClauseSource = ApiSearchClause | Expression | [] | null | undefined;

export interface CombineClausesOptions {
  concatOp?: 'AND' | 'OR';
  expressionOptions?: EvalExprOptions;
}

/** Both clauses under one operator; lists of that same operator flow together. */
export function combineClauses(
  a: ClauseSource,
  b: ClauseSource,
  { concatOp = 'AND', expressionOptions }: CombineClausesOptions = {},
): ApiSearchClause | undefined {
  const left = resolveClause(a, expressionOptions);
  const right = resolveClause(b, expressionOptions);
  if (!left || !right) return left ?? right;
  const members = [left, right].flatMap((clause) => {
    const list = Object.hasOwn(clause, concatOp) ? (clause as Record<string, unknown>)[concatOp] : null;
    return Array.isArray(list) ? (list as ApiSearchClause[]) : [clause];
  });
  return concatOp === 'AND' ? { AND: members } : { OR: members };
}

function resolveClause(clause: ClauseSource, options?: EvalExprOptions): ApiSearchClause | undefined {
  const value = isExpression(clause) ? (evalExpr(clause.expr, options) as ClauseSource) : clause;
  return !value || isNothing(value) ? undefined : (value as ApiSearchClause);
}

/** No clauses, or a group without any. */
function isNothing(value: object): boolean {
  if (Array.isArray(value)) return !value.length;
  const members = Object.entries(value);
  return members.every(
    ([name, group]) => (name === 'AND' || name === 'OR') && Array.isArray(group) && !group.length,
  );
}
