/*
 * Runs the booking rules on plain data: who travels, the ends of the way, prices and coupons,
 * copies, and the joining of two people's changes. Trips come mostly from `sampleTrip`, which
 * takes the trip's own members first and then those of its vehicles. Many expectations read the
 * state of a record from its idreg: negated when it is to be removed, `NEW` when it isn't stored
 * yet.
 */
import { personasFilter, travelsCalled, travelsIn } from '@app/servicios/reglas/vehicles';
import { inMinutes, NOW, sampleTrip } from '@app/servicios/testing';
import type { Pasajero, Prestacion, Servicio, TripCliente } from '@app/servicios/servicio.model';
import { NEW } from '@core/entity/entity-schema';
import { join } from '@core/pages/detail/rebase';
import { duplicarServicio, vueltaDeServicio } from './copy';
import { distanceBetween, isFlightAccepted, missingEnd, nearParadas } from './ends';
import { joiningOfReservas } from './joining';
import { keptCupones, knownCupones, priced } from './pricing';
import { readTrazabilidad, trazabilidadFields, writeTrazabilidad } from '@app/servicios/reglas/trazabilidad';
import { firstPasajero, hasPasajero, requisitosFor, withoutPrestacion } from './vehicle-rows';

const user = { idreg: 5, nombre: 'Ana' };
const company: TripCliente = { idreg: 8, empresa: {} };

describe('Who travels', () => {
  // The rows follow the order of the checks in `firstPasajero`. Being forced to stay unnamed
  // counts only with the permission; without it the known user makes it "cliente". A company has
  // no user, so there the permission alone decides between "anonimo" and "persona".
  it.each<[string, Partial<Servicio>, [isCliente: boolean, anonymous: boolean, forced: boolean], string]>([
    ['a client who books for himself', { cliente: { user } }, [true, false, false], 'cliente'],
    ['somebody known, for staff', { cliente: { user } }, [false, true, false], 'cliente'],
    ['whoever the opener wants unnamed', { cliente: { user } }, [false, true, true], 'anonimo'],
    ['the same without the permission', { cliente: { user } }, [false, false, true], 'cliente'],
    ['somebody of a company', { cliente: company }, [false, true, false], 'anonimo'],
    ['somebody of a company, by name', { cliente: company }, [false, false, false], 'persona'],
    ['who calls', {}, [false, true, false], 'persona'],
    ['who stops a taxi', { tipo: 4 }, [false, false, false], 'nadie'],
  ])('%s', (_, trip, [isCliente, permitirAnonimo, forceAnonimo], expected) => {
    const terms = { isCliente, permitirAnonimo, forceAnonimo };
    // The row is spread last, so a row that names no client keeps the null given to `sampleTrip`.
    expect(firstPasajero({ ...sampleTrip({ cliente: null }), ...trip }, terms)).toBe(expected);
  });

  it('takes the place of who travelled before, and can be chosen once', () => {
    const [first] = sampleTrip({}, { pasajeros: [{ idreg: 3, idPersona: 30 }] }).prestaciones!;
    const links = travelsIn(first, null, 2, { idreg: 31 }).pasajeros!;
    // The stored link 3 stays in the list as -3, so that its removal can be saved, and the
    // newcomer follows as `NEW`.
    expect(links.map(({ idreg, idPersona }) => [idreg, idPersona])).toEqual([
      [-3, 30],
      [NEW, 31],
    ]);
    const vehicles = [{ ...first, pasajeros: links }];
    // Without a number or a passenger there is nothing to filter by. Person 31 is left out of the
    // choice, but 30 isn't, as the link to him is marked for removal.
    expect([personasFilter([]), personasFilter([], '600'), personasFilter(vehicles, '600')]).toEqual([
      undefined,
      ['telefono', '=', '600'],
      {
        AND: [
          ['idreg', 'not in', [31]],
          ['telefono', '=', '600'],
        ],
      },
    ]);
    expect([
      hasPasajero({ ...first, tipoPasajero: 0 }, { user }),
      hasPasajero({ ...first, pasajeros: [] }),
    ]).toEqual([true, false]);
  });

  // Spaces and the +34 of the stored number don't count. A link marked for removal (-9) no longer
  // travels, and a missing number matches nobody.
  it.each([
    ['600 11 22 33', 9, true],
    ['600112233', -9, false],
    ['600112234', 9, false],
    [undefined, 9, false],
  ])('is no second one by the number %s, once its owner travels', (telefono, idreg, travels) => {
    const pasajeros = [{ idreg, idPersona: 30, persona: { telefono: '+34600112233' } }];
    expect(travelsCalled(sampleTrip({}, { pasajeros }).prestaciones, telefono)).toBe(travels);
  });

  it('needs what the company or the person asks for', () => {
    const need = { id: 1, key: 'silla', label: '', type: 'boolean' as const, order: 1 };
    const definitions = { Cliente: [], Persona: [], Vehiculo: [need], Conductor: [] };
    // The company's false doesn't outweigh the person's true. Its idreg 4 must not come along
    // either: `createRequisitos` sets `NEW` after merging, or the vehicle would share the
    // company's record.
    const cliente = { empresa: { requisitosVehiculo: { idreg: 4, silla: false } } };
    const needs = requisitosFor(definitions, cliente, { requisitosVehiculo: { silla: true } });
    // `Persona` has no definitions here, so no record is made and its id is null.
    expect([needs.requisitosVehiculo, needs.idRequisitosPersona]).toEqual([
      { idreg: NEW, silla: true },
      null,
    ]);
  });
});

it('A stored vehicle is marked for removal, a new one is gone', () => {
  const vehicles: Prestacion[] = [
    { idreg: 7, estado: 0 },
    { idreg: NEW, idregNew: 1, estado: 0 },
    { idreg: NEW, idregNew: 2, estado: 0 },
  ];
  // Each step takes one vehicle out of what the step before has left. The two new ones share the
  // idreg `NEW`, so only `idregNew` keeps the second from going with the first.
  const left = vehicles.slice(0, 2).reduce(withoutPrestacion, vehicles);
  expect(left.map(({ idreg, idregNew }) => [idreg, idregNew])).toEqual([
    [-7, undefined],
    [NEW, 2],
  ]);
});

describe('From where to where', () => {
  it('asks for the end that is missing, and for a flight only at an airport', () => {
    const ends = [{}, { recogidaIdUbicacion: 1 }, { recogidaIdUbicacion: 1, destinoIdUbicacion: 2 }];
    // With both ends missing the pickup is asked for first.
    expect(ends.map(missingEnd)).toEqual(['recogida', 'destino', undefined]);
    // A selection of 0 accepts even "x", while with 3 the number has to be well formed and may be
    // empty only when it isn't required.
    const flight = (recogidaTrackingNum: string | null, isRequired = true, recogidaSeleccion = 3) =>
      isFlightAccepted(sampleTrip({ recogidaSeleccion, recogidaTrackingNum }), isRequired);
    expect([
      flight('AB1234'),
      flight('AB12'),
      flight('AB 1234'),
      flight(''),
      flight('', false),
      flight('x', true, 0),
    ]).toEqual([true, false, false, false, true, true]);
  });

  it('measures to the other end, and leaves out what is too far', () => {
    const trip = sampleTrip({ destinoDireccion: 'Rambla, 1', destinoUbicacion: { lat: 41.78, lng: 3.03 } });
    // The pickup is measured to the trip's destination, and a latitude given as text counts as a
    // number. 0.004 degrees of longitude at this latitude are about 332 metres; the precision of
    // -1 allows 5 metres either way.
    expect(distanceBetween(trip, 'recogida', { ubicacion: { lat: '41.78', lng: 3.034 } })).toBeCloseTo(
      332,
      -1,
    );
    expect(distanceBetween(trip, 'destino', {})).toBeUndefined();
    // The limit itself is already too far, and a stop without a distance isn't taken as near.
    expect(nearParadas([{ distancia: 99 }, { distancia: 100 }, {}], 100)).toHaveLength(1);
  });
});

it('A new destination keeps what its vehicle costs more, and the client the coupons he has applied', () => {
  const vehicle = { idreg: 7, estado: 0, vehiculo: { suplemento: 2.5 } };
  const answer = { prestaciones: [{ idreg: 7, estado: 0, tipoImporte: 3, importe: 20, suplemento: 0 }] };
  const isTouched = () => false;
  // 20 + 2.5 gives 22.5 and 0 + 2.5 the supplement. This needs `tipoImporte` 3 to be
  // `IMPORTE_TARIFA`, as any other kind of price is left as answered.
  expect(
    [true, false].map((addsSuplemento) => priced(vehicle, answer, { addsSuplemento, isTouched })),
  ).toMatchObject([
    { importe: 22.5, suplemento: 2.5 },
    { importe: 20, suplemento: 0 },
  ]);
  const held = (idreg: number, idServicio: number | null = null) => ({ idreg, idCupon: 1, idServicio });
  // One coupon applied to this trip, one that isn't applied, and one spent on trip 71.
  const trip = sampleTrip({ cuponesUsers: [held(1, 70), held(2), held(3, 71)] });
  const stored = sampleTrip({ cuponesUsers: [held(2, 70)] });
  // One that is given back is named, one that is merely on offer isn't, and what another trip has had stays with it.
  const offered = [held(1), held(5)];
  expect(keptCupones(trip, offered, stored)).toEqual([held(1, 70), held(2)]);
  // Coupon 1 is both on the trip and on offer, and is listed once, as the trip has it.
  expect(knownCupones(trip, offered).map(({ idreg }) => idreg)).toEqual([1, 2, 3, 5]);
  const applied = (idCliente: number) => sampleTrip({ idCliente, cuponesUsers: [held(2, 70)] });
  // Coupon 2 isn't on offer, so it stays applied only while the client is the one of the stored
  // trip. For client 501 it is given back: still listed, with `idServicio` null.
  expect([500, 501].map((id) => keptCupones(applied(id), offered, stored))).toEqual([
    [held(2, 70)],
    [held(2)],
  ]);
});

it('A price wins over what was typed, the rest of the vehicle only where nobody has touched it', () => {
  const persona = { idreg: 3, nombre: 'Eva' };
  const vehicle = {
    idreg: 7,
    estado: 0,
    importe: 99,
    tipoImporte: 3,
    cargoPasajero: true,
    impedirFacturacionCliente: false,
    tipoPasajero: 2,
    pasajeros: [{ idreg: 'new' as const, idPersona: 3, persona }],
  };
  // The answer has numbers where the type wants booleans, hence the cast.
  const answered = {
    idreg: 7,
    estado: 1,
    importe: 20,
    tipoImporte: 3,
    cargoPasajero: 0,
    impedirFacturacionCliente: 1,
    tipoPasajero: 1,
    pasajeros: [],
  } as unknown as Prestacion;
  const isTouched = (name: string) => ['importe', 'cargoPasajero', 'tipoPasajero'].includes(name);
  // The typed 99 gives way to 20 although it was touched, while `cargoPasajero` and `tipoPasajero`
  // are left out for that reason. The 1 becomes true because the vehicle holds a boolean there.
  // The empty `pasajeros` is a record, so it doesn't wipe out the passenger on the screen.
  expect(priced(vehicle, { prestaciones: [answered] }, { isTouched })).toEqual({
    importe: 20,
    tipoImporte: 3,
    estado: 1,
    impedirFacturacionCliente: true,
  });
});

it("What a client's company wants to know keeps its place", () => {
  const fields = trazabilidadFields({ trazabilidad: 'Habitación# #Centro#Pedido' });
  // The blank name between two separators makes no field, so the later ones move up.
  expect(fields).toEqual(['Habitación', 'Centro', 'Pedido']);
  // The empty value in the middle has to survive, or 7 would end up under "Centro".
  expect(writeTrazabilidad(fields, readTrazabilidad(fields, '412##7'))).toBe('412##7');
  expect([writeTrazabilidad([], {}), trazabilidadFields({ trazabilidad: '#' })]).toEqual([null, []]);
});

describe('A copy', () => {
  // The counter is shared by the tests of this block. The first one expects `idregNew` 1, so
  // nothing may draw a key before it.
  let key = 0;
  const terms = { now: NOW, idCreador: 50, idregNew: () => ++key };
  const source = sampleTrip(
    {
      estado: 8,
      recogida: inMinutes(-600),
      idServicioSiguiente: 71,
      route: { idreg: 4 },
      recogidaDireccion: 'Rambla, 1',
      recogidaObservaciones: 'Timbre 2',
      recogidaTrackingNum: 'AB1234',
      destinoDireccion: 'Puerto',
      destinoObservaciones: '',
      cuponesUsers: [{ idreg: 1, idServicio: 70 }],
    },
    { pagada: 1, importe: 20, idProveedor: 50, pasajeros: [{ idreg: 3, idPersona: 30 }] },
    { idreg: -8 },
  );

  it('is a pending trip of the same people, today', () => {
    const copy = duplicarServicio(source, terms);
    expect(copy).toMatchObject({ idreg: NEW, estado: 0, recogida: '2026-07-25 10:05:00', idCreador: 50 });
    expect([copy.route, copy.idServicioSiguiente, copy.cuponesUsers, copy.recogidaTrackingNum]).toEqual([
      undefined,
      undefined,
      source.cuponesUsers,
      '',
    ]);
    // The list has to match in length too, which shows that the vehicle marked for removal (-8)
    // isn't copied.
    expect(copy.prestaciones).toMatchObject([
      {
        idreg: NEW,
        idregNew: 1,
        pagada: 0,
        importe: 0,
        pasajeros: [{ idreg: NEW, idPersona: 30 }],
      },
    ]);
    expect(copy.prestaciones![0].idProveedor).toBeUndefined();
    // Copying must leave the source as it was, also because a later test starts from the same
    // object.
    expect(source).toMatchObject({ estado: 8, prestaciones: [{ pagada: 1 }, { idreg: -8 }] });
  });

  it('orders no annulled vehicle again, unless there was no other', () => {
    // Gives the number of vehicles first, then the number each of them bears.
    const numbers = (...states: number[]) => {
      const vehicles = states.map((estado) => ({ estado }));
      const { numVehiculos, prestaciones } = duplicarServicio(sampleTrip({}, ...vehicles), terms);
      return [numVehiculos, ...prestaciones!.map(({ numVehiculo }) => numVehiculo)];
    };
    // State 9 is the annulled one: beside an 8 it is dropped and the other becomes number 1, but
    // two of them are both ordered again.
    expect([numbers(9, 8), numbers(9, 9)]).toEqual([
      [1, 1],
      [2, 1, 2],
    ]);
  });

  it('leads back', () => {
    // The remarks go with their address to the other end. Unlike a duplicate, the way back takes
    // no coupons, and it names the source, 70, as the trip before it.
    expect(vueltaDeServicio(source, terms)).toMatchObject({
      recogidaDireccion: 'Puerto',
      destinoDireccion: 'Rambla, 1',
      destinoObservaciones: 'Timbre 2',
      idServicioAnterior: 70,
      recogida: '2026-07-25 10:05:00',
      cuponesUsers: [],
      idRoute: null,
    });
  });
});

describe('Two people at one booking', () => {
  const link = (idreg: number | 'new', idPersona: number) => ({ idreg, idPersona });
  // `tipoPasajero` 2 has to be `PASAJERO_PERSONA` here, or `withOnePasajero` would spare neither
  // passenger.
  const trip = (more: Partial<Servicio>, ...pasajeros: Pasajero[]) =>
    sampleTrip({ recogidaIdUbicacion: 1, ...more }, { tipoPasajero: 2, pasajeros });
  const base = trip({}, link(3, 30));

  it.each<[string, Servicio, Servicio, string]>([
    [
      'who say different things',
      trip({ recogidaIdUbicacion: 2 }, link(3, 30)),
      trip({ destinoIdUbicacion: 5 }, link(3, 30)),
      '',
    ],
    [
      'with another pickup each',
      trip({ recogidaIdUbicacion: 2, recogidaDireccion: 'A' }, link(3, 30)),
      trip({ recogidaIdUbicacion: 3, recogidaDireccion: 'B' }, link(3, 30)),
      'recogidaIdUbicacion',
    ],
    [
      'with another passenger each',
      trip({}, link(-3, 30), link('new', 31)),
      trip({}, link(9, 32)),
      'prestaciones.7.pasajeros',
    ],
  ])('%s', (_, mine, theirs, expected) => {
    // The state both started from goes between mine and theirs. A path names the vehicle by its
    // idreg 7, not by its place in the list, and the differing `recogidaDireccion` raises no clash
    // of its own.
    const { clashes } = join(mine, base, theirs, joiningOfReservas(base));
    expect(clashes.map(({ path }) => path.join('.')).join()).toBe(expected);
  });

  it('send one passenger in a vehicle', () => {
    const mine = trip({}, link(-3, 30), link('new', 31));
    const { value } = join(mine, base, trip({}, link(9, 32)), joiningOfReservas(base));
    const [vehicle] = value.prestaciones!;
    // Both added a passenger, so the joined list has two available links. Mine, 31, comes first
    // and stays; theirs, stored as 9, becomes -9.
    expect(vehicle.pasajeros?.map(({ idreg, idPersona }) => [idreg, idPersona])).toEqual([
      [NEW, 31],
      [-9, 32],
    ]);
  });
});
