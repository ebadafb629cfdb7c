import { type BinaryOperator, type ExpressionNode, parseExpression } from './expression-parser';
import { memoByText } from './memo';
import { NumberFormat, NumberRound, round } from './number';
import { nationalIdentificationNumber, patterns } from './patterns';
import { normalizePhoneNumber } from './phone';
import { isUnsafeName } from './safe-members';
import { serverClock } from './server-clock';
import {
  capitalize,
  getLocalISOString,
  matchWords,
  normalizeText,
  toKebabCase,
  toLower,
  toNormalizedKebabCase,
  toNormalizedPascalCase,
  toPascalCase,
  uncapitalize,
} from './text';

/**
 * Settings and clauses of the back-end may hold a text in place of a value: `{expr: "tipo === 1"}`. It is
 * read by our own small parser and only ever reaches what it is given; nothing is run as code.
 */
export interface Expression {
  expr: string;
}

export interface EvalExprOptions {
  /** The object whose members the expression may name, and which is its `this`. */
  host?: object;
  /** Further named values. */
  args?: Record<string, unknown>;
  filterProperties?: unknown;
}

export function isExpression(value: unknown): value is Expression {
  return !!value && typeof value === 'object' && Object.hasOwn(value, 'expr');
}

/** The value of an expression text; an empty text is its own value. */
export function evalExpr(text: string, { host = {}, args = {}, filterProperties }: EvalExprOptions = {}) {
  return text && run(text, { scope: host, args, receiver: host, filterProperties });
}

/** The same with the named values in one record, and the receiver given apart. */
export function evalCode(text: string, scope: object = {}, receiver?: unknown): unknown {
  return text ? run(text, { scope, args: {}, receiver }) : undefined;
}

function run(text: string, context: Context): unknown {
  const evaluate = compiled(text);
  try {
    return evaluate(context);
  } catch (error) {
    throw new Error(`Ejecutando el código '${text}'\n${messageOf(error)}`, { cause: error });
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** What the names of an expression stand for; a member of `scope` hides one of `args`. */
export interface Context {
  scope: object;
  args: object;
  receiver: unknown;
  /** Known by its name whenever the context has it, also without a value. */
  filterProperties?: unknown;
}
export type Evaluate = (context: Context) => unknown;

/** An expression ready to be evaluated many times. Asking again for the same text costs nothing. */
export const compiled = memoByText((text): Evaluate => {
  try {
    return compile(parseExpression(text));
  } catch (error) {
    throw new Error(`Evaluando el código '${text}'\n${messageOf(error)}`, { cause: error });
  }
});

type Named = Record<string, unknown>;

const FUNCTIONS: Named = {
  round,
  NumberRound,
  NumberFormat,
  capitalize,
  uncapitalize,
  toLower,
  // "Today" is the server's.
  getLocalISOString: (date = serverClock.now()) => getLocalISOString(date),
  matchWords,
  normalizeText,
  normalizePhoneNumber,
  toKebabCase,
  toNormalizedKebabCase,
  toPascalCase,
  toNormalizedPascalCase,
};
const GLOBALS: Named = { ...FUNCTIONS, patterns, nationalIdentificationNumber };

/** What a chain gives while it skips to its end because an object before "?." is missing. */
const SKIPPED = Symbol('skipped');

const BINARY: Record<Exclude<BinaryOperator, '&&' | '||' | '??'>, (a: never, b: never) => unknown> = {
  '===': (a, b) => a === b,
  '!==': (a, b) => a !== b,
  '==': looselyEqual,
  '!=': (a, b) => !looselyEqual(a, b),
  '<': (a, b) => a < b,
  '<=': (a, b) => a <= b,
  '>': (a, b) => a > b,
  '>=': (a, b) => a >= b,
  '+': (a: number, b: number) => a + b,
  '-': (a: number, b: number) => a - b,
  '*': (a: number, b: number) => a * b,
  '/': (a: number, b: number) => a / b,
  '%': (a: number, b: number) => a % b,
};

/** 5 equals "5" and null equals what is absent; nothing else is bent to fit. */
function looselyEqual(a: unknown, b: unknown): boolean {
  if (typeof a === 'number' && typeof b === 'string') return b.trim() !== '' && a === Number(b);
  if (typeof a === 'string' && typeof b === 'number') return looselyEqual(b, a);
  return (a ?? null) === (b ?? null);
}

function compile(node: ExpressionNode): Evaluate {
  switch (node.type) {
    case 'literal':
      return () => node.value;
    case 'this':
      return ({ receiver }) => receiver;
    case 'name':
      return compileName(node.name);
    case 'list': {
      const items = node.items.map(compile);
      return (context) => items.map((item) => item(context));
    }
    case 'record': {
      const members = node.members.map(([name, value]) => [safeName(name), compile(value)] as const);
      return (context) => Object.fromEntries(members.map(([name, value]) => [name, value(context)]));
    }
    case 'member':
      return compileMember(node);
    case 'call':
      return compileCall(node);
    case 'chain': {
      const value = compile(node.value);
      return (context) => {
        const result = value(context);
        return result === SKIPPED ? undefined : result;
      };
    }
    case 'unary': {
      const value = compile(node.value) as (context: Context) => number;
      if (node.operator === '!') return (context) => !value(context);
      return node.operator === '-' ? (context) => -value(context) : (context) => +value(context);
    }
    case 'binary':
      return compileBinary(node.operator, compile(node.left), compile(node.right));
    case 'conditional': {
      const [test, yes, no] = [node.test, node.yes, node.no].map(compile);
      return (context) => (test(context) ? yes(context) : no(context));
    }
  }
}

function compileBinary(operator: BinaryOperator, left: Evaluate, right: Evaluate): Evaluate {
  switch (operator) {
    case '&&':
      return (context) => left(context) && right(context);
    case '||':
      return (context) => left(context) || right(context);
    case '??':
      return (context) => left(context) ?? right(context);
    default: {
      const apply = BINARY[operator] as (a: unknown, b: unknown) => unknown;
      return (context) => apply(left(context), right(context));
    }
  }
}

function safeName(name: string): string {
  if (isUnsafeName(name)) throw new TypeError(`El nombre '${name}' no está permitido`);
  return name;
}

function compileName(text: string): Evaluate {
  const name = safeName(text);
  const find: Evaluate = ({ scope, args }) => {
    if (Object.hasOwn(scope, name)) return (scope as Named)[name];
    if (Object.hasOwn(args, name)) return (args as Named)[name];
    if (Object.hasOwn(GLOBALS, name)) return GLOBALS[name];
    throw new ReferenceError(`'${name}' no está definido`);
  };
  if (name !== 'filterProperties') return find;
  return (context) => (name in context ? context[name] : find(context));
}

type Member = Extract<ExpressionNode, { type: 'member' }>;

function compileMember({ object, key, optional }: Member): Evaluate {
  const owner = compile(object);
  const name = compileKey(key);
  return (context) => {
    const value = owner(context);
    if (value === SKIPPED || (optional && value == null)) return SKIPPED;
    return readMember(value, name(context));
  };
}

/** A computed name is written as text first, so that what is checked is what is read. */
function compileKey(key: ExpressionNode): (context: Context) => string {
  if (key.type === 'literal') {
    const name = safeName(String(key.value));
    return () => name;
  }
  const value = compile(key);
  return (context) => safeName(String(value(context)));
}

function readMember(owner: unknown, name: string): unknown {
  if (owner == null) throw new TypeError(`No se puede leer '${name}' de un valor vacío`);
  return (owner as Named)[name];
}

type Call = Extract<ExpressionNode, { type: 'call' }>;

/** Only the functions above and the receiver's own methods can be called. */
function compileCall({ callee, args, optional }: Call): Evaluate {
  const name =
    callee.type === 'name'
      ? callee.name
      : callee.type === 'member' && callee.object.type === 'this' && callee.key.type === 'literal'
        ? String(callee.key.value)
        : undefined;
  const find = compile(callee);
  const values = args.map(compile);
  return (context) => {
    const called = find(context);
    if (called === SKIPPED || (optional && called == null)) return SKIPPED;
    const { receiver } = context;
    if (name === undefined || !isCallable(called, name, receiver)) {
      throw new TypeError(`No se puede llamar a '${name ?? 'esta función'}'`);
    }
    return called.apply(
      receiver,
      values.map((value) => value(context)),
    );
  };
}

function isCallable(
  called: unknown,
  name: string,
  receiver: unknown,
): called is (...args: unknown[]) => unknown {
  if (typeof called !== 'function') return false;
  if (Object.hasOwn(FUNCTIONS, name) && FUNCTIONS[name] === called) return true;
  return receiver != null && !(name in Object.prototype) && (receiver as Named)[name] === called;
}
