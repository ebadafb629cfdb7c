export interface EvalExprOptions {
  /** The object whose members the expression may name, and which is its `this`. */
  host?: object;
  /** Further named values. */
  args?: Record<string, unknown>;
  filterProperties?: unknown;
}

/** A value that the back-end computes by a text in place of giving it. */
export interface Expression {
  expr: string;
}

export function isExpression(value: unknown): value is Expression {
  return !!value && typeof value === 'object' && Object.hasOwn(value, 'expr');
}

/** The value of an expression text; nothing is ever run as code. */
export function evalExpr(_text: string, _options: EvalExprOptions = {}): unknown {
  throw new Error('Not there yet');
}
