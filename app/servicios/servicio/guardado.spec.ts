/*
 * Pins down when `prepareServicio` moves the pickup: a request not stored yet goes out one minute
 * later, 12:00 becoming 12:01, while a stored request and a new booking keep their time.
 */
import { TIPO_SERVICIO_RESERVA, TIPO_SERVICIO_SOLICITUD } from '@core/constants/trips';
import { NEW } from '@core/entity/entity-schema';
import { sampleTrip } from '../testing';
import { prepareServicio } from './guardado';

it.each([
  ['a new request', TIPO_SERVICIO_SOLICITUD, NEW, '2026-05-01 12:01:00'],
  ['a changed one', TIPO_SERVICIO_SOLICITUD, 70, '2026-05-01 12:00:00'],
  ['a booking', TIPO_SERVICIO_RESERVA, NEW, '2026-05-01 12:00:00'],
] as const)('the pickup of %s', (_name, tipo, idreg, sent) => {
  // The overrides come after the spread, so the sample's own values can't decide the outcome.
  const trip = { ...sampleTrip(), tipo, idreg, recogida: '2026-05-01 12:00:00' };
  expect(prepareServicio(trip, 1, () => undefined).recogida).toBe(sent);
});
