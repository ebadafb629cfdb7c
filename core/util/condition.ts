import { compiled } from './expression';
import { type ExpressionNode, parseExpression } from './expression-parser';

/** A condition made of names alone, such as "callCenter && !(isMac || inputFocus)". */
export interface Condition {
  /** Every name once, in the order of first appearance. */
  names: readonly string[];
  holds(values: Readonly<Record<string, boolean>>): boolean;
}

/** Reads a condition in the language of expressions; nothing when it holds anything but names, "!", "&&", "||" and parentheses. */
export function parseCondition(text: string): Condition | undefined {
  const names = new Set<string>();
  try {
    if (!collectNames(parseExpression(text), names)) return undefined;
  } catch {
    return undefined;
  }
  const evaluate = compiled(text);
  return {
    names: [...names],
    holds: (values) => !!evaluate({ scope: values, args: {}, receiver: undefined }),
  };
}

function collectNames(node: ExpressionNode, names: Set<string>): boolean {
  switch (node.type) {
    case 'name':
      names.add(node.name);
      return true;
    case 'unary':
      return node.operator === '!' && collectNames(node.value, names);
    case 'binary':
      return (
        (node.operator === '&&' || node.operator === '||') &&
        collectNames(node.left, names) &&
        collectNames(node.right, names)
      );
    default:
      return false;
  }
}
