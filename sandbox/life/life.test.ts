/*
 * Drives a sandbox town through stepped time and checks what its store, its web answers and its
 * sockets show afterwards. All but the clock's own case share one sandbox, so store and clock
 * carry over from one case to the next and the order of the cases matters. Changes come in by
 * control requests, by signed-in calls or straight through the store. `clock.step` then lives
 * through what is due, and `allHeard` is awaited before anything that sockets collected is
 * compared.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RowAction, TrackingNotified } from '../../core/realtime/channel-contract.ts';
import type { Row } from '../engine/entity.ts';
import { sandboxWith } from '../testing.ts';
import { theTown } from '../town/town.ts';
import { toPoint } from '../town/geometry.ts';
import { Clock } from './clock.ts';
import type { Stay } from './zones.ts';

const { sandbox, store, url, send, signIn, connect, allHeard } = await sandboxWith([], {
  rows: 60,
  drivers: 40,
});
const { clock } = sandbox;

const rows = (plural: string) => store.table(plural).all();

/**
 * Gives back the parsed body whatever the status is, since `fetch` rejects only when no answer
 * comes.
 */
async function steer(path: string, body: unknown): Promise<unknown> {
  const response = await fetch(`${url}/sandbox/${path}`, { method: 'POST', body: JSON.stringify(body) });
  return response.json();
}

test('a clock does what is due in its order, however the time is cut', () => {
  // Plays the same plans on a fresh clock, with the time cut as given, and returns the order in
  // which they ran.
  const live = (steps: number[]) => {
    const own = new Clock();
    const done: string[] = [];
    own.after(5, () => done.push(`five ${own.seconds}`));
    own.after(2, () => {
      done.push(`two ${own.seconds}`);
      own.after(3, () => done.push('later'));
      // Due at second 2 while second 2 is being lived, so it still runs within the same step,
      // before anything due at 5.
      own.after(0, () => done.push('at once'));
    });
    // Both cuts add up to 10 seconds, so a plan for 11 must stay out of the list.
    own.after(11, () => done.push('never'));
    for (const seconds of steps) own.step(seconds);
    return done;
  };
  // "later" is planned at 2 for 2 + 3 = 5 and ties with "five", which was planned first and so
  // must run first.
  assert.deepEqual(live([10]), ['two 2', 'at once', 'five 5', 'later']);
  // These steps end at 1, 2.5, 3, 5 and 10. The plan for 2 runs in the step to 2.5 but still reads
  // 2, because the clock moves to each plan's own time; otherwise "later" would slip to 5.5.
  assert.deepEqual(live([1, 1.5, 0.5, 2, 5]), live([10]));
});

test('time stands still until a test lets it go on, and a reset brings the same day again', async ({
  mock,
}) => {
  // A day begins at the moment of its reset.
  mock.timers.enable({ apis: ['Date'], now: Date.now() });
  // Pickups are reckoned from the wall clock, so both resets need the same frozen date to give the
  // same day.
  sandbox.reset();
  // Copies plain values out of the rows, so a snapshot stays as it was when the rows change later.
  const day = () => {
    const trips = rows('prestaciones').map(({ idreg, estado, idProveedor }) => [idreg, estado, idProveedor]);
    return { trips, places: rows('trackings').map(({ idreg, lat, lng }) => [idreg, lat, lng]) };
  };
  const before = day();
  // Only `Date` is mocked, so this waits for real, and longer than the 250 ms beat of a running
  // clock.
  await new Promise((resolve) => setTimeout(resolve, 300));
  assert.deepEqual(day(), before);
  assert.deepEqual(await steer('time', { step: 1800 }), { seconds: 1800, pace: 0 });
  const half = day();
  assert.notDeepEqual(half, before);
  sandbox.reset();
  // Thirty steps of 60 seconds make the same 1800 as the single step before, and must lead to the
  // same trips and places.
  for (let minute = 0; minute < 30; minute++) clock.step(60);
  assert.deepEqual(day(), half);
  mock.timers.reset();
  await steer('time', { pace: 60 });
  await new Promise((resolve) => setTimeout(resolve, 700));
  // At pace 60 a beat of 250 ms lives about 15 seconds, so a single beat already passes the 1810
  // asked for below.
  const { seconds } = (await steer('time', { hold: true })) as { seconds: number };
  assert.ok(seconds > 1810);
});

test('trips move on by themselves, and everybody who drives does so on a street', () => {
  const started = rows('prestaciones').filter(({ estado }) => Number(estado) >= 4 && Number(estado) < 8);
  // Noted before time goes on, so that trips made during the two hours can be told from older
  // ones.
  const known = new Set(rows('servicios').map(({ idreg }) => idreg));
  clock.step(2 * 3600);
  for (const { idreg } of started) assert.equal(store.table('prestaciones').get(idreg)?.['estado'], 8);
  const fresh = rows('servicios').filter(({ idreg }) => !known.has(idreg));
  assert.ok(fresh.some(({ tipo }) => tipo === 1) && fresh.some(({ tipo }) => tipo === 2));
  assert.ok(fresh.filter(({ estado }) => estado === 8).length > 25);
  const busy = rows('prestaciones').filter(({ estado }) => Number(estado) >= 4 && Number(estado) < 8);
  // A driver on two vehicles at once would appear once in the set but twice in the list.
  assert.equal(new Set(busy.map(({ idProveedor }) => idProveedor)).size, busy.length);
  for (const { lat, lng } of rows('trackings')) {
    // Positions are stored in degrees and turned back into a point here, hence a small tolerance
    // instead of exactly 0.
    const { away } = theTown().roads.nearest(toPoint({ lat: Number(lat), lng: Number(lng) }));
    assert.ok(away < 1);
  }
});

test('who follows the fleet hears of the drivers that are theirs to see', async () => {
  const heard = new Map<string, Set<number>>();
  const refused: boolean[] = [];
  for (const name of ['super', 'flota', 'cliente']) {
    const socket = await connect(name);
    const { success } = (await socket.emitWithAck('subscribeTracking', null)) as {
      success: TrackingNotified[];
    };
    const own = new Set(success.map(({ idProveedor }) => idProveedor));
    heard.set(name, own);
    socket.on('trackingNotified', ({ idProveedor }: TrackingNotified) => own.add(idProveedor));
    // Red buttons go into the same set under the negated id: driver 7 seen is 7, his alarm is -7.
    socket.on('redButtonAlertChanged', ({ idProveedor }: TrackingNotified) => own.add(-idProveedor));
    const foreign = rows('proveedores').find((driver) => driver['idEmpresa'] === 2 && driver['esConductor']);
    refused.push('failed' in ((await socket.emitWithAck('subscribeTracking', foreign?.idreg)) as object));
  }
  assert.deepEqual(refused, [false, true, true]);
  // Alarms are drawn 25 to 70 minutes apart, so 75 minutes hold at least one.
  clock.step(75 * 60);
  await allHeard();
  const [all, fleet, client] = ['super', 'flota', 'cliente'].map((name) => [...(heard.get(name) ?? [])]);
  const isOwn = (id: number) => {
    const driver = store.table('proveedores').get(Math.abs(id));
    return store.table('empresas').get(driver?.['idEmpresa'])?.['idFlota'] === 1;
  };
  // Without an alarm and without drivers of other fleets, the comparison below would prove little.
  assert.ok(all.some((id) => id < 0) && all.length > fleet.length);
  // The default sort compares numbers as text, which does no harm as both sides go through it.
  assert.deepEqual(fleet.toSorted(), all.filter(isOwn).toSorted());
  assert.deepEqual(client, []);
});

test('whoever looks at the fleet sees who stands where and whose red button is pressed', async () => {
  await signIn('operador');
  const [{ idreg }] = rows('trackings');
  const stand = rows('zonas').find(({ descripcion }) => descripcion === 'Parada Port');
  const look = async () => {
    const all = (await send('operador', 'POST', 'search/situacionFlota', ['deleted', 'is', null])) as Row[];
    assert.ok(all.every((row) => row['idVehiculo']));
    const row = all.find((one) => one.idreg === idreg);
    return [
      (row?.['zonas'] as Stay[]).some(({ idZona }) => idZona === stand?.idreg),
      Boolean(row?.['redButtonPressed']),
    ];
  };
  // The text names longitude before latitude. The pattern drops a minus sign, so this holds for
  // positive coordinates only.
  const [lng, lat] = String(stand?.['labelPoint'])
    .match(/[\d.]+/g)!
    .map(Number);
  await steer(`driver/${idreg}`, { location: { lat, lng }, redButton: true });
  assert.deepEqual(await look(), [true, true]);
  // A hundredth of a degree of latitude is about 1.1 km, well away from the stand.
  await steer(`driver/${idreg}`, { location: { lat: lat + 0.01, lng } });
  clock.step(200);
  assert.deepEqual(await look(), [false, false]);
});

test('a trip is told to those who may see it, and to the driver who is taken off it', async () => {
  const { idreg: idUser } = await signIn('conductor');
  const [client, driver] = [await connect('cliente'), await connect('conductor')];
  const heard = { client: [] as number[], driver: [] as number[] };
  for (const [name, socket] of Object.entries({ client, driver })) {
    // `data` may be one row or a list of them; wrapping and flattening treats both alike.
    socket.on('rowAction', ({ data }: RowAction) =>
      heard[name as 'client'].push(...[data].flat().map(({ idreg }) => idreg)),
    );
    await socket.emitWithAck('subscribeRowAction', 'servicios');
  }
  const { idreg: own } = rows('proveedores').find((one) => one['idUser'] === idUser)!;
  const foreign = rows('prestaciones').find(({ idServicio, idProveedor }) => {
    const trip = store.table('servicios').get(idServicio);
    return trip?.['idCliente'] !== 1 && idProveedor !== own;
  })!;
  store.table('prestaciones').change(foreign.idreg, { idProveedor: own });
  await allHeard();
  // Now the driver has no part in the trip any more, yet must hear of it once more: hence the same
  // id twice below.
  store.table('prestaciones').change(foreign.idreg, { idProveedor: null });
  await allHeard();
  assert.deepEqual(heard, { client: [], driver: [foreign['idServicio'], foreign['idServicio']] });
});

test('drivers at work listen to the walkie-talkie, and are gone with the end of their shift', async () => {
  const socket = await connect('super');
  let listening: number[] = [];
  socket.on('walkieUserList', (users) => (listening = users.map(({ idreg }: { idreg: number }) => idreg)));
  socket.emit('subscribeWalkie', true, true);
  await allHeard();
  const drivers = listening.flatMap((id) => store.table('proveedores').by('idUser', id));
  const [first, ...others] = drivers.filter(({ esConductor }) => esConductor);
  assert.ok(others.length && [first, ...others].every(({ fueraServicio }) => !fueraServicio));
  store.table('proveedores').change(first.idreg, { fueraServicio: 1 });
  // Shifts are looked at every 60 seconds, so a step of 60 always includes one look.
  clock.step(60);
  await allHeard();
  assert.ok(!listening.includes(Number(first['idUser'])));
});

test('shifts say who is off shift, whatever was chosen; who has none chooses', async () => {
  const { idreg: idUser } = await signIn('conductor');
  await signIn('super');
  const { idreg } = store.table('proveedores').by('idUser', idUser)[0];
  // Loops over a copy, because rows are removed on the way.
  for (const { idreg: own } of [...store.table('turnos').by('idProveedor', idreg)])
    store.table('turnos').remove(own);
  const socket = await connect('conductor');
  const told: boolean[] = [];
  socket.on('conductorCambioDeTurno', ({ fueraTurno }: { fueraTurno: boolean }) => told.push(fueraTurno));
  const choose = async (fueraTurno: boolean) => {
    await send('conductor', 'PUT', `estadoConductor?id=${idreg}`, {
      fueraServicio: fueraTurno,
      fueraTurno,
      disponible: 1,
    });
    return store.table('proveedores').get(idreg)?.['fueraTurno'];
  };
  assert.deepEqual([await choose(true), await choose(false), await choose(true)], [1, 0, 1]);

  const days = (does: 0 | 1) =>
    Object.fromEntries(
      ['lunes', 'martes', 'miercoles', 'jueves', 'viernes', 'sabado', 'domingo'].map((day) => [day, does]),
    );
  const shift = { idProveedor: idreg, horario: 0, horaInicio: '00:00', horaFin: '00:00' };
  const { idreg: idTurno } = await send('super', 'POST', 'turno', { ...shift, ...days(1) });
  // Out of service he is off shift, too, as far as his telephone knows.
  assert.equal(await choose(true), 0);
  // With no working day left the driver is off shift at whatever hour this runs.
  store.table('turnos').change(idTurno, days(0));
  clock.step(61);
  assert.equal(store.table('proveedores').get(idreg)?.['fueraTurno'], 1);
  await allHeard();
  // The stored value went 1, 0, 1, 0, 1, but only three notices are expected: not every change is
  // told.
  assert.deepEqual(told, [false, false, true]);
});
