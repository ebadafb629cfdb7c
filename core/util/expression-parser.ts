/** An expression as a tree. Its language is that of conditions and sums: nothing is assigned or defined. */
export type ExpressionNode =
  | { type: 'literal'; value: unknown }
  | { type: 'name'; name: string }
  | { type: 'this' }
  | { type: 'list'; items: ExpressionNode[] }
  | { type: 'record'; members: [name: string, value: ExpressionNode][] }
  | { type: 'member'; object: ExpressionNode; key: ExpressionNode; optional: boolean }
  | { type: 'call'; callee: ExpressionNode; args: ExpressionNode[]; optional: boolean }
  /** Where a chain with "?." ends: what follows a missing object is skipped up to here. */
  | { type: 'chain'; value: ExpressionNode }
  | { type: 'unary'; operator: UnaryOperator; value: ExpressionNode }
  | { type: 'binary'; operator: BinaryOperator; left: ExpressionNode; right: ExpressionNode }
  | { type: 'conditional'; test: ExpressionNode; yes: ExpressionNode; no: ExpressionNode };

type UnaryOperator = '!' | '-' | '+';
/**
 * Taken from the table, so an operator added there joins the type at once; TOKEN must recognise
 * its sign as well.
 */
export type BinaryOperator = keyof typeof PRECEDENCE;

/**
 * A higher number binds tighter, and operators with the same number group from the left.
 */
const PRECEDENCE = {
  '??': 1,
  '||': 2,
  '&&': 3,
  '===': 4,
  '!==': 4,
  '==': 4,
  '!=': 4,
  '<': 5,
  '<=': 5,
  '>': 5,
  '>=': 5,
  '+': 6,
  '-': 6,
  '*': 7,
  '/': 7,
  '%': 7,
};

const LITERALS: Record<string, unknown> = { true: true, false: false, null: null, undefined };

/**
 * The sticky flag makes a match start exactly at lastIndex, so an unknown character fails instead
 * of being skipped. Numbers are tried before signs, which reads .5 as one number, and "?." is
 * refused before a digit, so a?.5:1 remains a conditional.
 */
const TOKEN =
  /\s*(?:(?<number>(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)|(?<name>[\p{L}_$][\p{L}\p{N}_$]*)|(?<text>"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*')|(?<sign>[=!]==?|[<>]=?|&&|\|\||\?\?|\?\.(?!\d)|[!+\-*/%?:.,()[\]{}]))/uy;

interface Token {
  kind: 'number' | 'name' | 'text' | 'sign' | 'end';
  text: string;
}

function readTokens(source: string): Token[] {
  const tokens: Token[] = [];
  // Blanks at the end are left out of the range, or the loop would look for one more token after
  // the last and fail.
  const end = source.trimEnd().length;
  // The expression object is shared by all calls and keeps its position, also after a text that
  // failed.
  TOKEN.lastIndex = 0;
  for (let at = 0; at < end; at = TOKEN.lastIndex) {
    const groups = TOKEN.exec(source)?.groups;
    if (!groups) throw new SyntaxError(`Texto inesperado: ${source.slice(at).trim()}`);
    // Only the alternative that matched has a defined group, and the name of that group is the
    // kind of the token.
    const [kind, text] = Object.entries(groups).find(([, group]) => group !== undefined) as [
      Token['kind'],
      string,
    ];
    tokens.push({ kind, text });
  }
  // The end token lets the parser look at the current token without testing the range.
  return [...tokens, { kind: 'end', text: '' }];
}

const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', v: '\v', 0: '\0' };

function readText(quoted: string): string {
  return quoted
    .slice(1, -1)
    .replace(/\\(?:u([\da-fA-F]{4})|x([\da-fA-F]{2})|([^]))/g, (_, unicode, hex, character) =>
      character === undefined
        ? String.fromCharCode(parseInt(unicode ?? hex, 16))
        : (ESCAPES[character] ?? character),
    );
}

/** Reads a text as one expression; a `SyntaxError` says what is in the way. */
export function parseExpression(source: string): ExpressionNode {
  const parser = new Parser(readTokens(source));
  const node = parser.expression();
  // Without this, "1 2" would be read as 1 and the rest silently dropped.
  parser.expect('');
  return node;
}

class Parser {
  private at = 0;

  constructor(private readonly tokens: readonly Token[]) {}

  /** Takes the next token when it is this sign; the empty text stands for the end. */
  private take(sign: string): boolean {
    const { kind, text } = this.tokens[this.at];
    const found = text === sign && (kind === 'sign' || kind === 'end');
    if (found) this.at++;
    return found;
  }

  expect(sign: string): void {
    if (this.take(sign)) return;
    const found = this.tokens[this.at].text || 'el final';
    throw new SyntaxError(`Se esperaba ${sign ? `'${sign}'` : 'el final'} y se ha encontrado ${found}`);
  }

  expression(): ExpressionNode {
    const test = this.binary(1);
    if (!this.take('?')) return test;
    const yes = this.expression();
    this.expect(':');
    // Reading the last part as a whole expression groups nested conditionals to the right: a ? b :
    // c ? d : e tests c only when a fails.
    return { type: 'conditional', test, yes, no: this.expression() };
  }

  /**
   * Reads operators of at least the given precedence. In 1 - 2 - 3 the right side is read from 7
   * up, so it stops at the second minus (6) and the loop builds (1 - 2) - 3. In 1 + 2 * 3 the
   * product (7) is still taken into the right side.
   */
  private binary(lowest: number): ExpressionNode {
    let left = this.unary();
    for (;;) {
      const { kind, text } = this.tokens[this.at];
      const operator = text as BinaryOperator;
      // Signs outside the table, such as a closing bracket, give undefined, and every comparison
      // with it is false. The negated form therefore stops there, where a plain "less than" would
      // go on.
      if (kind !== 'sign' || !(PRECEDENCE[operator] >= lowest)) return left;
      this.at++;
      left = { type: 'binary', operator, left, right: this.binary(PRECEDENCE[operator] + 1) };
    }
  }

  private unary(): ExpressionNode {
    for (const operator of ['!', '-', '+'] as const) {
      // The operand is read by unary again, so !!a works, and members and calls bind tighter than
      // the sign: -a.b negates b of a.
      if (this.take(operator)) return { type: 'unary', operator, value: this.unary() };
    }
    return this.chain();
  }

  private chain(): ExpressionNode {
    let node = this.primary();
    // One "?." anywhere wraps the whole run once at its end. In a?.b.c the chain encloses .c too,
    // so it is skipped along with b. In (a?.b).c the parentheses end the chain before .c.
    let skips = false;
    for (;;) {
      const optional = this.take('?.');
      skips ||= optional;
      if (this.take('[')) {
        node = { type: 'member', object: node, key: this.expression(), optional };
        this.expect(']');
      } else if (this.take('(')) {
        node = { type: 'call', callee: node, args: this.list(')'), optional };
      } else if (optional || this.take('.')) {
        node = { type: 'member', object: node, key: { type: 'literal', value: this.name() }, optional };
      } else return skips ? { type: 'chain', value: node } : node;
    }
  }

  /**
   * Any word is accepted after a dot, including this, true and null, which would be values
   * elsewhere.
   */
  private name(): string {
    const { kind, text } = this.tokens[this.at++];
    if (kind !== 'name')
      throw new SyntaxError(`Se esperaba un nombre y se ha encontrado ${text || 'el final'}`);
    return text;
  }

  /** Expressions between commas, up to the closing sign. */
  private list(close: string): ExpressionNode[] {
    const items: ExpressionNode[] = [];
    while (!this.take(close)) {
      if (items.length) this.expect(',');
      // A comma before the closing sign is allowed, so [1, 2,] has two items. A comma with nothing
      // before it is refused, because an item is read first.
      if (items.length && this.take(close)) break;
      items.push(this.expression());
    }
    return items;
  }

  private primary(): ExpressionNode {
    if (this.take('(')) {
      const node = this.expression();
      this.expect(')');
      return node;
    }
    if (this.take('[')) return { type: 'list', items: this.list(']') };
    if (this.take('{')) return { type: 'record', members: this.members() };
    const { kind, text } = this.tokens[this.at++];
    switch (kind) {
      case 'number':
        return { type: 'literal', value: Number(text) };
      case 'text':
        return { type: 'literal', value: readText(text) };
      case 'name':
        if (text === 'this') return { type: 'this' };
        // Only the table's own names count, so a word such as constructor remains a name and does
        // not pick up an inherited member.
        return Object.hasOwn(LITERALS, text)
          ? { type: 'literal', value: LITERALS[text] }
          : { type: 'name', name: text };
      default:
        throw new SyntaxError(`Se esperaba un valor y se ha encontrado ${text || 'el final'}`);
    }
  }

  /**
   * Members stay a list of pairs in the order written, so repeated names are all kept for whoever
   * reads the tree.
   */
  private members(): [string, ExpressionNode][] {
    const members: [string, ExpressionNode][] = [];
    while (!this.take('}')) {
      if (members.length) this.expect(',');
      if (members.length && this.take('}')) break;
      const { kind, text } = this.tokens[this.at++];
      if (kind === 'sign' || kind === 'end') throw new SyntaxError(`Se esperaba un nombre de campo`);
      // Quoted names have their escapes resolved; words and numbers keep the text as written, so
      // 1.0 names the member "1.0".
      const name = kind === 'text' ? readText(text) : text;
      this.expect(':');
      members.push([name, this.expression()]);
    }
    return members;
  }
}
