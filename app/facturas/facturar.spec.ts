/*
 * Checks how finished vehicles are split into invoices by who collects for them, in which order
 * the invoices come, and which vehicles are left out. Each case names the expected issuer,
 * vehicles and total.
 */
import { COBRO_APP, COBRO_FLOTA } from '@core/constants/payments';
import { type Billed, invoicesOf } from './facturar';

const PLATFORM = 1;
const NOW = new Date('2027-01-05T10:00:00');
/**
 * By default company 5 collects, as owner of the vehicle, and its fleet belongs to company 7. The
 * key becomes the day of the pickup, so it must stay a single digit from 1.
 */
const done = (idreg: number, more: object = {}) => ({
  ...{
    idreg,
    estado: 8,
    pagada: 1,
    importe: 11,
    idPayment: 1,
    servicio: { recogida: `2027-01-0${idreg} 09:00` },
  },
  vehiculo: { idEmpresa: 5, empresa: { idreg: 5, flota: { empresa: { idreg: 7 } } } },
  ...more,
});
const cliente = { idEmpresa: 40, empresa: { tipoIva: 0.1 } };

it.each<[string, object[], [issuer: number, lines: number[], total: number][]]>([
  [
    'one for each company that collects',
    [done(1), done(2, { cobro: COBRO_FLOTA }), done(3)],
    [
      [5, [1, 3], 22],
      [7, [2], 11],
    ],
  ],
  [
    'the platform first',
    [done(1), done(2, { cobro: COBRO_APP })],
    [
      [1, [2], 11],
      [5, [1], 11],
    ],
  ],
  [
    'nothing that the passenger pays, is billed, or is still owed',
    [done(1, { cargoPasajero: 1 }), done(2, { idDetalleFactura: 9 }), done(3, { pagada: 0 })],
    [],
  ],
])('invoices: %s', (_name, prestaciones, expected) => {
  const invoices = invoicesOf({ cliente, prestaciones } as Billed, PLATFORM, NOW) as {
    idEmpresaEmisora: number;
    importeTotal: number;
    detalles: { idPrestacion: number; fecha: string; baseImponible: number }[];
  }[];
  expect(
    invoices.map((one) => [
      one.idEmpresaEmisora,
      one.detalles.map((line) => line.idPrestacion),
      one.importeTotal,
    ]),
  ).toEqual(expected);
  // At a rate of 0.1, 11 with VAT leaves 10 as the base. The date must be that of each vehicle's
  // own trip, not NOW.
  for (const { idPrestacion, fecha, baseImponible } of invoices.flatMap(({ detalles }) => detalles)) {
    expect([fecha, baseImponible]).toEqual([`2027-01-0${idPrestacion} 09:00`, 10]);
  }
});
