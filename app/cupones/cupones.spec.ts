/*
 * Checks which coupons can share a trip, when a held one is free, and how a figure turns from a
 * percentage into money and back. The functions are called directly on plain rows, without a
 * service or a page. The current time is handed in as text, so no result depends on the day of the
 * run.
 */
import { TIPO_VALOR_IMPORTE, TIPO_VALOR_PERCENTIL } from '@core/constants/coupons';
import { asTipoValor, type CuponUser } from './cupon.model';
import { canAdd, isDisponible } from './stacking';

let id = 0;
/**
 * A new idreg on every call makes two holdings of one coupon two rows; with equal ones canAdd
 * would skip comparing their modes.
 */
const holding = (idCupon: number, acumulable: number, disponible = 1) =>
  ({ idreg: ++id, idCupon, cupon: { acumulable, disponible } }) as CuponUser;

describe('coupons on one trip', () => {
  // None, with others of another kind, with others of the same kind, with any.
  it.each([
    [1, 'xxxx', 'x'],
    [2, 'xoxo', 'x'],
    [3, 'xxxx', 'o'],
    [4, 'xoxo', 'o'],
  ])(
    'mode %i goes with other coupons of the modes 1 to 4: %s, with another of its own: %s',
    (mode, others, own) => {
      const answers = [1, 2, 3, 4].map((other) =>
        canAdd(holding(1, mode), [holding(2, other)]) ? 'o' : 'x',
      );
      expect(answers.join('')).toBe(others);
      expect(canAdd(holding(1, mode), [holding(1, mode)]) ? 'o' : 'x').toBe(own);
    },
  );

  it('has to go with each of them, and to be on offer', () => {
    expect(canAdd(holding(1, 4), [holding(2, 4), holding(3, 2)])).toBe(true);
    // Mode 3 goes with no coupon but its own, so this one refusal outweighs the match with mode 4.
    expect(canAdd(holding(1, 4), [holding(2, 4), holding(3, 3)])).toBe(false);
    expect(canAdd(holding(1, 1), [])).toBe(true);
    expect(canAdd(holding(1, 4, 0), [])).toBe(false);
    // Mode 1 goes with nothing, yet a row that is already chosen passes, because its own idreg is
    // recognised first.
    const chosen = holding(1, 1);
    expect(canAdd(chosen, [chosen])).toBe(true);
  });

  it.each([
    [{}, undefined, true],
    [{ idServicio: 7 }, undefined, false],
    [{ idServicio: 7 }, 7, true],
    [{ idServicio: 7 }, 'new', false],
    [{ expira: '2027-01-01 10:00:00' }, undefined, false],
    [{ expira: '2027-01-01 12:00:01' }, undefined, true],
    [{ idServicio: 7, expira: '2026-12-31 23:59:59' }, 7, false],
  ])('%o is free for the trip %s: %s', (values, idServicio, free) => {
    // Dates in this layout sort as text just as they do in time: 10:00:00 is past at 12:00:00,
    // 12:00:01 is not.
    expect(isDisponible({ idCupon: 1, ...values }, '2027-01-01 12:00:00', idServicio)).toBe(free);
  });
});

it.each([
  [0.05, 5],
  [0.07, 7],
  [0.145, 14.5],
  [0.0333, 3.33],
  [null, null],
])('keeps its figure as %s of the price and as %s in money', (fraction, amount) => {
  // toBe wants the exact number, and a bare 0.07 * 100 gives 7.000000000000001.
  expect(asTipoValor(TIPO_VALOR_IMPORTE, fraction)).toBe(amount);
  expect(asTipoValor(TIPO_VALOR_PERCENTIL, amount)).toBe(fraction);
});
