/*
 * Plays the life of trips against one running sandbox: booking, assigning, driving, paying,
 * cancelling, quotes, coupons, offers and printed files. Requests go through `send` under a role,
 * and `book` and `act` wrap the two most frequent ones, while `row` and `store` look behind the
 * answers or put a row into a state that would take many steps to reach. The tests share a single
 * store and run one after another, so that rows added or changed by one are still there for the
 * next.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inflateRawSync } from 'node:zlib';
import { stringifyRelations } from '../../core/entity/relations.ts';
import { prestacionesListRelations, servicioDetailRelations } from '../../app/servicios/relations.ts';
import { type Loose, sandboxWith } from '../testing.ts';

const WHOLE = `rel=${stringifyRelations(servicioDetailRelations)}`;
const LIST = `rel=${stringifyRelations(prestacionesListRelations)}&groupBy=prestaciones`;

const { store, send, connect, url } = await sandboxWith(
  ['operador', 'flota', 'cliente', 'conductor', 'super'],
  {
    rows: 200,
  },
);

/**
 * Gives the first row that fits, read anew at each call. The result is undefined when none fits,
 * though the type doesn't say so.
 */
const row = (plural: string, fits: (one: Loose) => boolean): Loose => store.table(plural).all().find(fits);

/** A booking of the sample client, as the booking screen sends it. */
function book(more: object = {}) {
  // The first two places of the table serve as pick-up and destination, so a test that depends on
  // the town passes its own `recogidaIdUbicacion`.
  const [from, to] = store.table('ubicaciones').all();
  const recogida = '2031-05-06 10:00';
  // The state 8 sent here must not count: the first test expects the new trip at 0. `more` is
  // spread last and so replaces whole fields, `prestaciones` included.
  return send('cliente', 'POST', `servicio?${WHOLE}`, {
    tipo: 1,
    estado: 8,
    idCliente: 1,
    recogida,
    numVehiculos: 1,
    recogidaIdUbicacion: from.idreg,
    destinoIdUbicacion: to.idreg,
    prestaciones: [{ idreg: 'new', numVehiculo: 1, tipoPasajero: 0, importe: 0, tipoImporte: 1 }],
    ...more,
  });
}

/**
 * Sends the first vehicle just as the given trip shows it, with the changes on top. Passing an
 * older trip therefore plays a user with an outdated screen. Further vehicles aren't sent, and a
 * trip with an empty list yields one object holding nothing but the changes.
 */
const act = (who: string, name: string, trip: Loose, changes: object = {}) =>
  send(who, 'PUT', `${name}?id=${trip.idreg}&${WHOLE}`, {
    idreg: trip.idreg,
    prestaciones: [{ ...trip.prestaciones[0], ...changes }],
  });

/**
 * The trip's own state comes first, then one per vehicle: [1, 9, 1] is a trip at 1 whose first
 * vehicle is at 9 and second at 1.
 */
const states = (trip: Loose) => [trip.estado, ...trip.prestaciones.map((vehicle: Loose) => vehicle.estado)];

test('a trip goes from the request to the payment, and everybody in the room hears each step', async () => {
  const booked = await book();
  assert.deepEqual(states(booked), [0, 0]);
  assert.equal(booked.puedeProgramarVuelta, true);
  assert.deepEqual(
    booked.flotasAsignadas.map((link: Loose) => link.idFlota),
    [1],
  );

  const socket = await connect('flota');
  const heard: Loose[] = [];
  socket.on('rowAction', ({ entity, data }) => entity === 'servicios' && heard.push(...data));
  // Waits for the acknowledgement before anything is done to the trip, or the first steps could be
  // told before the room is joined.
  await new Promise((resolve) => socket.emit('subscribeRowAction', 'servicios', resolve));

  // The steps below are sent as `conductor`, so the trip has to be given to the driver row of that
  // user, number 6.
  const driver = row('proveedores', (one) => one.idUser === 6);
  let trip = await act('flota', 'servicios.confirmar', booked);
  trip = await act('flota', 'servicios.asignar', trip, { idProveedor: driver.idreg });
  assert.equal(trip.prestaciones[0].proveedor.user.nombre, 'Conrad');
  // The order matters, and each answer becomes the input of the next step, because `act` sends
  // back the vehicle that it was given.
  for (const step of ['aceptar', 'enCamino', 'llegando', 'esperando', 'iniciar', 'finalizar']) {
    trip = await act('conductor', `servicios.${step}`, trip);
    assert.equal(trip.message, undefined, step);
    if (step === 'llegando') {
      // The newest entry is the last one, and it has to belong to the vehicle that has just
      // reported `llegando`.
      const [arrival] = (await send('flota', 'GET', 'servicios.llegandoDurations')).slice(-1);
      assert.equal(arrival.idPrestacion, trip.prestaciones[0].idreg);
    }
    // The driver counts as busy, `disponible` 3, from `enCamino` up to `iniciar`. Having accepted
    // doesn't make him busy yet, and finishing frees him.
    const busy = row('proveedores', (one) => one.idreg === driver.idreg).disponible === 3;
    assert.equal(busy, !['aceptar', 'finalizar'].includes(step), step);
  }
  assert.ok(trip.prestaciones[0].importe > 0);
  trip = await act('conductor', 'servicios.payment.efectivo', trip);
  assert.deepEqual([trip.prestaciones[0].pagada, trip.prestaciones[0].idPayment], [1, 1]);
  // What was told before this answer has arrived with it.
  await new Promise((resolve) => socket.emit('subscribeRowAction', 'servicios', resolve));
  // One message per action, in order: confirmar 1, asignar 2, the six steps of the driver 3 to 8,
  // and the payment 8 again, since paying leaves the state alone. The booking is absent because it
  // came before the subscription.
  assert.deepEqual(
    heard.map((one) => one.prestaciones[0].estado),
    [1, 2, 3, 4, 5, 6, 7, 8, 8],
  );
  // The rows that are broadcast must bring their relations along, not just the bare columns.
  assert.ok(heard.every((one) => one.cliente.user && one.notifications.length));
});

test('nobody undoes what somebody else did in the meantime', async () => {
  const trip = await act('flota', 'servicios.confirmar', await book());
  // Two drivers that have a car are needed, so that the second assignment can fail for no other
  // reason than the first.
  const [first, second] = store
    .table('proveedores')
    .all()
    .filter((one) => one['esConductor'] && one['idVehiculo']);
  const given = await act('flota', 'servicios.asignar', trip, { idProveedor: first.idreg });
  // Sends the same `trip` as the call before, still without a driver, and so has to meet a
  // conflict instead of replacing the first driver.
  const late = await act('super', 'servicios.asignar', trip, { idProveedor: second.idreg });
  assert.deepEqual(
    [late.http_code, late.message],
    [409, 'No se puede realizar esta acción: la prestación está asignada.'],
  );
  // Neither does a booking that was opened before.
  const saved = await send('super', 'PUT', `servicio?id=${trip.idreg}&${WHOLE}`, {
    ...trip,
    recogidaObservaciones: 'Timbre',
  });
  // The body still said state 1 and no driver. Just the remark may get through: the states stay at
  // 2, and the driver stays as well.
  assert.deepEqual([...states(saved), saved.recogidaObservaciones], [2, 2, 'Timbre']);
  assert.equal(saved.prestaciones[0].idProveedor, first.idreg);
  // Whoever still sees the first driver there neither takes the next one off nor accepts for them.
  const other = await act('flota', 'servicios.asignar', given, { idProveedor: second.idreg });
  assert.equal(other.prestaciones[0].idProveedor, second.idreg);
  for (const name of ['servicios.desasignar', 'servicios.aceptar'])
    assert.equal((await act('super', name, given)).http_code, 409);
});

test('what is on an invoice keeps its price, is paid with it and stays', async () => {
  // Finished, on an invoice and not yet paid: a vehicle already paid could be refused for that
  // reason instead, and the test would prove less.
  const billed = store
    .table('prestaciones')
    .all()
    .find((one) => one['idDetalleFactura'] && !one['pagada'] && one['estado'] === 8)!;
  const id = billed['idServicio'];
  const prestaciones = [{ idreg: billed.idreg, importe: 999 }];
  // Saving the trip, editing the price, taking cash and deleting are four separate ways to the
  // same row, and each has to refuse by itself.
  for (const [method, path] of [
    ['PUT', 'servicio'],
    ['PUT', 'servicios.edit.importe'],
    ['PUT', 'servicios.payment.efectivo'],
    ['DELETE', 'servicio'],
  ])
    assert.equal((await send('super', method, `${path}?id=${id}`, { prestaciones })).api_code, 409, path);
  assert.deepEqual(store.table('prestaciones').get(billed.idreg), billed);
  // All else of the trip can be put right.
  const noted = {
    recogidaObservaciones: 'Timbre',
    prestaciones: [{ ...prestaciones[0], importe: billed['importe'] }],
  };
  // The body repeats the billed price. An amount that is sent but unchanged must not count as an
  // attempt to change it, or a screen that sends the whole trip couldn't save a remark.
  assert.equal((await send('super', 'PUT', `servicio?id=${id}`, noted)).recogidaObservaciones, 'Timbre');
});

test('what the driver was paid stays paid, whatever becomes of the page at the bank', async () => {
  const trip = await book();
  const [vehicle] = trip.prestaciones;
  // Written straight into the store to skip the steps of the drive; what matters here is a
  // finished vehicle with a price.
  store.table('prestaciones').change(vehicle.idreg, { estado: 8, importe: 20 });
  const { token } = row('sessions', ({ idUser }) => idUser === 5);
  // Called with `fetch` because the token travels in the address here. Redirects stay unfollowed,
  // so `status` is that of the payment address and not of the page behind it. An empty outcome
  // opens the payment, the others answer it.
  const bank = (outcome = '') =>
    fetch(
      `${url}/api/servicios.payment.redsys?id=${trip.idreg}&idprs=${vehicle.idreg}&idgc=1&token=${token}&outcome=${outcome}`,
      { redirect: 'manual' },
    );
  // Reads the row anew each time, so that it shows what the last request left behind.
  const paid = () => {
    const { pagada, idPayment } = row('prestaciones', ({ idreg }) => idreg === vehicle.idreg);
    return [pagada, idPayment];
  };
  await bank();
  // Opening the page already marks the vehicle, with 2 and not 1. The cash that follows arrives
  // while this payment is still open, hence `forzarPago`.
  assert.equal(paid()[0], 2);
  const cash = { idreg: trip.idreg, prestaciones: [{ idreg: vehicle.idreg }] };
  await send('flota', 'PUT', `servicios.payment.efectivo?id=${trip.idreg}&forzarPago=1`, cash);
  // Refusing, paying and opening the page again all come too late: each gets 409, and the cash
  // payment stays as [1, 1].
  for (const outcome of ['refuse', 'pay', '']) {
    assert.equal((await bank(outcome)).status, 409);
    assert.deepEqual(paid(), [1, 1], outcome);
  }
});

test('a client of no fleet can order wherever one serves, and a new fleet offers what is asked for', async () => {
  const client = store.table('clientes').add({ idUser: 5 });
  const town = row('poblaciones', (one) => one.locality === 'Tossa de Mar');
  const from = row('ubicaciones', (one) => one.idPoblacion === town.idreg);
  // The client has no fleet to go to, so the place decides: for a pick-up in Tossa de Mar the
  // sample data leads to fleet 4, not to fleet 1 as in an ordinary booking.
  const trip = await book({ tipo: 2, idCliente: client.idreg, recogidaIdUbicacion: from.idreg });
  assert.deepEqual(
    trip.flotasAsignadas.map((link: Loose) => link.idFlota),
    [4],
  );
  const fleet = await send('super', 'POST', 'flota', { nombre: 'Taxis Begur' });
  const seat = row('atributos', (one) => one.attrName === 'sillaInfantil');
  // Nothing but a name was sent for the fleet, so the link to the child seat must have been made
  // along with it.
  assert.ok(
    store
      .table('flotasAtributos')
      .by('idFlota', fleet.idreg)
      .some((one) => one['idAtributo'] === seat.idreg),
  );
});

test("a driver's order has to be answered, and is settled once it was or nobody wants him any more", async () => {
  const { idreg: idProveedor } = row('proveedores', (one) => one.idUser === 6);
  // Reads the driver's notifications as he gets them and keeps those of type 4 for one trip.
  // Filtering by trip is needed because orders of earlier rounds stay in the list.
  const orders = async (idServicio: number): Promise<Loose[]> => {
    const rel = 'notified{idNotified},[notification{idNotification}]';
    const all: Loose[] = await send('conductor', 'GET', `notifiedUsers?rel=${rel}`);
    const own = all.filter(({ notified: { notification: one } }) => one.idServicio === idServicio);
    return own.map(({ notified }) => notified).filter((one) => one.notification.idNotificationType === 4);
  };
  // The driver can answer in two ways, and the office can make an answer pointless in two. Each
  // round takes a new booking, since the one before is used up.
  for (const [who, step] of [
    ['conductor', 'aceptar'],
    ['conductor', 'rechazar'],
    ['flota', 'desasignar'],
    ['flota', 'cancelar'],
  ]) {
    const trip = await act('flota', 'servicios.confirmar', await book());
    const assigned = await act('flota', 'servicios.asignar', trip, { idProveedor });
    const [order] = await orders(trip.idreg);
    // Checked before the step too: without the null here, an order that was settled from the start
    // would pass.
    assert.deepEqual([order.needToSolve, order.attended], [3, null], step);
    await act(who, `servicios.${step}`, assigned);
    assert.ok((await orders(trip.idreg))[0].attended, step);
  }
});

test('a telephone number leads to the passenger whom the asker sees, also to one of nobody', async () => {
  // People without a client are the ones in question: their fleet is all that says who may see
  // them.
  const callers = store
    .table('personas')
    .all()
    .filter((one) => !one['idCliente']);
  const [own, foreign] = [1, 2].map((fleet) => callers.find((one) => one['idFlota'] === fleet) as Loose);
  // A null client goes into the address as the word `null`. An answer without a person gives
  // undefined, which is what the comparisons below expect.
  const find = async (who: string, telefono: string, idCliente: unknown = null) =>
    (await send(who, 'GET', `findPasajeroCliente?idCliente=${idCliente}&telefono=${telefono}&idPasajero=new`))
      ?.idreg;
  assert.deepEqual(
    [
      await find('flota', own.telefono),
      await find('flota', foreign.telefono),
      await find('cliente', own.telefono),
    ],
    [own.idreg, undefined, undefined],
  );
  // Even `super`, who sees everybody, finds nobody here: asking for client 1 leaves out a person
  // who belongs to no client.
  assert.equal(await find('super', own.telefono, 1), undefined);
});

test('each role sees its own trips, vehicles without known passengers included', async () => {
  const seen = async (who: string): Promise<Loose[]> => send(who, 'GET', `pasajeros?${LIST}`);
  const [all, own, fleet] = await Promise.all(['super', 'cliente', 'flota'].map(seen));
  // The list has one entry per vehicle, so its length must equal the size of the table. A vehicle
  // dropped for lack of passengers would show up as a difference.
  assert.equal(all.length, store.table('prestaciones').all().length);
  assert.ok(all.some((one) => one.pasajeros.length === 1 && one.pasajeros[0].persona.nombre));
  assert.ok(own.length && own.every((one) => one.servicio.idCliente === 1));
  // Both comparisons are strict, so a fleet that saw too little or simply everything would fail.
  assert.ok(fleet.length > own.length && fleet.length < all.length);
  const { idreg: driver } = row('proveedores', (one) => one.idUser === 6);
  // A trip of the same fleet but of another driver: the office sees it, while for this driver it
  // must not exist, hence 404 and not 409.
  const colleague = fleet.find((one) => one.idProveedor && one.idProveedor !== driver);
  const taken = { idreg: colleague.idServicio, prestaciones: [{ idreg: colleague.idreg }] };
  assert.equal((await act('conductor', 'servicios.enCamino', taken)).api_code, 404);
  const other = all.find((one) => one.servicio.idCliente !== 1);
  assert.equal(
    (await act('cliente', 'servicios.cancelar', { idreg: other.idServicio, prestaciones: [] })).api_code,
    404,
  );
});

test('a cancelled trip keeps what was agreed, and can be brought back', async () => {
  const booked = await act('flota', 'servicios.edit.importe', await book(), { importe: 57.5 });
  const trip = await act('flota', 'servicios.confirmar', booked);
  const cancelled = await act('flota', 'servicios.cancelar', trip, { importe: 4.5 });
  // The trip goes to 10 and its vehicle to 9, with the price given at cancelling, 4.5, in place of
  // 57.5. A request that the client calls off before it is confirmed ends at 9 for both.
  assert.deepEqual([...states(cancelled), cancelled.prestaciones[0].importe], [10, 9, 4.5]);
  assert.deepEqual(states(await act('cliente', 'servicios.cancelar', await book())), [9, 9]);
  // The way back goes along with the way there, of which nothing more is said.
  const { idreg } = await act('flota', 'servicios.edit.importe', await book(), { importe: 57.5 });
  const along = await send('flota', 'PUT', `servicios.cancelar?id=${idreg}&${WHOLE}`, { idreg });
  // Without vehicles in the body there is no price for the cancelling, and the agreed 57.5 must
  // not be charged instead.
  assert.equal(along.prestaciones[0].importe, 0);
  // Nobody comes at another hour to what is off.
  const later = { idreg: trip.idreg, recogida: '2031-05-07 10:00' };
  const moved = await send('flota', 'PUT', `servicios.edit.recogida?id=${trip.idreg}&${WHOLE}`, later);
  assert.equal(moved.api_code, 409);
  const body = { idreg: trip.idreg, estado: 1 };
  const back = await send('super', 'PUT', `servicios.edit.estado?id=${trip.idreg}&${WHOLE}`, body);
  // The agreed 57.5 has to return, not the 4.5 of the cancelling, so it must be kept somewhere
  // while the trip is off.
  assert.deepEqual([...states(back), back.prestaciones[0].importe], [1, 1, 57.5]);
  // A taxi that was called off before stays so.
  const taxi = { idreg: 'new', tipoPasajero: 0, importe: 0, tipoImporte: 1 };
  const two = await book({
    numVehiculos: 2,
    prestaciones: [1, 2].map((numVehiculo) => ({ ...taxi, numVehiculo })),
  });
  // The inner call confirms, the outer one calls off the first vehicle alone, as `act` sends no
  // other. Cancelling the trip afterwards takes the second one along.
  const one = await act('flota', 'servicios.anular', await act('flota', 'servicios.confirmar', two));
  await act('flota', 'servicios.cancelar', one);
  const url = `servicios.edit.estado?id=${two.idreg}&${WHOLE}`;
  // Bringing the trip back revives the second vehicle only; the first was at 9 before the trip was
  // cancelled and stays there.
  assert.deepEqual(states(await send('super', 'PUT', url, { idreg: two.idreg, estado: 1 })), [1, 9, 1]);
});

test('who opens a booking of a company with a tariff is asked for the price that it has', async () => {
  const isByTariff = (one: Loose) => one.tipoImporte === 3 && one.importe > 0;
  // A price above zero is needed, as a tariff that wasn't found could also give 0 and pass
  // unnoticed.
  const { idServicio, importe } = row('prestaciones', isByTariff);
  const trip = await send('super', 'GET', `servicio?id=${idServicio}&${WHOLE}`);
  // The trip goes back exactly as it was read, so the calculation has to arrive at the price
  // already stored.
  const { prestaciones } = await send('super', 'POST', 'servicios.validateFecha', trip);
  assert.equal(prestaciones[0].importe, importe);
});

test('a quote is made, issued and refused, and a second one accepted', async () => {
  // What it costs isn't for the client to say.
  const prestaciones = [{ idreg: 'new', numVehiculo: 1, tipoPasajero: 0, importe: 1, tipoImporte: 4 }];
  const booked = await book({ prestaciones });
  // The client sent 1 and the answer says 0: the amount is dropped, and the office sets it in the
  // next step.
  assert.equal(booked.prestaciones[0].importe, 0);
  const priced = await act('flota', 'servicios.edit.importe', booked, { importe: 80 });
  const trip = await act('flota', 'servicios.presupuestar', priced);
  let { presupuesto } = trip.prestaciones[0].detallePresupuesto;
  assert.deepEqual([presupuesto.estado, presupuesto.importeTotal], [0, 80]);
  // Reads `presupuesto` at the time of the call. Once the variable is replaced below, the same
  // helper acts on the second quote.
  const step = (who: string, name: string, more = '') =>
    send(who, 'PUT', `presupuestos.${name}?id=${presupuesto.idreg}${more}`, {});
  // It reaches the client when it is issued.
  assert.equal((await step('cliente', 'aceptar')).http_code, 404);
  assert.equal((await step('flota', 'emitir', `&idServicio=${trip.idreg}`)).serviciosCount, 1);
  assert.equal((await step('cliente', 'rechazar')).estado, 3);

  // Nobody drives for a price that was refused; the next one is another quote.
  assert.equal((await act('flota', 'servicios.confirmar', trip)).http_code, 409);
  const again = await act('flota', 'servicios.presupuestar', trip);
  const refused = presupuesto.idreg;
  ({ presupuesto } = again.prestaciones[0].detallePresupuesto);
  assert.notEqual(presupuesto.idreg, refused);
  await step('flota', 'emitir');
  // One that was given to another client meanwhile isn't booked by whoever accepts.
  const other = { ...again.prestaciones[0], tipoImporte: 1, importe: 0, idDetallePresupuesto: null };
  const given = { idCliente: 2, idCreador: null, prestaciones: [other] };
  // Moves the trip to client 2 and takes it off the quote, which remains issued to the first
  // client and can still be accepted.
  const changed = await send('flota', 'PUT', `servicios.edit.changeCliente?id=${trip.idreg}&${WHOLE}`, given);
  assert.equal(changed.prestaciones[0].detallePresupuesto, null);
  // Not once it has expired; the office may know better.
  const { vencimiento } = store.table('presupuestos').get(presupuesto.idreg)!;
  // The date is moved into the past and then put back, so that the one difference between the
  // refused and the successful attempt is the expiry.
  store.table('presupuestos').change(presupuesto.idreg, { vencimiento: '2020-01-01 10:00:00' });
  assert.equal((await step('cliente', 'aceptar')).http_code, 409);
  store.table('presupuestos').change(presupuesto.idreg, { vencimiento });
  assert.equal((await step('cliente', 'aceptar')).estado, 2);
  const [{ estado, importe }] = (await send('flota', 'GET', `servicio?id=${trip.idreg}&${WHOLE}`))
    .prestaciones;
  // Accepting brought the quote to 2, but the trip that left it keeps state 0 and price 0.
  // Otherwise client 2 would be booked by somebody else's consent.
  assert.deepEqual([estado, importe], [0, 0]);
});

test('a driver is offered what his taxi has seats for', async () => {
  const { idVehiculo } = row('proveedores', (one) => one.idUser === 6);
  const { idAtributosVehiculo } = row('vehiculos', (one) => one.idreg === idVehiculo);
  // The seats hang on the car's attributes, so the way leads from the driver to his car and from
  // there to that row.
  const plazas = Number(row('atributosVehiculo', (one) => one.idreg === idAtributosVehiculo).plazas);
  const isSeen = async (seats: number) => {
    const vehicle = { idreg: 'new', numVehiculo: 1, tipoPasajero: 0, importe: 0, tipoImporte: 1 };
    const needs = { idRequisitosVehiculo: 'new', requisitosVehiculo: { idreg: 'new', plazas: seats } };
    const { idreg } = await book({ prestaciones: [{ ...vehicle, ...needs }] });
    // A refusal has no `idreg`, so the comparison gives false without looking at the error.
    return (await send('conductor', 'GET', `servicio?id=${idreg}&${WHOLE}`)).idreg === idreg;
  };
  // For a taxi with 6 seats this asks for 4, 6 and 7: the exact number still fits, one more
  // doesn't. `Promise.all` keeps the order of the answers.
  assert.deepEqual(await Promise.all([plazas - 2, plazas, plazas + 1].map(isSeen)), [true, true, false]);
});

test('a booking takes the coupons that it names, and leaves the others', async () => {
  const places = store.table('ubicaciones').all().slice(0, 2);
  const [recogidaIdUbicacion, destinoIdUbicacion] = places.map(({ idreg }) => idreg);
  const asked = { tipo: 1, idreg: 'new', idCliente: 1, recogida: '2031-05-06 10:00', prestaciones: [] };
  const offer = (who = 'cliente') =>
    send(who, 'POST', 'servicios.validateFecha', { ...asked, recogidaIdUbicacion, destinoIdUbicacion });
  const { cuponesUsers } = await offer();
  // The first coupon is tied to the booking by 'new', the word that stands for a row not yet
  // saved; the others go along with null and must stay available.
  const [taken, ...others] = cuponesUsers.map((one: Loose, at: number) => ({
    ...one,
    idServicio: at ? null : 'new',
  }));
  const trip = await book({ cuponesUsers: [taken, ...others] });
  assert.deepEqual(
    trip.cuponesUsers.map((one: Loose) => one.idreg),
    [taken.idreg],
  );
  // Asking again for an equal trip has to offer the others in the same order, without the one
  // taken.
  assert.deepEqual(
    (await offer()).cuponesUsers.map((one: Loose) => one.idreg),
    others.map((one: Loose) => one.idreg),
  );
  // They are the client's, also when the trip has gone to another one: unless that was paid.
  const given = { ...trip, idCliente: 2, cuponesUsers: [{ ...taken, idServicio: null }] };
  const give = () => send('flota', 'PUT', `servicios.edit.changeCliente?id=${trip.idreg}&${WHOLE}`, given);
  const [{ idreg: vehicle }] = trip.prestaciones;
  // The same request is made twice and the payment is the only difference: paid, it is refused;
  // unpaid, it passes and the coupon leaves the trip.
  store.table('prestaciones').change(vehicle, { pagada: 1 });
  assert.equal((await give()).api_code, 409);
  store.table('prestaciones').change(vehicle, { pagada: 0 });
  assert.deepEqual((await give()).cuponesUsers, []);
  // Whoever books for the client chooses among the client's.
  await offer('flota');
  const held = await send('flota', 'GET', 'cuponesUsers?idServicio=new');
  // One single owner may appear, the client. An empty list would fail as well, because the
  // expected set has a member.
  assert.deepEqual(new Set(held.map((one: Loose) => one.idUser)), new Set([taken.idUser]));
});

test('files have real contents', async () => {
  const sheet = await send('super', 'POST', 'servicios.exportarExcel', ['servicio.estado', '=', 8]);
  const bytes = Buffer.from(sheet.base64, 'base64');
  // A workbook is a ZIP archive, so the sheet has to be unpacked first. The first occurrence of
  // the name is the one in the entry's own header, as the central directory comes at the end.
  const name = bytes.indexOf('xl/worksheets/sheet1.xml');
  // In a local ZIP header the name begins at byte 30 and the compressed size stands at byte 18,
  // which is 12 before it. This needs a size written in the header and no extra field after the
  // name, since the data is read from there.
  const size = bytes.readUInt32LE(name - 12);
  const start = name + 'xl/worksheets/sheet1.xml'.length;
  const text = inflateRawSync(bytes.subarray(start, start + size)).toString();
  const done = store.table('servicios').by('estado', 8).length;
  // Splitting gives one piece more than there are rows, and one row is the heading: 3 rows make 4
  // pieces and 2 trips. The state words show that the filter was applied.
  assert.ok(
    text.split('<row ').length - 2 >= done && text.includes('Realizado') && !text.includes('Pendiente'),
  );

  const vehicle = row('prestaciones', (one) => one.pagada === 1 && one.idVehiculo);
  const body = { email: null, servicio: { idreg: vehicle.idServicio }, prestacion: vehicle };
  const ticket = await send('super', 'POST', 'servicios.imprimirTicket', body);
  // Latin-1 maps each byte to one character, so the binary file can be searched as text. The
  // string in brackets is the document title, which carries trip and vehicle number.
  const paper = Buffer.from(ticket.base64, 'base64').toString('latin1');
  assert.ok(
    paper.startsWith('%PDF-') && paper.includes(`(Servicio ${vehicle.idServicio}-${vehicle.numVehiculo})`),
  );
});

test('another car or a ban is true for whoever waits for the taxi, and an address moves no trip', async () => {
  const driver = row('proveedores', (one) => one.idUser === 6);
  const trip = await act('flota', 'servicios.confirmar', await book());
  const assigned = await act('flota', 'servicios.asignar', trip, { idProveedor: driver.idreg });
  const other = row('vehiculos', (one) => one.idreg !== driver.idVehiculo);
  await send('super', 'PUT', `proveedor?id=${driver.idreg}`, { idVehiculo: other.idreg });
  const vehicle = () => row('prestaciones', (one) => one.idreg === assigned.prestaciones[0].idreg);
  // The change was made to the driver, yet the vehicle of the open trip has to follow, or the
  // passenger would look out for the wrong car.
  assert.equal(vehicle().idVehiculo, other.idreg);
  // Puts the driver on duty first, so that the 1 read after the ban can come from nothing but the
  // ban.
  await send('super', 'PUT', `estadoConductor?id=${driver.idreg}`, { fueraServicio: 0, disponible: 1 });
  await send('super', 'PUT', 'user?id=6', { banned: '2031-01-01', bannedReason: 'Trato incorrecto' });
  assert.equal(row('proveedores', (one) => one.idreg === driver.idreg).fueraServicio, 1);

  const home = row('direcciones', (one) => one.idCliente === 1);
  const place = row('ubicaciones', (one) => one.idreg === home.idUbicacion);
  const moved = { idUbicacion: 'new', ubicacion: { direccion: 'Carrer Nou, 3', lat: 41.85, lng: 3.12 } };
  const saved = await send('cliente', 'PUT', `direccion?id=${home.idreg}&rel=ubicacion`, moved);
  // Trips refer to places by id. The new address must therefore get a row of its own, and the old
  // place stay as it was, or past trips would end somewhere else.
  assert.notEqual(saved.idUbicacion, place.idreg);
  assert.deepEqual(
    row('ubicaciones', (one) => one.idreg === place.idreg),
    place,
  );
});

test('an office finds only the clients whom its fleet may serve', async () => {
  const found: Loose[] = await send('flota', 'POST', 'search/clientes?fields=idreg,idEmpresa', [
    'deleted',
    'is',
    null,
  ]);
  // Clients without a company are passed over; what remains are those whose company belongs to
  // another fleet than 1.
  const ofOthers = found.filter(({ idEmpresa }) => {
    const company = idEmpresa && row('empresas', (one) => one.idreg === idEmpresa);
    return company && company.idFlota !== 1;
  });
  const shared = new Set(
    store
      .table('referidosFlotas')
      .by('idFlota', 1)
      .map((link) => link['idReferido']),
  );
  assert.ok(found.length > 20);
  // A client of another fleet's company may be found only if his `idReferido` is linked to fleet
  // 1.
  for (const { idreg } of ofOthers)
    assert.ok(shared.has(row('clientes', (one) => one.idreg === idreg).idReferido));
});

test('what a fleet rules out is refused at the address, and to whoever wants a taxi at once', async () => {
  const places = store.table('ubicaciones').all();
  const inTown = (name: string) => {
    const town = row('poblaciones', (one) => one.locality === name);
    return places.find((one) => one['idPoblacion'] === town.idreg)!;
  };
  // One town that fleet 1 serves and one that it doesn't; both must have a place in the sample
  // data.
  const [home, away] = [inTown('Palamós'), inTown('Barcelona')];
  const check = (place: Loose, tipo = 1) =>
    send('cliente', 'POST', 'servicios.validateDireccion', {
      step: 'recogida',
      seleccion: 0,
      servicio: { idreg: 'new', idCliente: 1, tipo },
      direccion: { ubicacion: place },
    });
  assert.equal((await check(home)).valid, true);
  assert.match((await check(away)).message, /no recoge en esta población/);
  const taxi = { tipo: 2, recogidaIdUbicacion: home.idreg };
  // Booked once before the rule exists, which shows that the refusal further down is due to the
  // rule and not to the place.
  assert.equal((await book(taxi)).estado, 0);
  // The rule stays in the store, so bookings of client 1 from this town are refused from here on,
  // also in tests added below.
  store.table('zonasReglas').add({ idFlota: 1, efecto: 0, idPoblacionRecogida: home['idPoblacion'] });
  for (const answer of [await check(home), await book(taxi)])
    assert.match(answer.message, /no acepta servicios en esta zona/);
});

test('a client chooses among the offers that were sent, until the booking has its answer', async () => {
  const trip = await book();
  // Put into the store without being sent, a state in which the client must neither see nor accept
  // it.
  const offer = store.table('ofertas').add({ idServicio: trip.idreg, fecha: '2031-05-06 11:00' });
  const seen = async () =>
    (await send('cliente', 'GET', `servicio?id=${trip.idreg}&${WHOLE}`)).ofertas.length;
  const accept = () =>
    send('cliente', 'PUT', `servicios.aceptarOferta?id=${trip.idreg}&${WHOLE}`, { idOferta: offer.idreg });
  assert.equal(await seen(), 0);
  assert.equal((await accept()).message, 'ofertas.terminadas');
  await act('flota', 'servicios.enviarOfertas', trip);
  assert.equal(await seen(), 1);
  const confirmed = await act('flota', 'servicios.confirmar', trip);
  // The offer was sent and never withdrawn; confirming the trip is enough to hide it and close it.
  assert.deepEqual([await seen(), (await accept()).message], [0, 'ofertas.terminadas']);
  const again = await send('cliente', 'GET', `servicio?id=${trip.idreg}&${WHOLE}`);
  // The late attempt must leave no trace: the pick-up is still that of the confirmed trip and not
  // the 11:00 of the offer.
  assert.deepEqual([again.estado, again.recogida], [1, confirmed.recogida]);
});
