/*
 * Checks that only a new request has its pickup and arrival moved on sending; a changed request
 * and a booking keep theirs.
 */
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { sampleTrip } from '../testing';
import { prepareServicio } from './saving';

const at = (time: string) => `2026-05-01 ${time}`;

// One minute is added to the later of pickup and sending: sent at 12:02:39, a 12:00:00 pickup
// becomes 12:03:39, and the arrival follows from 12:15 to 12:18.
it.each([
  ['a new request', TIPO_SERVICIO_SOLICITUD, NEW, '12:00:00', at('12:01:00'), at('12:16')],
  [
    'one that took three minutes to fill in',
    TIPO_SERVICIO_SOLICITUD,
    NEW,
    '12:02:39',
    at('12:03:39'),
    at('12:18'),
  ],
  ['a changed one', TIPO_SERVICIO_SOLICITUD, 70, '12:02:39', at('12:00:00'), at('12:15')],
  ['a booking', TIPO_SERVICIO_RESERVA, NEW, '12:02:39', at('12:00:00'), at('12:15')],
] as const)('the pickup of %s', (_name, tipo, idreg, now, recogida, llegada) => {
  const trip = { ...sampleTrip(), tipo, idreg, recogida: at('12:00:00'), llegada: at('12:15') };
  const sent = prepareServicio(trip, 1, () => undefined, new Date(at(now)));
  expect([sent.recogida, sent.llegada]).toEqual([recogida, llegada]);
});
