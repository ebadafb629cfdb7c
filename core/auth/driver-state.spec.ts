/*
 * Checks the rules for a driver's state and for shifts with fixed inputs and fixed times. The
 * first group feeds flags, availability and device data to the functions for icon, colour, label,
 * comparison and offered states. The second calls `inShift` directly at the edges of a shift,
 * which `estadosOfrecidos` in the first group relies on. Dates are written without an offset, so
 * they are read as local time and weekdays hold in whichever zone the tests run.
 */
import {
  changesState,
  equals,
  ESTADOS_CONDUCTOR,
  estadoDisponibilidadColor,
  estadoDisponibilidadLabel,
  estadoIcon,
  estadoLabel,
  estadosOfrecidos,
} from './driver-state';
import { inShift, ShiftTimes } from './shifts';

const state = (fueraServicio: boolean, fueraTurno: boolean, disponible: number) => ({
  fueraServicio,
  fueraTurno,
  disponible,
});
/**
 * Stands in for the translator and returns the part after the first dot, so
 * 'estadoConductor.enTurno' gives 'enTurno'. Expected labels thus show which keys were asked for,
 * without translation files.
 */
const key = (text: string) => text.split('.')[1];

describe('driver state', () => {
  // The second column holds the device's connected flag and light flag. [1, 0] turns an available
  // driver into an occupied one, yet leaves a pending one at 'warning', since the device is
  // consulted for availability 1 alone. Availability 0 matches no labelled case, and its empty
  // label becomes 'noDisponible'.
  it.each([
    [state(false, false, 1), undefined, 'en-turno', 'success', 'enTurno, disponible'],
    [state(false, true, 2), undefined, 'fuera-turno', 'warning', 'fueraTurno, pendiente'],
    [state(false, true, 3), undefined, 'fuera-turno', 'danger', 'fueraTurno, ocupado'],
    [state(true, true, 1), undefined, 'en-turno', 'medium', 'fueraServicio'],
    [state(false, false, 0), undefined, 'en-turno', 'medium', 'enTurno, noDisponible'],
    [state(false, false, 1), [1, 0], 'en-turno', 'tertiary', 'enTurno, ocupado'],
    [state(false, false, 1), [1, 1], 'en-turno', 'success', 'enTurno, disponible'],
    [state(false, false, 1), [0, 0], 'en-turno', 'success', 'enTurno, disponible'],
    [state(false, false, 2), [1, 0], 'en-turno', 'warning', 'enTurno, pendiente'],
  ])('%j with device %j', (driver, flags, icon, color, label) => {
    const device = flags && { dispositivoConectado: flags[0], luzEncendida: flags[1] };
    expect(estadoIcon(driver)).toBe(`assets/icon/conductor-${icon}.svg`);
    expect(estadoDisponibilidadColor(driver, device)).toBe(color);
    expect(estadoLabel(driver, device, key)).toBe(label);
  });

  it('is silent about a driver without state and marks one without position', () => {
    expect([estadoIcon(null), estadoDisponibilidadLabel(null), estadoLabel(null, null, key)]).toEqual([
      '',
      '',
      '',
    ]);
    expect(estadoIcon(state(false, true, 1), true)).toBe('assets/icon/conductor-fuera-turno-no-geo.svg');
    // Out of service is decided before shift and position, so neither the off-shift flag nor the
    // missing position changes this icon.
    expect(estadoIcon(state(true, true, 1), true)).toBe('assets/icon/conductor-en-turno.svg');
  });

  it('compares flags by their truth and availability exactly', () => {
    const stored = { fueraServicio: 0, fueraTurno: 1, disponible: 2 };
    expect(equals(stored, state(false, true, 2))).toBe(true);
    expect(equals(stored, state(false, false, 2))).toBe(false);
    expect(equals(stored, null)).toBe(false);
    // The change has no `fueraTurno`, so the stored 1 is not compared; the 0 and false of
    // `fueraServicio` count as equal.
    expect(changesState(stored, { fueraServicio: false, disponible: 2 })).toBe(false);
    expect(changesState(stored, { fueraTurno: false })).toBe(true);
  });

  // The numbers are positions in `ESTADOS_CONDUCTOR`, so reordering that list breaks these rows.
  // Now is Friday 10:00: a shift from 06:00 to 16:00 offers the on-shift states 0 to 2 despite the
  // flag, one from 16:00 the off-shift states 3 to 5. Without a shift list the flag decides, while
  // an empty list opens all seven. Position 6, out of service, is offered each time.
  it.each([
    // A break has marked him as off shift, and his shift goes on.
    [
      { fueraTurno: 1, turnos: [{ horario: 0, viernes: 1, horaInicio: '06:00', horaFin: '16:00' }] },
      [0, 1, 2, 6],
    ],
    [
      { fueraTurno: 0, turnos: [{ horario: 0, viernes: 1, horaInicio: '16:00', horaFin: '20:00' }] },
      [3, 4, 5, 6],
    ],
    [{ fueraTurno: 1 }, [3, 4, 5, 6]],
    [{ fueraTurno: 0, turnos: [] }, [0, 1, 2, 3, 4, 5, 6]],
    [undefined, [0, 1, 2, 6]],
  ])('offers %j the states %j', (own, places) =>
    expect(estadosOfrecidos(own, new Date('2026-05-01T10:00'))).toEqual(
      places.map((place) => ESTADOS_CONDUCTOR[place]),
    ),
  );
});

describe('shifts', () => {
  // 1 May 2026 is a Friday.
  const night: ShiftTimes = { horario: 0, viernes: 1, horaInicio: '22:00', horaFin: '06:00' };
  // Equal start and end hours mean a full day: Monday 08:00 up to Tuesday 08:00.
  const whole: ShiftTimes = { horario: 0, lunes: 1, horaInicio: '08:00', horaFin: '08:00' };
  const dated: ShiftTimes = { horario: 1, inicio: '2026-05-01 08:00', final: '2026-05-03 10:00' };

  // The start belongs to the shift and the end does not. A night shift counts under the day it
  // starts: Saturday 05:59 is still Friday's shift, but Friday 05:00 would be Thursday's, which
  // isn't marked. A missing end or hour gives no shift at all.
  it.each<[string, ShiftTimes, string, boolean]>([
    ['Friday night', night, '2026-05-01T22:00', true],
    ['before it', night, '2026-05-01T21:59', false],
    ['its morning after', night, '2026-05-02T05:59', true],
    ['its end', night, '2026-05-02T06:00', false],
    ['Friday morning', night, '2026-05-01T05:00', false],
    ['a whole day', whole, '2026-05-05T07:59', true],
    ['the day after', whole, '2026-05-05T08:00', false],
    ['within the dates', dated, '2026-05-03T09:59', true],
    ['at their end', dated, '2026-05-03T10:00', false],
    ['without end', { ...dated, final: null }, '2026-05-02T10:00', false],
    ['without hours', { ...night, horaFin: '' }, '2026-05-01T23:00', false],
    ['of another kind', { ...dated, horario: 2 }, '2026-05-02T10:00', false],
  ])('%s', (_name, shift, now, expected) => expect(inShift([shift], new Date(now))).toBe(expected));
});
