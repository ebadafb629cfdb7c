/*
 * Pins down what a trip still owes, with and without a tip, and how a card and that debt become
 * the address of the gateway's page.
 */
import { sampleTrip } from '../testing';
import { amountDue, gatewayAddress, gatewayCards, isAllPaid } from './pago';

const account = { idreg: 4, idEmpresa: 10, gatewayId: 20, enabled: 1 as const, storeIdentifier: 'x' };

describe('paying by app', () => {
  const trip = sampleTrip(
    {},
    { importe: 15, descuento: 5 },
    { importe: 10 },
    { importe: 8, cargoPasajero: 1 },
    { importe: 7, pagada: 1 },
    { importe: 6, pagada: 2 },
  );

  // The first vehicle owes 15 - 5, the second 10 and the last 6, which is held but not paid: 26.
  // The 8 are the passenger's and the 7 are paid. A tip of 0.05 makes it 27.3.
  it.each([
    [0, 26],
    [0.05, 27.3],
    [0.1, 28.6],
  ])('asks for all that is not paid, also what a gateway still holds, with a tip of %d', (tip, due) => {
    expect(amountDue(trip, tip)).toBe(due);
  });

  // Each 10.1 becomes 10.605 and is rounded to 10.61, twice that is 21.22; a tip on the sum would
  // give 21.21.
  it('charges each vehicle to the cent, as it is billed', () =>
    expect(amountDue(sampleTrip({}, { importe: 10.1 }, { importe: 10.1 }), 0.05)).toBe(21.22));

  it.each([
    ['no vehicle', sampleTrip({ prestaciones: [] }), true],
    ['passengers who pay themselves', sampleTrip({}, { importe: 9, cargoPasajero: 1 }), true],
    ['an open one', trip, false],
  ])('knows whether all is paid: %s', (_case, servicio, paid) => {
    expect(isAllPaid(servicio)).toBe(paid);
  });

  it.each([
    ['[1,2]', ['Visa', 'Mastercard']],
    [null, ['']],
  ])('offers the cards %s of an account', (cardsIds, brands) => {
    expect(gatewayCards({ ...account, cardsIds }).map(({ card }) => card)).toEqual(brands);
  });

  // Vehicles 7, 8 and 11 are the ones still owed.
  it('opens the page with all that the back-end reads, what a gateway still holds included', () => {
    const [card] = gatewayCards(account);
    expect(gatewayAddress('https://a/api', trip, { card, propinaIndex: 0, token: 't&1' })).toBe(
      'https://a/api/servicios.payment.redsys?id=70&prop=1&token=t%261&idpc=&idgc=4&idci=null&idprs=7;8;11&idft=0',
    );
  });
});
