/*
 * Pins down which picture, colour, console line and payment page belong to each gateway and way of
 * paying. The cases use plain numbers instead of the constants, so a changed constant shows up as
 * a failure.
 */
import { gatewayCardColor, gatewayCardIcon } from '@core/constants/payments';
import { gatewayAction, paymentColor, paymentIcon, unknownGateway } from './gateways';

describe('gateways and their cards', () => {
  // Picture and colour fall back separately: card 5 of gateway 20 gets the cash picture but keeps
  // the colour of redsys, and the console is told.
  it.each([
    // gateway, card, picture, colour, what the console says
    [20, 1, 'visa', 'visa', ''],
    [20, 8, 'amex', 'amex', ''],
    [20, null, 'redsys', 'redsys', ''],
    [20, 5, 'cash', 'redsys', 'Unknown paymentCardId (5) for gateway (20).'],
    [40, 2, 'mastercard', 'mastercard', ''],
    [40, null, 'cash', undefined, 'Unknown paymentCardId (null) for gateway (40).'],
    [30, 7, 'paypal', 'paypal', ''],
    [31, undefined, 'bizum', 'bizum', ''],
    [32, null, 'stripe', 'stripe', ''],
    [99, 1, 'cash', undefined, 'Unknown payment gateway (99).'],
  ])('gateway %s with card %s: %s-card.svg in %s %s', (gateway, card, icon, color, line) => {
    expect(gatewayCardIcon(gateway, card)).toBe(`assets/icon/${icon}-card.svg`);
    expect(gatewayCardColor(gateway, card)).toBe(color);
    // A known pair gives undefined, which the table writes as an empty text.
    expect(unknownGateway(gateway, card) ?? '').toBe(line);
  });

  // Payment 9 takes both picture and colour from the card. Payment 2 keeps its own picture but
  // takes the card's colour, or "primary" without a gateway.
  it.each([
    [9, 20, 1, 'visa-card', 'visa'],
    [9, undefined, undefined, 'cash-card', 'primary'],
    [2, 20, 1, 'bank-transfer', 'visa'],
    [2, undefined, undefined, 'bank-transfer', 'primary'],
    [7, undefined, undefined, 'tpv', 'efectivo'],
    [1, undefined, undefined, 'cash-outline', 'efectivo'],
    [6, undefined, undefined, 'cash-outline', undefined],
  ])('payment %s over %s with card %s: %s.svg in %s', (payment, gateway, card, icon, color) => {
    expect(paymentIcon(payment, gateway, card)).toBe(`assets/icon/${icon}.svg`);
    expect(paymentColor(payment, gateway, card)).toBe(color);
  });

  it('pays on the page of its gateway', () => {
    // The last one, 99, is unknown and gives an empty text instead of a page.
    expect([20, 30, 31, 32, 40, 99].map(gatewayAction)).toEqual([
      ...['redsys', 'paypal', 'bizum', 'stripe', 'addons'].map((name) => `servicios.payment.${name}`),
      '',
    ]);
  });
});
