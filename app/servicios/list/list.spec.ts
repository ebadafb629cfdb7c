/*
 * Checks the rules of the trip list by calling its plain functions and `TripsCache` directly,
 * without a component or a server. Most tests begin with `sampleTrip`, which `rowsOf` turns into
 * one row for each vehicle; those rows then go through the cache, the filters, the counts or the
 * groups. Time is held at `NOW`, or at a variable that a test moves on. Rows are compared by
 * `idreg`, so the numbers expected are those of vehicles, not of trips. One thing outlives its
 * test: `updateBageConfirmados` writes its badges into the imported `tiposServicio`.
 */
import { tiposServicio } from '@core/constants/trips';
import type { ApiSearchClause } from '@core/entity/clauses';
import { drivenBy, inMinutes, NOW, type RoleName, sampleTrip, sampleUser } from '../testing';
import type { PrestacionRow, Servicio } from '../servicio.model';
import {
  type BusquedaServicios,
  busquedaClauses,
  namedSearchClauses,
  phoneSearch,
  restrictSearch,
} from './searches';
import { filterCacheRow, mergeFound, TripsCache } from './cache';
import { resolveIdFlota, parseServicioDetailToPrestacionesList } from './rows';
import { findClosestDay, groupTitle, showLineOfNow } from './groups';
import {
  pendingTrips,
  searchedTipos,
  tipoFilter,
  tiposByDefault,
  toggleTipo,
  updateBageConfirmados,
  validTipos,
  withTipos,
} from './kinds';

/**
 * The rows ask the user which state to show, so the sample user gets that method here. For a
 * `cliente`, states 2, 3 and 4 become 1 and others pass unchanged; for another role 3 stays 3.
 */
const userAs = (role: RoleName) => ({
  ...sampleUser(role),
  reduceEstadoConfirmado: (estado: number) => (role === 'cliente' && [2, 3, 4].includes(estado) ? 1 : estado),
});
const rowsOf = (trip: Servicio, role: RoleName = 'super') =>
  parseServicioDetailToPrestacionesList(trip, userAs(role), NOW);
const ids = (rows: readonly PrestacionRow[]) => rows.map(({ idreg }) => idreg);

describe('a trip as rows', () => {
  it('has one for each vehicle, with the trip inside and nothing that a list never reads', () => {
    const trip = sampleTrip(
      { estado: 3, ofertas: [], route: { data: 'long' } },
      {
        ...drivenBy(),
        proveedor: { idreg: 50, idUser: 5, user: { nombre: 'Laia', apellidos: 'Pons' } },
        importe: 20,
        propina: 0.1,
      },
      {},
      {},
    );
    // A deep copy, because a shallow one would share its nested objects with `trip` and the last
    // comparison would miss a change made inside them.
    const before = structuredClone(trip);
    const rows = rowsOf(trip);
    expect(ids(rows)).toEqual([7, 8, 9]);
    // The tip is a share of the price, not an amount: 20 + 20 × 0.1 = 22.
    expect(rows[0]).toMatchObject({
      total: 22,
      diaRecogida: '2026-07-25',
      proveedor: { user: { nombre_apellidos: 'Laia Pons' } },
    });
    expect(rows[1].proveedor).toBeUndefined();
    for (const name of ['prestaciones', 'ofertas', 'notifications', 'route', 'flotasAsignadas']) {
      expect(rows[0].servicio).not.toHaveProperty(name);
    }
    // The same trip goes to other screens.
    expect(trip).toEqual(before);
  });

  it('shows clients a reduced state, and marks what is not theirs', () => {
    // The real state stays 3 in `estado`; what this client is to see stands beside it in
    // `estadoUser`, reduced to 1 by `userAs`.
    expect(rowsOf(sampleTrip({ estado: 3 }), 'cliente')[0]).toMatchObject({
      servicio: { estado: 3, estadoUser: 1 },
    });
    // Being marked as `deleted` is how a row leaves a client's list. Whether it is truthy matters
    // here, not what it holds.
    expect(rowsOf(sampleTrip({ idCliente: 1, cliente: { idUser: 6 } }), 'cliente')[0].deleted).toBeTruthy();
    expect(rowsOf(sampleTrip(), 'cliente')[0].deleted).toBeFalsy();
  });

  // The order of precedence: the company of the driver comes first (3), then that of whoever
  // created the trip (2), then the fleet of the user (1). A driver that is null, or a trip without
  // a creator, falls through to the next.
  it.each([
    [3, { proveedor: { empresa: { idFlota: 3 } }, servicio: { creador: { empresa: { idFlota: 2 } } } }],
    [2, { proveedor: null, servicio: { creador: { empresa: { idFlota: 2 } } } }],
    [1, { servicio: {} }],
  ])('belongs to fleet %s', (idFlota, row) => {
    expect(resolveIdFlota(row as unknown as PrestacionRow, { idFlota: 1 })).toBe(idFlota);
  });
});

describe('the cache', () => {
  // A vehicle is numbered ten times its trip unless the test names others, so `trip(1)` gives row
  // 10 and `trip(1, {}, [10, 11])` gives two rows of one trip.
  const trip = (idreg: number, more: Partial<Servicio> = {}, vehicles = [idreg * 10]) =>
    sampleTrip({ idreg, ...more }, ...vehicles.map((id) => ({ idreg: id })));
  // Loads through the same path as a real answer, and the clock stands still at `NOW`, so the day
  // cannot change halfway through a test.
  const filled = async (...trips: Servicio[]) => {
    const cache = new TripsCache(() => NOW);
    await cache.load(async () => trips.flatMap((one) => rowsOf(one)));
    return cache;
  };
  const yesterday = { recogida: inMinutes(-24 * 60) };

  it('lets go of yesterday at midnight', async () => {
    // The cache is given a function, not a date, so assigning `now` moves its clock without a new
    // load.
    let now = NOW;
    const cache = new TripsCache(() => now);
    const tomorrow = { recogida: inMinutes(24 * 60) };
    await cache.load(async () => [...rowsOf(trip(1)), ...rowsOf(trip(2, tomorrow))]);
    expect(ids(cache.rows)).toEqual([10, 20]);
    // Trip 2 was set 24 hours ahead and is now of today, while trip 1 has become yesterday's.
    // Reading `rows` again has to be enough to drop it.
    now = new Date(NOW.getTime() + 24 * 3_600_000);
    expect(ids(cache.rows)).toEqual([20]);
  });

  it('keeps what is still under way at midnight, until it is over or morning', async () => {
    // Months count from 0 in `Date`, so 6 is July. It is ten minutes to midnight, and the three
    // trips began at 23:40.
    let now = new Date(2026, 6, 1, 23, 50);
    const cache = new TripsCache(() => now);
    const late = (idreg: number, estado: number) =>
      rowsOf(trip(idreg, { recogida: '2026-07-01 23:40', estado }));
    await cache.load(async () => [...late(1, 7), ...late(2, 1), ...late(3, 8)]);
    expect(ids(cache.rows)).toEqual([10, 20, 30]);
    now = new Date(2026, 6, 2, 0, 10);
    // Row 30 has state 8 and goes with its day. States 7 and 1 are unfinished, so 10 and 20 stay
    // although their day is over.
    expect(ids(cache.rows)).toEqual([10, 20]);
    // The third part of the first clause is the day from which the server is asked. It has to
    // reach back as well, or a reload just after midnight would lose the trips that are kept.
    expect(cache.search.AND[0][2]).toBe('2026-07-01');
    // Trip 1 reaches state 8 and leaves at once, since its day no longer holds it. Trip 2 goes
    // from 1 to 2, is still unfinished and stays.
    cache.merge(late(1, 8), { isWhole: true });
    cache.merge(late(2, 2), { isWhole: true });
    expect(ids(cache.rows)).toEqual([20]);
    now = new Date(2026, 6, 2, 7);
    // By seven the night's grace is over: even the unfinished trip goes, and the search begins at
    // the new day.
    expect([ids(cache.rows), cache.search.AND[0][2]]).toEqual([[], '2026-07-02']);
  });

  // What is cached, what a search found, what comes; what is cached and found then.
  const cases: [what: string, change: Servicio, cached: number[], found: number[]][] = [
    ['a change is taken over', trip(1, { estado: 3 }), [10, 20], [10, 30]],
    ['a new trip is taken in, a search gains none', trip(4), [10, 20, 40], [10, 30]],
    ['moved to yesterday it leaves the cache, not the search', trip(1, yesterday), [20], [10, 30]],
    ['an old one is only found', trip(3, yesterday), [10, 20], [10, 30]],
    ['nobody to do with it any more', trip(1, { deleted: inMinutes(0) }), [20], [30]],
    ['deleted, as the channel says it', trip(-1, {}, [10]), [20], [30]],
    ['another vehicle in place of the first', trip(1, {}, [11]), [20, 11], [30]],
    ['cancelled it stays', trip(1, { estado: 9 }), [10, 20], [10, 30]],
  ];
  it.each(cases)('%s', async (_, change, cached, expected) => {
    const cache = await filled(trip(1), trip(2));
    const found = [...rowsOf(trip(1)), ...rowsOf(trip(3, yesterday))];
    // `isWhole` says that the change lists all the vehicles of its trip, so one that is missing
    // has gone. That is why row 10 disappears when trip 1 comes with vehicle 11 alone.
    const merged = cache.merge(rowsOf(change), { isWhole: true });
    expect(ids(cache.rows)).toEqual(cached);
    expect(ids(mergeFound(found, merged))).toEqual(expected);
    // A search that had not found trip 1 is left as it was, whatever happened to that trip.
    expect(ids(mergeFound([found[1]], merged))).toEqual([30]);
  });

  it('an audit brings single vehicles: the others of the trip stay', async () => {
    const cache = await filled(trip(1, {}, [10, 11]));
    // Without `isWhole` a missing vehicle means nothing. Row 11 takes state 8, and row 10 stays
    // with the trip as it was known before, in state 0.
    cache.merge(rowsOf(trip(1, { estado: 8 }, [11])));
    expect(cache.ofTrip(1).map(({ idreg, servicio }) => [idreg, servicio.estado])).toEqual([
      [10, 0],
      [11, 8],
    ]);
  });

  it('rows that nothing happened to stay the same ones', async () => {
    const cache = await filled(trip(1), trip(2));
    const [first, second] = cache.rows;
    cache.merge(rowsOf(trip(1, { estado: 1 })), { isWhole: true });
    // Compared by identity, not content: `LooksService` remembers what it has worked out by row
    // object, so a changed row has to be a new object and an untouched one has to stay the same.
    // Reading `rows` twice without a change gives the same array too.
    expect(cache.rows[0]).not.toBe(first);
    expect(cache.rows[1]).toBe(second);
    expect(cache.rows).toBe(cache.rows);
  });

  it('what comes while an answer is on its way is newer than the answer', async () => {
    const cache = await filled(trip(1));
    // The promise hands out its `resolve`, so the test decides when the answer comes. `load` has
    // to call its request before it first waits, or `answer` would still be undefined when it is
    // called below.
    let answer!: (rows: PrestacionRow[]) => void;
    const loading = cache.load(() => new Promise((resolve) => (answer = resolve)));
    cache.merge(rowsOf(trip(1, { estado: 7 })), { isWhole: true });
    expect(cache.get(10)!.servicio.estado).toBe(7);
    // The answer still has trip 1 in state 0, as it was when asked. The merged state 7 has to win,
    // while trip 2, of which nothing else was heard, is taken from the answer: [7, 0].
    answer([...rowsOf(trip(1)), ...rowsOf(trip(2))]);
    expect(await loading).toBe(true);
    expect(cache.rows.map(({ servicio }) => servicio.estado)).toEqual([7, 0]);
  });

  it('keeps its rows without an answer, and takes the later of two', async () => {
    const cache = await filled(trip(1));
    // No answer gives `false`, and a failed request is passed on to the caller. Neither empties
    // the cache.
    expect(await cache.load(async () => undefined)).toBe(false);
    await expect(cache.load(() => Promise.reject(new Error('down')))).rejects.toThrow('down');
    expect(ids(cache.rows)).toEqual([10]);
    let answer!: (rows: PrestacionRow[]) => void;
    // Two loads overlap and the first is answered last. Its rows are dropped and it gives `false`,
    // so a caller can tell that row 30 was not taken over.
    const slow = cache.load(() => new Promise((resolve) => (answer = resolve)));
    await cache.load(async () => rowsOf(trip(2)));
    answer(rowsOf(trip(3)));
    expect([await slow, ids(cache.rows)]).toEqual([false, [20]]);
  });

  it('shows what is open or done, of one client if need be', () => {
    const rows = [trip(1), trip(2, { estado: 8 }), trip(3, { estado: 9 }), trip(4, { idCliente: 6 })].flatMap(
      (one) => rowsOf(one),
    );
    // Without clients the filter drops just the cancelled trip, state 9; a finished one, state 8,
    // still shows.
    expect(ids(rows.filter(filterCacheRow()))).toEqual([10, 20, 40]);
    expect(ids(rows.filter(filterCacheRow([6])))).toEqual([40]);
    // Whoever shares the number of a caller may ask for theirs.
    rows[0].servicio.cliente = { user: { telefono: '+34 600 11 22 33' } };
    // The numbers match in spite of the prefix and the spaces in '+34 600 11 22 33', and a
    // passenger's counts as well as the client's. The number widens the choice of clients rather
    // than narrowing it: 10 and 20 join 40.
    rows[1].pasajeros = [{ persona: { telefono: '600112233' } }] as never;
    expect(ids(rows.filter(filterCacheRow([6], '600112233')))).toEqual([10, 20, 40]);
  });
});

describe('kinds of trips', () => {
  it('one always shows, and only who has the buttons is shown less', () => {
    // Reservations are the one kind left after this. Switching them off too is refused by giving
    // back the same object, which `toBe` checks.
    const one = toggleTipo(tiposByDefault(), 'solicitud');
    expect(one).toMatchObject({ reserva: true, solicitud: false });
    expect(toggleTipo(one, 'reserva')).toBe(one);
    const [row] = rowsOf(sampleTrip({ tipo: 4 }));
    // The row is of kind 4, which `one` leaves out. The operator's filter hides it, but the
    // client's lets it through whatever the buttons say.
    expect((['operador', 'cliente'] as const).map((role) => tipoFilter(sampleUser(role), one)(row))).toEqual([
      false,
      true,
    ]);
  });

  it('a search that ticks some shows those, and the buttons change its ticks', () => {
    const search = { tipo: true, tipos: [{ value: 3, selected: true }, { value: 1 }], words: 'ana' };
    const shown = searchedTipos(search)!;
    expect(validTipos(shown)).toEqual(['parada']);
    // Changing a kind gives a search with new ticks and keeps its other fields, here the words.
    const more = withTipos(search, toggleTipo(shown, 'calle'));
    expect([validTipos(searchedTipos(more)!), more.words]).toEqual([['parada', 'calle'], 'ana']);
    // With `tipo` off the ticks do not count, and with `tipo` on but no ticks there is nothing to
    // show. Both give undefined: the search has no say about kinds.
    expect([searchedTipos({ ...search, tipo: false }), searchedTipos({ tipo: true })]).toEqual([
      undefined,
      undefined,
    ]);
  });

  it('counts what waits: trips on the button, vehicles by kind', () => {
    const rows = [
      sampleTrip({}, {}, {}, { estado: 9 }),
      sampleTrip({ idreg: 71, tipo: 2, estado: 2 }, { ...drivenBy(), idreg: 9 }),
      // Refused by its driver: it waits for another one, and at its hour for the office.
      sampleTrip({ idreg: 72, tipo: 2, estado: 1, recogida: inMinutes(5) }, { idreg: 10, estado: 1 }),
    ].flatMap((one) => rowsOf(one));
    // Moves the hour of the count, not the trips, so the same rows can be counted before and after
    // a pickup.
    const count = (role: RoleName, minutes = 0) =>
      pendingTrips(rows, sampleUser(role), new Date(NOW.getTime() + minutes * 60_000));
    // Six minutes on, the refused trip is past its pickup at minute 5 and counts for the office:
    // three trips wait, and two vehicles of kind 2.
    expect([count('operador', 6).totalPendientesConfirmar, count('operador', 6).badges.get(2)]).toEqual([
      3, 2,
    ]);
    // Now the refused trip does not count yet. The first trip is one on the button but two in its
    // badge, as its third vehicle is cancelled.
    expect([count('operador').totalPendientesConfirmar, count('operador').badges.get(1)]).toEqual([2, 2]);
    expect(ids(count('conductor').prestacionesPendientesConfirmar)).toEqual([9]);
    expect(count('cliente').totalPendientesConfirmar).toBe(0);
    updateBageConfirmados(sampleUser('conductor'), count('conductor'));
    // The operator's counts hold two of kind 1. The first badge staying at 0 shows that the call
    // for a client writes nothing and leaves the driver's badges in place.
    updateBageConfirmados(sampleUser('cliente'), count('operador'));
    expect(tiposServicio.map(({ badge }) => badge)).toEqual([0, 1, 0, 0]);
  });
});

describe('groups', () => {
  const at = (minutes: number, more: Partial<Servicio> = {}) =>
    rowsOf(sampleTrip({ recogida: inMinutes(minutes), ...more }))[0];

  // Each case gives the expected lines, then the minutes from now. The line goes above the first
  // trip of today still to come, even if that is the first row. It is missing when all are over,
  // or when the trips are of tomorrow.
  it.each([
    [
      [false, true],
      [-60, 60],
    ],
    [
      [true, false],
      [30, 60],
    ],
    [
      [false, false],
      [-60, -30],
    ],
    [
      [false, false],
      [24 * 60, 25 * 60],
    ],
  ])('the line of now stands at %j among trips in %j minutes', (lines, minutes) => {
    const rows = minutes.map((one) => at(one));
    expect(rows.map((row, i) => showLineOfNow(row, rows[i - 1], NOW))).toEqual(lines);
  });

  // Today wins even if its trip is over. Without one, the nearest day to come is taken, in
  // whatever order the rows stand: one day ahead before two. Past days alone give undefined.
  it.each([
    ['2026-07-25', [-60 * 24, -60, 60 * 48]],
    ['2026-07-26', [-60 * 24, 60 * 48, 60 * 24]],
    [undefined, [-60 * 24]],
  ])('opens at %s', (day, minutes) =>
    expect(
      findClosestDay(
        minutes.map((one) => at(one)),
        NOW,
      ),
    ).toBe(day),
  );

  it('titles say what their rows have in common', () => {
    // The texts are handed in, so the titles can be checked without translations.
    const words = {
      day: (key: string) => `day ${key}`,
      estado: (estado: number) => `state ${estado}`,
      estadoColor: () => '#fff',
      pendienteAsignar: () => 'nobody',
    };
    const title = (grouping: string | undefined, key: unknown, row = at(0)) =>
      groupTitle(grouping, { key, rows: [row] }, words);
    expect(title('diaRecogida', '2026-07-25')).toEqual({ value: 'day 2026-07-25' });
    expect(title('estado', 3)).toEqual({ value: 'state 3', estado: '#fff' });
    expect(title('conductor', null)).toEqual({ value: 'nobody' });
    const driven = {
      ...at(0),
      idProveedor: 50,
      proveedor: { alias: 'T-1', user: { nombre: 'Laia', apellidos: 'Pons' } },
    };
    // The key is just the driver's number, so name and alias have to be read from a row of the
    // group.
    expect(title('conductor', 50, driven)).toEqual({ value: 'Laia Pons', alias: 'T-1' });
    expect(title(undefined, 'x')).toEqual({ value: '' });
  });
});

describe('searches', () => {
  const context = {
    fechaLimiteFacturacion: '2026-02-01',
    words: (text: string): ApiSearchClause => ({ AND: [['name', 'like', `%${text}%`]] }),
    // Joins path and name into one field, so the cases show under which path each requirement is
    // asked for.
    atributo: (_: number, path: string, name: string, value: unknown): ApiSearchClause => [
      `${path}.${name}`,
      '=',
      value as string,
    ],
  };
  // A date or state counts when its own switch is on: the second case has both filled in, both
  // switches off, and asks for nothing. Days include both ends, and the hour in '2026-07-02 10:00'
  // is cut off. Of two towns, the one given is asked for alone. What is still to be billed needs
  // all its conditions at once, among them a date no earlier than `fechaLimiteFacturacion`.
  const cases: [BusquedaServicios, unknown][] = [
    [{}, undefined],
    [{ recogidaDesde: '2026-07-01', estados: [{ value: 3, selected: true }] }, undefined],
    [
      { recogida: true, recogidaDesde: '2026-07-01', recogidaHasta: '2026-07-02 10:00' },
      [
        ['DATE(servicio.recogida)', '>=', '2026-07-01'],
        ['DATE(servicio.recogida)', '<=', '2026-07-02'],
      ],
    ],
    [
      { requisitosCliente: { vip: true }, requisitosVehiculo: { plazas: 7 } },
      [
        ['servicio.requisitosCliente.vip', '=', true],
        ['requisitosVehiculo.plazas', '=', 7],
      ],
    ],
    [{ eliminado: 'admin' }, [['servicio.estado', '=', 10]]],
    [{ eliminado: 'usuario' }, [['servicio.estado', '=', 9]]],
    [
      { facturado: 'facturado' },
      [
        {
          AND: [
            ['servicio.estado', '>=', 8],
            ['prestacion.idDetalleFactura', 'is not', null],
          ],
        },
      ],
    ],
    [
      { facturado: 'pendiente' },
      [
        {
          AND: [
            ['servicio.estado', '>=', 8],
            ['servicio.cliente.idEmpresa', 'is not', null],
            ['prestacion.importe', '>', 0],
            ['prestacion.cargoPasajero', '=', 0],
            ['servicio.recogida', '>=', '2026-02-01'],
            ['prestacion.idDetalleFactura', 'is', null],
          ],
        },
      ],
    ],
    [
      { entrePoblaciones: true, poblacionHasta: { idreg: 4 } },
      [['servicio.destinoUbicacion.idPoblacion', '=', 4]],
    ],
    [
      { estado: true, estados: [{ value: 3, selected: true }, { value: 4 }] },
      [{ OR: [['servicio.estado', '=', 3]] }],
    ],
    [{ words: 'ana' }, [['name', 'like', '%ana%']]],
  ];
  it.each(cases)('%j asks for %j', (value, clauses) => {
    // A search without conditions has to give undefined, not an empty `AND`.
    expect(busquedaClauses(value, context)).toEqual(clauses && { AND: clauses });
  });

  it('a driver may ask for his own, and all are restricted alike', () => {
    // The driver's own number is a condition by itself, even if nothing else is searched.
    expect(busquedaClauses({}, { ...context, idProveedor: 50 })).toEqual({
      AND: [['prestacion.idProveedor', '=', 50]],
    });
    const kinds = {
      OR: [
        ['servicio.tipo', '=', 1],
        ['servicio.tipo', '=', 2],
      ],
    };
    expect(restrictSearch(undefined, tiposByDefault())).toEqual(kinds);
    // The restrictions are added beside the search with `AND`, so they can narrow it but not be
    // widened by it. One client is asked for with `=`, several with `in`.
    expect(restrictSearch({ AND: [['a', '=', 1]] }, tiposByDefault(), [7])).toEqual({
      AND: [['a', '=', 1], kinds, ['servicio.idCliente', '=', 7]],
    });
    const all = { reserva: true, solicitud: true, parada: true, calle: true };
    // All kinds together exclude nothing, so no clause is made for them.
    expect(restrictSearch(undefined, all)).toBeUndefined();
    // The phone number is an alternative to the clients, hence `OR`. With no other condition it
    // stands alone, without an `AND` around it.
    expect(restrictSearch(undefined, all, [7, 8], '600')).toEqual({
      OR: [
        ['servicio.idCliente', 'in', [7, 8]],
        ['servicio.cliente.user.telefono', '=', '600'],
        ['persona.telefono', '=', '600'],
      ],
    });
  });

  it('what can be billed reaches back as far as invoices do', () => {
    const search = { clauses: ['servicio.estado', '=', 8] };
    // Just the search named `facturables` gets the date added; `realizados` comes back as it was
    // saved.
    expect(namedSearchClauses({ name: 'facturables', search }, context)).toEqual({
      AND: [search.clauses, ['servicio.recogida', '>=', '2026-02-01']],
    });
    expect(namedSearchClauses({ name: 'realizados', search }, context)).toEqual(search.clauses);
    // The period is counted from `NOW`, 25 July: one month back and three ahead. `recogida` has to
    // be on for it to count.
    expect(phoneSearch('972', NOW)).toEqual({
      recogida: true,
      recogidaDesde: '2026-06-25',
      recogidaHasta: '2026-10-25',
      words: '972',
    });
  });
});
