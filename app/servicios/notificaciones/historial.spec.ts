/*
 * Tests the helpers that turn a trip's history entries into what is shown: which entries a client
 * may see, how durations and audit values read, and how a position is taken from text. The told
 * helper builds the entries, so a case names only the type and data it depends on.
 */
import type { HistoryNotification } from '../historial.schema';
import { auditText, durationText, isForClient, positionOf } from './historial';

const told = (idNotificationType: number, data = {}): HistoryNotification => ({
  idNotificationType,
  created: '2026-07-25 10:00:00',
  data,
});

describe('the history of a trip', () => {
  it.each([
    [59, '00:59'],
    [754, '12:34'],
    [3599, '59:59'],
    [3600, '01:00:00'],
  ])('writes %d seconds as %s', (seconds, text) => expect(durationText(seconds)).toBe(text));

  it.each([
    ['a driver who was asked', told(9), false],
    ['an arrival', told(15), true],
    ['an amount', told(30, { field: 'generic.importe' }), true],
    ['an amount of a subscriber', told(30, { field: 'generic.importe', mostraImporteAbonado: 0 }), false],
  ])('tells clients of %s or not', (_case, row, shown) => expect(isForClient(row)).toBe(shown));

  it('names what was looked at, and finds where it happened', () => {
    // Parsed back before comparing, so the check does not depend on the order of the keys in the
    // JSON text.
    const named = JSON.parse(auditText({ 0: [4], 20: 1, 99: 2 })) as object;
    expect(named).toEqual({ candidatas: [4], aceptadas: 1, 99: 2 });
    expect([positionOf('41.5,2.1'), positionOf({}), positionOf('x')]).toEqual([
      { lat: 41.5, lng: 2.1 },
      undefined,
      undefined,
    ]);
  });
});
