/*
 * Runs the invoice arithmetic on small tables of numbers that can be checked by hand. Single lines
 * are worked out by `recalcularLinea`, lines for vehicles by `createDetallesFactura`, and both end
 * up in `recalcularFactura` and `totalesMostrados`, whose steps must add up to the amount due. Due
 * dates are tested apart, since they depend on nothing but the date of issue and the receiver's
 * terms. The cases share no state, so a row can be added to a table without touching the others.
 */
import type { DetalleFactura, Factura } from '../factura.model';
import { createDetallesFactura, recalcularLinea, withTerms } from './lines';
import { recalcularFactura, sum, totalesMostrados } from './totals';
import { calculateVencimiento } from './due-date';

/**
 * The defaults come first, so a case can replace the rate or the fees. Fields that a case leaves
 * out are really absent, and the cast hides that from the type check.
 */
const line = (values: Partial<DetalleFactura>) => ({ tipoIva: 0.21, tasas: 0, ...values }) as DetalleFactura;
const hand = (base: number, tipoIva = 0.21) => line({ baseImponible: base, tipoIva });
/**
 * Works backwards from a total with VAT in it: 110 at 10 % gives a base of 100 and VAT of 10. The
 * VAT is what is left over, so base and VAT add up to the total again.
 */
const trip = (total: number, tipoIva = 0.1) => {
  const baseImponible = Math.round((total / (1 + tipoIva)) * 100) / 100;
  return line({ total, baseImponible, importeIva: Math.round((total - baseImponible) * 100) / 100, tipoIva });
};

// Each row gives the lines, whether VAT is inside, the withholding, the discount and the result.
// With 100 less 10 % the base is 90, VAT 18.90 and withholding 13.50, so 90 + 18.90 - 13.50 =
// 95.40.
it.each<[string, DetalleFactura[], boolean, number, number, object]>([
  ['nothing', [], false, 0.15, 0.1, { importeTotal: 0, importeIrpf: 0, ivas: [] }],
  [
    'VAT outside, discount and withholding',
    [hand(100)],
    ...([false, 0.15, 0.1] as const),
    {
      importeBase: 100,
      importeDescuento: 10,
      baseImponible: 90,
      importeIrpf: 13.5,
      importeTotal: 95.4,
      ivas: [{ tipoIva: 0.21, importeIva: 18.9 }],
    },
  ],
  [
    'VAT inside',
    [trip(110)],
    ...([true, 0.15, 0] as const),
    { importeBase: 100, baseImponible: 100, importeIrpf: 15, importeTotal: 110, importeDescuento: 0 },
  ],
  [
    'two rates, each where it first occurs',
    [hand(10), hand(20, 0.1), hand(30)],
    ...([false, 0, 0] as const),
    {
      ivas: [
        { tipoIva: 0.21, importeIva: 8.4 },
        { tipoIva: 0.1, importeIva: 2 },
      ],
      importeTotal: 70.4,
    },
  ],
  [
    'fees and a line that takes something off',
    [line({ baseImponible: 50, tasas: 1.5 }), hand(-19.75)],
    ...([false, 0, 0] as const),
    { baseImponible: 30.25, tasas: 1.5, importeTotal: 38.1 },
  ],
  [
    'forty trips to the cent',
    Array.from({ length: 40 }, () => trip(18.1)),
    ...([true, 0, 0] as const),
    { baseImponible: 658, importeTotal: 724 },
  ],
])('an invoice of %s', (_of, lines, incluyenIva, irpf, descuento, expected) => {
  expect(recalcularFactura(lines, incluyenIva, irpf, descuento)).toMatchObject(expected);
});

const WITH_VAT = { incluyeIva: true, tipoIrpf: 0 };
it.each<[string, Parameters<typeof recalcularLinea>, object]>([
  [
    'a total with VAT in it',
    [{ total: 110, tipoIva: 0.1 }, WITH_VAT, 'total'],
    { importeUnitario: 100, importeIva: 10 },
  ],
  [
    'and four of it',
    [{ total: 110, tipoIva: 0.1, cantidad: 4 }, WITH_VAT, 'cantidad'],
    { importeUnitario: 25 },
  ],
  [
    'a price with VAT outside',
    [
      { cantidad: 2, importeUnitario: 10.005, tipoIva: 0.21 },
      { ...WITH_VAT, incluyeIva: false },
      'importeUnitario',
    ],
    { baseImponible: 20.01, importeIva: 4.2, total: 24.21 },
  ],
  [
    'an emptied total',
    [{ total: null, tipoIva: 0.1 }, WITH_VAT, 'total'],
    { baseImponible: 0, importeIva: 0 },
  ],
  [
    'what a ride with fees is corrected to',
    [{ idPrestacion: 7, total: 35, tasas: 2, tipoIva: 0.1 }, WITH_VAT, 'total'],
    { baseImponible: 30, importeIva: 5 },
  ],
  [
    'the same, with a part for the tax office',
    [{ idPrestacion: 7, total: 35, tasas: 2, tipoIva: 0.1 }, { ...WITH_VAT, tipoIrpf: 0.15 }, 'total'],
    { baseImponible: 34.74, importeIva: 0.26 },
  ],
])('a line follows from %s', (_from, given, expected) => {
  const follows = recalcularLinea(...given);
  expect(follows).toMatchObject(expected);
  // What is being typed in is nobody else's to write.
  expect(follows).not.toHaveProperty(given[2]!);
});

// A quantity of 0 makes the unit price 100 / 0, which is infinite and therefore dropped from the
// result. The form then keeps the price it had while the new quantity is typed.
it('keeps the price of a line whose quantity is being typed anew', () => {
  expect(recalcularLinea({ total: 110, tipoIva: 0.1, cantidad: 0 }, WITH_VAT, 'cantidad')).toEqual({
    baseImponible: 100,
    importeIva: 10,
  });
});

// In the last row 95 was charged with 15 % withheld: 95 / (1 + 0.1 - 0.15) = 100. What is left for
// VAT is 10 - 15 = -5, so a negative amount is right here.
it.each([
  [{ importe: 11, tasas: 1 }, {}, { total: 11, baseImponible: 9.09, importeIva: 1.91 }],
  [{ importe: 20, descuento: 2, propina: 0.1 }, {}, { total: 19.8, importeUnitario: 18 }],
  [{ importe: 95 }, { tipoIva: 0.1, tipoIrpf: 0.15 }, { baseImponible: 100, importeIva: -5, total: 95 }],
])('a vehicle that costs %o gives its line', (prestacion, options, expected) => {
  const servicio = {
    recogida: '2027-01-05 09:30',
    recogidaUbicacion: { direccion: 'Hotel Montseny' },
    destinoUbicacion: { direccion: 'Aeropuerto' },
  };
  const vehicle = { idreg: 7, estado: 8, vehiculo: { licencia: '12' }, ...prestacion };
  const [made] = createDetallesFactura([vehicle], {
    servicio: servicio,
    numLinea: 3,
    now: new Date('2027-01-06T10:00'),
    ...options,
    // Stands in for the translation by returning what follows the first dot of the key, which
    // keeps the expected text independent of any language.
    text: (key) => key.slice(key.indexOf('.') + 1),
  });
  expect(made).toMatchObject({ idPrestacion: 7, numLinea: 3, fecha: '2027-01-05 09:30:00', ...expected });
  const discount = 'descuento' in prestacion ? ', conDescuentos' : '';
  expect(made.concepto).toBe(`servicioTaximetro. Hotel Montseny - Aeropuerto. licencia: 12${discount}`);
});

// The three vehicles come to 11 + 27.35 + 8.20 = 46.55, whatever is withheld, because the
// withholding is already in their price. The line by hand adds 121 - 15 = 106, hence 152.55.
it.each([
  [0, 0, 46.55],
  [0.15, 0, 46.55],
  // By hand: 100 and 21 of VAT, of which 15 go to the tax office.
  [0.15, 100, 152.55],
])(
  'what stands between base and total leads there, with %d withheld and %d by hand',
  (tipoIrpf, base, due) => {
    // The fees are 0, 1.35 and 2.70, so lines with and without fees share one rate.
    const vehicles = [11, 27.35, 8.2].map((importe, index) => ({
      idreg: index + 1,
      importe,
      tasas: index * 1.35,
    }));
    const trips = createDetallesFactura(vehicles as never, { tipoIrpf, now: new Date(), text: (key) => key });
    const byHand = line({ baseImponible: base, importeIva: base * 0.21, total: base * 1.21 });
    const lines = base ? [...trips, byHand] : trips;
    const shown = totalesMostrados(recalcularFactura(lines, true, tipoIrpf, 0), lines, true, tipoIrpf);
    const vat = shown.ivas.map(({ importeIva }) => importeIva);
    // The comparison is exact: a reader who adds up the printed steps must arrive at the printed
    // total to the cent.
    expect(sum([shown.baseImponible, shown.tasas, ...vat, -shown.importeIrpf])).toBe(shown.importeTotal);
    expect(shown.importeTotal).toBe(due);
    // The trips come first in the list, so their rate is the first one. Their VAT is left over
    // from rounded lines, hence a tolerance of 0.05 instead of equality.
    expect(vat[0]).toBeCloseTo(sum(trips.map(({ baseImponible }) => baseImponible)) * 0.1, 1);
  },
);

const monthly = { pagoDemorado: 1, periodoFacturacion: 3, tipo: 1 };
// In the first row 30 days give one month, and the 20th lies after payday 10, which gives another:
// 10 May. In the second, day 31 is cut to the 29 days of that February.
it.each([
  ['2024-03-20', { ...monthly, diaPago: 10, diasGiro: 30 }, '2024-05-10'],
  ['2024-02-10', { ...monthly, diaPago: 31 }, '2024-02-29'],
  ['2024-03-20', { ...monthly, pagoDemorado: 0, diaPago: 10 }, '2024-03-20'],
  ['2024-03-20', { ...monthly, diaPago: 0 }, '2024-03-20'],
  ['no date', monthly, null],
  [null, monthly, null],
])('issued on %s to %o, due on %s', (emision, empresaReceptora, expected) => {
  expect(calculateVencimiento({ emision, empresaReceptora } as unknown as Factura)).toBe(expected);
});

// With 15 % withheld the line carries 0.26 as VAT. Taking out the fees of 2 and adding back the
// withheld 5.21 shows 3.47, and 34.74 + 2 + 3.47 - 5.21 = 35.
it.each([
  [0, { baseImponible: 30, importeIrpf: 0 }, 3],
  [0.15, { baseImponible: 34.74, importeIrpf: 5.21 }, 3.47],
])('a ride of 24 € that is corrected to 35 € is one of 35 €, with %d withheld', (tipoIrpf, sums, iva) => {
  const ride = line({ idPrestacion: 7, cantidad: 1, total: 24, tasas: 2, tipoIva: 0.1 });
  const lines = withTerms([{ ...ride, total: 35 }], { incluyeIva: true, tipoIrpf });
  const shown = totalesMostrados(recalcularFactura(lines, true, tipoIrpf, 0), lines, true, tipoIrpf);
  expect(shown).toMatchObject({ ...sums, tasas: 2, importeTotal: 35, ivas: [{ importeIva: iva }] });
});
