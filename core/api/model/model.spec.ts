/*
 * Pins the results of the error, clause and address helpers, mostly through tables of input and
 * expected output. Everything comes from the index, so a lost export fails here as well.
 */
import {
  ApiError,
  concatError,
  decomposeUrl,
  formatErrorForLog,
  getErrorMessage,
  getRootCauseMessage,
  HttpError,
  informApiSearchClauseOrType,
  isApiSearchClause,
  isApiSearchEntitiesClauses,
  normalizeError,
  safeJsonStringify,
  toSerializableError,
  traceErrorChain,
  withErrorContext,
} from './index';

describe('The API model', () => {
  it('names codes and numbers names', () => {
    expect([HttpError[404], HttpError.FORBIDDEN, ApiError[498]]).toEqual(['NOT_FOUND', 403, 'INVALID_TOKEN']);
  });

  // A list is a field and a value, with a known operator between them if there are three items. {
  // OR: [] } passes already as a record of plain values; OR beside AND fails, since a group has to
  // stand alone and its nested lists are no plain values.
  it.each([
    [['estado', 'in', [1, 2]], true],
    [['estado', 'IS NOT', null], true],
    [['estado', 'between', 1], false],
    [['estado'], false],
    [{ estado: 1, tipo: null }, true],
    [{ OR: [] }, true],
    [{ NOT: ['a', 1] }, true],
    [{ OR: [['a', 1]], AND: [['b', 1]] }, false],
    [null, false],
    ['estado', false],
  ])('takes %j for a search clause: %s', (value, expected) =>
    expect(isApiSearchClause(value)).toBe(expected),
  );

  it('tells clauses of several entities from others', () => {
    expect(isApiSearchEntitiesClauses({ user: ['idreg', '=', 5] })).toBe(true);
    expect(isApiSearchEntitiesClauses({})).toBe(false);
    // One text can be several things: 'AND' is a conjunction and, like other texts, a value. The
    // names come in the order in which the function lists them.
    const told = Object.entries(informApiSearchClauseOrType('AND')).filter(([, yes]) => yes);
    expect(told.map(([name]) => name)).toEqual(['isConjunctionType', 'isValueType']);
  });

  it('writes anything as text', () => {
    // Used twice without any circle; the second use is marked as circular all the same.
    const shared = { a: 1 };
    const text = safeJsonStringify({ one: shared, two: shared, run: () => 1 });
    expect(JSON.parse(text)).toEqual({ one: { a: 1 }, two: '[Circular]', run: '[Function]' });
    // JSON has no text for undefined and throws on a bigint, so both are expected as the object's
    // tag.
    expect([safeJsonStringify(undefined), safeJsonStringify({ big: 1n })]).toEqual([
      '[object Undefined]',
      '[object Object]',
    ]);
  });

  // An empty record has no telling text of its own and ends as JSON, whereas blank text and null
  // end as the unknown error.
  it.each([
    [{}, '{}'],
    ['  ', 'Unknown error.'],
    [null, 'Unknown error.'],
    [404, '404'],
    [new Error(' x '), 'x'],
    [{ message: '', error: { message: 'x' } }, 'x'],
    [{ detail: 'd', description: 'e' }, 'd'],
  ])('reads the message of %j', (value, expected) => expect(getErrorMessage(value)).toBe(expected));

  it('gives every failure one shape, its own members before the options', () => {
    expect(normalizeError(404)).toEqual({ message: '404', code: 404 });
    expect(normalizeError({ message: 'x', code: 1 }, { code: 2, data: 'd' })).toEqual({
      message: 'x',
      code: 1,
      data: 'd',
    });
    // Members under other names are found too: status as code, payload as data, error as cause.
    // The message, here also 'why', isn't compared.
    expect(normalizeError({ status: 500, payload: [1], error: 'why' })).toMatchObject({
      code: 500,
      data: [1],
      cause: 'why',
    });
  });

  it.each([
    ['Saving failed', 'Saving failed. disk full'],
    ['Saving failed;', 'Saving failed; disk full'],
    ['', 'disk full'],
  ])('puts the context %j in front', (context, expected) => {
    expect(concatError({ message: 'disk full', code: 3 }, context)).toMatchObject({
      message: expected,
      code: 3,
    });
    // A bare text has no code, so the 9 from the options holds; an error with a code of its own
    // would keep it.
    expect(withErrorContext('disk full', context, { code: 9 })).toMatchObject({ message: expected, code: 9 });
  });

  it('follows causes to the root, and no circle', () => {
    const root = { message: 'root' };
    const outer: Record<string, unknown> = { message: 'outer', name: 'E', code: 7, cause: root };
    expect([getRootCauseMessage(outer), formatErrorForLog(outer)]).toEqual(['root', 'E [7] outer']);
    expect(toSerializableError(outer)).toEqual({ message: 'outer', name: 'E', code: 7, cause: root });
    // The circle is closed only now, as the lines above need a chain with an end.
    outer['cause'] = outer;
    expect(traceErrorChain(outer)).toHaveLength(1);
    expect(toSerializableError(outer).cause).toEqual({ message: '[Circular]' });
  });

  // Without a protocol the first segment is the host, unless the text starts with a slash. The dot
  // that begins '.env' makes no extension, and an address in brackets keeps them. Parts left
  // undefined count as absent for toEqual; a line break in the text gives null.
  it.each([
    [
      '/dir/file.tar.gz?x=1#top',
      {
        pathname: '/dir/file.tar.gz',
        dirname: '/dir',
        filename: 'file.tar.gz',
        extension: 'gz',
        query: 'x=1',
        hash: 'top',
      },
    ],
    ['host/a', { hostname: 'host', pathname: '/a', dirname: '/', filename: 'a' }],
    [
      'https://me:pw@[::1]:80/.env',
      {
        protocol: 'https',
        username: 'me',
        password: 'pw',
        hostname: '[::1]',
        port: '80',
        pathname: '/.env',
        dirname: '/',
        filename: '.env',
      },
    ],
    ['a\nb#c', null],
  ])('takes %j apart', (text, parts) => expect(decomposeUrl(text)).toEqual(parts));
});
