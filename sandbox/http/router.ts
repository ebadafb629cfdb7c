/*
 * Takes an API request from its arrival to its answer. The request is read, delayed and logged,
 * then checked against the contract when the sandbox is strict, then matched with the answers that
 * tests have scripted. What is left becomes a `Call`, which goes to an action or, failing that, to
 * a table. The result gets the changed versions, is put into the other hand if that is on, and
 * travels back; failures are turned into JSON with a code and a translated message.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { isPermission } from '../data/permissions.ts';
import { refusalIn } from '../data/refusals.ts';
import { ApiFailure, apiError, type Call, type Query } from '../engine/action.ts';
import type { Row, Values } from '../engine/entity.ts';
import { saveRow } from '../engine/save.ts';
import { timestamp } from '../engine/store.ts';
import { permissionsOf } from '../entities/roles.ts';
import { isGone } from '../entities/users.ts';
import { parseRelations } from '../query/relations.ts';
import { compileShape } from '../query/shape.ts';
import type { Sandbox } from '../sandbox.ts';
import { answerEntity, tableName } from './api.ts';
import { pathOf, readBody, readQuery, sendJson } from './messages.ts';
import { OPERATION_KEY } from './operations.ts';
import { inOtherHand } from './other-hand.ts';
import { versionedRecords } from './versions.ts';

/** What somebody may ask for who has signed in and not typed the PIN yet. */
const PROVING = ['sendPin', 'validate', 'googleAuth', 'users.acceptPolicy'];

/**
 * Waits in real time, whatever pace the sandbox's clock has.
 */
const later = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Answers everything under `/api/`. */
export async function answerApi(
  sandbox: Sandbox,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const url = request.url ?? '';
  const method = request.method ?? 'GET';
  const path = pathOf(url);
  const query = readQuery(url);
  const authorization = request.headers.authorization ?? '';
  const body = await readBody(request);
  // The way there; the way back is waited for before the real answer or its failure is sent.
  // Contract faults and scripted answers skip that second half.
  await sandbox.line.travel();
  sandbox.steering.log({ method, path, query, authorization, body, at: timestamp() });

  // Checked before a scripted answer is taken, so a refused request doesn't use one up.
  const fault = sandbox.isStrict
    ? sandbox.contract.fault(method, path.replace(/^\/api\/?/, ''), query, body, sandbox.isOtherHand)
    : undefined;
  if (fault) {
    sandbox.steering.faults.push(fault);
    console.error(`Refused: ${fault}`);
    sendJson(response, 400, { http_code: 400, api_code: 465, message: fault });
    return;
  }
  const scripted = sandbox.steering.take(method, path);
  if (scripted?.delay) await later(scripted.delay);
  if (scripted?.drop) {
    request.socket.destroy();
    return;
  }
  // A status alone sends null as its body, and a body alone goes out with 200. A script with
  // neither has only delayed the request, or will cut its answer below.
  if (scripted && (scripted.status !== undefined || scripted.body !== undefined)) {
    sendJson(response, scripted.status ?? 200, scripted.body);
    return;
  }
  const call = buildCall(sandbox, method, path.replace(/^\/api\/?/, ''), query, body, request);
  try {
    // Node gives header names in lower case.
    const key = request.headers[OPERATION_KEY.toLowerCase()];
    // The user's key in front lets two users send the same operation key without meeting. The
    // second text holds method, address and body, so that a key used again for another change is
    // refused. Without a key or a signed-in user the work is simply done each time.
    const answer = await (key && call.user
      ? sandbox.operations.once(
          `${call.user.idreg} ${String(key)}`,
          `${method} ${url} ${JSON.stringify(body)}`,
          () => run(call),
          (former) => asItIs(call, former),
        )
      : run(call));
    // Versions are added first, so that they are rewritten along with the answer. The other way
    // round they would have no record to ride on when an added row is told by its bare key.
    const told = inHand(call, withVersions(call, answer));
    await sandbox.line.travel();
    // The work is done by now and kept under its operation key, if there was one: a repetition
    // gets the answer and not a second change.
    if (scripted?.lose) cutShort(response);
    else sendJson(response, 200, told);
  } catch (error) {
    // An `ApiFailure` is a refusal on purpose and isn't reported; anything else is logged here and
    // reaches the client as a plain 500.
    if (!(error instanceof ApiFailure)) console.error(`${method} ${path}:`, error);
    const failure = error instanceof ApiFailure ? error : apiError(500, 500, 'API_ERR_INTERNAL_SERVER_ERROR');
    const { httpCode, apiCode, details } = failure;
    const message = refusalIn(languageOf(call), failure.message);
    await sandbox.line.travel();
    sendJson(response, httpCode, { http_code: httpCode, api_code: apiCode, message, ...details });
  }
}

/**
 * In the other hand a row that was added is told by its key alone; but for a trip, which says whether a way back can be
 * booked.
 */
function inHand({ sandbox, store, method, path }: Call, answer: unknown): unknown {
  if (!sandbox.isOtherHand) return answer;
  const table = store.find(path);
  // Adding goes to the singular name of a table. A POST to any other path keeps its whole answer.
  const isAdded = method === 'POST' && table?.declaration.singular === path && path !== 'servicio';
  return isAdded ? (answer as Row).idreg : inOtherHand(store, answer);
}

/** Whoever isn't signed in may say which language they read. */
const languageOf = ({ user, body }: Call) => user?.['idLang'] ?? (body as Values | null)?.['idLang'];

function buildCall(
  sandbox: Sandbox,
  method: string,
  path: string,
  query: Query,
  body: unknown,
  { headers, socket }: IncomingMessage,
): Call {
  const { store } = sandbox;
  const token = headers.authorization ?? '';
  // Without a token no session is looked for, and an unknown token gives null as well.
  const [session = null] = token ? store.table('sessions').by('token', token) : [];
  const user = session ? (store.table('users').get(session['idUser']) ?? null) : null;
  return {
    method,
    path,
    query,
    body: body as Record<string, unknown>,
    token,
    caller: {
      address: (socket.remoteAddress ?? '').replace(/^::ffff:/, ''),
      agent: headers['user-agent'] ?? '',
    },
    session,
    user,
    store,
    sandbox,
    // An arrow function, so it also works when taken out of the call, as `asItIs` does. Relations
    // and columns are the query's unless the caller names others.
    answer: (plural: string, row: Row, rel = query['rel'], fields = query['fields'] ?? '') =>
      compileShape(store, store.table(plural), fields, parseRelations(rel), user)(row),
    // Hands `this` on as the call, so it has to be used as `call.save(...)`; taken out of the call
    // it would lose it.
    save(plural, values) {
      return saveRow(this, store.table(plural), values, parseRelations(query['rel']));
    },
  };
}

async function run(call: Call): Promise<unknown> {
  const { sandbox, store, method, path } = call;
  // Actions go before tables: where both answer to a path, the action wins.
  const action = sandbox.actions.find((one) => one.answers(method, path));
  const table = action ? undefined : store.find(tableName(path));
  // Open actions and public tables are answered without a session.
  if (action ? !action.open : table && !table.declaration.public) checkSession(call);
  if (action) return action.run(call as Call<never>);
  // What the stand-in doesn't know has no rows: a failure here would end the console's session.
  return answerEntity(call) ?? [];
}

/** Browsers repeat by themselves what ends without a single byte: this answer begins and never ends. */
function cutShort(response: ServerResponse): void {
  // Two bytes are promised and one is sent. The connection is destroyed only in the callback of
  // the write, once that byte has been handed over.
  response.writeHead(200, { 'Content-Length': 2 });
  response.write(' ', () => response.destroy());
}

/** A row that was stored may have changed since. */
function asItIs({ store, path, answer }: Call, former: unknown): unknown {
  const table = store.find(tableName(path));
  const row = table?.get((former as Partial<Row> | null)?.idreg);
  // The row is read and shaped anew; if it is gone, or the path names no table, the former answer
  // is repeated.
  return table && row ? answer(table.name, row) : former;
}

/**
 * The order decides which code a client sees: no token, then an unknown session or user, then an
 * expired session, then a device not yet proved, and the permission last.
 */
function checkSession({ session, user, token, path, store }: Call): void {
  if (!token) throw apiError(401, 401, 'Es necesario iniciar la sesión.');
  if (!session || !user || isGone(store, user)) throw apiError(401, 498, 'La sesión no es válida.');
  if (session['expired']) throw apiError(401, 490, 'API_ERR_SESSION_EXPIRED');
  if (!session['proved'] && !PROVING.includes(path))
    throw apiError(401, 401, 'Es necesario validar este dispositivo.');
  // The name of an action is the permission to use it.
  if (isPermission(path) && !permissionsOf(store, user).includes(path)) {
    throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
  }
}

/** Changed blobs and settings ride on any answer that is a record. */
function withVersions({ store, query, user }: Call, answer: unknown): unknown {
  if (!user || answer === null || typeof answer !== 'object' || Array.isArray(answer)) return answer;
  // The answer is spread last, so its own fields win over a version record of the same name.
  return { ...versionedRecords(store, query, user.idreg), ...answer };
}
