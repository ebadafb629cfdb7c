/*
 * Checks how GatewayPayments combines a trip's own payment values with the states it has been told
 * of.
 */
import { sampleTrip } from '../testing';
import { GatewayPayments } from './gateway-payments';

it('knows what holds a trip, for as long as its vehicles are held', () => {
  const payments = new GatewayPayments();
  const held = sampleTrip({}, { pagada: 1 }, { pagada: 2 });
  // Begun in another window, or before this one was loaded.
  expect(payments.holding(held)).toBe('open');
  // Told by number, this replaces "open" for that trip alone; 71 stays "open".
  payments.reached('70', 'paid');
  const paid = sampleTrip({}, { pagada: 1 });
  const other = { ...held, idreg: 71 };
  expect([held, paid, other].map((trip) => payments.holding(trip))).toEqual(['paid', undefined, 'open']);
});
