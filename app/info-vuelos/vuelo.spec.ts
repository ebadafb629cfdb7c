/*
 * Checks `flightView` against one base flight that each case overrides in part: plain timetable,
 * newer estimates and an unlisted status. Times, airports, duration and status are compared in the
 * view that comes out.
 */
import { flightView, type Vuelo } from './vuelo.model';

const vuelo: Vuelo = {
  carrierFsCode: 'ZV',
  flightNumber: '2418',
  departureAirportFsCode: 'DUB',
  arrivalAirportFsCode: 'GRO',
  status: 'S',
  departureDate: { dateLocal: '2026-07-25T18:00:00.000' },
  arrivalDate: { dateLocal: '2026-07-25T21:30:00.000' },
};
const airport = (fs: string) => ({ fs, city: fs, name: fs });

it.each([
  ['the timetable', {}, ['18:00', '21:30'], undefined, 'statusVueloEnum.Programado'],
  [
    'what is expected now',
    {
      operationalTimes: { estimatedGateArrival: { dateLocal: '2026-07-25T22:05:00.000' } },
      flightDurations: { scheduledAirMinutes: 150 },
      status: 'L',
    },
    ['18:00', '22:05'],
    150,
    'statusVueloEnum.Aterrizado',
  ],
  ['no status that nobody knows', { status: 'X' }, ['18:00', '21:30'], undefined, ''],
])('a flight shows %s, each end at its own airport', (_name, more, hours, minutes, status) => {
  // Arrival before departure on purpose: picking airports by position instead of by code would
  // swap the ends and fail.
  const airports = [airport('GRO'), airport('DUB')];
  const shown = flightView({ flightStatuses: [{ ...vuelo, ...more }], appendix: { airports } })!;
  // Characters 11 to 15 of `2026-07-25T18:00:00.000` are `18:00`.
  expect(shown.ends.map(({ date }) => date?.slice(11, 16))).toEqual(hours);
  expect(shown.ends.map((end) => end.airport?.fs)).toEqual(['DUB', 'GRO']);
  expect([shown.minutes, shown.statusVuelo]).toEqual([minutes, status]);
  // No flight gives no view, not an empty one.
  expect(flightView({ flightStatuses: [] })).toBeUndefined();
});
