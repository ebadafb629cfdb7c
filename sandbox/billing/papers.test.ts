/*
 * Checks that one set of rides comes to the same amounts on spreadsheet, ticket, invoice, VAT
 * listing and 347 declaration. A sandbox is started once, rides are added straight to its store,
 * and some of them are billed with the app's own calculation. The papers are then fetched, turned
 * into text and read back by pattern. The steps build on each other: one invoice is corrected
 * before any is printed, and the amounts read from the invoices become what the declarations must
 * show.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inflateRawSync } from 'node:zlib';
import { invoicesOf } from '../../app/facturas/calculation/billing.ts';
import { prestacionesPendientesSchema } from '../../app/facturas/prestaciones-pendientes.schema.ts';
import { stringifyRelations } from '../../core/entity/relations.ts';
import { eurosOf, paperText } from '../../e2e/paper.ts';
import { type Loose, sandboxWith } from '../testing.ts';
import { cents } from './numbers.ts';

const { store, send } = await sandboxWith(['super'], { rows: 200 });
const rows = (plural: string): Loose[] => [...store.table(plural).all()];
const row = (plural: string, id: unknown): Loose => store.table(plural).get(id);

const bytesOf = ({ base64 }: Loose) => Buffer.from(base64, 'base64');
const paper = async (path: string, body: object) =>
  paperText(bytesOf(await send('super', 'POST', path, body)));

/** The lines of a spreadsheet, by title. */
function sheetRows(file: Buffer): Loose[] {
  // The archive is opened by hand: the name is searched backwards from the first directory entry,
  // so that it is the one in the sheet's own header. The compressed size stands 12 bytes before
  // the name, and the name is 24 characters long, so the data starts 24 bytes after its beginning.
  // This holds as long as that header has its size filled in and no extra field.
  const name = file.lastIndexOf('xl/worksheets/sheet1.xml', file.indexOf('PK\x01\x02'));
  const size = file.readUInt32LE(name - 12);
  const xml = inflateRawSync(file.subarray(name + 24, name + 24 + size)).toString();
  // Cells are keyed by column letter because empty ones don't match and would shift a plain list.
  const lines = [...xml.matchAll(/<row [^>]*>(.*?)<\/row>/gs)].map(([, cells]) =>
    Object.fromEntries(
      [...cells.matchAll(/<c r="([A-Z]+)\d+"[^>]*>(?:<v>|<is><t[^>]*>)([^<]*)/g)].map(([, at, text]) => [
        at,
        text,
      ]),
    ),
  );
  // The first row gives the titles: { A: 'Servicio' } and { A: '12' } become { Servicio: '12' }.
  // Values stay text.
  return lines
    .slice(1)
    .map((line) => Object.fromEntries(Object.entries(line).map(([at, text]) => [lines[0][at], text])));
}

/** What stands behind a word of a paper, in euros. */
const after = (text: string, word: string): number =>
  eurosOf(new RegExp(`${word} (-?[\\d.]+,\\d\\d)`).exec(text)?.[1] ?? 'NaN');

test('a ride comes to the same on every paper, whatever became of it', async () => {
  const named = (name: string) => rows('empresas').find(({ razonSocial }) => razonSocial.startsWith(name));
  const [paid, later] = [named('Hotel Montseny'), named('Clínica Empordà')];
  const withholds = rows('empresas').find(({ tipo, idFlota }) => tipo === 3 && idFlota === 2);
  store.table('empresas').change(withholds.idreg, { tipoIrpf: 0.15 });
  const linkOf = ({ idreg }: Loose) => rows('clientes').find((one) => one.idEmpresa === idreg).idreg;
  const taxiOf = (id: number) => rows('vehiculos').find(({ idEmpresa }) => idEmpresa === id).idreg;
  const sample = rows('prestaciones').find(({ estado }) => estado === 8);
  const recogida = `${new Date().getFullYear()}-01-01 10:00:00`;

  // Copies an existing trip once and a vehicle for each object given, whose fields win over the
  // defaults; answers the ids of the vehicles. Without a company the trip has no client.
  const ride = (company: Loose, ...vehicles: object[]) => {
    const trip = row('servicios', sample.idServicio);
    const idCliente = company && linkOf(company);
    const made = store.table('servicios').add({ ...trip, idreg: 0, recogida, estado: 8, idCliente });
    return vehicles.map(
      (more, index) =>
        store.table('prestaciones').add({
          ...sample,
          idreg: 0,
          idServicio: made.idreg,
          numVehiculo: index + 1,
          idVehiculo: taxiOf(1),
          cobro: 2,
          cargoPasajero: 0,
          idDetalleFactura: null,
          importe: 24,
          descuento: 0,
          propina: 0,
          tasas: 0,
          pagada: 1,
          idPayment: 1,
          ...more,
        }).idreg,
    );
  };
  // Two vehicles on one trip, a discount with a tip, a supplier that withholds and a late
  // cancellation. By fareOf the second ride is 30 - 5 = 25, and 27.50 with its tip of 10 %.
  const billed = [
    ride(paid, { importe: 10.1, propina: 0.05, tasas: 1.5 }, { importe: 10.1, propina: 0.05 }),
    ride(paid, { importe: 30, descuento: 5, propina: 0.1 }),
    ride(later, { pagada: 0 }, { pagada: 0, idVehiculo: taxiOf(withholds.idreg), tasas: 2 }),
    // Cancelled late.
    ride(later, { pagada: 0, estado: 9, importe: 12 }),
  ].flat();
  // These aren't sent to billing, so they have no invoice line and are checked by their tickets.
  const alone = [
    ride(null, { importe: 18.37, tasas: 1.5, cobro: 3, propina: 0.15 }, { cobro: 1 }),
    ride(paid, { cargoPasajero: 1, descuento: 9 }),
    ride(paid, { pagada: 0, estado: 9, importe: 0 }),
  ].flat();

  const { list } = prestacionesPendientesSchema;
  const search = `search/prestaciones?rel=${encodeURIComponent(stringifyRelations(list!.relations))}&limit=200&offset=0`;
  const pending: Loose[] = await send('super', 'POST', search, { AND: [['idreg', 'in', billed]] });
  // Marks where the new invoices start: those before it are moved out of the year further down,
  // those after it are the ones under test.
  const before = rows('facturas').length;
  for (const company of [paid, later]) {
    const prestaciones = pending.filter(({ servicio }) => servicio.cliente.idEmpresa === company.idreg);
    const { cliente } = prestaciones[0].servicio;
    const work = { cliente, prestaciones, now: new Date(), text: (key: string) => key };
    const facturas = invoicesOf(work, row('empresas', 1));
    await send('super', 'POST', 'facturas.facturarServicio', { facturas });
  }
  const made = rows('facturas').slice(before);
  assert.equal(made.length, 3);

  // One is corrected: a ride came to more, and something was added at another rate.
  const [corrected] = made;
  const [line] = rows('detallesFactura').filter(({ idFactura }) => idFactura === corrected.idreg);
  // Agrees with how vatOf reads a trip's line: 28.64 + 4.36 = 33, and 4.36 less fees of 1.50 is
  // 2.86, which is 10 % of the base.
  const dearer = { total: 33, baseImponible: 28.64, importeIva: 4.36, tasas: 1.5, importeUnitario: 28.64 };
  store.table('detallesFactura').change(line.idreg, dearer);
  // Without idPrestacion the line's VAT is taken as it stands. Its 4840 also lifts the client over
  // the 3005.06 above which the 347 lists it.
  const hand = {
    tipoIva: 0.21,
    baseImponible: 4000,
    importeIva: 840,
    total: 4840,
    concepto: 'Cartel',
    numLinea: 9,
  };
  store.table('detallesFactura').add({ ...hand, idFactura: corrected.idreg });
  const all = rows('detallesFactura').filter(({ idFactura }) => idFactura === corrected.idreg);
  const sum = (name: string) => cents(all.reduce((total, one) => total + one[name], 0));
  // The invoice keeps totals of its own, and the paper prints those beside the rates reckoned from
  // the lines, so a change to the lines has to be repeated here.
  const sums = {
    importeTotal: sum('total'),
    baseImponible: sum('baseImponible'),
    importeBase: sum('baseImponible'),
  };
  store.table('facturas').change(corrected.idreg, sums);

  // The spreadsheet against tickets and invoices.
  const sheet = sheetRows(
    bytesOf(
      await send('super', 'POST', 'servicios.exportarExcel', {
        AND: [['prestacion.idreg', 'in', [...billed, ...alone]]],
      }),
    ),
  );
  assert.equal(sheet.length, billed.length + alone.length);
  const lineOf = ({ idServicio, numVehiculo }: Loose) =>
    sheet.find((one) => Number(one['Servicio']) === idServicio && Number(one['Vehículo']) === numVehiculo)!;
  for (const id of [...billed, ...alone]) {
    const vehicle = row('prestaciones', id);
    const { Importe, Descuento, Propina, Total, Factura } = lineOf(vehicle);
    assert.equal(cents(Importe - Descuento + Number(Propina)), Number(Total));
    const detalle = row('detallesFactura', vehicle.idDetalleFactura);
    assert.equal(Factura, detalle && row('facturas', detalle.idFactura).numero);
    if (detalle) {
      assert.equal(Number(Total), detalle.total);
      continue;
    }
    const body = { email: null, servicio: { idreg: vehicle.idServicio }, prestacion: { idreg: id } };
    const ticket = await paper('servicios.imprimirTicket', body);
    const [base, vat, fees] = ['Base imponible', 'IVA 10 %', 'Tasas'].map((word) => after(ticket, word) || 0);
    assert.equal(after(ticket, 'TOTAL'), Number(Total), ticket);
    assert.equal(cents(base + vat + fees), Number(Total), ticket);
    assert.equal(fees, vehicle.tasas);
    assert.ok(ticket.includes(`Servicio ${vehicle.idServicio}-${vehicle.numVehiculo}`));
  }

  // Invoices against what is declared of them.
  const declared = new Map<number, { base: number; vat: number }>();
  const business = new Map<number, number>();
  const options = { formato: 'pdf', watermark: '' };
  for (const { idreg } of made) {
    const factura = row('facturas', idreg);
    const text = await paper('facturas.print.facturaPdf', { factura, options });
    // Follows the rows that sumsOf writes, such as "I.V.A. 10 % de 28,64 € 2,86 €", and takes the
    // base and the VAT of each rate.
    const rates = [...text.matchAll(/I\.V\.A\. \d+ % de (-?[\d.,]+) € (-?[\d.,]+) €/g)].map(
      ([, ...amounts]) => amounts.map(eurosOf),
    );
    const [base, vat] = [0, 1].map((at) => cents(rates.reduce((total, rate) => total + rate[at], 0)));
    assert.equal(base, after(text, 'Base imponible'), text);
    const withheld = factura.importeIrpf;
    // Fees are added and the withholding taken off only here, since ratesOf gives the VAT without
    // either.
    assert.equal(cents(base + vat + factura.tasas - withheld), after(text, 'TOTAL'), text);
    assert.equal(after(text, 'TOTAL'), factura.importeTotal);
    const own = declared.get(factura.idEmpresaEmisora) ?? { base: 0, vat: 0 };
    declared.set(factura.idEmpresaEmisora, { base: cents(own.base + base), vat: cents(own.vat + vat) });
    business.set(factura.idEmpresaReceptora, cents(base + vat));
  }
  assert.equal(declared.size, 2);
  // The sandbox's earlier invoices leave the year, so that the declarations hold the new ones
  // alone.
  for (const { idreg } of rows('facturas').slice(0, before))
    store.table('facturas').change(idreg, { emision: '2001-01-01' });
  // One that has gone out is declared, also while it is open again.
  store.table('facturas').change(corrected.idreg, { estado: 1 });
  const ejercicio = new Date().getFullYear();
  const trimestre = { primero: false, segundo: false, tercero: false, cuarto: false };
  const period = { periodo: 'ejercicio', trimestre, ejercicio, emisionDesde: '', emisionHasta: '' };
  const vatList = await paper('facturas.print.iva', { tipo: 1, options: period });
  for (const [id, { base, vat }] of declared) {
    const { nif, razonSocial } = row('empresas', id);
    // What counts stands between the company's heading and the number of invoices that closes its
    // table, such as "2 facturas".
    const [, table] = vatList.split(`${razonSocial} · ${nif} · Facturas de cobro`);
    const [own] = table.split(/\d+ facturas?/);
    const amounts = [...own.matchAll(/% (-?[\d.,]+) € (-?[\d.,]+) €/g)].map((found) =>
      found.slice(1).map(eurosOf),
    );
    const sums = [0, 1].map((at) => cents(amounts.reduce((total, rate) => total + rate[at], 0)));
    assert.deepEqual(sums, [base, vat], vatList);
  }
  // Closes the gap that the paper's text can have after a hyphen, so that the invoice number is
  // found whole.
  assert.match(vatList.replaceAll('- ', '-'), new RegExp(`En corrección: ${corrected.numero}`));
  const declaration = await paper('facturas.print.modelo347', { tipo: 1, ejercicio });
  assert.equal(after(declaration, paid.razonSocial), business.get(paid.idreg), declaration);
  assert.ok(declaration.includes(`${row('empresas', 1).razonSocial} · ${row('empresas', 1).nif}`));
  // The fares of this client are 24, 24 and 12, far below the threshold, so the declaration must
  // leave it out.
  assert.ok(!declaration.includes(later.razonSocial));
});
