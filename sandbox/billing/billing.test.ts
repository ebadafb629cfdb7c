/*
 * Tests invoices from the sample data to the printed file: totals, numbering, VAT sums, and who
 * may list, issue, correct or delete them. The tests share one sandbox and really change it, so
 * each looks up its rows in the store's current state instead of relying on fixed ids. Most
 * requests go through send under a named user; some checks read or change the tables directly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dayText } from '../../core/util/timestamp.ts';
import { side } from '../actions/facturas.ts';
import { type Loose, sandboxWith } from '../testing.ts';
import { ratesOf, sheetOf } from './documents.ts';

/**
 * One sandbox serves the whole file, so what a test deletes or issues is gone or issued for the
 * tests after it.
 */
const { store, send } = await sandboxWith(['super', 'flota', 'secretaria'], { rows: 200 });
const rows = (plural: string): Loose[] => [...store.table(plural).all()];
const row = (plural: string, id: number): Loose => store.table(plural).get(id);

test('sample invoices add up, and each series has all its numbers', () => {
  const lines = rows('detallesFactura');
  const series = new Map<string, number[]>();
  for (const { idreg, importeTotal, numero, tipo } of rows('facturas')) {
    // Lines are tied to their invoice by idFactura alone.
    const own = lines.filter(({ idFactura }) => idFactura === idreg);
    const byLine = own.reduce((sum, { total }) => sum + total, 0);
    const byRate = own.reduce((sum, line) => sum + line.baseImponible * (1 + line.tipoIva), 0);
    // Types 1 and 2 add up line totals that are already rounded, while the others apply the rate
    // to the net amount. For a net 10.01 at 21% that is 12.11 against 12.1121.
    const expected = tipo < 3 ? byLine : byRate;
    // An invoice without lines fails too. The margin allows a cent of rounding and a little for
    // floating point.
    assert.ok(
      own.length && Math.abs(importeTotal - expected) < 0.011,
      `${numero}: ${importeTotal}, ${expected}`,
    );
    // The last five characters are the counter, and everything before them names the series.
    const prefix = numero.slice(0, -5);
    series.set(prefix, [...(series.get(prefix) ?? []), Number(numero.slice(-5))]);
  }
  for (const [prefix, numbers] of series) {
    // The expected numbers run from 1 to the length of the series, so a gap and a duplicate both
    // fail: 1, 2, 4 is compared with 1, 2, 3.
    const all = numbers.map((_number, index) => index + 1);
    assert.deepEqual(
      numbers.sort((a, b) => a - b),
      all,
      prefix,
    );
  }
});

test('the VAT list adds up to its invoices, with fees, a discount and rates that round', () => {
  const add = (invoice: object, lines: object[]) => {
    // The defaults stand before the invoice's own values, so the second invoice below can set its
    // discount.
    const { idreg: idFactura } = store.table('facturas').add({ tipoIrpf: 0, descuento: 0, ...invoice });
    for (const line of lines) store.table('detallesFactura').add({ ...line, idFactura });
    return store.table('facturas').get(idFactura)!;
  };
  // The VAT is rounded on the line: 10.01 × 0.21 = 2.1021, stored as 2.1.
  const hand = { baseImponible: 10.01, importeIva: 2.1, tipoIva: 0.21, total: 12.11 };
  // Here importeIva also holds the fee: 0.91 of VAT at 10% plus 1 of tasas makes 1.91.
  const trip = { idPrestacion: 1, baseImponible: 9.09, importeIva: 1.91, tipoIva: 0.1, total: 11, tasas: 1 };
  const made = [
    add({ tipo: 3 }, [hand, hand, hand]),
    add({ tipo: 3, descuento: 0.1 }, [hand]),
    add({ tipo: 2 }, [trip]),
  ];
  // At 21% the bases are 30.03 and 9.009 after the discount, together 39.04 when rounded, and
  // their VAT is 8.2. Adding the lines' rounded VAT would give 6.3 + 1.89 = 8.19. At 10% the fee
  // has to stay out, which leaves 0.91.
  assert.deepEqual(ratesOf(made.map((invoice) => sheetOf(store, invoice))), [
    [0.1, { base: 9.09, iva: 0.91 }],
    [0.21, { base: 39.04, iva: 8.2 }],
  ]);
});

test("one fleet's invoices are listed and declared alike, whoever asks", async () => {
  // Sorted by id, so that two answers compare equal whatever order they come in.
  const keys = (invoices: Loose[]) => invoices.map(({ idreg }) => idreg).sort((a, b) => a - b);
  const issuer = ({ idEmpresaEmisora }: Loose) => row('empresas', idEmpresaEmisora);
  const declared = (who: string, idFlota: string) => {
    const user = rows('users').find(({ email }) => email === `${who}@quendra.test`);
    // Calls side directly, without a request, to compare its choice of invoices with that of the
    // search.
    return keys(side({ store, user, query: { idFlota } }, 1, '0000', '9999'));
  };
  const collected = { OR: [1, 2, 3].map((tipo) => ['tipo', '=', tipo]) };
  // Leaves out estado 1, the drafts, and types other than 1 to 3.
  const asked = { AND: [collected, ['estado', '>', 1]] };
  const list = async (who: string, idFlota: string, clause: object) =>
    keys(await send(who, 'POST', `search/facturas?rel=&fields=&orderBy=emision&idFlota=${idFlota}`, clause));

  const [all, second] = [await list('super', '', asked), await list('super', '2', asked)];
  // The length is tested first, since every() would also hold for an empty list.
  assert.ok(second.length && second.every((idreg) => issuer(row('facturas', idreg)).idFlota === 2));
  // Shows that naming the fleet really narrows the list.
  assert.ok(second.length < all.length);
  assert.deepEqual([declared('super', ''), declared('super', '2')], [all, second]);
  // An office names its company, and also reads what others have billed it.
  const own = {
    AND: [
      ['idEmpresaEmisora', '=', 1],
      ['estado', '>', 1],
    ],
  };
  assert.deepEqual(declared('flota', '1'), await list('flota', '1', own));
  // Makes sure that the fleet's user gets only a part of what super sees.
  assert.ok(declared('flota', '1').length < all.length);
});

test('what is overdue is unpaid', () => {
  const today = dayText(new Date());
  // Estado 2 with a due date in the past must not occur. The dates are compared as text, and a due
  // date of today isn't late yet.
  const overdue = rows('facturas').filter(({ estado, vencimiento }) => estado === 2 && vencimiento < today);
  assert.deepEqual(overdue, []);
  // The sample must also contain some invoice in estado 4.
  assert.ok(rows('facturas').some(({ estado }) => estado === 4));
});

test('no number comes twice, a deleted draft leaves no gap, and what is issued stays', async () => {
  // Two different drafts are needed: the first is deleted, the second is issued and corrected.
  const [draft, other] = rows('facturas').filter(({ estado, tipo }) => estado === 1 && tipo !== 4);
  const whole = {
    ...draft,
    detalles: rows('detallesFactura').filter(({ idFactura }) => idFactura === draft.idreg),
  };
  // Another invoice of the same issuer, whose number is therefore taken.
  const twin = rows('facturas').find(
    (one) => one.idEmpresaEmisora === draft.idEmpresaEmisora && one.idreg !== draft.idreg,
  );
  const save = (more: object) =>
    send('super', 'PUT', `factura?id=${draft.idreg}&rel=`, { ...whole, ...more });
  assert.match((await save({ numero: twin.numero })).message, /Ya existe/);

  // Asks for the next number in the draft's series, by default for the draft's own issuer.
  const next = async (idProveedor = draft.idEmpresaEmisora) => {
    const prefix = draft.numero.slice(0, -5);
    const body = { tipo: 2, emision: draft.emision, field: 'numero', idProveedor, prefix };
    return (await send('super', 'POST', 'facturas.nextNumero', body)).data;
  };
  const before = await next();
  await send('super', 'DELETE', `factura?id=${draft.idreg}`);
  // Deleting the draft frees its number, so the proposal changes.
  assert.notEqual(await next(), before);
  // Asked a second time, it still proposes the freed number: asking reserves nothing.
  assert.equal(await next(), draft.numero);
  // Whoever bills with the same letters counts by themselves.
  const newcomer = store.table('empresas').add({ razonSocial: 'Taxi Nou', tipo: 3 });
  // This company has no invoices yet, so the same prefix starts at 1 for it.
  assert.match(await next(newcomer.idreg), /00001$/);

  const options = { showAlert: false, formato: 'pdf', watermark: '' };
  const { results } = await send('super', 'POST', 'facturas.emitir', { facturas: [other], options });
  // A first issue is listed under emitidas, not under reemitidas.
  assert.deepEqual(results, { emitidas: [other.idreg], reemitidas: [], descartadas: [] });
  assert.match((await send('super', 'DELETE', `factura?id=${other.idreg}`)).message, /emitida/);
  // Nor does it go, or change its number, while it is corrected.
  const lines = rows('detallesFactura').filter(({ idFactura }) => idFactura === other.idreg);
  const correct = (more: object) =>
    send('super', 'PUT', `factura?id=${other.idreg}&rel=`, { ...other, detalles: lines, ...more });
  // Whoever has read it as a draft comes too late to change what it says.
  const dearer = [{ ...lines[0], total: 999 }, ...lines.slice(1)];
  // The new total of 999 is refused although the request still describes the invoice as a draft.
  assert.match((await correct({ detalles: dearer })).message, /sus líneas no cambian/);
  // Deleting a single line directly is no way round the rule either.
  assert.match((await send('super', 'DELETE', `detalleFactura?id=${lines[0].idreg}`)).message, /no cambian/);
  // Saved with its lines unchanged, the issued invoice goes back to estado 1 to be corrected.
  assert.equal((await correct({})).estado, 1);
  // Estado 1 alone doesn't make it deletable: having been issued once still counts.
  assert.match((await send('super', 'DELETE', `factura?id=${other.idreg}`)).message, /emitida/);
  assert.match((await correct({ numero: '2027-X-00009' })).message, /ya se emitió/);
  // Text such as observaciones may change during a correction, unlike the number.
  assert.equal((await correct({ observaciones: 'Corregida' })).observaciones, 'Corregida');
});

test('a draft is issued by the people of whoever bills', async () => {
  const issue = async (who: string, draft: Loose) => {
    // Set straight in the table, so that the invoice counts as a draft whatever its sample state
    // was.
    store.table('facturas').change(draft.idreg, { estado: 1 });
    const options = { showAlert: false, formato: 'pdf', watermark: '' };
    return (await send(who, 'POST', 'facturas.emitir', { facturas: [draft], options })).results.emitidas;
  };
  const [received] = rows('facturas').filter(
    (one) => one.idEmpresaReceptora === 1 && one.idEmpresaEmisora !== 1,
  );
  // The receiver's people get an empty list of issued invoices, and the next check shows that the
  // draft stayed as it was.
  assert.deepEqual(await issue('flota', received), []);
  assert.equal(row('facturas', received.idreg).estado, 1);
  const [own] = rows('facturas').filter((one) => one.idEmpresaEmisora === 1 && one.tipo === 2);
  assert.deepEqual(await issue('flota', own), [own.idreg]);
});

test('what fleets owe each other is billed by its line alone, and free again without it', async () => {
  // Takes a commission that is already on an invoice line, so that its release can be observed.
  const [commission] = rows('comisiones').filter(({ idDetalleFactura }) => idDetalleFactura);
  const line = row('detallesFactura', commission.idDetalleFactura);
  // Sends the invoice as a draft with just the given lines; the rest comes fresh from the store.
  const save = (detalles: Loose[]) =>
    send('super', 'PUT', `factura?id=${line.idFactura}&rel=`, {
      ...row('facturas', line.idFactura),
      estado: 1,
      detalles,
    });
  // Reads the trip again at each call, to show whether saving has moved its own link to a line.
  const ride = () => row('prestaciones', commission.idPrestacion).idDetalleFactura;
  const ofClient = ride();
  // An empty list removes nothing: the commission is still tied to its line further down.
  await save([]);
  await save([{ ...line, concepto: 'Comisión' }]);
  assert.equal(ride(), ofClient);
  // Refused, nothing has been taken off.
  const { numero } = rows('facturas').find(
    (one) =>
      one.idEmpresaEmisora === row('facturas', line.idFactura).idEmpresaEmisora &&
      one.idreg !== line.idFactura,
  );
  const taken = { ...row('facturas', line.idFactura), numero, detalles: [{ ...line, idreg: -line.idreg }] };
  assert.match(
    (await send('super', 'PUT', `factura?id=${line.idFactura}&rel=`, taken)).message,
    /ya se emitió/,
  );
  assert.equal(row('comisiones', commission.idreg).idDetalleFactura, line.idreg);
  // The same removal without the clashing number goes through and sets the commission's link back
  // to null.
  await save([{ ...line, idreg: -line.idreg }]);
  assert.equal(row('comisiones', commission.idreg).idDetalleFactura, null);
});

test('clients read their invoices and change none', async () => {
  const { idreg: idUser } = rows('users').find(({ email }) => email === 'secretaria@quendra.test');
  // The companies that this user is linked to as a client; a user may have several.
  const own = new Set(
    rows('clientes')
      .filter((link) => link.idUser === idUser)
      .map(({ idEmpresa }) => idEmpresa),
  );
  const invoice = rows('facturas').find((one) => own.has(one.idEmpresaReceptora));
  // Neither received nor issued by one of those companies, so nothing ties the user to it.
  const foreign = rows('facturas').find(
    (one) => !own.has(one.idEmpresaReceptora) && !own.has(one.idEmpresaEmisora),
  );
  assert.equal((await send('secretaria', 'GET', `factura?id=${invoice.idreg}&rel=`)).numero, invoice.numero);
  // Answers 404, as if the invoice didn't exist.
  assert.equal((await send('secretaria', 'GET', `factura?id=${foreign.idreg}&rel=`)).http_code, 404);
  const options = { showAlert: false, formato: 'pdf', watermark: '' };
  // Tries editing, deleting and issuing in turn; each must fail with a code of 400 or more, and
  // the stored row is compared afterwards.
  for (const answer of [
    await send('secretaria', 'PUT', `factura?id=${invoice.idreg}&rel=`, {
      ...invoice,
      detalles: [],
      pagado: 1,
    }),
    await send('secretaria', 'DELETE', `factura?id=${invoice.idreg}`),
    await send('secretaria', 'POST', 'facturas.emitir', { facturas: [invoice], options }),
  ])
    assert.ok(answer.http_code >= 400, JSON.stringify(answer));
  assert.deepEqual(row('facturas', invoice.idreg), invoice);
});

test('on paper stands what stands on the page, saved or not', async () => {
  const [stored] = rows('facturas');
  // The changed number and discount exist only in this object; the store keeps the old ones.
  const factura = { ...stored, numero: '2027-X-00001', descuento: 0.1, detalles: [] };
  const body = { options: { formato: 'pdf', watermark: '' }, factura };
  const { fileName } = await send('super', 'POST', 'facturas.print.facturaPdf', body);
  // The file name carries the number that was sent, so the printout is made from the request and
  // not from the stored row.
  assert.match(fileName, /2027-X-00001/);
});
