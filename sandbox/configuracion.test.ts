/*
 * Exercises configuration against a running sandbox: tariffs, booking blocks, tracking and booking
 * settings, and the names of permissions. Apart from the last, the tests change settings through
 * requests or straight in the store, then read the effect in the answer to
 * `servicios.validateFecha` or to the save itself. One sandbox, set up before the tests, serves
 * them all, so what one test leaves behind is there for the next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { clientTexts } from './data/texts.ts';
import { permissionTree, type PermissionNode } from './data/permissions.ts';
import { timestamp } from './engine/store.ts';
import { type Loose, sandboxWith } from './testing.ts';

const { store, send } = await sandboxWith(['super', 'flota', 'cliente']);

const all = (plural: string): Loose[] => [...store.table(plural).all()];

/** Two places in different towns, and a client whose company pays by tariff. */
function plan() {
  const [from] = all('ubicaciones').filter((one) => one.idPoblacion && !one.infraestructura);
  const to = all('ubicaciones').find((one) => one.idPoblacion && one.idPoblacion !== from.idPoblacion);
  const terms = new Set(all('atributosCliente').flatMap((one) => (one.usaTarifas ? [one.idreg] : [])));
  const company = all('empresas').find((one) => one.idFlota === 1 && terms.has(one.idAtributosCliente));
  const client = all('clientes').find((one) => one.idEmpresa === company?.idreg);
  return { from, to, company, client };
}

/**
 * Fields in `trip` replace the defaults whole, `prestaciones` included. Left alone, the pickup is
 * at 23:00, which the first test needs for its night tariff.
 */
const check = (who: string, trip: object) =>
  send(who, 'POST', 'servicios.validateFecha', {
    idreg: 'new',
    tipo: 1,
    recogida: '2032-02-29 23:00',
    prestaciones: [{ idreg: 'new', tipoImporte: 3, cargoPasajero: 0 }],
    ...trip,
  });

test("a company's night tariff between two towns is the price of its next booking, both ways", async () => {
  const { from, to, company, client } = plan();
  const trip = { idCliente: client.idreg, recogidaIdUbicacion: from.idreg, destinoIdUbicacion: to.idreg };
  const back = { ...trip, recogidaIdUbicacion: to.idreg, destinoIdUbicacion: from.idreg };
  const night = all('tarifas').find((one) => one.idFlota === 1 && one.descripcion === 'Nocturna');
  // `permutar` makes one saved price hold in both directions, so `back` needs no price of its own.
  await send('flota', 'POST', 'precioTarifa', {
    idTarifa: night.idreg,
    idFlota: 1,
    idEmpresa: company.idreg,
    precio: 41.5,
    permutar: 1,
    recogidaIdPoblacion: from.idPoblacion,
    destinoIdPoblacion: to.idPoblacion,
  });
  assert.equal((await check('flota', trip)).prestaciones[0].importe, 41.5);
  assert.equal((await check('flota', back)).prestaciones[0].importe, 41.5);
  // The same journey at 11:00 is outside the night tariff, so 41.5 must not come up.
  const byDay = await check('flota', { ...trip, recogida: '2032-02-27 11:00' });
  assert.notEqual(byDay.prestaciones[0].importe, 41.5);
});

test('on a holiday the tariffs for holidays hold, the weekday’s where none of them does', async () => {
  const { from, to, company, client } = plan();
  // 6 January matches the pickup of 2032-01-06, a Tuesday, which is why the weekday tariff below
  // sets `martes`.
  store.table('festivos').add({ idFlota: 1, dia: 6, mes: 1 });
  const trip = { idCliente: client.idreg, recogidaIdUbicacion: from.idreg, destinoIdUbicacion: to.idreg };
  const ends = { recogidaIdPoblacion: from.idPoblacion, destinoIdPoblacion: to.idPoblacion };
  const price = (idTarifa: number, precio: number) =>
    send('flota', 'POST', 'precioTarifa', {
      idTarifa,
      idFlota: 1,
      idEmpresa: company.idreg,
      precio,
      ...ends,
    });
  const tariff = (more: object) =>
    send('flota', 'POST', 'tarifa', { idFlota: 1, descripcion: 'Propia', ...more });
  // With no tariff of the fleet left for holidays, the first price asked for can come only from
  // the weekday one.
  for (const one of all('tarifas').filter(({ idFlota }) => idFlota === 1))
    store.table('tarifas').change(one.idreg, { usarEnFestivos: 0 });
  // Hours from midnight to midnight are the whole day.
  const weekday = await tariff({ martes: 1, horario: 0, horaInicio: '00:00', horaFin: '00:00' });
  await price(weekday.idreg, 70);
  // The new price of the same way takes the place of the first.
  await price(weekday.idreg, 57.5);
  // Asked afresh each time: 57.5 while only the Tuesday tariff applies, then 48 once the holiday
  // tariff has its price, though the Tuesday one still stands.
  const onHoliday = async () =>
    (await check('flota', { ...trip, recogida: '2032-01-06 11:00' })).prestaciones[0].importe;
  assert.equal(await onHoliday(), 57.5);
  const festive = await tariff({ usarEnFestivos: 1 });
  await price(festive.idreg, 48);
  assert.equal(await onHoliday(), 48);
});

test('a blocked evening refuses its bookings with the reason, and one save keeps the other half', async () => {
  const trip = { idCliente: 1, recogida: '2032-03-01 22:30' };
  const { idreg } = await send('flota', 'GET', 'bloqueoDiario?idFlota=1');
  await send('flota', 'PUT', `bloqueoDiario?id=${idreg}`, {
    idFlota: 1,
    reservasActivo: 1,
    reservasInicio: '22:00',
    reservasFinal: '02:00',
    periodos: [{ idreg: 'new', tipo: 1, inicio: '2032-04-01 00:00', final: '2032-04-03 00:00' }],
  });
  // The second save names no evening hours and sends an empty `periodos`. The checks below show
  // that both blocks survive it: 22:30 falls between 22:00 and 02:00, a window across midnight,
  // and 2 April falls within the period ending on the 3rd.
  await send('flota', 'PUT', `bloqueoDiario?id=${idreg}`, { idFlota: 1, solicitudesActivo: 1, periodos: [] });
  assert.match((await check('cliente', trip)).message, /no acepta reservas de 22:00 a 02:00/);
  const inPeriod = await check('cliente', { ...trip, recogida: '2032-04-02 12:00' });
  assert.match(inPeriod.message, /hasta el 03\/04\/2032/);
  assert.ok((await check('cliente', { ...trip, recogida: '2032-03-01 12:00' })).prestaciones);
});

test('a relative block refuses, while it lasts, what would begin before its end', async () => {
  // `timestamp` text cut to the minute, as in '2032-03-01 22:30'; `slice(11)` then leaves the time
  // alone.
  const inHours = (hours: number) => timestamp(new Date(Date.now() + hours * 3_600_000)).slice(0, 16);
  const { idreg } = await send('flota', 'GET', 'bloqueoDiario?idFlota=1');
  const [reservasInicio, reservasFinal] = [inHours(-1), inHours(3)].map((moment) => moment.slice(11));
  // Run at 15:20, the window is 14:20 to 18:20: a pickup at 16:20 is refused and one at 20:20 goes
  // through.
  const block = { idFlota: 1, reservasActivo: 1, reservasTipoBloqueo: 2, reservasInicio, reservasFinal };
  await send('flota', 'PUT', `bloqueoDiario?id=${idreg}`, block);
  const trip = { idCliente: 1, prestaciones: [] };
  assert.match((await check('flota', { ...trip, recogida: inHours(1) })).message, /no acepta reservas/);
  assert.ok((await check('flota', { ...trip, recogida: inHours(5) })).prestaciones);
});

test('settings keep what a save leaves out', async () => {
  const saved = await send('super', 'POST', 'trackingSetting', { intervalo: { normal: 45 } });
  // Only `normal` was sent, so the 120 shows that nested values are merged and not replaced.
  assert.deepEqual([saved.intervalo.normal, saved.intervalo.normalRange.max], [45, 120]);
});

test("a client's booking lies as far ahead as the settings say, less the time that it takes to fill in", async () => {
  const blob = store.table('blobs').by('key', 'bookingSettings')[0];
  store
    .table('blobs')
    .change(blob.idreg, { value: { ...(blob['value'] as object), minutosUmbralCreacion: 90 } });
  const { idreg: idCliente } = all('clientes')[0];
  const { from, to } = plan();
  const refusal = async (who: string, minutes: number) => {
    const recogida = timestamp(new Date(Date.now() + minutes * 60_000));
    const places = { recogidaIdUbicacion: from.idreg, destinoIdUbicacion: to.idreg };
    return (await check(who, { ...places, idCliente, recogida })).message;
  };
  // The 90 minutes are relaxed for the client: 75 is refused, 85 is let through. The fleet's own
  // user isn't held to them, and 20 passes. An `undefined` message means no refusal.
  assert.match(await refusal('cliente', 75), /90 minutos/);
  assert.equal(await refusal('cliente', 85), undefined);
  assert.equal(await refusal('flota', 20), undefined);
});

test('every permission has a name in each language', () => {
  const keys: string[] = [];
  // Collects keys down the tree; a node's own `display` goes before the key made from its name,
  // and the default `[]` ends the descent at a leaf.
  const read = ({ name, display, children = [] }: PermissionNode) => {
    keys.push(display ?? `permissions.${name}`);
    children.forEach(read);
  };
  permissionTree().forEach(read);
  for (const language of ['es', 'ca', 'en']) {
    const texts = clientTexts(language);
    assert.deepEqual(
      keys.filter((key) => !texts.has(key)),
      [],
      language,
    );
  }
});
