/*
 * Joins two people's corrections of one invoice under `joiningOfInvoices` and looks at the lines
 * that result and at the clashes that are reported. The amounts of the base, of my version and of
 * theirs are consistent in themselves, so a wrong result comes from the joining and not from the
 * input.
 */
import { join } from '@core/pages/detail/rebase';
import type { Factura } from '../factura.model';
import { joiningOfInvoices } from './joining';

const byHand = {
  idreg: 1,
  numLinea: 1,
  concepto: 'Carteles',
  cantidad: 1,
  importeUnitario: 60,
  baseImponible: 60,
  tipoIva: 0.21,
  importeIva: 12.6,
  total: 72.6,
};
/**
 * The `importeIva` of 4 holds 2 of VAT and the fees of 2, as in each line of a trip with its total
 * including VAT.
 */
const ride = {
  idreg: 2,
  idPrestacion: 7,
  numLinea: 2,
  concepto: 'Taxi',
  cantidad: 1,
  importeUnitario: 20,
  baseImponible: 20,
  tipoIva: 0.1,
  importeIva: 4,
  total: 24,
  tasas: 2,
};
const invoice = (lines: object[], more: object = {}) =>
  ({
    idreg: 9,
    detallesIncluyenIva: 0,
    tipoIrpf: 0,
    pagado: 0,
    detalles: lines,
    ...more,
  }) as unknown as Factura;
const withVat = { detallesIncluyenIva: 1 };
const priced = { ...byHand, importeUnitario: 500, baseImponible: 500, importeIva: 105, total: 605 };
/**
 * Three at the old price of 60 come to 180, with VAT of 37.80.
 */
const three = { ...byHand, cantidad: 3, baseImponible: 180, importeIva: 37.8, total: 217.8 };
const corrected = { ...ride, importeUnitario: 30, baseImponible: 30, importeIva: 5, total: 35 };

// The invoices stand as base, mine, theirs. In the first case neither side has seen 3 x 500 =
// 1500, so base, VAT and total must be worked out anew. With VAT inside, the total of 605 stands
// and the unit price follows: 500 / 3 = 166.67.
it.each<[string, [base: Factura, mine: Factura, theirs: Factura], object[]]>([
  [
    'one the price, the other the quantity',
    [invoice([byHand]), invoice([priced]), invoice([three])],
    [{ cantidad: 3, importeUnitario: 500, baseImponible: 1500, importeIva: 315, total: 1815 }],
  ],
  [
    'with VAT in it, one the total, the other the quantity',
    [
      invoice([byHand], withVat),
      invoice([{ ...priced, importeUnitario: 500 }], withVat),
      invoice([three], withVat),
    ],
    [{ cantidad: 3, total: 605, baseImponible: 500, importeIva: 105, importeUnitario: 166.67 }],
  ],
  [
    'one a ride’s price, the other the withholding',
    [
      invoice([ride], withVat),
      invoice([corrected], withVat),
      invoice([{ ...ride, baseImponible: 23.16, importeUnitario: 23.16, importeIva: 0.84 }], {
        ...withVat,
        tipoIrpf: 0.15,
      }),
    ],
    [{ total: 35, baseImponible: 34.74, importeIva: 0.26, tasas: 2 }],
  ],
  [
    'one its text, the other its place: what it comes to stands as it was stored',
    [
      invoice([{ ...ride, baseImponible: 19.99 }], withVat),
      invoice([{ ...ride, baseImponible: 19.99, concepto: 'Taxi al puerto' }], withVat),
      invoice([{ ...ride, baseImponible: 19.99, numLinea: 1 }], withVat),
    ],
    [{ concepto: 'Taxi al puerto', numLinea: 1, baseImponible: 19.99 }],
  ],
  [
    'one writes on what the other removes: it is a new line',
    [invoice([byHand, ride]), invoice([priced, ride]), invoice([ride])],
    [{ idreg: 'new', total: 605 }, { idreg: 2 }],
  ],
])('two people correct an invoice: %s', (_case, [base, mine, theirs], lines) => {
  // `join` takes mine before the base, unlike the order of the tuple.
  expect(join(mine, base, theirs, joiningOfInvoices).value.detalles).toMatchObject(lines);
});

// Derived amounts differ in several of these rows, yet the paths asked about name just the typed
// field, or the line as a whole where one side has removed it. The number in a path is the line's
// `idreg`, not its position.
it.each<[string, object[], object[], string[]]>([
  ['price and quantity', [priced], [three], []],
  ['two prices', [priced], [{ ...priced, importeUnitario: 400, total: 484 }], ['detalles.1.importeUnitario']],
  ['a line that is gone', [priced], [], ['detalles.1']],
  ['a line that is removed here', [{ ...byHand, idreg: -1 }], [priced], ['detalles.1']],
  ['a line that has only another place', [{ ...byHand, numLinea: 2 }], [], []],
])('whoever saves is asked about what both have typed: %s', (_case, mine, theirs, asked) => {
  const { clashes } = join(invoice(mine), invoice([byHand]), invoice(theirs), joiningOfInvoices);
  expect(clashes.map(({ path }) => path.join('.'))).toEqual(asked);
});
