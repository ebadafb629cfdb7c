/*
 * Checks what makes two requests one: client, remarks, needs and destination must agree, while the
 * time may differ.
 */
import { createSolicitud, isSameRequest, type SolicitudOptions } from './solicitud';

const recogida = { idreg: 9, idUbicacion: 90, direccion: 'Calle Mayor, 1' };
/**
 * The pickup lies a minute after the given time, so minute 7 yields 10:08 against 10:01 for the
 * default.
 */
const ask = (options: SolicitudOptions, minute = 0, idreg = 500) =>
  createSolicitud({ idreg }, { recogida }, options, new Date(2027, 0, 3, 10, minute));
const room = { recogidaObservaciones: 'Habitación 101', requisitosVehiculo: { silla: 1 } };

// Each row departs from `ask(room)` in one respect, so a wrong answer points to that field.
it.each<[string, ReturnType<typeof ask>, boolean]>([
  ['the same again, minutes later', ask(room, 7), true],
  ['for another room', ask({ ...room, recogidaObservaciones: 'Habitación 205' }), false],
  ['with other needs', ask({ ...room, requisitosVehiculo: { silla: 0 } }), false],
  ['to somewhere', ask({ ...room, destino: { idreg: 3, idUbicacion: 30 } }), false],
  ['for another client', ask(room, 0, 501), false],
])('what is asked for %s may be the taxi that nobody has confirmed: %3$s', (_name, request, isSame) => {
  expect(isSameRequest(ask(room), request)).toBe(isSame);
});
