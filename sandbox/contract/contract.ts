import type { Query } from '../engine/action.ts';

/**
 * What the back-end understands, as a table: a line for each call, in the shape of the request itself. The files beside
 * this one hold it; README.md of the sandbox shows how a line reads.
 */
export class Contract {
  constructor(readonly calls: readonly KnownCall[]) {}
}

interface Member {
  optional: boolean;
  /** What is known of a record or of the records of a list. */
  members?: Members;
}

type Members = ReadonlyMap<string, Member>;

interface KnownCall {
  method: string;
  path: string;
  query: Members;
  /** Nothing, a search, anything, or a record. */
  body: 'none' | 'clauses' | 'any' | Members;
}

/** Any further members. */
const ANY = '*';
/** Those of the record's table; with a minus, all but that one. */
const COLUMNS = 'columns';

export const contract = (text: string): Contract => {
  const calls: KnownCall[] = [];
  const lines = text.replace(/^\s*#.*$/gm, '').split(/\n(?=\s*[A-Z]+ )/);
  for (const line of lines.map((one) => one.trim()).filter(Boolean)) {
    const [, method, path, query = '', rest] = /^([A-Z]+)\s+([^\s?]+)(?:\s*\?(\S*))?([^]*)$/.exec(line) ?? [];
    if (!method) throw new Error(`This is no call: ${line.slice(0, 80)}`);
    for (const one of alternatives(path)) calls.push(...expand(method, one, query, rest.trim()));
  }
  return new Contract(calls);
};

/** `servicios.{aceptar,rechazar}` are two paths. */
function alternatives(path: string): string[] {
  const [, before, names, after] = /^(.*)\{(.*)\}(.*)$/.exec(path) ?? [];
  return names ? names.split(',').map((name) => before + name + after) : [path];
}

/** LIST and RECORD stand for the calls that every list and every record makes. */
function expand(method: string, path: string, query: string, body: string): KnownCall[] {
  const call = (verb: string, at: string, ask: string[], sent = '') => ({
    method: verb,
    path: at,
    query: membersOf(ask.filter(Boolean).join(',')),
    body: bodyOf(sent),
  });
  const asked = query.split('&').filter(Boolean);
  if (method === 'LIST') {
    const [plural, singular] = path.split('/');
    const pages = [...asked, '[limit]', '[offset]'];
    const ofOne = ['id', ...asked.filter((name) => !/^\[?orderBy\]?$/.test(name))];
    const ofNewest = asked.filter((name) => /^\[?(rel|orderBy)\]?$/.test(name));
    return [
      call('GET', plural, pages),
      call('POST', `search/${plural}`, pages, 'clauses'),
      // A row that others have changed is read as the list sees it.
      call('GET', singular, ofOne),
      call('POST', `search/${singular}`, ofOne, 'clauses'),
      // A creation whose answer got lost is looked for among the newest rows.
      call('POST', `search/${plural}`, [...ofNewest, 'limit'], 'clauses'),
    ];
  }
  if (method === 'RECORD') {
    const changed = body.replace('{', '{ idreg,');
    return [
      call('GET', path, ['id', ...asked]),
      call('POST', path, asked, body),
      call('PUT', path, ['id', ...asked], changed),
      call('DELETE', path, ['id']),
    ];
  }
  return [call(method, path, asked, body)];
}

function bodyOf(text: string): KnownCall['body'] {
  if (!text) return 'none';
  if (text === 'clauses') return 'clauses';
  return text === ANY ? 'any' : membersOf(text.replace(/^\{|\}$/g, ''));
}

/** `a, [b, c], d { e, * }` */
function membersOf(text: string): Members {
  const tokens = text.match(/[\w.-]+|[^\s,\w]/g) ?? [];
  let at = 0;
  const read = (end: string | undefined, optional: boolean, members = new Map<string, Member>()): Members => {
    while (tokens[at] !== end) {
      const name = tokens[at++];
      if (name === '[') read(']', true, members);
      else if (name && /^([\w.-]+|\*)$/.test(name)) {
        const isRecord = tokens[at] === '{' && ++at > 0;
        members.set(name, {
          optional: optional || name === ANY,
          ...(isRecord && { members: read('}', false) }),
        });
      } else throw new Error(`${name ?? 'An end'} is out of place in: ${text.slice(0, 80)}`);
    }
    at++;
    return members;
  };
  return read(undefined, false);
}

function withColumns(body: KnownCall['body'], columns: readonly string[]): KnownCall['body'] {
  if (typeof body !== 'object' || !body.has(COLUMNS)) return body;
  const sent = columns.filter((name) => !body.has(`-${name}`));
  const others = [...body].filter(([name]) => name !== COLUMNS && !name.startsWith('-'));
  return new Map([...sent.map((name) => [name, { optional: false }] as const), ...others]);
}

/** What a back-end would find wrong with a request, in words for who wrote it; nothing when it is in the contract. */
export class ContractCheck {
  private readonly calls = new Map<string, KnownCall[]>();

  constructor(contracts: readonly Contract[], columnsOf: (singular: string) => readonly string[] = () => []) {
    for (const known of contracts.flatMap(({ calls }) => calls)) {
      const call = { ...known, body: withColumns(known.body, columnsOf(known.path)) };
      const name = `${call.method} ${call.path}`;
      this.calls.set(name, [...(this.calls.get(name) ?? []), call]);
    }
  }

  /** `leavesOut` holds for whoever was told rows without their empty columns: they come back like that. */
  fault(method: string, path: string, query: Query, body: unknown, leavesOut = false): string | undefined {
    const name = `${method} ${path.replace(/^search\(OR\)/, 'search').replace(/\/\d+$/, '/<id>')}`;
    const forms = this.calls.get(name);
    if (!forms)
      return `${name} is no call of the back-end. If it is a new one, add its line to sandbox/contract/.`;
    // Of several forms of one call the nearest is meant.
    const [nearest] = forms
      .map((form) => [...faultsOf(form, query, body, leavesOut)])
      .sort((one, other) => one.length - other.length);
    return nearest.length ? `${name} ${nearest.join(', ')}. Its line is in sandbox/contract/.` : undefined;
  }
}

function* faultsOf(call: KnownCall, query: Query, body: unknown, leavesOut: boolean): Iterable<string> {
  yield* compare(call.query, query, (name) => `the parameter '${name}'`);
  const isEmpty = !body || (typeof body === 'object' && !Object.keys(body).length);
  if (call.body === 'none') {
    if (!isEmpty) yield 'has no body';
  } else if (typeof call.body === 'object') yield* inRecord(call.body, body ?? {}, '', leavesOut);
}

function* inRecord(members: Members, value: unknown, within: string, leavesOut: boolean): Iterable<string> {
  if (Array.isArray(value)) {
    for (const one of value) yield* inRecord(members, one, within, leavesOut);
    return;
  }
  if (!value || typeof value !== 'object') return;
  const isStored = leavesOut && 'idreg' in value;
  yield* compare(members, value, (name) => `'${within}${name}'`, isStored);
  for (const [name, one] of Object.entries(value)) {
    const known = members.get(name)?.members;
    if (known) yield* inRecord(known, one, `${within}${name}.`, leavesOut);
  }
}

function* compare(
  known: Members,
  sent: object,
  say: (name: string) => string,
  leavesOut = false,
): Iterable<string> {
  for (const name of Object.keys(sent))
    if (!known.has(name) && !known.has(ANY)) yield `doesn't know ${say(name)}`;
  if (leavesOut) return;
  for (const [name, { optional }] of known) if (!optional && !(name in sent)) yield `misses ${say(name)}`;
}
