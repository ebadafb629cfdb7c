/*
 * Checks how finished vehicles become invoices for one client: who issues them, in what order, for
 * how much, on what payment terms, and what is left out and why. The cases build vehicles from one
 * paid baseline and override single fields. Most run through a helper that supplies a fixed clock
 * and client, so the dates and totals can be worked out by hand.
 */
import { COBRO_APP, COBRO_FLOTA } from '@core/constants/payments';
import { type Billed, billersOf, invoicesOf, leftOut } from './billing';

const PLATFORM = { idreg: 1, razonSocial: 'Taxis', cuentaBancaria: 'ES01' };
const OWNER = { idreg: 7, razonSocial: 'Flota', tipoIrpf: 0 };
/**
 * A paid vehicle of company 5, whose fleet belongs to company 7. The price of 11 includes VAT: at
 * the client's 10 % it splits into a base of 10 and 1 of tax.
 */
const done = (idreg: number, more: object = {}) => ({
  idreg,
  estado: 8,
  pagada: 1,
  importe: 11,
  tasas: 0,
  idPayment: 1,
  servicio: { recogida: `2027-01-0${idreg} 09:00` },
  vehiculo: {
    idEmpresa: 5,
    empresa: { idreg: 5, tipoIrpf: 0, cuentaBancaria: 'ES05', flota: { idEmpresa: 7, empresa: OWNER } },
  },
  ...more,
});
const cliente = { idEmpresa: 40, empresa: { tipoIva: 0.1, cuentaBancaria: 'ES40' } };
/**
 * The second argument is laid over the client's company, which is how payment terms get in;
 * without them the client doesn't pay later and unpaid vehicles are refused.
 */
const bill = (prestaciones: object[], empresa: object = {}) =>
  invoicesOf(
    {
      prestaciones,
      now: new Date('2027-01-05T10:00:00'),
      // Translations echo their key, so a line's text can be checked for the key it was built
      // from.
      text: (key: string) => key,
      cliente: { ...cliente, empresa: { ...cliente.empresa, ...empresa } },
    } as unknown as Billed,
    PLATFORM,
  );

it.each<[string, object[], [tipo: number, issuer: number, lines: number[], total: number][]]>([
  [
    'one for each company that collects',
    [done(1), done(2, { cobro: COBRO_FLOTA }), done(3)],
    [
      [2, 5, [1, 3], 22],
      [2, 7, [2], 11],
    ],
  ],
  [
    'the platform first',
    [done(1), done(2, { cobro: COBRO_APP })],
    [
      [1, 1, [2], 11],
      [2, 5, [1], 11],
    ],
  ],
  [
    'nothing that the passenger pays, is billed, is still owed or on its way',
    [
      done(1, { cargoPasajero: 1 }),
      done(2, { idDetalleFactura: 9 }),
      done(3, { pagada: 0 }),
      done(4, { pagada: 2 }),
    ],
    [],
  ],
])('invoices: %s', (_name, prestaciones, expected) => {
  const invoices = bill(prestaciones);
  expect(
    invoices.map(({ tipo, idEmpresaEmisora, importeTotal, detalles }) => [
      ...[tipo, idEmpresaEmisora, detalles!.map((line) => line.idPrestacion), importeTotal],
    ]),
  ).toEqual(expected);
  for (const { estado, pagado, importeTotal, tasas, detalles } of invoices) {
    // Without later payment only paid vehicles get in, so every invoice here is settled from the
    // start: the sum paid equals the total.
    expect([estado, pagado, tasas]).toEqual([3, importeTotal, 0]);
    // The price of a line has no VAT in it, and its text says what was driven.
    for (const line of detalles!)
      expect(line).toMatchObject({ importeUnitario: 10, baseImponible: 10, importeIva: 1, total: 11 });
    expect(detalles!.every(({ concepto }) => concepto.includes('servicioTaximetro'))).toBe(true);
  }
});

it('names each company that bills, with its sum', () => {
  const prestaciones = [
    done(1, { cobro: COBRO_FLOTA }),
    done(2, { cobro: COBRO_APP }),
    done(3, { cobro: COBRO_APP }),
  ];
  // The fleet's vehicle comes first in the input, yet the platform leads with 22, its two vehicles
  // at 11 each.
  expect(billersOf(bill(prestaciones), { prestaciones }, PLATFORM)).toEqual([
    { name: 'Taxis', total: 22 },
    { name: 'Flota', total: 11 },
  ]);
});

/** On the fifth of the month, thirty days later, by a bill of exchange. */
const TERMS = {
  pagoDemorado: 1,
  idPagoDemorado: 6,
  periodoFacturacion: 3,
  tipo: 1,
  diaPago: 5,
  diasGiro: 30,
};
/**
 * Thirty days from 5 January is 4 February, and payment day 5 moves that to 5 February. Both
 * accounts are named, the issuer's and the client's.
 */
const LATER = {
  idPayment: 6,
  idGatewayCredentials: null,
  vencimiento: '2027-02-05',
  cuentaBancariaEmisora: 'ES05',
  cuentaBancariaReceptora: 'ES40',
};
// The agreed terms apply only while something is owed. Every row has them, but a vehicle already
// paid covers its invoice of 11, so the method and accounts come from that payment. With one of
// two vehicles still on its way, 11 of 22 is paid and the terms hold.
it.each([
  ['who pays later', [done(1, { pagada: 0 })], { estado: 2, pagado: 0, ...LATER }],
  [
    'who pays later, and has paid by card already',
    [done(1, { idPayment: 9, idGatewayCredentials: 3 })],
    { estado: 3, idPayment: 9, idGatewayCredentials: 3, vencimiento: '2027-01-05' },
  ],
  [
    'whose payment is still on its way',
    [done(1, { pagada: 2 }), done(2)],
    { estado: 2, pagado: 11, importeTotal: 22, ...LATER },
  ],
  [
    'by transfer',
    [done(1, { idPayment: 2 })],
    { cuentaBancariaEmisora: 'ES05', cuentaBancariaReceptora: null },
  ],
  [
    'by direct debit',
    [done(1, { idPayment: 3 })],
    { cuentaBancariaEmisora: null, cuentaBancariaReceptora: 'ES40' },
  ],
  ['in cash', [done(1)], { cuentaBancariaEmisora: null, cuentaBancariaReceptora: null }],
])('bills a client %s', (_name, prestaciones, expected) => {
  expect(bill(prestaciones, TERMS)[0]).toMatchObject(expected);
});

// An empty list means there is nothing to explain: the vehicle was billed now or before, or its
// passenger pays.
it.each<[string, object[], [idServicio: number, why: string][]]>([
  ['nothing of what is billed', [done(1), done(2, { idDetalleFactura: 9 })], []],
  ['nor of what the passenger pays', [done(1, { cargoPasajero: 1, pagada: 0 })], []],
  ['what is no longer paid', [done(1), done(2, { pagada: 0 })], [[2, 'sinPagar']]],
  ['what nobody has driven', [done(1, { vehiculo: null })], [[1, 'sinVehiculo']]],
  ['whose taxi is nobody’s', [done(1, { vehiculo: { idEmpresa: null } })], [[1, 'sinEmpresa']]],
])('says what was left out: %s', (_name, prestaciones, expected) => {
  // The trip's number is copied from the vehicle's own, so that the expected pairs can name each
  // vehicle by it.
  const work = {
    cliente,
    prestaciones: prestaciones.map((one) => ({ ...one, idServicio: (one as { idreg: number }).idreg })),
  };
  const said = leftOut(work as unknown as Billed, PLATFORM);
  expect(said.map(({ idServicio, why }) => [idServicio, why])).toEqual(expected);
});
