/*
 * Reads and writes the shared settings, the daily blocks of a fleet and the prices of tariffs.
 * Settings are merged into one blob per key. Blocks and prices first look for a record that
 * already covers the same fleet or route, so that saving again changes it instead of adding a
 * second one.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import { isSuper, type Row, type Values } from '../engine/entity.ts';
import { notFound, seenRow } from '../engine/rights.ts';
import { deleteRow } from '../engine/save.ts';
import type { Store } from '../engine/store.ts';

/** A blob's value with other members in it; every console hears of it with one of its next answers. */
function changeSettings(store: Store, key: string, values: Values): Values {
  const blobs = store.table('blobs');
  // The blob is created by the first save; reading through `settingsOf` yields an empty object and
  // creates nothing.
  const blob = blobs.all().find((one) => one['key'] === key) ?? blobs.add({ key, value: {} });
  const value = merge(blob['value'] as Values, values);
  blobs.change(blob.idreg, { value, version: Number(blob['version']) + 1 });
  return value;
}

const isTree = (value: unknown): value is Values =>
  !!value && typeof value === 'object' && !Array.isArray(value);

/** Groups keep the members that were not sent, such as the ranges of sliders. */
function merge(held: Values, sent: Values): Values {
  const merged: Values = { ...held };
  for (const [name, value] of Object.entries(sent)) {
    // With `{a: {x: 1, y: 2}}` held and `{a: {x: 5}}` sent, the result is `{a: {x: 5, y: 2}}`.
    // Arrays and plain values are replaced whole, and leaving a member out does not remove it.
    merged[name] = isTree(value) && isTree(held[name]) ? merge(held[name], value) : value;
  }
  return merged;
}

const settingsOf = (store: Store, key: string) =>
  (store
    .table('blobs')
    .all()
    .find((one) => one['key'] === key)?.['value'] ?? {}) as Values;

/**
 * One handler for both directions: GET only reads, and any other method counts as a change.
 */
const settings = (path: string, key: string) =>
  action<Values>(path, ({ method, store, body, user }) => {
    if (method === 'GET') return settingsOf(store, key);
    // They hold for everybody.
    if (!user || !isSuper(user)) throw apiError(400, 480, 'API_ERR_FORBIDDEN_SERVICE');
    return changeSettings(store, key, body);
  });

export const bookingSetting = settings('bookingSetting', 'bookingSettings');
export const trackingSetting = settings('trackingSetting', 'trackingSettings');
export const dashboardSettings = settings('dashboardSettings', 'dashboardSettings');

/** A fleet has one record of blocks, read by the fleet, with its periods in it. */
const blocksOf = (call: Call, row: Row): Values => ({
  ...row,
  periodos: call.store.table('bloqueosPeriodos').by('idBloqueo', row.idreg),
});

export const bloqueoDiario = action<Values>('bloqueoDiario', (call) => {
  const { method, query, body, store } = call as unknown as Call;
  const table = store.table('bloqueosDiarios');
  if (method === 'DELETE') return deleteRow(call, table, Number(query['id']));
  const known = table.by('idFlota', Number(method === 'GET' ? query['idFlota'] : body['idFlota']));
  if (method === 'GET') {
    const row = known[0] && seenRow(call, table, known[0].idreg);
    return row ? blocksOf(call, row) : {};
  }
  // Without an id in the query the fleet's existing record is taken, which keeps it to one per
  // fleet.
  const idreg = Number(query['id']) || known[0]?.idreg;
  const { periodos = [], ...values } = body;
  // Saved before its periods, because they need its id.
  const row = call.save('bloqueosDiarios', { ...values, idreg });
  for (const periodo of periodos as Values[]) {
    const id = Number(periodo['idreg']);
    // The sign carries the order: -7 deletes period 7, 7 changes it, and a missing or zero id adds
    // one. Periods that were not sent stay.
    if (id < 0) deleteRow(call, store.table('bloqueosPeriodos'), -id);
    else {
      // The parent's ids come after the spread, so they win over whatever the client sent.
      const own = { ...periodo, idreg: id || undefined, idBloqueo: row.idreg, idFlota: row['idFlota'] };
      call.save('bloqueosPeriodos', own);
    }
  }
  return blocksOf(call, row);
});

const ENDS = ['Poblacion', 'Zona', 'Ubicacion'];

/** The same price the other way round. */
const swapped = (price: Values): Values =>
  Object.fromEntries(
    Object.entries(price).map(([name, value]) => [
      name.replace(/^(recogida|destino)/, (end) => (end === 'recogida' ? 'destino' : 'recogida')),
      value,
    ]),
  );

/**
 * Six values in a fixed order, with null for a missing one, so that absent and null places compare
 * as equal. Turned into text, 3 and '3' match as well.
 */
const places = (price: Values) =>
  ['recogida', 'destino'].flatMap((end) => ENDS.map((place) => price[`${end}Id${place}`] ?? null));

/** The price of a tariff between the same two places, for the same company. */
const samePrice = (store: Store, price: Values, idTarifa: number) =>
  store
    .table('preciosTarifa')
    .by('idTarifa', idTarifa)
    .find(
      (one) =>
        (one['idEmpresa'] ?? null) === (price['idEmpresa'] ?? null) &&
        String(places(one)) === String(places(price)),
    );

/**
 * '3,5' gives 3 and 5. Without a list in the query, the price's own tariff is used.
 */
const tariffsOf = ({ query }: Call<never>, price: Values) =>
  (query['idTarifas'] ?? query['idTarifa'] ?? String(price['idTarifa'])).split(',').map(Number);

/** One save may write the price of several tariffs, and that of the way back. */
export const savePrice = action<Values>('precioTarifa', (call) => {
  const { method, query, store } = call;
  const prices = store.table('preciosTarifa');
  const stored = query['id'] ? seenRow(call, prices, query['id']) : undefined;
  if (method === 'GET') return call.answer('preciosTarifa', stored ?? seenRow(call, prices, 0));
  if (method === 'DELETE') {
    if (!stored) throw notFound();
    // With `permutar` the way back goes too. Each tariff is searched by route, and one that has no
    // such price is passed over.
    const ways = query['permutar'] ? [stored, swapped(stored)] : [stored];
    for (const idTarifa of tariffsOf(call as Call<never>, stored)) {
      for (const way of ways) {
        const price = samePrice(store, way, idTarifa);
        if (price) deleteRow(call, prices, price.idreg);
      }
    }
    return { idreg: stored.idreg };
  }
  // An `idreg` in the body is ignored; the query or the route decides which record is written.
  const { permutar, idreg: _idreg, ...price } = call.body;
  const [first, ...others] = tariffsOf(call as Call<never>, price);
  // A new price for the same way takes the old one's place.
  const idreg = (stored ?? samePrice(store, price, first))?.idreg;
  const row = call.save('preciosTarifa', { ...price, idTarifa: first, idreg });
  // Looks the route up at the time of writing, so a way whose two ends are the same finds the
  // price just saved and does not add a twin.
  const copy = (way: Values, idTarifa: number) =>
    call.save('preciosTarifa', { ...way, idTarifa, idreg: samePrice(store, way, idTarifa)?.idreg });
  // The copies start from the saved row without its id and times, which belong to that one record.
  const { idreg: _own, created: _created, updated: _updated, ...plain } = row as Values;
  for (const idTarifa of others) copy(plain, idTarifa);
  // For tariffs 3 and 5 this makes four prices in all: there in 3 and 5, then back in 3 and 5.
  if (permutar) for (const idTarifa of [first, ...others]) copy(swapped(plain), idTarifa);
  return call.answer('preciosTarifa', row);
});
