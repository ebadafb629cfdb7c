/*
 * Pins down the arithmetic of quotes and who may do what with them and when. Small builders make
 * only the fields the rules read, and tables run through the combinations of user, quote state and
 * trip state. The dated search shared with other lists is tried here with the values of a quote.
 */
import { shownRows } from '@core/pages/detail/own-rows';
import { datedClauses, isUsable } from '@core/pages/search/dated-search';
import type { DetallePresupuesto, Presupuesto } from './presupuesto.model';
import { addedUp, canEditLine, footerOf, lineTotal, sameTrip, totalOf } from './presupuesto-rules';

/**
 * `estado` is the state of the trip, not of the quote; the cast lets a line go without the fields
 * no rule here reads.
 */
const line = (idreg: number, idServicio: number, total: number, estado = 1) =>
  ({ idreg, total, prestacion: { idServicio, servicio: { estado } } }) as DetallePresupuesto;
const staff = { isCliente: false, hasPermission: () => true };
const noIssuer = { isCliente: false, hasPermission: () => false };
const client = { isCliente: true, hasPermission: () => true };

describe('a quote', () => {
  it('adds up to the cent, without the lines that are leaving it', () => {
    // The sum is 1.305: floor(130.5 + 0.5 + 1e-7) is 131, so 1.31. The tiny term makes up for a
    // product that floating point leaves just under the half.
    expect(totalOf([line(1, 1, 0.1), line(2, 1, 0.2), line(3, 2, 1.005)])).toBe(1.31);
    // A negative `idreg` marks a line that is being taken off, so `shownRows` drops the 10 and 5
    // remains.
    expect(totalOf(shownRows([line(-1, 1, 10), line(2, 2, 5)]))).toBe(5);
  });

  it.each([
    [3, 1.005, 3.02],
    [undefined, 7, 7],
    [null, null, 0],
    [2, '', 0],
  ])('prices %s times %s at %s', (cantidad, importe, total) => {
    // A missing quantity counts as one and a missing price as zero; 3 times 1.005 is 3.015, which
    // rounds up to 3.02.
    expect(lineTotal(cantidad, importe)).toBe(total);
  });

  it('comes to the lines of both who have changed it at the same moment', () => {
    const quote = (importeTotal: number) => ({ idreg: 4, importeTotal }) as Presupuesto;
    // The stored lines come to 25 while both totals say 15, as when each of two people saved a
    // total without the other's line.
    const stored = { ...quote(15), cliente: {}, detalles: [line(1, 1, 10), line(2, 1, 15)] } as Presupuesto;
    // The lines to be sent again carry no `prestacion`, which was joined only for display.
    const detalles = [1, 2].map((idreg) => ({ idreg, total: idreg === 1 ? 10 : 15 }));
    expect(addedUp(quote(15), stored)).toEqual({ ...quote(25), detalles });
    // A back-end may add up by itself.
    expect(addedUp(quote(15), { ...stored, importeTotal: 25 })).toBeUndefined();
    // One total that already matches the lines, sent or stored, is enough for nothing to be saved
    // again.
    expect(addedUp(quote(25), stored)).toBeUndefined();
  });

  it("knows a trip's lines", () => {
    const lines = [line(1, 101, 5), line(2, 101, 5), line(3, 102, 5)];
    expect(sameTrip(lines, lines[0])).toEqual(lines.slice(0, 2));
  });

  it.each([
    [client, 1, 1, false, 0, ['rechazar', 'aceptar']],
    [client, 0, 1, false, 0, []],
    [staff, 0, 1, false, 0, ['emitir']],
    [staff, 0, 8, false, 0, ['delete', 'emitir']],
    [noIssuer, 0, 8, false, 0, ['delete']],
    [noIssuer, 1, 1, false, 1, ['cancelar', 'confirmar']],
    [staff, 1, 1, false, 1, ['cancelar', 'confirmar']],
    [staff, 1, 1, true, 0, ['undo', 'save']],
    [staff, 1, 1, true, 1, ['undo', 'save']],
    [staff, 2, 1, false, 2, []],
  ])(
    'offers %j in state %i, trips in %i, changed %s to %i: %j',
    (who, estado, trip, hasChanges, formState, buttons) => {
      // With neither an expiry nor a pickup the quote can't be outdated, so the client's buttons
      // depend on its state alone.
      const quote = { estado, detalles: [line(1, 1, 5, trip)] };
      // A trip in state 1 is still awaited and keeps `delete` away; one in state 8 no longer does.
      expect(footerOf(who, quote, { hasChanges, formState })).toEqual(buttons);
    },
  );

  it.each([
    ['expired', '2020-01-01 10:00:00', '2999-01-01 10:00:00', 1, ['rechazar']],
    ['with yesterday’s pickup', null, '2020-01-01 10:00:00', 0, ['rechazar']],
    ['whose old trip was cancelled', null, '2020-01-01 10:00:00', 9, ['rechazar', 'aceptar']],
    ['that stands', '2999-01-01 10:00:00', '2999-01-01 10:00:00', 0, ['rechazar', 'aceptar']],
  ])('is a client’s to accept while it holds: one %s', (_case, vencimiento, recogida, estado, offered) => {
    const prestacion = { servicio: { estado, recogida } };
    // The spread line brings its own `prestacion`, so the one with the pickup has to come after
    // it.
    const quote = { estado: 1, vencimiento, detalles: [{ ...line(1, 1, 5), prestacion }] };
    const state = { hasChanges: false, formState: 1 };
    // A missing expiry never counts as past, and the pickup of a trip in state 9 is left out,
    // however old.
    expect(footerOf(client, quote, state)).toEqual(offered);
    // Staff get the same two buttons in every case, since being outdated binds only the client.
    expect(footerOf(staff, quote, state)).toEqual(['cancelar', 'confirmar']);
  });

  it.each([
    [staff, 1, 3, true],
    [staff, 1, 4, false],
    [staff, 2, 1, false],
    [client, 1, 1, false],
  ])('lets %j correct a line in state %i of a trip in %i: %s', (who, estado, trip, can) => {
    // Trip state 3 still lies below `SERVICIO_EN_CAMINO` and 4 doesn't; an accepted quote is
    // closed whatever its trip, and a client corrects nothing.
    expect(canEditLine(who, { estado }, line(1, 1, 5, trip))).toBe(can);
  });

  it('is searched by dates and states', () => {
    // State 0 stays unselected, so only 1 and 2 reach the OR.
    const estados = [0, 1, 2].map((value) => ({ value, selected: value > 0 }));
    const search = { emision: 1, emisionDesde: '2025-03-01', emisionHasta: '', estado: 1, estados };
    expect(datedClauses(search)).toEqual({
      AND: [
        ['DATE(emision)', '>=', '2025-03-01'],
        {
          OR: [
            ['estado', '=', 1],
            ['estado', '=', 2],
          ],
        },
      ],
    });
    expect([isUsable(search), isUsable({ estado: 1, estados: [] }), isUsable({ emision: 1 })]).toEqual([
      true,
      false,
      false,
    ]);
  });
});
