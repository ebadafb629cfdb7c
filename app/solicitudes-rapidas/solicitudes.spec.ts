/*
 * Checks how the list of open requests takes in changed trips and which of them may still be
 * called off. Trips are built from samples and split into rows by the real parser, so the tests
 * also depend on its row format.
 */
import { parseServicioDetailToPrestacionesList } from '@app/servicios/shared/trips-list';
import type { PrestacionRow, Servicio } from '@app/servicios/servicio.model';
import { sampleTrip, sampleUser } from '@app/servicios/testing';
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { cancellable, mergeTrips } from './solicitudes';

/**
 * Gives states back unchanged, so that the state named in a case is the one found in the row.
 */
const user = Object.assign(sampleUser('super'), { reduceEstadoConfirmado: (estado: number) => estado });
const rowsOf = (trip: Servicio) => parseServicioDetailToPrestacionesList(trip, user);
/**
 * The vehicle's number is ten times the trip's, so row 10 belongs to trip 1. Both get the same
 * state.
 */
const request = (idreg: number, estado = 0, more: Partial<Servicio> = {}) =>
  sampleTrip({ idreg, estado, tipo: TIPO_SERVICIO_SOLICITUD, ...more }, { idreg: idreg * 10, estado });
const ids = (rows: readonly PrestacionRow[]) => rows.map(({ idreg }) => idreg);

it.each<[string, Servicio, number[]]>([
  ['a new one comes last', request(3), [10, 20, 30]],
  ['one that has changed stays in its place', request(1, 3), [10, 20]],
  ['one whose taxi drives is gone', request(1, 7), [20]],
  ['a cancelled one is gone', request(1, 9), [20]],
  ['a deleted one is gone', { ...request(1), idreg: -1, prestaciones: [] }, [20]],
  ['a vehicle that was taken out is gone', { ...request(1), prestaciones: [] }, [20]],
])('of the open requests %s', (_name, trip, left) => {
  // Starts with rows 10 and 20. The deleted trip comes as -1 and still removes row 10, because
  // trips are matched by the absolute number.
  const rows = [request(1), request(2)].flatMap(rowsOf);
  expect(ids(mergeTrips(rows, [trip], rowsOf))).toEqual(left);
});

it('only requests that nobody waits for can be called off, the newest first of all', () => {
  const rows = [
    request(5, 3),
    request(4),
    request(7, 6),
    request(8, 0, { tipo: TIPO_SERVICIO_RESERVA }),
  ].flatMap(rowsOf);
  // Trip 7 is too far along and trip 8 is a reservation. The others are sorted by number, so 50,
  // the newest, is last, where the page looks for it.
  expect(ids(cancellable(rows))).toEqual([40, 50]);
});
