/*
 * Checks the rules that turn a trip's stored times, notifications and passengers into what may be
 * shown or chosen. The tables pair an input with its expected result and put cases on both sides
 * of a limit, so a changed comparison shows up at once. Sample builders supply trips, users and
 * contexts, and moments are given in minutes from NOW. State numbers are written out here, which
 * pins the order that the rules compare through named constants.
 */
import { minuteText, timeOf } from '@core/util/timestamp';
import { drivenBy, inMinutes, NOW, type RoleName, sampleContext, sampleTrip, sampleUser } from '../testing';
import type { Prestacion, Servicio } from '../servicio.model';
import { aliasLocality, arrivalOf, canVerDestino, flightPath, pasajeroOf } from './display';
import { loadTrazabilidad } from './trazabilidad';
import { arrivalAfter, arrivalMoved, isForLater, isLate, minDate, roundMinutes } from './times';

// Seconds are dropped with the step: 10:00:40 lies in the step from 10:00, so it becomes 10:05.
// 23:59:40 passes midnight, and the slice leaves out the date that changes with it.
it.each([
  ['10:00', '10:05'],
  ['10:03', '10:05'],
  ['10:57', '11:00'],
  ['23:59', '00:00'],
])('%s is rounded to %s', (time, rounded) => {
  expect(minuteText(roundMinutes(timeOf(`2026-07-25 ${time}:40`))).slice(11)).toBe(rounded);
});

// Rounding comes after the drive is added: 24.5 minutes end at 10:24:30 and give 10:25, while 25
// minutes end exactly on 10:25 and so move on to 10:30.
it.each([
  [20 * 60, '10:25'],
  [23 * 60, '10:25'],
  [24.5 * 60, '10:25'],
  [25 * 60, '10:30'],
])('a drive of %s seconds from 10:00 ends at %s', (seconds, arrival) => {
  expect(arrivalAfter('2026-07-25 10:00:00', seconds)).toBe(`2026-07-25 ${arrival}`);
});

// The old arrival lay 60 minutes after its pickup, so 08:00 becomes 09:00, across the change of
// day. Nothing is rounded here, unlike after a known drive.
it('moves along with the pickup where nobody knows how long the ride is', () => {
  const moved = arrivalMoved('2026-07-25 23:30', '2026-07-25 22:30', '2026-07-26 08:00');
  expect(moved).toBe('2026-07-26 09:00');
});

// State 6 still counts as waiting and 7 as under way. A pickup exactly at NOW isn't late yet, and
// one that can't be read as a time is late, but without a trip there is nothing to be late.
it.each([
  [true, { recogida: inMinutes(-1), estado: 0 }],
  [true, { recogida: inMinutes(-1), estado: 6 }],
  [false, { recogida: inMinutes(-1), estado: 7 }],
  [false, { recogida: inMinutes(0), estado: 0 }],
  [true, { recogida: '', estado: 0 }],
  [true, { recogida: 'soon', estado: 0 }],
  [false, undefined],
])('late is %s for %j', (late, trip) => expect(isLate(trip, NOW)).toBe(late));

// Only an accepted vehicle, state 3, can be for later. At 29 minutes the pickup is inside the
// fallback threshold of 30, so the driver should be setting off; at 120 it is well outside.
it.each([
  [true, 3, 120],
  [false, 3, 29],
  [false, 2, 120],
  [false, 4, 120],
])('has time until its driver sets off: %s in state %s, %s minutes before', (isLater, estado, minutes) => {
  const trip = sampleTrip({ recogida: inMinutes(minutes) }, { estado });
  expect(isForLater(sampleContext(sampleUser('conductor')), trip, trip.prestaciones![0])).toBe(isLater);
});

// The lead time is added to NOW and then rounded: from 10:02, 60 minutes give 11:02 and so 11:05,
// and 30 give 10:35. A threshold of 0 counts as missing and falls back to 60. Operators, and trips
// already in state 7, have no limit.
it.each([
  ['11:05', 'cliente', {}, {}],
  ['10:35', 'conductor', {}, { minutosUmbralCreacion: 30 }],
  ['11:05', 'cliente', {}, { minutosUmbralCreacion: 0 }],
  [undefined, 'operador', {}, {}],
  [undefined, 'cliente', { estado: 7 }, {}],
] as [string | undefined, RoleName, Partial<Servicio>, object][])(
  'may begin at %s: %s %j %j',
  (earliest, role, trip, booking) => {
    const date = minDate(sampleContext(sampleUser(role), { booking }), sampleTrip(trip));
    // Without a limit the date is undefined and must get past the formatting as it is.
    expect(date && minuteText(date).slice(11)).toBe(earliest);
  },
);

// Spaces and lower case are tolerated, and month and day lose their leading zero. Digits or
// letters alone don't identify a flight.
it.each([
  ['/v2/flight-details/IB/3456?year=2026&month=7&date=5', ' ib 3456 '],
  [undefined, '3456'],
  [undefined, 'IB'],
  [undefined, null],
])('finds the flight at %s for %j', (path, number) =>
  expect(flightPath(number, '2026-07-05 10:00')).toBe(path),
);

// The data may come as JSON text or as an object. Nothing is counted down in state 4, for a
// duration that is no number, for broken JSON, or when the notification belongs to vehicle 8
// instead of 7.
it.each([
  [{ initial: inMinutes(-2), duration: 240 }, { data: '{"duration":240}' }, 5],
  [{ initial: inMinutes(-2), duration: 240 }, { data: { duration: 240 } }, 5],
  [undefined, { data: '{"duration":240}' }, 4],
  [undefined, { data: '{"duration":"soon"}' }, 5],
  [undefined, { data: '{broken' }, 5],
  [undefined, { data: { duration: 240 }, idPrestacion: 8 }, 5],
])('counts %j down from %j in state %s', (arrival, told, estado) => {
  // The row is spread last so that it can replace idPrestacion.
  const notification = { idNotificationType: 15, created: inMinutes(-2), idPrestacion: 7, ...told };
  const trip = sampleTrip({ estado, notifications: [notification] });
  expect(arrivalOf(trip, trip.prestaciones![0])).toEqual(arrival && { idPrestacion: 7, ...arrival });
});

// The newer message stands first in the list and has the longer duration, so neither the position
// nor the shorter time can decide by chance.
it('counts down what the driver who comes now has told, not the one before', () => {
  const told = (minutes: number, duration: number) => ({
    idNotificationType: 15,
    idPrestacion: 7,
    created: inMinutes(minutes),
    data: { duration },
  });
  const trip = sampleTrip({ estado: 5, notifications: [told(-1, 600), told(-9, 240)] });
  expect(arrivalOf(trip, trip.prestaciones![0])?.duration).toBe(600);
});

// The permission is denied to everybody here. A driver then learns the destination from state 2
// on, or in state 1 with the vehicle that drivenBy sets up.
it.each([
  [true, 'operador', {}, {}],
  [false, 'conductor', { estado: 1 }, {}],
  [true, 'conductor', { estado: 1 }, drivenBy()],
  [true, 'conductor', { estado: 2 }, {}],
] as [boolean, RoleName, Partial<Servicio>, Partial<Prestacion>][])(
  '%s knows the destination: %s %j %j',
  (knows, role, trip, vehicle) => {
    expect(
      canVerDestino(sampleUser(role, { denied: ['servicios.verDestino'] }), sampleTrip(trip, vehicle)),
    ).toBe(knows);
  },
);

// An empty short name falls back to the full one, and a missing place gives undefined instead of
// failing.
it('towns have short names for those who work with them', () => {
  const place = { poblacion: { locality: 'Girona', aliasLocality: 'GI' } };
  const names = (['cliente', 'operador', 'conductor'] as const).map((role) =>
    aliasLocality(sampleUser(role), place),
  );
  expect(names).toEqual(['Girona', 'GI', 'GI']);
  expect(aliasLocality(sampleUser('super'), { poblacion: { locality: 'Girona', aliasLocality: '' } })).toBe(
    'Girona',
  );
  expect(aliasLocality(sampleUser('super'), null)).toBeUndefined();
});

// Type 0 takes the trip's client, type 2 the listed passenger. The client is Ana in each row, so
// Pau shows that the passenger goes first; an empty or missing list gives 'anonymous'.
it.each([
  [{ nombre: 'Ana' }, { tipoPasajero: 0 }],
  [
    { nombre: 'Pau' },
    { tipoPasajero: 2, pasajeros: [{ idreg: 1, idPersona: 2, persona: { nombre: 'Pau' } }] },
  ],
  ['anonymous', { tipoPasajero: 2, pasajeros: [] }],
  ['anonymous', { tipoPasajero: 1 }],
  [undefined, { tipoPasajero: null }],
] as const)('%j travels: %j', (who, vehicle) => {
  const trip = sampleTrip({ cliente: { user: { nombre: 'Ana' } } }, vehicle as Partial<Prestacion>);
  expect(pasajeroOf(trip.prestaciones![0], trip)).toEqual(who);
});

// The empty middle value has to keep its place: were it dropped, C3 would move to Pedido. The
// trailing separator of the names adds no fourth field.
it('a traced value stays with its label', () => {
  const trip = sampleTrip({
    trazabilidad: 'A1##C3',
    cliente: { empresa: { trazabilidad: 'Planta#Pedido#Centro#' } },
  });
  expect(loadTrazabilidad(trip).map(({ field, value }) => [field, value])).toEqual([
    ['Planta', 'A1'],
    ['Pedido', undefined],
    ['Centro', 'C3'],
  ]);
});
