/*
 * Checks what people of different roles may read, change, delete and say, by sending requests in
 * their names and comparing the answers, or the rows left in the store, with what is expected.
 * `send`, `signIn` and `connect` act for a named person, while `store` is used directly to find
 * suitable rows and to set up situations that the sample rows may lack. The tests share one
 * sandbox, so a row changed directly stays changed until a reset; the first test resets before
 * each table, because every deletion alters what points to what.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Row } from './engine/entity.ts';
import { referencesFrom, referencesTo } from './engine/references.ts';
import type { Table } from './engine/store.ts';
import { comesAlong } from './query/reader.ts';
import { type Loose, sandboxWith } from './testing.ts';

const ROLES = ['super', 'flota', 'cliente', 'conductor', 'colaborador'];
const { sandbox, store, send, signIn, connect } = await sandboxWith(ROLES, { rows: 60 });

/**
 * A row counts as past when it is marked deleted or when its table's `isOver` says so; without an
 * `isOver` only the mark counts. `pointers` skips such rows, so they never make a deletion look
 * wrong.
 */
const isPast = (table: Table, row: Row) => !!row['deleted'] || !!table.declaration.isOver?.(row, store);

/** Rows with which the day's work would break, were what they point to gone. */
const WORK = [
  ...['servicios', 'prestaciones', 'pasajeros', 'presupuestos'],
  ...['proveedores', 'vehiculos', 'clientes', 'flotas'],
];

/** What still points to a row: to a marked one its own links and settings may, for they come back with it. */
const pointers = (table: Table, id: number) =>
  referencesTo(store, table)
    .filter(({ table: other }) => !table.declaration.softDelete || WORK.includes(other.name))
    .filter(({ column }) => column !== 'idCreador')
    .flatMap(({ table: other, column }) =>
      other
        .by(column, id)
        .filter((row) => !isPast(other, row))
        .map((row) => `${other.name}.${column} of ${row.idreg}`),
    );

// For each table that is not internal, tries to delete the live row with the most open pointers,
// the likeliest one to be refused. Both outcomes are accepted, but a refusal must be explained and
// a deletion must leave no open pointer behind.
test('a row in use is not deleted, or nothing open is left that points to it', async () => {
  let refused = 0;
  for (const table of store.tables.filter(({ declaration }) => !declaration.internal)) {
    // The sign-in has to follow the reset, because sessions are rows of the store as well.
    sandbox.reset();
    await signIn('super');
    const uses = (row: Row) => pointers(table, row.idreg).length;
    const live = table.all().filter((row) => !row['deleted']);
    // Starting from `live[0]` makes an empty table give undefined, which the next line skips,
    // where a reduce without a start would throw. On a tie the earlier row stays.
    const row = live.reduce((most, one) => (uses(one) > uses(most) ? one : most), live[0]);
    if (!row) continue;
    const answer = await send('super', 'DELETE', `${table.declaration.singular}?id=${row.idreg}`);
    const what = `${table.name} ${row.idreg}: ${JSON.stringify(answer)}`;
    // Looked up again after the request: a deleted row is either gone from the table or still
    // there with its mark, and both count as deleted.
    const after = table.get(row.idreg);
    if (after && !after['deleted']) {
      // A missing right or an answer without a code must not pass for a refusal because of use,
      // and the message needs at least two words, so a bare code word is not enough.
      assert.ok(![401, 403, undefined].includes(answer.http_code) && /\S+ \S+/.test(answer.message), what);
      refused++;
    } else assert.deepEqual(pointers(table, row.idreg), [], what);
  }
  // Without this the test would also pass if hardly any deletion were refused.
  assert.ok(refused > 10);
});

test('whoever was deleted is out at once, and a new password signs out the other devices', async () => {
  const { idreg, proveedor } = await signIn('conductor');
  // A list of fleets has no api_code, so 'in' means that the session still works.
  const asks = async (who: string) => (await send(who, 'GET', 'flotas')).api_code ?? 'in';
  // The driver's trips get this state before the deletion, since a row with open uses may be
  // refused, as the test above allows, and then nobody would be signed out.
  const free = { estado: 8 };
  for (const trip of store.table('prestaciones').by('idProveedor', proveedor.idreg))
    store.table('prestaciones').change(trip.idreg, free);
  await send('super', 'DELETE', `proveedor?id=${proveedor.idreg}`);
  // The items are awaited in order: first the old session is turned away with 498, then a fresh
  // sign-in fails with 489.
  assert.deepEqual([await asks('conductor'), (await signIn('conductor')).api_code], [498, 489]);
  // Deleting the proveedor marks its user too; the user's row stays in the table.
  assert.ok(store.table('users').get(idreg)?.['deleted']);
  // Clearing the mark on the proveedor has to let the user in again, or the next sign-in would
  // bring no device to read.
  await send('super', 'PUT', `proveedor?id=${proveedor.idreg}`, { deleted: null });
  const { device: own } = await signIn('conductor');

  // The same user signs in a second time under the name 'other', which gives two sessions to tell
  // apart.
  await signIn('other', 'conductor@quendra.test');
  const device = store.table('devices').add({ idUser: idreg });
  // Takes the last of the user's sessions as the one just opened and moves it to a device of its
  // own, so that the two sign-ins count as different devices.
  const [session] = store.table('sessions').by('idUser', idreg).slice(-1);
  store.table('sessions').change(session.idreg, { idDevice: device.idreg });
  // Changed through the person's own device, the password keeps that session and ends the other
  // one. Changed by 'super' further down, it ends this session as well.
  await send('conductor', 'PUT', `deviceSecurity?id=${own.security.idreg}`, { password: 'Clave999' });
  assert.deepEqual([await asks('conductor'), await asks('other')], ['in', 498]);
  await send('super', 'PUT', `user?id=${idreg}`, { password: 'Clave998' });
  assert.equal(await asks('conductor'), 498);
});

/** What everybody reads: towns, stands, fleets, attributes, settings, codes, texts, and what is set of oneself. */
const COMMON = [
  ...['poblaciones', 'ubicaciones', 'zonas', 'zonasUbicaciones', 'flotas', 'atributos', 'flotasAtributos'],
  ...['referidos', 'referidosFlotas', 'gatewaysCredentials', 'lang', 'localize', 'localize_lang'],
  ...['notificationTypes', 'notifications', 'notified', 'notifiedUsers', 'roles', 'users', 'userPins'],
  ...['devices', 'deviceSecurity', 'deviceNotifications', 'deviceCalls', 'deviceWalkie', 'direcciones'],
];
/**
 * This list and the next one are spread into all three roles of READS, so a name added here is
 * allowed to each of them.
 */
const TRIPS = ['servicios', 'prestaciones', 'pasajeros', 'flotasAsignadas'];
const BILLS = ['empresas', 'facturas', 'detallesFactura', 'comisiones'];
/** And each of them besides; a fleet reads its own of nearly everything. */
const READS: Record<string, readonly string[]> = {
  cliente: [...TRIPS, ...BILLS, 'clientes', 'personas', 'paymentsClientes', 'cuponesUsers', 'ofertas'],
  conductor: [...TRIPS, ...BILLS, 'proveedores', 'vehiculos', 'vehiculoDispositivo', 'turnos', 'zonasReglas'],
  colaborador: [...TRIPS, ...BILLS, 'proveedores', 'clientes'],
};

/** Every row of a table that somebody reads, also deleted ones. */
const reads = async (who: string, table: Table, query = ''): Promise<Loose[]> =>
  send(who, 'POST', `search/${table.name}?${query}`, {
    OR: [
      ['deleted', 'is', null],
      ['deleted', 'is not', null],
    ],
  });

// First collects, for each person, the idregs that plain searches give. Those sets are then the
// measure for everything that joins bring along, so a row that shows up only through a join is
// noticed.
test('nobody reads, joins, searches or orders by what is not theirs', async () => {
  const tables = store.tables.filter(({ declaration }) => !declaration.internal);
  for (const who of ['cliente', 'conductor', 'colaborador', 'flota']) {
    // Deleted rows are in these sets too; otherwise a deleted row reached by a join would be taken
    // for somebody else's.
    const own = new Map<Table, Set<number>>();
    for (const table of tables) own.set(table, new Set((await reads(who, table)).map(({ idreg }) => idreg)));
    const read = tables.filter((table) => own.get(table)!.size).map(({ name }) => name);
    // 'flota' has no entry in READS, so `allowed` is undefined and its list of tables is not
    // checked; its joins and questions still are. For the others, a table that is allowed but
    // gives no rows is no failure.
    const allowed = READS[who] && [...COMMON, ...READS[who]];
    assert.deepEqual(allowed ? read.filter((name) => !allowed.includes(name)) : [], [], who);

    for (const table of tables) {
      // A row leads to those that name it, as far as one reads them, and to the one that it names.
      const back = referencesTo(store, table).filter((one) => own.has(one.table));
      // References to internal tables are left out, since `own` has no set for them.
      const on = referencesFrom(store, table).filter((one) => own.has(one.target));
      // Each relation gets a numbered alias, so that two references to the same table stay apart.
      // If the first one back to `servicios` is `prestaciones.idServicio`, it reads
      // `prestaciones->b0{b0.idServicio=servicios.idreg}`. The last two entries follow no
      // reference but only match equal idregs, and must bring nothing. For `users` itself the
      // second of them is left out, as it would find the very same row.
      const rel = [
        ...back.map((one, at) => `${one.table.name}->b${at}{b${at}.${one.column}=${table.name}.idreg}`),
        ...on.map((one, at) => `${one.target.name}->o${at}{o${at}.idreg=${table.name}.${one.column}}`),
        `sessions->s{s.idreg=${table.name}.idreg}`,
        ...(table.name === 'users' ? [] : [`users->u{u.idreg=${table.name}.idreg}`]),
      ].join();
      for (const row of await reads(who, table, `rel=${rel}&limit=200`)) {
        // `row.u` is undefined where the `users` join was not asked for, hence the `?? null`.
        assert.deepEqual([row.s, row.u ?? null], [null, null], `${who}: ${table.name}`);
        for (const [at, { table: other }] of back.entries())
          for (const { idreg } of row[`b${at}`])
            assert.ok(own.get(other)!.has(idreg), `${who}: ${table.name} > ${other.name} ${idreg}`);
        // The position in `on` is the number in the alias, so `o0` holds what the first reference
        // points to. Nothing found, or a row that the person reads anyway, needs no further check.
        for (const [at, { target }] of on.entries()) {
          const pointed = row[`o${at}`];
          if (!pointed || own.get(target)!.has(pointed.idreg)) continue;
          // The relations name no columns, so the shape leaves out whatever does not come along
          // and the keys alone tell. With a column list, each name asked for would be there with
          // null, and this check would fail.
          const beyond = Object.keys(pointed).filter((name) => !comesAlong(target, name));
          assert.deepEqual(beyond, [], `${who}: ${table.name} > ${target.name}`);
        }
      }
    }
    // Neither what is hidden nor what lies beyond one's sight answers a question.
    const asks = async (path: string, body?: unknown) => {
      // Gives the number of rows for a list and the api_code for anything else, so 0 means a valid
      // question that matched nothing.
      const answer = await send(who, body ? 'POST' : 'GET', path, body);
      return Array.isArray(answer) ? answer.length : answer.api_code;
    };
    // Ordering or searching by the password is refused with 465 for everybody. The search in
    // `telegram` is a valid question, but it matches one fleet for 'flota' and none for the
    // others, although they read fleets too. In the last item an api_code would also turn into
    // true, and so fail for everybody but 'flota'.
    assert.deepEqual(
      [
        await asks('users?orderBy=password'),
        await asks('search/users', ['password', 'like', '%']),
        await asks('search/flotas', ['telegram', 'like', '%apiHash%']),
        // The operator works for this fleet.
        Boolean(await asks('search/servicios', ['creador.user.email', '=', 'operador@quendra.test'])),
      ],
      [465, 465, Number(who === 'flota'), who === 'flota'],
      who,
    );
  }
});

test('people speak for themselves on the channel, and hear the names of those whom they know', async () => {
  // Opens a connection, waits for the acknowledgement and gives its failure code, or 'done' when
  // it reports none.
  const says = async (who: string, event: string, ...args: unknown[]) => {
    const { failed } = await (await connect(who)).emitWithAck(event, ...args);
    return failed?.code ?? 'done';
  };
  const driverOf = (email: string) => {
    const [user] = store.table('users').by('email', email);
    return store.table('proveedores').by('idUser', user.idreg)[0].idreg;
  };
  // The user of the fleet has a proveedor too, which serves as the other person for whom the
  // driver must not speak.
  const [own, other] = [driverOf('conductor@quendra.test'), driverOf('flota@quendra.test')];
  const at = (idProveedor: number) => ({ idProveedor, location: { lat: 41.85, lng: 3.12 } });
  // A driver may report a position for himself, but for another proveedor both events end in 404.
  // A client is kept off the walkie with 480.
  assert.deepEqual(
    [
      await says('conductor', 'trackingChanged', at(own)),
      await says('conductor', 'trackingChanged', at(other)),
      await says('conductor', 'redButtonPressed', at(other)),
      await says('conductor', 'subscribeWalkie', true, true),
      await says('cliente', 'subscribeWalkie', true, true),
      await says('cliente', 'voiceIpProviderCommand', { type: 'pauseMember', extension: 1003 }),
    ],
    ['done', 404, 404, 'done', 480, 404],
  );

  // The number of this user is looked up by three people; only 'super' is to learn whose it is.
  const stranger = store
    .table('users')
    .all()
    .find((row) => row['idRole'] === 13 && row.idreg > 8)!;
  // No answer at all and an answer without an idUser both count as null, that is, as a caller who
  // stays unknown.
  const names = async (who: string) =>
    (await send(who, 'GET', `resolveWhoIsCalling?telephone=${stranger['telefono']}&idUser=`))?.idUser ?? null;
  assert.deepEqual(
    [await names('super'), await names('cliente'), await names('conductor')],
    [stranger.idreg, null, null],
  );
});

// Tries to reach the same person by three kinds of record: the proveedor, the user and a shift.
// Refused changes give 483 and refused deletions 484, whichever record is used.
test('nobody changes or deletes somebody above them, by any record', async () => {
  const [boss] = store.table('users').by('email', 'super@quendra.test');
  const [record] = store.table('proveedores').by('idUser', boss.idreg);
  // Added directly to the store, so that there is certainly a shift of the boss to change.
  const shift = store.table('turnos').add({ idProveedor: record.idreg });
  const cases: [method: string, path: string, body: unknown, code: number][] = [
    ['PUT', `proveedor?id=${record.idreg}`, { alias: 'Nadie' }, 483],
    ['DELETE', `proveedor?id=${record.idreg}`, undefined, 484],
    ['DELETE', `user?id=${boss.idreg}`, undefined, 484],
    ['PUT', `turno?id=${shift.idreg}`, { descripcion: 'Nunca' }, 483],
  ];
  for (const [method, path, body, code] of cases)
    assert.equal((await send('flota', method, path, body)).api_code, code, `${method} ${path}`);
  // The code alone would not show that the refused deletion left the user unmarked.
  assert.ok(!store.table('users').get(boss.idreg)?.['deleted']);
});

// Each case names a row that the person may not use, in a different place of the request;
// afterwards an allowed booking shows what saving does to shared rows.
test('what one saves leads only to what one sees, and changes nothing that others use', async () => {
  const all = (plural: string) => store.table(plural).all();
  // Rows without a client give 0 or NaN and drop out. The client who signs in must not have an
  // idreg above 1, or his own rows could be picked as another's.
  const ofOthers = (plural: string) => all(plural).find((row) => Number(row['idCliente']) > 1)!.idreg;
  const [own] = store
    .table('clientes')
    .by('idUser', store.table('users').by('email', 'cliente@quendra.test')[0].idreg);
  const { idUser } = own;
  const stand = all('ubicaciones').find((row) => row['parada'])!;
  const companion = all('personas').find((row) => row['idCliente'] === own.idreg)!;
  const [trip, person, address] = ['servicios', 'personas', 'direcciones'].map(ofOthers);
  // `more` is spread last, so its `prestaciones` replace the default ones instead of adding to
  // them. The default claims `pagada: 1`, which is checked after the booking.
  const booked = (more: object) => ({
    ...{ idCliente: own.idreg, recogida: '2031-05-06 10:00', recogidaIdUbicacion: stand.idreg },
    ...{ prestaciones: [{ idreg: 'new', pagada: 1 }], ...more },
  });
  // A missing company or user gives undefined, which equals no number, so such rows do not match.
  const worksIn = (idFlota: number, role: number) => (row: Row) =>
    store.table('empresas').get(row['idEmpresa'])?.['idFlota'] === idFlota &&
    store.table('users').get(row['idUser'])?.['idAbstractRole'] === role;
  const stranger = all('proveedores').find(worksIn(2, 7))!;
  const company = all('empresas').find((row) => row['idFlota'] === 2 && row['tipo'] === 1)!;
  const fleetTrip = (await send('flota', 'GET', 'servicios?estado=1&limit=1'))[0].idreg;
  const seen = new Set((await reads('flota', store.table('clientes'))).map(({ idreg }) => idreg));
  // Taken from outside the fleet's own search result, so the case holds whatever the sample rows
  // are; deleted clients are skipped, lest the refusal come from the mark.
  const client = all('clientes').find((row) => !seen.has(row.idreg) && !row['deleted'])!.idreg;
  const alert = all('notifiedUsers').find((row) => row['idUser'] === 1)!['idNotified'];
  const { idreg: worker } = (await signIn('conductor')).proveedor;
  // Given to him, not ordered by him.
  const given = all('prestaciones').find((row) => {
    // Without a trip the state becomes NaN and the comparison is false, so a row whose trip is not
    // found is passed over.
    const ride = store.table('servicios').get(row['idServicio']);
    return Number(ride?.['estado']) < 3 && ride?.['idCreador'] !== worker;
  })!;
  // The driver now has part in the trip, and the last case shows that this does not let him delete
  // it.
  store.table('prestaciones').change(given.idreg, { idProveedor: worker });

  // The code depends on the way in: 482 for a refused POST, 483 for a PUT, 484 for a DELETE, 404
  // where the row named is treated as not found, and 465 for filtering by a password.
  const cases: [who: string, method: string, path: string, body: unknown, code: number][] = [
    ['cliente', 'POST', 'servicio', booked({ idServicioAnterior: trip }), 482],
    ['cliente', 'POST', 'servicio', booked({ idCreador: stranger.idreg }), 482],
    [
      ...(['cliente', 'POST', 'servicio'] as const),
      booked({ prestaciones: [{ idreg: 'new', pasajeros: [{ idreg: 'new', idPersona: person }] }] }),
      482,
    ],
    ['cliente', 'PUT', `user?id=${String(idUser)}`, { idDireccion: address }, 483],
    ['cliente', 'PUT', `user?id=${String(idUser)}`, { direccion: { idreg: address } }, 404],
    ['cliente', 'PUT', `persona?id=${companion.idreg}`, { direcciones: [{ idreg: address }] }, 404],
    ['cliente', 'PUT', `persona?id=${companion.idreg}`, { direcciones: [{ idreg: -address }] }, 404],
    ['cliente', 'POST', 'servicios.validateFecha', { ...booked({}), idCliente: client, idreg: 'new' }, 482],
    ['cliente', 'POST', 'notifiedUser', { idUser, idNotified: alert }, 482],
    ['cliente', 'GET', `cuponesUsers?idServicio=${trip}`, undefined, 404],
    ['cliente', 'POST', 'facturas.facturarServicio', { facturas: [{ idEmpresaEmisora: 1 }] }, 482],
    ['flota', 'POST', 'proveedor', { idUser: stranger['idUser'], idEmpresa: 1 }, 482],
    ['flota', 'PUT', `servicios.edit.changeCliente?id=${fleetTrip}`, { idCliente: client }, 483],
    [
      'flota',
      'POST',
      'empresas.vincularUsuario',
      { idEmpresa: company.idreg, email: 'cliente@quendra.test' },
      404,
    ],
    ['flota', 'GET', `permissions?idUser=${String(stranger['idUser'])}`, undefined, 404],
    ['flota', 'GET', 'users?password=x', undefined, 465],
    ['conductor', 'DELETE', `servicio?id=${String(given['idServicio'])}`, undefined, 484],
  ];
  for (const [who, method, path, body, code] of cases) {
    const answer = await send(who, method, path, body);
    assert.equal(answer.api_code, code, `${who} ${method} ${path} ${JSON.stringify(body)}`);
  }

  // The same booking without additions goes through, which shows that the refusals above came from
  // what was added to it.
  const { idreg } = await send('cliente', 'POST', 'servicio', booked({}));
  const [vehicle] = store.table('prestaciones').by('idServicio', idreg);
  // It was sent as 1: a client cannot declare his own trip paid.
  assert.equal(vehicle['pagada'], 0);
  // What was driven is owed.
  store.table('prestaciones').change(vehicle.idreg, { estado: 8 });
  // A minus before the idreg asks to take the row off the trip. That has to end in 409 just as the
  // direct DELETE does, or it would be a way round it.
  const off = { prestaciones: [{ idreg: -vehicle.idreg }] };
  assert.equal((await send('cliente', 'DELETE', `prestacion?id=${vehicle.idreg}`)).api_code, 409);
  assert.equal((await send('cliente', 'PUT', `servicio?id=${idreg}`, off)).api_code, 409);
  await send('cliente', 'PUT', `servicio?id=${idreg}`, { recogidaUbicacion: { idreg: stand.idreg, lat: 1 } });
  // The strict `equal` compares objects by identity, so the store must still hold the very row
  // found at the start.
  assert.equal(store.table('ubicaciones').get(stand.idreg), stand);
  const moved = store.table('ubicaciones').get(store.table('servicios').get(idreg)?.['recogidaIdUbicacion']);
  // The stand was chosen for its truthy `parada`, so a 0 here shows that the trip now points to a
  // different place, which took the new `lat`.
  assert.deepEqual([moved?.['lat'], moved?.['parada']], [1, 0]);
});
