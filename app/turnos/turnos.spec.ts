/*
 * Checks the shift helpers without a page: the times offered and stored for either kind, the
 * address text built by params, and the order in which queryParams looks for a fleet.
 */
import dayjs from 'dayjs';
import { type Turno, turnoToSave, withTimes } from './turno.model';
import { turnosSchema } from './turnos.schema';

/**
 * Twenty minutes before a new day and month, so the hour after must roll over to 2026-04-01 00:00.
 */
const now = dayjs('2026-03-31 23:40');
const weekly: Turno = { idreg: 1, horario: 0, horaInicio: '22:00', horaFin: '06:00', lunes: 1 };
const range: Turno = { idreg: 2, horario: 1, inicio: '2026-04-01 08:00', final: '2026-04-02 08:00' };

it('a shift offers times of the other kind, and stores only those of its own', () => {
  expect(withTimes(weekly, now)).toMatchObject({ inicio: '2026-03-31 23:00', final: '2026-04-01 00:00' });
  expect(withTimes(range, now)).toMatchObject({
    horaInicio: '23:00',
    horaFin: '00:00',
    inicio: range.inicio,
  });
  expect(turnoToSave(withTimes(weekly, now))).toEqual({ ...weekly, inicio: null, final: null });
  expect(turnoToSave(withTimes(range, now))).toEqual({ ...range, horaInicio: null, horaFin: null });
});

it.each([
  [{}, 'idFlota=&idProveedor=&userName='],
  [
    { idFlota: 3, idProveedor: 12, userName: 'Núria & Cia' },
    'idFlota=3&idProveedor=12&userName=N%C3%BAria%20%26%20Cia',
  ],
])('the shifts of %j are asked for by %s', (host, params) => {
  expect((turnosSchema.list!.params as (host: object) => string)(host)).toBe(params);
});

it.each([
  ['a stored shift, in a list of all fleets', {}, 7, 2],
  ['a new one', {}, 'new', 1],
  ['any, in the list of a fleet', { idFlota: 3 }, 7, 3],
] as const)('%s opens with the fleet it is of', (_, host, idreg, idFlota) => {
  // Fleet 2 is the driver's, 1 the user's and 3 the list's, so the number that comes out tells
  // which source was taken.
  const shift = { idreg, proveedor: { empresa: { idFlota: 2 } } };
  const { queryParams } = turnosSchema.detail!;
  const params = (queryParams as (row: object, host: object) => object)(shift, {
    ...host,
    service: { user: { idFlota: 1 } },
  });
  expect(params).toMatchObject({ idFlota });
});
