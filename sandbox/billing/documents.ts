/*
 * Builds the PDF papers of billing: a single invoice, a list of invoices, the VAT listing and the
 * 347 declaration. Amounts come from the invoice row and its detallesFactura lines, paired in a
 * Sheet. They go through ratesOf, which the invoice's own sums and the two declarations share, so
 * the same VAT stands on all three. Both declarations also use declared, which splits the invoices
 * by the company on the chosen side and calls back for each company's table. Nothing here writes
 * to the store.
 */
import type { Content } from 'pdfmake';
import { day, euros, percent, printed, table, text, unitPrice } from '../documents/print.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import type { FileAnswer } from '../trips/export.ts';
import { cents } from './numbers.ts';

/**
 * The index is the invoice's idPayment, so the order of the entries must stay. A null one becomes
 * 0 and prints nothing, and an index outside the list falls back to an empty text where it is
 * read.
 */
const PAYMENTS = [
  '',
  'Efectivo',
  'Transferencia',
  'Domiciliado',
  'Talón',
  'Pagaré',
  'Giro',
  'TPV',
  '',
  'Pasarela',
];

/**
 * Spreading makes a new array, so the sort leaves the one that the table hands out as it was.
 * Numbers are compared, since as text 10 would come before 9.
 */
export const linesOf = (store: Store, invoice: Row): Row[] =>
  [...store.table('detallesFactura').by('idFactura', invoice.idreg)].sort(
    (a, b) => Number(a['numLinea']) - Number(b['numLinea']),
  );

const sumOf = (lines: readonly Row[], name: string) =>
  cents(lines.reduce((sum, line) => sum + Number(line[name]), 0));

/** An invoice with its lines, as they are stored or as somebody has them on the screen. */
export interface Sheet {
  invoice: Row;
  lines: readonly Row[];
}
export const sheetOf = (store: Store, invoice: Row): Sheet => ({ invoice, lines: linesOf(store, invoice) });

/** VAT by rate, with its base: of each invoice what it says itself, so that a list adds up to its invoices. */
export function ratesOf(sheets: readonly Sheet[]) {
  const rates = new Map<number, { base: number; iva: number }>();
  for (const { invoice, lines } of sheets) {
    // Every rate found here has at least one line, which vatOf relies on when it reads the first.
    // An invoice without lines adds nothing.
    for (const tipoIva of new Set(lines.map((line) => Number(line['tipoIva'])))) {
      const own = vatOf(
        invoice,
        lines.filter((line) => Number(line['tipoIva']) === tipoIva),
      );
      // Rounded invoice by invoice and then added: two undiscounted invoices of type 3 with a base
      // of 10.02 at 21 % give 2.10 each, so 4.20 in all, where the rate on 20.04 would give 4.21.
      const { base, iva } = rates.get(tipoIva) ?? { base: 0, iva: 0 };
      rates.set(tipoIva, { base: cents(base + own.base), iva: cents(iva + own.iva) });
    }
  }
  return [...rates].sort(([a], [b]) => a - b);
}

/**
 * Below type 3 the lines carry their own VAT, which is added up; from 3 on it is worked out from
 * the discounted base. SampleInvoices passes the same border to totalsOf, so both must move
 * together.
 */
function vatOf(invoice: Row, lines: readonly Row[]): { base: number; iva: number } {
  const sum = sumOf(lines, 'baseImponible');
  if (Number(invoice['tipo']) < 3) {
    // A trip's line has its fees and the withholding in its VAT, and an invoice says them by themselves.
    const trips = lines.filter((line) => line['idPrestacion']);
    // With a trip base of 100, tipoIrpf 0.15, fees of 2 and VAT of 10, the line's importeIva is 10
    // + 2 - 15 = -3. Taking off the fees and giving back the 15 yields -3 - 2 + 15 = 10. Lines
    // without idPrestacion take no part in either correction.
    const withheld = cents(sumOf(trips, 'baseImponible') * Number(invoice['tipoIrpf']));
    return { base: sum, iva: cents(sumOf(lines, 'importeIva') - sumOf(trips, 'tasas') + withheld) };
  }
  // The discount is a share, 0.1 for 10 %: lines of 50 leave a base of 45, and at 21 % a VAT of
  // 9.45. It is rounded by itself before it is taken off.
  const base = cents(sum - cents(sum * Number(invoice['descuento'])));
  return { base, iva: cents(base * Number(lines[0]['tipoIva'])) };
}

const party = (title: string, company: Row | undefined): Content => ({
  stack: [
    { text: title, color: '#666', fontSize: 8 },
    { text: text(company?.['razonSocial']), bold: true, fontSize: 11 },
    text(company?.['nif']),
    text(company?.['direccionFiscal']),
  ],
});

const large = { bold: true, fontSize: 12 };

/** What an invoice comes to, without its total. */
function sumsOf(sheet: Sheet): [label: string, amount: string][] {
  const { invoice } = sheet;
  const [tasas, importeIrpf, descuento] = ['tasas', 'importeIrpf', 'descuento'].map((name) =>
    Number(invoice[name]),
  );
  // The order of the pushes is the order on the paper, and papers.test.ts reads labels and amounts
  // back by pattern, so a change of wording reaches that test.
  const sums: [string, string][] = [];
  if (descuento) {
    sums.push(['Importe', euros(invoice['importeBase'])]);
    sums.push([`Descuento ${percent(descuento)}`, euros(-Number(invoice['importeDescuento']))]);
  }
  sums.push(['Base imponible', euros(invoice['baseImponible'])]);
  for (const [rate, { base, iva }] of ratesOf([sheet]))
    sums.push([`I.V.A. ${percent(rate)} de ${euros(base)}`, euros(iva)]);
  if (tasas) sums.push(['Tasas', euros(tasas)]);
  if (importeIrpf) sums.push([`I.R.P.F. ${percent(invoice['tipoIrpf'])}`, euros(-importeIrpf)]);
  return sums;
}

/** An invoice as it goes to whoever pays it. */
export function invoiceDocument(store: Store, sheet: Sheet, watermark?: string): Promise<FileAnswer> {
  const { invoice, lines } = sheet;
  const company = (name: string) => store.table('empresas').get(invoice[name]);
  const numero = text(invoice['numero']);
  // The issuer's account goes first, and the receiver's is taken when that is null. An empty text
  // isn't null, so it stays and the account row is left blank.
  const account = invoice['cuentaBancariaEmisora'] ?? invoice['cuentaBancariaReceptora'];
  return printed(`factura-${numero}`, {
    title: `Factura ${numero}`,
    watermark,
    content: [
      {
        columns: [
          {
            text: Number(invoice['importeTotal']) < 0 ? 'FACTURA RECTIFICATIVA' : 'FACTURA',
            bold: true,
            fontSize: 20,
          },
          {
            width: 160,
            alignment: 'right',
            stack: [
              { text: numero, ...large },
              `Emisión: ${day(invoice['emision'])}`,
              `Vencimiento: ${day(invoice['vencimiento'])}`,
            ],
          },
        ],
      },
      {
        margin: [0, 16, 0, 12],
        columnGap: 24,
        columns: [
          party('Emisor', company('idEmpresaEmisora')),
          party('Cliente', company('idEmpresaReceptora')),
        ],
      },
      table(
        [54, '*', 36, 52, 36, 58],
        ['Fecha', 'Concepto', 'Cant.', 'Precio', 'I.V.A.', 'Total'],
        lines.map((line) => [
          ...[day(line['fecha']), text(line['concepto']), text(line['cantidad']).replace('.', ',')],
          ...[unitPrice(line['importeUnitario']), percent(line['tipoIva']), euros(line['total'])],
        ]),
        [2, 3, 4, 5],
      ),
      {
        columns: [
          {
            stack: [
              `Forma de pago: ${PAYMENTS[Number(invoice['idPayment'])] ?? ''}`,
              account ? `Cuenta: ${text(account)}` : '',
              { text: text(invoice['observaciones']), margin: [0, 8, 0, 0] },
            ],
          },
          {
            width: 200,
            table: {
              widths: ['*', 'auto'],
              body: [
                ...sumsOf(sheet).map(([label, value]) => [
                  label,
                  { text: value, alignment: 'right' as const },
                ]),
                [
                  { text: 'TOTAL', ...large },
                  { text: euros(invoice['importeTotal']), ...large, alignment: 'right' as const },
                ],
              ],
            },
            layout: 'noBorders',
          },
        ],
      },
    ],
  });
}

/** Invoices one under the other, with what they come to. */
export function listDocument(store: Store, title: string, invoices: readonly Row[]): Promise<FileAnswer> {
  const name = (id: unknown) => text(store.table('empresas').get(id)?.['razonSocial']);
  const total = cents(invoices.reduce((sum, row) => sum + Number(row['importeTotal']), 0));
  return printed('facturas', {
    title,
    isWide: true,
    content: [
      { text: title, bold: true, fontSize: 16 },
      table(
        [86, 52, 52, '*', '*', 66, 66],
        ['Número', 'Emisión', 'Vence', 'Emisor', 'Cliente', 'Base', 'Total'],
        invoices.map((row) => [
          ...[text(row['numero']), day(row['emision']), day(row['vencimiento'])],
          ...[name(row['idEmpresaEmisora']), name(row['idEmpresaReceptora'])],
          ...[euros(row['baseImponible']), euros(row['importeTotal'])],
        ]),
        [5, 6],
      ),
      { text: `Total: ${euros(total)}`, bold: true, alignment: 'right' },
    ],
  });
}

/** On which side of its invoices somebody declares them. */
export interface Side {
  title: string;
  /**
   * Names of columns of the invoice, not ids: invoice[declarant] gives the company that declares,
   * invoice[counterpart] the one it did business with.
   */
  declarant: string;
  counterpart: string;
}
export const SIDES: Readonly<Record<'collected' | 'paid', Side>> = {
  collected: {
    title: 'Facturas de cobro',
    declarant: 'idEmpresaEmisora',
    counterpart: 'idEmpresaReceptora',
  },
  paid: { title: 'Facturas de pago', declarant: 'idEmpresaReceptora', counterpart: 'idEmpresaEmisora' },
};

const OPEN = 1;

/** Each company declares its own invoices: its table stands under its name, and what may still change is named. */
function declared(
  store: Store,
  { title, declarant }: Side,
  invoices: readonly Row[],
  tableOf: (own: readonly Row[]) => Content[],
): Content[] {
  const own = new Map<number, Row[]>();
  for (const invoice of invoices) {
    const id = Number(invoice[declarant]);
    own.set(id, [...(own.get(id) ?? []), invoice]);
  }
  const tables = [...own]
    .sort(([a], [b]) => a - b)
    .flatMap(([id, rows]): Content[] => {
      const content = tableOf(rows);
      // Open invoices are in the rows given to tableOf as well, so they count in the amounts and
      // are named besides.
      const open = rows.filter(({ estado }) => estado === OPEN).map(({ numero }) => text(numero));
      if (content.length && open.length) content.push(`En corrección: ${open.join(', ')}`);
      const company = store.table('empresas').get(id);
      const head = [company?.['razonSocial'], company?.['nif'], title].map(text).join(' · ');
      // A company whose table comes out empty is dropped whole, heading and note on open invoices
      // included; declaration uses that for companies with nobody over the threshold.
      return content.length
        ? [{ text: head, bold: true, fontSize: 11, margin: [0, 12, 0, 0] }, ...content]
        : [];
    });
  return tables.length ? tables : [`${title}: nada que declarar`];
}

/** VAT by rate over the given months. */
export const vatDocument = (
  store: Store,
  title: string,
  side: Side,
  invoices: readonly Row[],
): Promise<FileAnswer> =>
  printed('listado-iva', {
    title,
    content: [
      { text: title, bold: true, fontSize: 16 },
      ...declared(store, side, invoices, (own) => [
        table(
          ['*', '*', '*'],
          ['Tipo', 'Base imponible', 'Cuota'],
          ratesOf(own.map((invoice) => sheetOf(store, invoice))).map(([rate, { base, iva }]) => [
            percent(rate),
            euros(base),
            euros(iva),
          ]),
          [1, 2],
        ),
        `${own.length} ${own.length === 1 ? 'factura' : 'facturas'}`,
      ]),
    ],
  });

/** Of third parties with whom a year's business came to more than this, the tax office wants to know. */
const DECLARED_FROM = 3005.06;

/** Base and VAT, before anything is withheld. */
const businessOf = (store: Store, invoice: Row): number =>
  ratesOf([sheetOf(store, invoice)]).reduce((sum, [, { base, iva }]) => sum + base + iva, 0);

/**
 * The year goes only into the titles and the file name, so the caller has to pass the invoices of
 * that year alone. Amounts are summed per declarant and counterpart, VAT included.
 */
export function declaration(
  store: Store,
  year: number,
  side: Side,
  invoices: readonly Row[],
): Promise<FileAnswer> {
  const tableOf = (own: readonly Row[]): Content[] => {
    const parties = new Map<unknown, number>();
    for (const invoice of own) {
      const id = invoice[side.counterpart];
      parties.set(id, cents((parties.get(id) ?? 0) + businessOf(store, invoice)));
    }
    // Exactly 3005.06 stays out and 3005.07 is in. The limit is tested for each pair of companies,
    // so a client just under it with two declarants is listed under neither.
    const counted = [...parties].filter(([, total]) => total > DECLARED_FROM).sort(([, a], [, b]) => b - a);
    if (!counted.length) return [];
    const rows = counted.map(([id, total]) => {
      const company = store.table('empresas').get(id);
      return [text(company?.['nif']), text(company?.['razonSocial']), euros(total)];
    });
    return [table([80, '*', 80], ['N.I.F.', 'Declarado', 'Importe anual'], rows, [2])];
  };
  return printed(`modelo-347-${year}`, {
    title: `Modelo 347, ejercicio ${year}`,
    content: [
      { text: `Modelo 347 · Ejercicio ${year}`, bold: true, fontSize: 16 },
      ...declared(store, side, invoices, tableOf),
    ],
  });
}
