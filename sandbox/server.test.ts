/*
 * Runs one sandbox server on a free port and checks it from outside, over HTTP, socket.io and a
 * bare WebSocket. The tests share that server and a temporary directory that stands for the built
 * client, and a reset runs before each test, so every test starts from the server's own rows.
 * Calls to the API go through one helper that takes a token, while a second helper uses the
 * server's control routes to read or write rows, script answers and cut the channel. A typical
 * test signs in, acts with the token it got, and then compares the answer, the stored rows or the
 * event that arrives. Refusals are recognised by the api_code in the body, which is undefined when
 * a call succeeds.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, beforeEach, test } from 'node:test';
import { io, type Socket } from 'socket.io-client';
import { WebSocket } from 'ws';
import { codeOf } from './pins.ts';
import { startSandbox, type RunningSandbox } from './server.ts';

// Answers are read loosely here: the assertions tell what they hold.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
type Loose = any;
type Json = Record<string, Loose>;

/**
 * Set once in the before hook and shared by all tests. The helpers read its url at the moment of
 * the call, because the port isn't known until the server has started.
 */
let sandbox: RunningSandbox;
let appDir: string;

// The page is written before the server starts. Port 0 lets the system choose a free port, so a
// run doesn't collide with another server on the machine.
before(async () => {
  appDir = mkdtempSync(join(tmpdir(), 'quendra-'));
  writeFileSync(join(appDir, 'index.html'), '<title>Quendra</title>');
  sandbox = await startSandbox({ port: 0, rows: 60, appDir });
});
// The server is closed first, so that nothing is still serving from the directory when it is
// removed.
after(async () => {
  await sandbox.close();
  rmSync(appDir, { recursive: true });
});
// The promise is returned so that the runner waits for it. Without the wait, a test could begin on
// rows that the previous one changed.
beforeEach(() => steer('POST', 'reset'));

/**
 * Resolves for any HTTP status, so refusals can be compared like successes. It rejects only when
 * the connection breaks or the answer isn't JSON. The token goes into the header as it is, with no
 * scheme before it, and the empty default stands for somebody who hasn't signed in.
 */
async function send(
  method: string,
  path: string,
  body?: unknown,
  token = '',
): Promise<{ status: number; body: Loose }> {
  // An undefined body is left out, since fetch refuses one on GET. Null is different: it is sent
  // as the JSON text null.
  const response = await fetch(`${sandbox.url}/${path}`, {
    method,
    headers: { 'content-type': 'application/json', authorization: token },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  return { status: response.status, body: await response.json() };
}

/**
 * Control calls carry no token. Only the body is handed back, so a control call that is refused
 * doesn't throw here and shows only in what follows.
 */
const steer = async (method: string, path: string, body?: unknown) =>
  (await send(method, `sandbox/${path}`, body)).body;

/**
 * The versions text is appended to the path unchanged, so it has to bring its own question mark,
 * as in '?blobs=&userSettings='. A failed sign-in also returns a body, just one without an
 * apiToken.
 */
const signIn = async (name: string, versions = '') =>
  (await send('POST', `api/login${versions}`, { email: `${name}@quendra.test`, password: 'Clave123' }))
    .body as Json;

/**
 * The listener is attached as soon as this is called, so call it before the action that causes the
 * event and await it afterwards. It resolves with the first argument of the event only, and it has
 * no time limit: an event that never comes leaves the test waiting.
 */
const next = (socket: Socket, event: string) => new Promise<Loose>((resolve) => socket.once(event, resolve));

/**
 * Takes the three fields straight from the body of a sign-in. The reconnection delays are short so
 * that the test of an outage doesn't have to wait for the library's longer defaults.
 */
const connect = ({ apiToken, idreg, idAbstractRole }: Json) =>
  io(sandbox.url, {
    path: '/ws/socket.io',
    auth: { apiToken, idreg, idAbstractRole },
    transports: ['websocket'],
    reconnectionDelay: 20,
    reconnectionDelayMax: 50,
  });

// The same server has to answer 503 while the entry page is missing and serve it once it is back,
// so its absence may neither stop the server nor be remembered.
test('a page that is asked for while the client is being built ends nothing', async () => {
  const entry = join(appDir, 'index.html');
  rmSync(entry);
  assert.equal((await fetch(`${sandbox.url}/home`)).status, 503);
  // Restoring the page also matters for later tests, because the reset concerns the server and
  // doesn't bring back files in this directory.
  writeFileSync(entry, '<title>Quendra</title>');
  assert.match(await (await fetch(`${sandbox.url}/home`)).text(), /Quendra/);
});

test('what is large goes compressed to whoever takes it, and a file that is known there not again', async () => {
  const { apiToken } = await signIn('super');
  // Returns the encoding and the text together. fetch unpacks gzip by itself, so the text can be
  // compared directly with the file.
  const ask = async (path: string, encoding: string) => {
    const headers = { authorization: apiToken as string, 'accept-encoding': encoding };
    const answer = await fetch(`${sandbox.url}/${path}`, { headers });
    return [answer.headers.get('content-encoding'), await answer.text()];
  };
  const file = join(appDir, 'words.json');
  // The file is written twice under one name, first with 7,001 characters and then with 9,001. If
  // a packed copy of the first were still served for the second, the comparison would fail.
  for (const word of ['taxi', 'parada']) {
    writeFileSync(file, JSON.stringify(Array(1_000).fill(word)));
    assert.deepEqual(await ask('words.json', 'gzip'), ['gzip', readFileSync(file, 'utf8')]);
    // A caller that takes only br gets the file unpacked, with no content-encoding at all.
    assert.deepEqual(await ask('words.json', 'br'), [null, readFileSync(file, 'utf8')]);
  }
  // Sending back the etag of an unchanged file has to give 304 and an empty body.
  const etag = (await fetch(`${sandbox.url}/words.json`)).headers.get('etag')!;
  const again = await fetch(`${sandbox.url}/words.json`, { headers: { 'if-none-match': etag } });
  assert.deepEqual([again.status, await again.text()], [304, '']);
  // API answers follow the same rule as files: gzip is picked even when br is offered too, and the
  // text equals the one sent without packing. With limit=0 the answer goes out unpacked although
  // gzip was offered.
  const [encoding, trips] = await ask('api/servicios?limit=50', 'gzip, br');
  assert.deepEqual([encoding, await ask('api/servicios?limit=50', 'identity')], ['gzip', [null, trips]]);
  assert.equal((await ask('api/servicios?limit=0', 'gzip'))[0], null);

  // A bare WebSocket is used because it exposes the extensions agreed on in the handshake. It
  // offers permessage-deflate by default, so the name appears here only if the server accepted it.
  const channel = new WebSocket(`${sandbox.url}/ws/socket.io/?EIO=4&transport=websocket`);
  await once(channel, 'open');
  assert.equal(channel.extensions, 'permessage-deflate');
  channel.close();
});

test('every sample account signs in with what its screens need', async () => {
  // Account name to the idAbstractRole expected after signing in. The names are also the first
  // part of the email addresses, and super and dev share role 2.
  const roles = {
    super: 2,
    supervisor: 3,
    operador: 4,
    flota: 5,
    cliente: 6,
    conductor: 7,
    colaborador: 8,
    dev: 2,
  };
  for (const [name, role] of Object.entries(roles)) {
    const user = await signIn(name);
    assert.equal(user['idAbstractRole'], role, name);
    // The chain yields its last value only if the earlier ones are truthy. The result is therefore
    // 3 just when the device is trusted, the policy is accepted and validated is 3.
    assert.equal(user['device'].trusted && user['acceptedPolicy'] && user['validated'], 3, name);
    assert.ok(
      user['permissions'].includes('servicios.get') && 'allowBiometricValidation' in user['device'].security,
    );
    // Role 6 has a list of clientes with one entry. The other roles have a proveedor instead,
    // which must point back to the account itself.
    assert.equal(
      role === 6 ? user['clientes'].length : user['proveedor'].idUser,
      role === 6 ? 1 : user['idreg'],
    );
    assert.ok(!('password' in user));
  }
});

test('what is easily taken for something else is there however few rows there are', async () => {
  // Read through the control routes, so the rows come whole and not narrowed to what some account
  // may see.
  const [cases, users, clientes, servicios] = await Promise.all(
    ['cases', 'users', 'clientes', 'servicios'].map(
      (name) => steer('GET', `rows/${name}`) as Promise<Json[]>,
    ),
  );
  const of = (name: string) => cases.find((one) => one['name'] === name)!;
  // Counts the different values of a column among the given ids, so 1 means that they all share
  // it. Ids that match no row are passed over, and if none matched the result would be 0 and not
  // 1.
  const distinct = (rows: Json[], ids: number[], column: string) =>
    new Set(rows.filter(({ idreg }) => ids.includes(idreg)).map((row) => row[column])).size;
  assert.equal(distinct(users, of('namesakes')['users'], 'apellidos'), 1);
  assert.equal(distinct(users, of('household')['users'], 'telefono'), 1);
  assert.equal(distinct(clientes, of('household')['clientes'], 'idEmpresa'), 2);
  // Two people hold four client rows between them, and the trips are spread over all four. Telling
  // them apart by person alone would therefore mix two clients of the same person.
  const { users: people, clientes: clients, servicios: trips } = of('twoClients');
  assert.deepEqual([people.length, clients.length], [2, 4]);
  assert.equal(distinct(clientes, clients, 'idUser'), 2);
  assert.equal(distinct(servicios, trips, 'idCliente'), 4);
});

test('a session expires, is renewed and ends', async () => {
  const { apiToken } = await signIn('super');
  // A successful answer is a list of rows, which has no api_code, so undefined means that the
  // token was accepted.
  const code = async (token: string) =>
    (await send('GET', 'api/users?limit=1', undefined, token)).body.api_code;
  // The codes keep the cases apart: 401 for no token, 498 for one that isn't known, and 490
  // further down for one that has expired.
  assert.equal(await code(''), 401);
  assert.equal(await code('invented'), 498);
  const wrong = await send('POST', 'api/login', { email: 'super@quendra.test', password: 'Clave124' });
  // A wrong password gives 401 both as HTTP status and inside the body, while api_code holds the
  // finer reason, 489.
  assert.deepEqual([wrong.status, wrong.body.http_code, wrong.body.api_code], [401, 401, 489]);

  // The first row has to be the session of the sign-in above. The 490 that follows proves that it
  // was the one marked as expired.
  const [session] = await steer('GET', 'rows/sessions');
  await steer('POST', 'rows/sessions', { idreg: session.idreg, expired: 1 });
  assert.equal(await code(apiToken), 490);
  // An expired token must still be good enough to be exchanged for a new one, otherwise a session
  // could never be renewed after it ran out.
  const renewed = (await send('POST', 'api/refreshToken', { token: apiToken }, apiToken)).body as Json;
  assert.notEqual(renewed['apiToken'], apiToken);
  assert.equal(await code(renewed['apiToken']), undefined);
  await send('GET', 'api/logout', undefined, renewed['apiToken']);
  assert.equal(await code(renewed['apiToken']), 498);
});

test('browsers are told apart, with their address, and one that was deleted signs out in peace', async () => {
  // Signs in by hand instead of through signIn, because the test needs its own user-agent and a
  // device with a chosen uuid.
  const open = async (uuid: string, agent: string) => {
    const answer = await fetch(`${sandbox.url}/api/login`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', 'user-agent': agent },
      body: JSON.stringify({
        email: 'super@quendra.test',
        password: 'Clave123',
        device: { uuid, operatingSystem: 'linux' },
      }),
    });
    return (await answer.json()) as Json;
  };
  const { apiToken } = await open('a', 'X11 Chrome/140 Safari/537');
  await open('b', 'X11 Firefox/140');
  const { device } = await open('c', 'X11 Chrome/140 Safari/537');
  const rows: Json[] = await steer('GET', 'rows/devices');
  // The last three rows belong to the three sign-ins, in that order. The name joins the browser
  // read from the user-agent with the operating system, and the second Chrome gets "(2)" because
  // its uuid is another.
  const seen = rows.slice(-3).map(({ description, ip }) => [description, ip]);
  assert.deepEqual(seen, [
    ['Chrome, linux', '127.0.0.1'],
    ['Firefox, linux', '127.0.0.1'],
    ['Chrome, linux (2)', '127.0.0.1'],
  ]);
  // Signs in again under uuid 'c', then removes that device with the token of the first browser.
  // Signing out with the token of the removed device must still answer 200.
  const last = await open('c', '');
  await send('DELETE', `api/device?id=${device.idreg}`, undefined, apiToken);
  assert.equal((await send('GET', 'api/logout', undefined, last['apiToken'])).status, 200);
});

test('a save stores child rows: "new" adds, a negative key removes, others change', async () => {
  const { apiToken } = await signIn('super');
  // Asks for the child rows along with the area. The part in brackets belongs to the areasFlotas
  // before it, so each link brings its own flota with the name.
  const rel =
    'areasFlotas(idreg,idFlota),[flotas{areasFlotas.idFlota}(nombre)],areasPoblaciones(idreg,idPoblacion)';
  const body = {
    nombre: 'Costa',
    precioCerrado: true,
    areasFlotas: [
      { idreg: 'new', idFlota: 2 },
      { idreg: 'new', idFlota: 3 },
    ],
    areasPoblaciones: [{ idreg: 'new', idPoblacion: 1 }],
  };
  const created = (await send('POST', `api/area?rel=${rel}`, body, apiToken)).body as Json;
  // The area was sent with true and comes back with 1.
  assert.equal(created['precioCerrado'], 1);
  const [first, second] = created['areasFlotas'];
  assert.equal(first.flota.nombre, 'Taxis Palafrugell');

  // The three forms side by side: the negated key removes the link to fleet 2, the second link
  // keeps its key and moves from fleet 3 to 4, and 'new' adds fleet 5. That turns [2, 3] into [4,
  // 5]. areasPoblaciones is left out on purpose, and a list that isn't sent must stay as it was.
  const changes = {
    nombre: 'Costa Brava',
    areasFlotas: [
      { idreg: -first.idreg, idFlota: 2 },
      { ...second, idFlota: 4 },
      { idreg: 'new', idArea: 'new', idFlota: 5 },
    ],
  };
  const path = `api/area?id=${created['idreg']}&rel=${rel}`;
  const changed = (await send('PUT', path, changes, apiToken)).body as Json;
  assert.equal(changed['nombre'], 'Costa Brava');
  assert.deepEqual(
    changed['areasFlotas'].map((link: Json) => link['idFlota']),
    [4, 5],
  );
  // The key is unchanged, so the link was altered in place and not removed and created anew.
  assert.equal(changed['areasFlotas'][0].idreg, second.idreg);
  assert.equal(changed['areasPoblaciones'].length, 1);
  await send('DELETE', `api/area?id=${created['idreg']}`, undefined, apiToken);
  assert.equal((await send('GET', path, undefined, apiToken)).body.api_code, 404);
});

test('rows that are part of another are stored with it, those that stand alone are not', async () => {
  const { apiToken } = await signIn('super');
  const rel = 'role{idRole},atributosPersona{idAtributosPersona}';
  // The rel parameter is glued to the path, so each path must end in '?' or '&'.
  const save = async (method: string, path: string, body: unknown) =>
    (await send(method, `api/${path}rel=${rel}`, body, apiToken)).body as Json;
  // The role exists on its own, so the name sent with it is ignored and the stored one comes back.
  // The attributes are part of the user, so 'new' creates their row and fills in its key.
  // idAbstractRole isn't sent: 6 follows from role 17.
  const user = await save('POST', 'user?', {
    nombre: 'Pau',
    apellidos: 'Roig',
    email: 'pau@correo.test',
    password: 'Clave999',
    idRole: 17,
    role: { idreg: 17, name: 'Renamed by mistake' },
    idAtributosPersona: 'new',
    atributosPersona: { idreg: 'new', movilidadReducida: true },
  });
  assert.deepEqual([user['idAbstractRole'], user['role'].name], [6, 'Cliente particular']);
  assert.equal(user['atributosPersona'].movilidadReducida, true);

  const { idAtributosPersona } = user;
  // Sent under its existing key, the block is changed in place, so the user keeps the same
  // idAtributosPersona.
  const block = { idreg: idAtributosPersona, movilidadReducida: false };
  const changed = await save('PUT', `user?id=${user['idreg']}&`, {
    idAtributosPersona,
    atributosPersona: block,
  });
  assert.deepEqual(
    [changed['idAtributosPersona'], changed['atributosPersona'].movilidadReducida],
    [idAtributosPersona, false],
  );
  // Differs from the first address only in capitals and is refused with 492, so addresses are
  // compared without regard to case.
  const again = await save('POST', 'user?', { nombre: 'Otro', email: 'PAU@correo.test' });
  assert.equal(again['api_code'], 492);
  assert.equal(
    (await send('POST', 'api/login', { email: 'pau@correo.test', password: 'Clave999' })).status,
    200,
  );
});

test('a client who signs up belongs to the fleet of the referral code', async () => {
  const person = {
    nombre: 'Rut',
    apellidos: 'Sala',
    email: 'rut@correo.test',
    password: 'Clave999',
    idAbstractRole: 6,
  };
  const sign = async (codigoReferido: string) =>
    (await send('POST', 'api/register', { ...person, codigoReferido })).body;
  // A refused sign-up must leave nothing behind, since the next call registers the same email with
  // a valid code.
  assert.equal((await sign('UNKNOWN')).api_code, 474);
  assert.equal((await sign('COSTABRAVA')).email, person.email);
  // The whole person is posted, since the sign-in needs only the email and password in it. Unlike
  // the sample accounts, a new one starts with a device that isn't trusted.
  const { clientes, device } = (await send('POST', 'api/login', person)).body;
  assert.deepEqual(
    [clientes.length, clientes[0].referido.codigoReferido, device.trusted],
    [1, 'COSTABRAVA', false],
  );
});

test('blobs and list settings are sent when they are wanted and newer', async () => {
  // Empty parameters ask for everything, with no versions held yet.
  const all = await signIn('super', '?blobs=&userSettings=');
  const maps = all['blobs'].find((blob: Json) => blob['key'] === 'mapsSettings');
  const list = all['userSettings'].find((one: Json) => one['key'] === 'usuariosListSettings');
  assert.ok(all['blobs'].length > 5 && maps.version === 1 && list.idUser === 1);

  // The token of the sign-in is used for every call here, so renewing must leave it usable.
  const refresh = async (query: string) =>
    (await send('POST', `api/refreshToken?${query}`, { token: all['apiToken'] }, all['apiToken']))
      .body as Json;
  // Three cases in one query. The map settings are held at version 1, which is current, so they
  // aren't sent. Key 999 doesn't exist and is reported as deleted. bookingSettings is asked for by
  // name with no version, so it comes.
  const held = await refresh(`blobs=${maps.idreg}:1,999:3,bookingSettings&userSettings=${list.idBlob}:1:1`);
  assert.deepEqual(
    held['blobs'].map((blob: Json) => blob['key'] ?? blob['deleted']),
    ['bookingSettings', 999],
  );
  assert.deepEqual(held['userSettings'], []);

  const value = { ...list.value, view: { current: 'list-items' } };
  // Storing raises the version from 1 to 2, so a caller that still holds version 1 gets the
  // settings on its next refresh.
  const stored = (await send('POST', 'api/usuariosListSettings', { ...list, value }, all['apiToken']))
    .body as Json;
  assert.deepEqual([stored['version'], stored['value'].view.current], [2, 'list-items']);
  assert.equal((await refresh(`userSettings=${list.idBlob}:1`))['userSettings'][0].version, 2);
  // The settings belong to one user: the fleet account still has its own copy at version 1,
  // untouched by the change above.
  const other = await signIn('flota', `?userSettings=${list.idBlob}`);
  assert.deepEqual([other['userSettings'][0].version, other['userSettings'][0].idUser], [1, 4]);
});

test('a test reads what was asked and scripts what is answered', async () => {
  const { apiToken } = await signIn('super');
  // Clears what was recorded so far, sign-in included, so that the search is the first request
  // read further down. The control calls in between don't show up in that list.
  await steer('DELETE', 'requests');
  await steer('POST', 'answers', {
    method: 'POST',
    path: '/api/search/users',
    status: 500,
    body: { api_code: 500 },
    times: 2,
  });
  // A path may be given short, without 'api/', and the method may be left out. Without times, the
  // script holds for one request: the second call for areas below is answered normally.
  await steer('POST', 'answers', { path: 'roles', delay: 120 });
  await steer('POST', 'answers', { path: 'areas', drop: true });
  const search = () =>
    send('POST', 'api/search/users?rel=role{idRole}&limit=1', ['nombre', 'like', '%a%'], apiToken);
  // The elements are awaited one after another, so the two scripted failures are used up before
  // the third search gets a real answer.
  assert.deepEqual(
    [(await search()).status, (await search()).status, (await search()).status],
    [500, 500, 200],
  );
  const start = performance.now();
  assert.ok((await send('GET', 'api/roles', undefined, apiToken)).body.length > 8);
  // The limit lies a little under the 120 milliseconds asked for, so that the rounding of timers
  // doesn't fail the test. The bound of 55 for a delay of 60 to 80 leaves room in the same way.
  assert.ok(performance.now() - start > 110);
  // A dropped request gets no answer at all, so fetch itself rejects and there is no status to
  // compare.
  await assert.rejects(send('GET', 'api/areas', undefined, apiToken));
  assert.ok((await send('GET', 'api/areas', undefined, apiToken)).body.length);

  // All answers take their time where a test wants it so, refusals too.
  await steer('POST', 'delay', [60, 80]);
  for (const token of [apiToken, 'unknown']) {
    const asked = performance.now();
    await send('GET', 'api/areas', undefined, token);
    assert.ok(performance.now() - asked > 55);
  }

  // The time of the request differs in every run, so it is blanked on both sides while the rest is
  // compared exactly.
  const [request] = await steer('GET', 'requests');
  assert.deepEqual(
    { ...request, at: undefined },
    {
      method: 'POST',
      path: '/api/search/users',
      query: { rel: 'role{idRole}', limit: '1' },
      authorization: apiToken,
      body: ['nombre', 'like', '%a%'],
      at: undefined,
    },
  );
  // A row with a key is written under that key, and one without is added. The reset afterwards
  // must undo both kinds.
  await steer('POST', 'rows/roles', [
    { idreg: 20, name: 'Taxista' },
    { name: 'Nuevo', idParent: 7 },
  ]);
  const names = (await steer('GET', 'rows/roles')).map((role: Json) => role['name']);
  assert.ok(names.includes('Taxista') && names.includes('Nuevo'));
  await steer('POST', 'reset');
  assert.ok(!(await steer('GET', 'rows/roles')).some((role: Json) => role['name'] === 'Taxista'));
});

test('the channel tells changes, notifications and outages', async () => {
  const user = await signIn('super');
  const socket = connect(user);
  await next(socket, 'userLogged');
  await send('GET', 'api/users?rel=role{idRole}&fields=idreg,nombre', undefined, user['apiToken']);
  socket.emit('subscribeRowAction', 'users');
  socket.emit('subscribeRowAction', 'areas');
  // Messages on one socket arrive in order, so this acknowledgement also shows that the two
  // subscriptions before it have arrived. Without it, the change below could overtake them and
  // never be told.
  await socket.emitWithAck('subscribeTracking', null);

  const changed = next(socket, 'rowAction');
  await send('PUT', 'api/user?id=20', { nombre: 'Iris' }, user['apiToken']);
  // The change sends only a name and asks for no relation, yet the row that is told must carry its
  // role.
  const { action, entity, data: rows } = await changed;
  const [data] = rows;
  assert.deepEqual(
    [action, entity, data.idreg, data.nombre, typeof data.role.name],
    ['modified', 'users', 20, 'Iris', 'string'],
  );
  const removed = next(socket, 'rowAction');
  await send('DELETE', 'api/area?id=2', undefined, user['apiToken']);
  // A removal is told as a row with the negated key, -2 for area 2, just as a save marks child
  // rows to be removed.
  assert.equal((await removed).data[0].idreg, -2);

  const marked = next(socket, 'notifiedUsers');
  await send('GET', 'api/markAllAsAttended', undefined, user['apiToken']);
  const [row] = await marked;
  assert.ok(
    row.notified.attended && row.notified.notification.notificationType.localize.key.startsWith('ALERTA_'),
  );

  const told = next(socket, 'notifiedUsers');
  const driver = {
    idEmpresa: 1,
    esConductor: true,
    user: { idreg: 'new', email: 'neus@quendra.test', nombre: 'Neus', apellidos: 'Mir', idRole: 21 },
  };
  // Who does it isn't told.
  const { apiToken } = await signIn('flota');
  // The driver is created by the fleet account while the socket belongs to super. The nested user
  // is stored in the same call.
  const stored = (await send('POST', 'api/proveedor?rel=user{idUser}', driver, apiToken)).body;
  assert.equal(stored.user.nombre, 'Neus');
  // The data of a notification is JSON text and has to be parsed. Its nombre joins first name and
  // surname.
  assert.deepEqual(JSON.parse((await told)[0].notified.notification.data), {
    idProveedor: stored.idreg,
    nombre: 'Neus Mir',
  });

  const emitted = next(socket, 'checkAppMantinance');
  await steer('POST', 'emit', { event: 'checkAppMantinance', args: [], idUser: 1 });
  await emitted;
  const dropped = next(socket, 'disconnect');
  await steer('POST', 'socket', { up: false });
  await dropped;
  // Failed attempts are reported by the manager behind the socket and not by the socket itself.
  // The cast only satisfies the helper's type, which needs nothing but once. Waiting for this
  // proves that the outage keeps clients out as well as cutting them off.
  await next(socket.io as unknown as Socket, 'reconnect_error');
  await steer('POST', 'socket', { up: true });
  // Both listeners are attached together, because waiting for one event first could miss the
  // other.
  await Promise.all(['userLogged', 'reconnectedSecurly'].map((event) => next(socket, event)));
  socket.close();
});

test('channel and audit tell people only of rows that they may see', async () => {
  const [boss, fleet] = [await signIn('super'), await signIn('flota')];
  const socket = connect(fleet);
  await next(socket, 'userLogged');
  await socket.emitWithAck('subscribeRowAction', 'users');
  const own = (await send('GET', 'api/users', undefined, fleet['apiToken'])).body as Json[];
  const all = (await steer('GET', 'rows/users')) as Json[];
  // Picks one user that the fleet account gets in its own list and one that it doesn't, both with
  // a key above 20. The find over all rows takes the first that fits.
  const [seen, hidden] = [true, false].map((isOwn) =>
    all.find(({ idreg }) => idreg > 20 && isOwn === own.some((row) => row['idreg'] === idreg)),
  );
  const heard: Json[] = [];
  socket.on('rowAction', ({ data }) => heard.push(...data));
  const rename = ({ idreg }: Json) =>
    send('PUT', `api/user?id=${idreg}`, { nombre: 'Iris' }, boss['apiToken']);
  // The hidden user is renamed first. Once the event for the visible one has arrived, an event for
  // the hidden one would have come before it, so its absence can be checked without waiting for
  // some fixed time.
  await rename(hidden!);
  const told = next(socket, 'rowAction');
  await rename(seen!);
  await told;
  socket.close();
  const renamed = heard.filter(({ nombre }) => nombre === 'Iris').map(({ idreg }) => idreg);
  assert.deepEqual(renamed, [seen!['idreg']]);
});

test('PINs confirm, and a wrong one refuses', async () => {
  const { apiToken } = await signIn('cliente');
  const validate = (phonePin: string) => send('POST', 'api/validate', { phonePin, emailPin: '' }, apiToken);
  // The right digits are refused as long as no PIN has been sent.
  assert.equal((await validate('123456')).body.api_code, 495);
  assert.equal((await send('POST', 'api/sendPin', { validationType: 1 }, apiToken)).body.tipo, 1);
  // A wrong attempt doesn't use up the PIN, which is accepted right after.
  assert.equal((await validate('654321')).body.api_code, 495);
  assert.equal((await validate('123456')).body, 1);
  // The PIN goes to a number that isn't the stored one yet. Confirming it is what puts that number
  // on the account.
  await send('POST', 'api/sendPin', { validationType: 1, telefono: '699000111' }, apiToken);
  assert.equal((await validate('123456')).body, 1);
  const stored = async () => {
    const people: Json[] = await steer('GET', 'rows/users');
    const { idreg, telefono, validated } = people.find(({ email }) => email === 'cliente@quendra.test')!;
    return { idreg, telefono, validated };
  };
  const { idreg, ...confirmed } = await stored();
  assert.deepEqual(confirmed, { telefono: '699000111', validated: 3 });
  // Nobody says so of themselves: neither of a new number, nor of the same one afterwards.
  for (const telefono of ['+34 699 000 111', '699000222', '699000222'])
    await send('PUT', `api/user?id=${idreg}`, { telefono, validated: 3 }, apiToken);
  // The last number was sent twice, both times claiming validated 3. Changing the number took the
  // phone's 1 from 3 and left 2, and repeating the same number with the claim didn't bring it
  // back.
  assert.deepEqual(await stored(), { idreg, telefono: '699000222', validated: 2 });
  // After a recovery, the PIN takes the place of the password in the sign-in.
  await send('POST', 'api/passwordRecoveryPIN', { email: 'cliente@quendra.test', pin: '' });
  assert.equal(
    (await send('POST', 'api/login', { email: 'cliente@quendra.test', pin: '123456' })).status,
    200,
  );
});

test('an authenticator opens the sandbox with the key that was shown to it', async () => {
  // The published examples, in whole seconds since 1970.
  const key = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  // codeOf is given the time as an argument, so fixed moments can be checked without touching the
  // clock. With steps of 30 seconds, second 59 still falls in step 1.
  assert.deepEqual(
    [59, 1_111_111_109, 20_000_000_000].map((at) => codeOf(key, at)),
    [...['287082', '081804', '353130']],
  );
  const { apiToken } = await signIn('cliente');
  const { secretKey } = (await send('GET', 'api/googleAuth?generate=true', undefined, apiToken)).body;
  const validate = (code: string) =>
    send('POST', 'api/validate', { phonePin: '', emailPin: '', googleAuthPin: code }, apiToken);
  // Date.now counts milliseconds while codeOf expects seconds. A code from an hour ago lies 120
  // steps back and must be refused.
  const now = Date.now() / 1000;
  assert.equal((await validate(codeOf(secretKey, now - 3600))).body.api_code, 495);
  assert.equal((await validate(codeOf(secretKey, now))).body, 4);
});

test("the keys of a fleet's chat account are for those who look after it", async () => {
  // Reads the account on both ways it reaches a caller, the query for the fleet and the body of
  // the sign-in, because a restriction on just one would still give the keys away. It is stored as
  // JSON text, and '{}' stands in where there is no proveedor.
  const read = async (name: string) => {
    const { apiToken, proveedor } = await signIn(name);
    const { telegram } = (
      await send('GET', 'api/flota?id=1&fields=idreg,nombre,telegram', undefined, apiToken)
    ).body;
    return [JSON.parse(telegram), JSON.parse(proveedor?.empresa.flota.telegram ?? '{}')];
  };
  for (const name of ['super', 'supervisor', 'flota']) {
    const [own] = await read(name);
    assert.ok(own.auth.apiHash, name);
  }
  for (const name of ['operador', 'cliente', 'conductor', 'colaborador']) {
    // The exact comparison allows nothing beyond the two flags, so a further key field that
    // slipped through would fail it.
    const [own, signedIn] = await read(name);
    assert.deepEqual([own, signedIn.auth], [{ enabled: true, aiEnabled: false }, undefined], name);
  }
});

test('permissions follow the grants of role and user', async () => {
  const { apiToken } = await signIn('super');
  const { permissions, availables } = (await send('GET', 'api/permissions?idRole=15', undefined, apiToken))
    .body;
  assert.ok(availables.includes('servicios.edit.importe') && !availables.includes('areas.accesoGlobal!'));
  // The denials that exist already are sent along with the new one, so that the list gains an
  // entry and loses none.
  const denied = [...permissions.denied, 'servicios.edit.importe'];
  await send('POST', 'api/permissions', { idRole: 15, permissions: { denied, granted: [] } }, apiToken);
  // Signs in after the change, so the permissions in the body must already reflect it: the denied
  // one is gone and a neighbouring one remains.
  const { permissions: held } = await signIn('flota');
  assert.ok(!held.includes('servicios.edit.importe') && held.includes('servicios.edit.destino'));

  const client = await signIn('cliente');
  const own = (await send('GET', 'api/users', undefined, client['apiToken'])).body;
  assert.deepEqual([own.length, own[0].idreg], [1, client['idreg']]);
  const code = async (id: number, changes: Json) =>
    (await send('PUT', `api/user?id=${id}`, changes, client['apiToken'])).body.api_code;
  // User 1 is out of the client's sight, so it is answered as not found. The client's own row is
  // found, but giving it another role is refused with 485.
  assert.deepEqual([await code(1, { nombre: 'X' }), await code(own[0].idreg, { idRole: 9 })], [404, 485]);
});

test('the page, its settings and its addresses come from the same port', async () => {
  const environment = (await send('GET', 'assets/environment.json')).body;
  // The port is chosen at the start, so the addresses in the settings have to come from the
  // running server.
  assert.equal(environment.api, `${sandbox.url}/api`);
  assert.deepEqual([environment.ws.url, environment.ws.path], [sandbox.url, '/ws/socket.io']);
  const page = async (path: string) => (await fetch(`${sandbox.url}${path}`)).text();
  // An address inside the client gets the entry page, so reloading it works. A missing script must
  // get a message instead, not the page.
  assert.match(await page('/usuario/5?miPerfil=true'), /Quendra/);
  assert.match(await page('/missing.js'), /There is no/);
  // The slashes are encoded because fetch would resolve a plain '../' itself, and the server would
  // never see the climb out of the directory.
  assert.doesNotMatch(await page('/..%2f..%2f..%2f..%2fetc%2fpasswd'), /root/);
  assert.deepEqual((await send('GET', 'api/nobody.knows.this')).body, []);
  // Asks for a port that is already taken. The second server must move to another one instead of
  // failing.
  const second = await startSandbox({ port: sandbox.port, rows: 10 });
  assert.notEqual(second.port, sandbox.port);
  await second.close();
});

test('whoever has no right to a table changes nothing in it', async () => {
  const token = Object.fromEntries(
    await Promise.all(
      ['super', 'flota', 'cliente', 'conductor'].map(async (name) => [
        name,
        (await signIn(name))['apiToken'],
      ]),
    ),
  ) as Record<string, string>;
  const grants = (idRole: number) => ({ idRole, permissions: { denied: [], granted: [] } });
  const own = (await signIn('cliente'))['idreg'];
  // The last column is the expected api_code, with undefined for a change that is accepted. The
  // codes tell the kind of refusal: 482 for creating, 483 for changing and 484 for deleting.
  const cases: [who: string, method: string, path: string, body: object, code: number | undefined][] = [
    ['cliente', 'POST', 'permissions', grants(17), 480],
    ['flota', 'POST', 'permissions', grants(9), 480],
    ['super', 'POST', 'permissions', grants(17), undefined],
    ['cliente', 'POST', 'area', { nombre: 'Mía' }, 482],
    ['conductor', 'PUT', 'flota?id=1', { nombre: 'Mía' }, 483],
    ['cliente', 'DELETE', 'role?id=17', {}, 484],
    ['flota', 'PUT', 'flota?id=1', { nombre: 'Taxis Palamós' }, undefined],
    ['cliente', 'PUT', `user?id=${own}`, { nombre: 'Clara', idAbstractRole: 2 }, undefined],
    ['cliente', 'POST', 'lang', { isoName: 'Klingon' }, 482],
    ['', 'POST', 'lang', { isoName: 'Klingon' }, 482],
  ];
  for (const [who, method, path, body, code] of cases) {
    // The empty name has no token, so the call goes out as one from somebody who hasn't signed in.
    const answer = await send(method, `api/${path}`, body, token[who] ?? '');
    assert.equal(answer.body.api_code, code, `${who} ${method} ${path}`);
  }
});

test('refusals are in the language of whoever is refused', async () => {
  // Spreading undefined adds nothing, so idLang is sent only when it is given.
  const login = (email: string, idLang?: number) =>
    send('POST', 'api/login', { email, password: 'Clave123', ...(idLang && { idLang }) });
  const refusal = async (idLang: number) => {
    const { apiToken } = (await login('cliente@quendra.test', idLang)).body as Json;
    const gone = await send('GET', 'api/servicio?id=999999', undefined, apiToken);
    const refused = await send('POST', 'api/flota', { nombre: 'Mía' }, apiToken);
    return [gone.body.message, refused.body.message];
  };
  // Awaited in turn, so that both refusals of one language are read before the same account signs
  // in with the next.
  const refusals = [await refusal(1), await refusal(2), await refusal(3)];
  assert.deepEqual(refusals, [
    ['No se ha encontrado el registro.', "No tiene permisos para crear filas en la entidad 'flotas'."],
    ["No s'ha trobat el registre.", "No teniu permisos per crear files a l'entitat 'flotas'."],
    ['The record was not found.', "You do not have permission to create rows in the entity 'flotas'."],
  ]);
});

test('nobody changes what belongs to another fleet or client, on whatever way', async () => {
  const who = Object.fromEntries(
    await Promise.all(['flota', 'cliente', 'conductor'].map(async (name) => [name, await signIn(name)])),
  ) as Record<string, Json>;
  const rows = async (plural: string) => (await steer('GET', `rows/${plural}`)) as Json[];
  const find = async (plural: string, fits: (row: Json) => boolean) => (await rows(plural)).find(fits)!;
  const id = async (plural: string, fits: (row: Json) => boolean) => (await find(plural, fits))['idreg'];
  const [fleet, client, driver] = ['flota', 'cliente', 'conductor'].map((name) => who[name]['idreg']);
  // This is the key of the client row, which differs in meaning from the user's own key: the cases
  // below need both.
  const { idreg: link } = who['cliente']['clientes'][0];
  const { idreg: worker, idVehiculo } = who['conductor']['proveedor'];
  // The rows are written through the control route, which doesn't ask for the rights under test.
  // One device is on the driver's own vehicle and the other on a vehicle of company 2.
  const [device, foreignDevice] = (await steer('POST', 'rows/vehiculoDispositivo', [
    { idVehiculo },
    { idVehiculo: await id('vehiculos', (row) => row['idEmpresa'] === 2) },
  ])) as Json[];
  // Another driver of the same company, to show that sharing a company isn't enough to change
  // somebody's state.
  const colleague = await id(
    'proveedores',
    (row) => row['esConductor'] && row['idEmpresa'] === 1 && row['idUser'] !== driver,
  );
  // Two tests for a row, one for fleet 1 and one for fleet 2, used to find a tariff of each.
  const [own, foreign] = [1, 2].map((idFlota) => (row: Json) => row['idFlota'] === idFlota);
  const [ownTariff, tariff] = [await id('tarifas', own), await id('tarifas', foreign)];
  const address = await id('direcciones', (row) => row['idCliente'] > link);
  const otherLink = await id('clientes', (row) => row['idUser'] && row['idUser'] !== client);

  const newcomer = { nombre: 'Eva', email: 'eva@correo.test', password: 'Clave123' };

  // Where the code is missing, the change must be accepted. Nested rows are judged like direct
  // ones: within a client's own user, altering the company of the link gives 483, the negated key
  // counts as deleting and gives 484, and 'new' in a table that isn't open to the client gives
  // 482. Owning a row doesn't allow handing it on either, as moving the own tariff to fleet 2
  // shows.
  const cases: [name: string, method: string, path: string, body: unknown, code?: number][] = [
    ['flota', 'PUT', `tarifa?id=${ownTariff}`, { descripcion: 'Noche' }],
    ['flota', 'PUT', `tarifa?id=${tariff}`, { descripcion: 'Noche' }, 404],
    ['flota', 'PUT', `tarifa?id=${ownTariff}`, { idFlota: 2 }, 483],
    ['flota', 'POST', 'tarifa', { descripcion: 'Noche', idFlota: 2 }, 482],
    ['flota', 'POST', 'bloqueoDiario', { idFlota: 2, reservasActivo: 1 }, 404],
    ['flota', 'PUT', 'flota?id=2', { nombre: 'Mía' }, 483],
    ['flota', 'PUT', 'flotasConfig?id=2', { propinas: '[]' }, 404],
    ['flota', 'POST', 'zonas.reorder?idFlota=1', { zoneIds: [await id('zonas', foreign)] }, 404],
    ['flota', 'PUT', 'user?id=1', { password: 'Clave999' }, 483],
    ['flota', 'PUT', `user?id=${fleet}`, { idRole: 9 }, 485],
    ['cliente', 'PUT', `user?id=${client}`, { clientes: [{ idreg: link, idReferido: 1, idUser: client }] }],
    ['cliente', 'PUT', `user?id=${client}`, { clientes: [{ idreg: link, idEmpresa: 1 }] }, 483],
    ['cliente', 'PUT', `user?id=${client}`, { clientes: [{ idreg: otherLink }] }, 404],
    ['cliente', 'PUT', `user?id=${client}`, { clientes: [{ idreg: -link }] }, 484],
    ['cliente', 'PUT', `user?id=${client}`, { cuponesUsers: [{ idreg: 'new', idCupon: 1 }] }, 482],
    ['flota', 'DELETE', 'role?id=9', null, 484],
    ['flota', 'PUT', 'role?id=24', { idParent: 3 }, 485],
    ['', 'POST', 'register', { ...newcomer, clientes: [{ idreg: otherLink }] }, 404],
    ['', 'POST', 'register', { ...newcomer, role: { idreg: 'new', name: 'Jefe', idParent: 2 } }, 404],
    ['cliente', 'PUT', `direccion?id=${address}`, { descripcion: 'Mía' }, 404],
    ['cliente', 'POST', 'device', { idUser: 1 }, 482],
    ['cliente', 'POST', 'servicio', { idCliente: otherLink, recogida: '2031-05-06 10:00' }, 482],
    ['conductor', 'POST', 'servicio', { idCliente: otherLink, recogida: '2031-05-06 10:00' }, 482],
    ['cliente', 'POST', 'precioTarifa', { idTarifa: 1, idFlota: 1, precio: 1 }, 482],
    ['cliente', 'POST', 'trackingSetting', { umbral: 1 }, 480],
    ['cliente', 'POST', 'cuponesUsersNoValidation', { idCupon: 1, idUser: client }, 482],
    ['cliente', 'PUT', 'users.desvincularCodigoReferido?id=1', { idCliente: otherLink }, 404],
    ['conductor', 'PUT', `estadoConductor?id=${worker}`, { disponible: 1 }],
    ['conductor', 'PUT', `estadoConductor?id=${colleague}`, { disponible: 1 }, 483],
    ['conductor', 'PUT', `proveedores?id=${worker}`, { idEmpresa: 2 }, 485],
    ['conductor', 'PUT', `vehiculosDispositivos?id=${device['idreg']}`, { address: 'A1' }],
    ['conductor', 'PUT', `vehiculosDispositivos?id=${foreignDevice['idreg']}`, { address: 'A1' }, 404],
  ];
  // The calls run one after another and in order, because the accepted ones change rows that later
  // ones use.
  for (const [name, method, path, body, code] of cases) {
    const answer = await send(method, `api/${path}`, body, who[name]?.['apiToken'] ?? '');
    assert.equal(answer.body.api_code, code, `${name} ${method} ${path} ${JSON.stringify(body)}`);
  }
});

test('related rows that somebody may not see come with no answer', async () => {
  const { apiToken } = await signIn('cliente');
  const ask = async (path: string) => (await send('GET', `api/${path}`, undefined, apiToken)).body as Json[];
  // The roles themselves are visible, but of all their users only the caller's own account may
  // come along. Every role must still bring a list, as flatMap would otherwise pass on a null.
  const accounts = (await ask('roles?rel=users{users.idRole}')).flatMap((role) => role['users']);
  assert.deepEqual(
    accounts.map((user) => user.email),
    ['cliente@quendra.test'],
  );
  // The relation is spelled out by the caller, joining sessions to roles by key. It must come back
  // as null, which reveals neither rows nor their number.
  const [role] = await ask('roles?rel=sessions{sessions.idreg=roles.idreg}');
  assert.equal(role['sessions'], null);
});

test('a change that is repeated under its key is made once', async () => {
  const { apiToken } = await signIn('super');
  // Only status and key are kept, which is enough to tell a repeated answer from a second row.
  const post = async (key: string, nombre: string) => {
    const response = await fetch(`${sandbox.url}/api/area`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: apiToken, 'idempotency-key': key },
      body: JSON.stringify({ nombre }),
    });
    return [response.status, ((await response.json()) as Json)['idreg']];
  };
  // The area is stored but its answer is lost, so the caller sees a failure and can't know that
  // the change was made. Repeating it under the same key must return the stored result.
  await steer('POST', 'answers', { method: 'POST', path: 'area', lose: true });
  await assert.rejects(post('a', 'Costa'));
  const [status, idreg] = await post('a', 'Costa');
  // Two repetitions at once must both get the first answer too.
  assert.deepEqual(await Promise.all([post('a', 'Costa'), post('a', 'Costa')]), [
    [status, idreg],
    [status, idreg],
  ]);
  // Another body under a used key is refused with 422. The same body under a new key is a change
  // of its own, and its key idreg + 1 shows that no repetition created a row in between.
  assert.deepEqual(
    [status, (await post('a', 'Otra'))[0], (await post('b', 'Costa'))[1]],
    [200, 422, idreg + 1],
  );
  const rows = (await steer('GET', 'rows/areas')) as Json[];
  // Five calls with 'Costa' under key 'a' made one row, and the call under 'b' made the second.
  assert.equal(rows.filter((row) => row['nombre'] === 'Costa').length, 2);
});
