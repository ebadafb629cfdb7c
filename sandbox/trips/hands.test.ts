/*
 * Plays trips that pass between three fleets and checks who may act on them at each point. Before
 * each test the offices of fleets 1, 2 and 3 sign in under their number, and a client's session
 * books. The helpers send a trip's latest answer back with one change, so each step has to work on
 * what the former one returned. Refusals are checked by their `api_code`, successes by the trip's
 * fleets, prices and commissions.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { stringifyRelations } from '../../core/entity/relations.ts';
import { servicioDetailRelations } from '../../app/servicios/relations.ts';
import { type Loose, sandboxWith } from '../testing.ts';

const WHOLE = `rel=${stringifyRelations(servicioDetailRelations)}`;
const { store, send, signIn } = await sandboxWith(['cliente'], { rows: 200 });

const rows = (plural: string) => store.table(plural).all();

/** Each fleet's office, named by the fleet's number. */
beforeEach(async () => {
  for (const idFlota of [1, 2, 3]) {
    const office = store
      .table('users')
      .by('idAbstractRole', 5)
      .find((user) => {
        // A user is tied to a fleet only by way of the worker's row and that worker's company.
        const [worker] = store.table('proveedores').by('idUser', user.idreg);
        return store.table('empresas').get(worker?.['idEmpresa'])?.['idFlota'] === idFlota;
      })!;
    const email = idFlota === 1 ? 'flota@quendra.test' : `oficina-${idFlota}@quendra.test`;
    const ready = { email, validated: 3, permanentTrusted: 1, banned: null };
    // The first fleet's office is used as it stands; the others get a known email and an account
    // that is ready to sign in.
    if (idFlota > 1) store.table('users').change(office.idreg, ready);
    await signIn(String(idFlota), email);
  }
});

function book(vehicles = 1): Promise<Loose> {
  const [from, to] = rows('ubicaciones');
  return send('cliente', 'POST', `servicio?${WHOLE}`, {
    tipo: 1,
    estado: 0,
    idCliente: 1,
    recogida: '2031-05-06 10:00',
    numVehiculos: vehicles,
    recogidaIdUbicacion: from.idreg,
    destinoIdUbicacion: to.idreg,
    prestaciones: Array.from({ length: vehicles }, (_, index) => ({
      idreg: 'new',
      numVehiculo: index + 1,
      tipoPasajero: 0,
      importe: 0,
      tipoImporte: 1,
    })),
  });
}

/**
 * Sends one vehicle alone, the one at `index`, with `changes` laid over it. `more` goes into the
 * query, for instance the fleets that shall receive the trip.
 */
const act = (who: number | string, name: string, trip: Loose, more = '', index = 0, changes: object = {}) =>
  send(String(who), 'PUT', `servicios.${name}?id=${trip.idreg}${more}&${WHOLE}`, {
    idreg: trip.idreg,
    prestaciones: [{ ...trip.prestaciones[index], ...changes }],
  });

const driverOf = (idFlota: number) => {
  const company = rows('empresas').find((one) => one['idFlota'] === idFlota && one['tipo'] === 4)!;
  return rows('proveedores').find(
    (one) => one['esConductor'] && one['idVehiculo'] && one['idEmpresa'] === company.idreg,
  )!.idreg;
};
/**
 * The links hang on the trip, not on the vehicle, so they are filtered by the vehicle's `idreg`;
 * two vehicles of one trip can be with different fleets.
 */
const fleets = (trip: Loose, index = 0) =>
  trip.flotasAsignadas
    .filter((link: Loose) => link.idPrestacion === trip.prestaciones[index].idreg)
    .map((link: Loose) => link.idFlota);

test('through three fleets: whoever has the trip acts, and what they get adds up to the cent', async () => {
  let trip = await act(1, 'confirmar', await book());
  assert.match((await act(1, 'derivar', trip, '&flotasReceptoras=1')).message, /ya tiene/);
  trip = await act(1, 'derivar', trip, '&flotasReceptoras=2');
  // Handing it on sets the confirmed trip back to 0: the receiving fleet has to confirm it for
  // itself.
  assert.deepEqual([fleets(trip), trip.estado], [[2], 0]);
  // The giver sees it, and can do nothing.
  assert.equal((await send('1', 'GET', `servicio?id=${trip.idreg}&${WHOLE}`)).idreg, trip.idreg);
  // Fleet 1 still reads the trip but gets 480 for each action, even for handing it to a fleet that
  // never had it.
  for (const name of ['confirmar', 'derivar', 'cancelar'])
    assert.equal((await act(1, name, trip, '&flotasReceptoras=3')).api_code, 480, name);

  trip = await act(2, 'confirmar', trip);
  trip = await act(2, 'derivar', trip, '&flotasReceptoras=3');
  assert.deepEqual(
    trip.prestaciones[0].colaboraciones.map((one: Loose) => [one.idFlotaEmisora, one.idFlotaReceptora]),
    [
      [1, 2],
      [2, 3],
    ],
  );
  trip = await act(3, 'confirmar', trip);
  trip = await act(3, 'asignar', trip, '', 0, { idProveedor: driverOf(3) });
  for (const name of ['aceptar', 'iniciar']) trip = await act(3, name, trip);
  trip = await act(3, 'finalizar', trip, '', 0, { importe: 33.33 });

  // Of 33.33, 0.025 is 0.833 and half of that is 0.417, which are rounded to 0.83 and 0.42. Each
  // hand has a row of its own, and both name 3 as the receiver.
  const owed = rows('comisiones').filter((one) => one['idPrestacion'] === trip.prestaciones[0].idreg);
  assert.deepEqual(
    owed.map((one) => [one['idEmpresaEmisora'], one['idEmpresaReceptora'], one['total']]),
    [
      [1, 3, 0.83],
      [2, 3, 0.42],
    ],
  );
  // Each fleet reads the same chain, whichever hand it opens.
  const [first, second] = trip.prestaciones[0].colaboraciones;
  const chain = (who: number, id: number) => send(String(who), 'GET', `colaboracion?id=${id}&rel=`);
  // Fleets 1 and 3 open different links and must get equal lists; fleet 2's list is then compared
  // with the expected levels and rates.
  const [one, two, three] = await Promise.all([
    chain(1, first.idreg),
    chain(2, second.idreg),
    chain(3, second.idreg),
  ]);
  assert.deepEqual(one.colaboraciones, three.colaboraciones);
  assert.deepEqual(
    two.colaboraciones.map((link: Loose) => [link.nivel, link.flotaEmisora.nombre, link.comisionFlotante]),
    [
      [1, 'Taxis Palamós', 0.05],
      [2, 'Taxis Palafrugell', 0.025],
    ],
  );
});

test('a released vehicle is that fleet’s which confirms it, and of two each office has its own', async () => {
  let trip = await book(2);
  // Each vehicle is confirmed by itself, so that one can be released while the other stays with
  // fleet 1.
  for (const index of [0, 1]) trip = await act(1, 'confirmar', trip, '', index);
  trip = await act(1, 'liberar', trip, '', 1);
  // A released vehicle is offered to several fleets at once, but not to the one that let it go.
  // The first to confirm it is then its only fleet.
  assert.ok(fleets(trip, 1).length > 1 && !fleets(trip, 1).includes(1));
  trip = await act(2, 'confirmar', trip, '', 1);
  assert.deepEqual([fleets(trip), fleets(trip, 1)], [[1], [2]]);
  // Fleet 3 has no vehicle in this trip any more and gets 404, as if there were no such trip.
  // Fleets 1 and 2 each have one, so for the other's vehicle they get 480.
  assert.equal((await act(3, 'asignar', trip, '', 1)).api_code, 404);
  assert.equal((await act(2, 'asignar', trip, '', 0, { idProveedor: driverOf(2) })).api_code, 480);
  assert.equal((await act(1, 'asignar', trip, '', 1, { idProveedor: driverOf(1) })).api_code, 480);
  // The whole trip is its client's own fleet's to cancel and to change.
  for (const name of ['cancelar', 'edit.changeCliente', 'cambiarTipo'])
    assert.equal((await act(2, name, trip)).api_code, 480, name);
  const [first, second] = trip.prestaciones;
  const save = (who: string, ...prestaciones: Loose[]) =>
    send(who, 'PUT', `servicio?id=${trip.idreg}&${WHOLE}`, { idreg: trip.idreg, prestaciones });
  // Fleet 2 saves the whole list each time. Sending the other fleet's vehicle with its `idreg`
  // negated gives 484, changing its price gives 483, and leaving it untouched lets the change to
  // fleet 2's own vehicle through.
  assert.equal((await save('2', { idreg: -first.idreg }, second)).api_code, 484);
  assert.equal((await save('2', { ...first, importe: 3 }, second)).api_code, 483);
  assert.equal((await save('2', first, { ...second, importe: 3 })).prestaciones[1].importe, 3);
  // Fleet 1 may still cancel the whole trip, although the second vehicle is now with fleet 2; 10
  // is a cancellation by the staff.
  assert.equal((await act(1, 'cancelar', trip)).estado, 10);
});
