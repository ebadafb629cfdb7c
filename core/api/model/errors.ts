/*
 * Brings whatever was thrown, an Error, a record from the back-end, a text or a number, into one
 * record and derives the rest from that. The exported helpers for chains, log lines, contexts and
 * serialized copies go through normalizeError, which takes its text from getErrorMessage. Values
 * given in are read, not changed. Circles are stopped by sets of visited values that live for one
 * call.
 */
import { safeJsonStringify } from '../../util/json';

export { safeJsonStringify };

interface NormalizedError {
  message: string;
  code?: string | number;
  data?: unknown;
  name?: string;
  stack?: string;
  cause?: unknown;
}

const UNKNOWN = 'Unknown error.';

type Members = Record<string, unknown>;
/**
 * Anything but an object counts as an empty record, so reading a member or testing with `in`
 * doesn't throw on null, texts or numbers.
 */
const membersOf = (value: unknown): Members => (value && typeof value === 'object' ? (value as Members) : {});
/**
 * Blank text becomes undefined instead of an empty string, so that the `??` chains go on to the
 * next source.
 */
const textOf = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined;

export const isErrorObject = (value: unknown): value is { message: string } =>
  typeof membersOf(value)['message'] === 'string';

/** What a failure of any kind says of itself. */
export const getErrorMessage = (value: unknown): string => findMessage(value, new Set()) ?? UNKNOWN;

/**
 * Tries the sources from the most telling to the least: { message: '', error: { message: 'x' } }
 * has a blank message, so the nested error is searched and gives 'x'. JSON comes last, as it says
 * something of nearly any object.
 */
function findMessage(value: unknown, visited: Set<unknown>): string | undefined {
  if (value === null || value === undefined) return undefined;
  if (typeof value !== 'object') return textOf(String(value));
  if (value instanceof Error) return textOf(value.message);
  // A record whose `error` leads back to itself would recurse without end; the second meeting
  // finds nothing and the outer call goes on to its next source.
  if (visited.has(value)) return undefined;
  visited.add(value);
  const { message, error, detail, description } = value as Members;
  return (
    textOf(message) ??
    findMessage(error, visited) ??
    textOf(detail) ??
    textOf(description) ??
    ownText(value) ??
    safeJsonStringify(value)
  );
}

/**
 * The default text of a plain object says nothing, so it gives way to JSON. A record without a
 * prototype has no toString, and String() would throw on it.
 */
function ownText(value: object): string | undefined {
  const text = typeof value.toString === 'function' ? textOf(String(value)) : undefined;
  return text === '[object Object]' ? undefined : text;
}

/** One shape for whatever was thrown. The options fill only what an error object lacks. */
export function normalizeError(value: unknown, options: Partial<NormalizedError> = {}): NormalizedError {
  const given = membersOf(value);
  // Picks by presence, not by content: with { data: null, details: 1 } the null is taken, and is
  // left out further down.
  const firstOf = (...names: string[]) => given[names.find((name) => name in given) ?? ''];
  // A thrown number is its own code, so 404 has code 404. A thrown text is a message and no code,
  // which is why texts count only from the second place on.
  const code = [value, given['code'], given['status'], given['statusCode'], given['errno']].find(
    (candidate, place) => typeof candidate === 'number' || (place > 0 && typeof candidate === 'string'),
  );
  // Here options go before members; for error objects `own` below turns that round. A nested
  // `error` serves as the cause unless it is the value itself.
  const found: Partial<NormalizedError> = {
    code: options.code ?? (code as string | number | undefined),
    data: options.data ?? firstOf('data', 'details', 'payload'),
    name: options.name ?? textOf(given['name']),
    stack: options.stack ?? textOf(given['stack']),
    cause:
      options.cause ?? ('cause' in given || given['error'] !== value ? firstOf('cause', 'error') : undefined),
  };
  // Only with a text as `message` do the value's own members beat the options: { message: 'x',
  // code: 1 } keeps 1 against an option of 2, while a bare 404 takes the 2.
  const own = isErrorObject(value) ? given : {};
  // A message among the options replaces the value's own.
  const normalized: Members = { message: getErrorMessage(options.message ?? value) };
  for (const [name, member] of Object.entries(found)) {
    const held = own[name] ?? member;
    // Empty members are left out altogether: concatError spreads one record over another, and an
    // undefined would wipe out what the context knows. Zero stays.
    if (held !== undefined && held !== null) normalized[name] = held;
  }
  return normalized as unknown as NormalizedError;
}

export const getErrorObject = (value: unknown) => normalizeError(value);
export const getErrorCode = (value: unknown) => normalizeError(value).code;
export const getErrorStack = (value: unknown) => normalizeError(value).stack;

/** The error with what was being done in front: "Saving failed. disk full". */
export function concatError(error: unknown, context: unknown): NormalizedError {
  const inner = normalizeError(error);
  const outer = normalizeError(context);
  // A blank context has to be read directly, since its normalized message would be the text for
  // unknown errors.
  const intro = typeof context === 'string' ? context.trim() : outer.message;
  const stop = /[.;]$/.test(intro) ? '' : '.';
  // The error's members win over those of the context, which fill the gaps.
  return { ...outer, ...inner, message: intro ? `${intro}${stop} ${inner.message}` : inner.message };
}

export function withErrorContext(
  error: unknown,
  context: unknown,
  options?: Partial<NormalizedError>,
): NormalizedError {
  const joined = concatError(error, context);
  return options ? normalizeError(joined, options) : joined;
}

/** The error, its cause, the cause of that, and so on. */
export function traceErrorChain(value: unknown, maximum = 10): NormalizedError[] {
  const chain: NormalizedError[] = [];
  const visited = new Set<unknown>();
  // The first value is taken even when null, so the chain has an entry for it. Each next one is
  // the normalized cause, thus a nested `error` is followed too; a value met before ends the walk.
  for (let next = value; chain.length < maximum && !visited.has(next); next = chain.at(-1)?.cause) {
    if (chain.length && (next === undefined || next === null)) break;
    visited.add(next);
    chain.push(normalizeError(next));
  }
  return chain;
}

/**
 * The fallback serves a maximum of 0, which leaves the chain empty.
 */
export const getRootCauseMessage = (value: unknown, maximum = 10): string =>
  traceErrorChain(value, maximum).at(-1)?.message ?? getErrorMessage(value);

export function formatErrorForLog(value: unknown): string {
  const { name, code, message, stack } = normalizeError(value);
  // Compared with undefined so that code 0 is still shown, as [0].
  const line = [name, code !== undefined && `[${code}]`, message].filter(Boolean).join(' ');
  return stack ? `${line}\n${stack}` : line;
}

/** A plain record that can be sent or stored, causes included. */
export function toSerializableError(value: unknown, withStack = false): NormalizedError {
  return serialize(value, withStack, new Set());
}

function serialize(value: unknown, withStack: boolean, visited: Set<unknown>): NormalizedError {
  // Causes form a single line, so a value met twice is a circle.
  if (visited.has(value)) return { message: '[Circular]' };
  visited.add(value);
  const { stack, cause, ...plain } = normalizeError(value);
  if (withStack && stack) Object.assign(plain, { stack });
  if (cause === undefined) return plain;
  // A null cause can't get here, as normalizeError drops it; a cause that is no object becomes its
  // text.
  const inner = typeof cause === 'object' ? serialize(cause, withStack, visited) : getErrorMessage(cause);
  return { ...plain, cause: inner };
}
