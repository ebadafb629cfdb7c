/*
 * Pins down how a trip row is judged and described: lateness, tone, price mark, needs, number and
 * search hints. Rows are made by the real parser from sample trips, so these cases also depend on
 * what parsing keeps, drops and adds. Most cases are tables that vary state, role or denied right,
 * and the expected value often turns on which check comes first in the function under test.
 */
import type { JsonFieldDefinition } from '@core/controls/json-fields/json-field';
import { inMinutes, NOW, type RoleName, sampleContext, sampleTrip, sampleUser } from '../testing';
import type { Prestacion, Servicio } from '../servicio.model';
import { hintsOf, isCancelledRow, lateness, needsOf, priceMark, rowTone, tripNumber } from './row-tone';
import { parseServicioDetailToPrestacionesList } from './rows';

/**
 * Takes the first row, that of the first vehicle. The identity reduceEstadoConfirmado leaves the
 * trip's state as given, and the fixed NOW keeps the parser off the server clock.
 */
const rowOf = (trip: Partial<Servicio>, vehicle: Partial<Prestacion> = {}) =>
  parseServicioDetailToPrestacionesList(
    sampleTrip(trip, vehicle),
    { ...sampleUser('super'), reduceEstadoConfirmado: (one) => one },
    NOW,
  )[0];
const context = (role: RoleName = 'operador') => sampleContext(sampleUser(role));

// The hour has to have passed, and then the state decides: at 3 nobody is on the way yet, from 4
// somebody is. By state 7 the trip is no longer late at all.
it.each([
  [5, 1, undefined],
  [-5, 3, 'missed'],
  [-5, 4, 'late'],
  [-5, 6, 'late'],
  [-5, 7, undefined],
])('a pickup in %i minutes in state %i is %s', (minutes, estado, expected) => {
  expect(lateness(context(), rowOf({ recogida: inMinutes(minutes), estado }))).toBe(expected);
});

// The first two rows share states 4 and 2 and differ in role alone: staff see an unanswered
// assignment, the client a car on its way. In the last row the annulled vehicle (9) silences a
// trip that is under way (5).
it.each([
  ['waiting', 'operador', 4, 2],
  ['coming', 'cliente', 4, 2],
  ['coming', 'operador', 5, 5],
  ['busy', 'operador', 6, 6],
  ['done', 'operador', 8, 8],
  [undefined, 'operador', 9, 9],
  [undefined, 'operador', 5, 9],
] as const)('is %s to %s with trip %i and vehicle %i', (tone, role, estado, vehicle) => {
  expect(rowTone(context(role), rowOf({ estado }, { estado: vehicle }))).toBe(tone);
});

// Type 4 keeps its mark with no quote or with one in state 3, and loses it once the quote is in
// state 2.
it.each([
  ['cerrado', 'operador', 2, undefined],
  [undefined, 'cliente', 2, undefined],
  ['abonado', 'cliente', 3, undefined],
  ['presupuesto', 'operador', 4, undefined],
  ['presupuesto', 'operador', 4, 3],
  [undefined, 'operador', 4, 2],
  [undefined, 'operador', 1, undefined],
] as const)('marks as %s to %s an amount of type %i with quote %s', (mark, role, tipoImporte, estado) => {
  // Without a state there is no quote at all, which the next line turns into null.
  const detallePresupuesto = estado && { idPresupuesto: 1, presupuesto: { estado } };
  const row = rowOf({}, { tipoImporte, detallePresupuesto: detallePresupuesto ?? null });
  expect(priceMark(sampleUser(role), row)).toBe(mark);
});

it('asks for what was filled in, in the order of the catalogue', () => {
  // The negative order reverses the array, so a result in array order would fail: plazas (-2) has
  // to come before adaptado (-1).
  const field = (id: number, key: string, type: JsonFieldDefinition['type']) => ({
    id,
    key,
    type,
    label: key,
    order: -id,
    icon: { name: `${key}-icon`, size: { width: '', height: '' } },
  });
  const definitions = [
    field(1, 'adaptado', 'boolean'),
    field(2, 'plazas', 'number'),
    field(3, 'wifi', 'boolean'),
  ];
  // The 1 counts as a tick and leaves no value, while 7 comes back as the text '7'. The unticked
  // wifi drops out.
  expect(needsOf({ adaptado: 1, plazas: 7, wifi: false }, definitions)).toEqual([
    { key: 'plazas', icon: 'plazas-icon', label: 'plazas', value: '7' },
    { key: 'adaptado', icon: 'adaptado-icon', label: 'adaptado', value: undefined },
  ]);
  expect(needsOf({ plazas: 0 }, definitions)).toEqual([]);
});

it('numbers vehicles where there are several, and hides where a trip goes from whoever may not know', () => {
  expect(tripNumber(rowOf({ idreg: 7, numVehiculos: 1 }, { numVehiculo: 1 }))).toBe('7');
  expect(tripNumber(rowOf({ idreg: 7, numVehiculos: 2 }, { numVehiculo: 2 }))).toBe('7-2');
  const row = rowOf({ destinoUbicacion: { direccion: 'Calle Mayor' } }, { estado: 1 });
  // Both roles are denied the same right, so the difference between them comes from the role.
  const words = (role: RoleName) =>
    hintsOf(sampleUser(role, { denied: ['servicios.verDestino'] }), row).flatMap(({ texts }) => texts);
  expect(words('operador')).toContain('Calle Mayor');
  expect(words('conductor')).not.toContain('Calle Mayor');
});

// On its own, state 4 five minutes after pickup would be 'late'; the vehicle's state 9 has to win
// over it.
it('an annulled vehicle looks cancelled, and is late for nobody, though the other one is under way', () => {
  const row = rowOf({ recogida: inMinutes(-5), estado: 4 }, { estado: 9 });
  expect([isCancelledRow(row), lateness(context(), row)]).toEqual([true, undefined]);
});

// 601 is the client's number, 602 the passenger's and 603 the driver's. Denying a right hides
// numbers and leaves the names.
it.each<[RoleName, string, string[]]>([
  ['operador', '', ['601', '602', '603']],
  ['conductor', 'conductorPuedeLlamarAlPasajero', ['603']],
  ['conductor', '', ['601', '602', '603']],
  ['cliente', 'clientePuedeLlamarAlConductor', ['601', '602']],
])('a search shows %s without the right %j the numbers %j alone, and all names', (role, denied, seen) => {
  // The client goes through the parser, which drops nombre_apellidos and builds it again from the
  // name parts; passenger and driver are laid over the finished row and need it given here.
  const person = (telefono: string) => ({
    nombre: `Ana ${telefono}`,
    nombre_apellidos: `Ana ${telefono}`,
    telefono,
  });
  const row = {
    ...rowOf({ cliente: { user: person('601') } }),
    pasajeros: [{ idreg: 1, idPersona: 2, persona: person('602') }],
    proveedor: { idreg: 50, user: person('603') },
  };
  const user = sampleUser(role, { denied: [`servicios.${denied}`] });
  const texts = hintsOf(user, row).flatMap((hint) => hint.texts);
  // The pattern matches a bare number only, so "Ana 601" is not counted as a number shown.
  expect(texts.filter((text) => /^60\d$/.test(text!))).toEqual(seen);
  expect(texts.filter((text) => /^Ana/.test(text!))).toHaveLength(3);
});
