import { Pipe, type PipeTransform } from '@angular/core';
import { evalExpr, type EvalExprOptions, isExpression } from '@core/util/expression';

/** Shows a schema's value that may be an expression; a missing one counts as true, as for `visible`. */
@Pipe({ name: 'evalOrExpr', pure: false })
export class EvalOrExprPipe implements PipeTransform {
  transform(value: unknown): unknown {
    return value === undefined ? true : this.evalOrExpr(value);
  }

  evalOrExpr(value: unknown, { host = this, args }: EvalExprOptions = {}): unknown {
    return isExpression(value) ? evalExpr(value.expr, { host, args }) : value;
  }
}
