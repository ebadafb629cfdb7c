/*
 * Checks what `otherHand: true` changes in a sandbox: how values are written in its answers, and
 * how often and in which order its row events arrive.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Loose, sandboxWith } from './testing.ts';

const { store, send, connect, allHeard } = await sandboxWith(['super'], { rows: 60, otherHand: true });

test('the other hand writes the same rows in another style', async () => {
  const [{ idreg }] = store.table('empresas').all();
  const told = await send(
    'super',
    'GET',
    `empresa?id=${idreg}&rel=clientes,atributosCliente{idAtributosCliente}`,
  );
  assert.equal(typeof told.tipoIva, 'string');
  assert.equal(typeof told.facturarAutomaticamente, 'boolean');
  // A null is accepted only if one of the two requested relations is null.
  assert.ok(!Object.values(told).includes(null) || told.clientes === null || told.atributosCliente === null);
  const [turno] = store.table('turnos').all();
  assert.match((await send('super', 'GET', `turno?id=${turno.idreg}`)).horaInicio, /^\d\d:\d\d:00$/);
  assert.equal(
    typeof (await send('super', 'POST', 'lang', { isoName: 'Basque', nativeName: 'Euskara' })),
    'number',
  );
});

test('its events come twice, and older ones behind newer ones', async (t) => {
  const socket = await connect('super');
  const heard: string[] = [];
  socket.on('rowAction', ({ data }: Loose) => heard.push(data[0].nativeName));
  // Awaited, so that the subscription stands before the first change.
  await socket.emitWithAck('subscribeRowAction', 'lang');
  for (const [second, nativeName] of ['Uno', 'Dos'].entries()) {
    // Only `Date` is mocked, so sockets and timers still run. The changes are dated about 2 and 4
    // seconds ahead, which makes "Dos" the newer.
    t.mock.timers.enable({ apis: ['Date'], now: Date.now() + 2_000 * (second + 1) });
    store.table('lang').change(1, { nativeName });
    await allHeard();
    t.mock.timers.reset();
  }
  // Each event comes twice, and the older "Uno" once more after "Dos".
  assert.deepEqual(heard, ['Uno', 'Uno', 'Dos', 'Dos', 'Uno']);
});
