import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Row } from './engine/entity.ts';
import { referencesTo } from './engine/references.ts';
import type { Table } from './engine/store.ts';
import { sandboxWith } from './testing.ts';

const ROLES = ['super', 'flota', 'cliente', 'conductor', 'colaborador'];
const { sandbox, store, send, signIn } = await sandboxWith(ROLES, { rows: 60 });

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

test('a row in use is not deleted, or nothing open is left that points to it', async () => {
  let refused = 0;
  for (const table of store.tables.filter(({ declaration }) => !declaration.internal)) {
    sandbox.reset();
    await signIn('super');
    const uses = (row: Row) => pointers(table, row.idreg).length;
    const live = table.all().filter((row) => !row['deleted']);
    const row = live.reduce((most, one) => (uses(one) > uses(most) ? one : most), live[0]);
    if (!row) continue;
    const answer = await send('super', 'DELETE', `${table.declaration.singular}?id=${row.idreg}`);
    const what = `${table.name} ${row.idreg}: ${JSON.stringify(answer)}`;
    const after = table.get(row.idreg);
    if (after && !after['deleted']) {
      assert.ok(![401, 403, undefined].includes(answer.http_code) && /\S+ \S+/.test(answer.message), what);
      refused++;
    } else assert.deepEqual(pointers(table, row.idreg), [], what);
  }
  assert.ok(refused > 10);
});

test('whoever was deleted is out at once, and a new password signs out the other devices', async () => {
  const { idreg, proveedor } = await signIn('conductor');
  const asks = async (who: string) => (await send(who, 'GET', 'flotas')).api_code ?? 'in';
  const free = { estado: 8 };
  for (const trip of store.table('prestaciones').by('idProveedor', proveedor.idreg))
    store.table('prestaciones').change(trip.idreg, free);
  await send('super', 'DELETE', `proveedor?id=${proveedor.idreg}`);
  assert.deepEqual([await asks('conductor'), (await signIn('conductor')).api_code], [498, 489]);
  assert.ok(store.table('users').get(idreg)?.['deleted']);
  await send('super', 'PUT', `proveedor?id=${proveedor.idreg}`, { deleted: null });
  const { device: own } = await signIn('conductor');

  await signIn('other', 'conductor@quendra.test');
  const device = store.table('devices').add({ idUser: idreg });
  const [session] = store.table('sessions').by('idUser', idreg).slice(-1);
  store.table('sessions').change(session.idreg, { idDevice: device.idreg });
  await send('conductor', 'PUT', `deviceSecurity?id=${own.security.idreg}`, { password: 'Clave999' });
  assert.deepEqual([await asks('conductor'), await asks('other')], ['in', 498]);
  await send('super', 'PUT', `user?id=${idreg}`, { password: 'Clave998' });
  assert.equal(await asks('conductor'), 498);
});
