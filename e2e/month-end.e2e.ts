/*
 * Closes last month for two fleets through the pages, then checks that the amounts on each
 * invoice, the rows in the back-end and the printed lists agree. Rides are first put into the
 * back-end, then billed, corrected, issued and followed by a credit, and only then are the lists
 * printed and compared. Each stage works on the rows that the one before has left, so their order
 * can't change. Amounts read from page or row are turned into whole cents before they are added or
 * compared.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { eurosOf, readPaper } from './paper';

interface Row {
  idreg: number;
  [column: string]: unknown;
}
interface Invoice extends Row {
  tipo: number;
  estado: number;
  emision: string;
  numero: string;
  idEmpresaEmisora: number;
  idEmpresaReceptora: number;
  importeTotal: number;
}

// An accountant's screen, with the options beside.
test.use({ viewport: { width: 1920, height: 1080 } });

/**
 * Whatever has a higher estado than this counts as issued and enters the lists.
 */
const DRAFT = 1;
/** The month before this one, which is what an office closes. */
const now = new Date();
/**
 * The month is an offset from the current one, and day 0 is the last day of the month before. In
 * March 2025, dayOf(-1, 1) gives 2025-02-01 and dayOf(0, 0) gives 2025-02-28. The Swedish format
 * puts the year first, so these dates can be compared as plain text.
 */
const dayOf = (month: number, day: number) =>
  new Date(now.getFullYear(), now.getMonth() + month, day).toLocaleDateString('sv-SE');
const [FIRST, LAST] = [dayOf(-1, 1), dayOf(0, 0)];
/**
 * Taken from the closed month and not from today, as in January that month still belongs to the
 * year before.
 */
const YEAR = LAST.slice(0, 4);
/**
 * Turns 2025-02-28 into 28/02/2025, the way a date is typed into the form.
 */
const typed = (date: string) => date.split('-').reverse().join('/');

/**
 * Rounding is needed because 0.29 * 100 gives 28.999999999999996. Whole cents can then be added
 * and compared exactly.
 */
const cents = (euros: number) => Math.round(euros * 100);
/**
 * Spanish formatting leaves four-digit amounts ungrouped by default, so grouping is forced: 123450
 * becomes "1.234,50 €". The cast gets the text value for useGrouping past the type check.
 */
const euros = (amount: number) =>
  (amount / 100).toLocaleString('es-ES', { minimumFractionDigits: 2, useGrouping: 'always' } as never) + ' €';

/**
 * Ionic keeps pages that were left in the document and only hides them, so hidden ones are
 * excluded and the topmost of the rest is taken.
 */
const record = (page: Page) => page.locator('app-factura-detail:not(.ion-page-hidden)').last();
const list = (page: Page) => page.locator('app-facturas-list:not(.ion-page-hidden)').last();
const lines = (page: Page) => record(page).locator('.linked-row');
const inLine = (page: Page, name: string) =>
  page.locator(`app-factura-concepto [formcontrolname=${name}]`).locator('input, textarea').first();
/**
 * The name must match in full, or "Aceptar" would also find longer names that contain it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/**
 * Waits until the form has dropped its waiting class, so that callers neither read nor fill a
 * record that is still loading.
 */
async function open(page: Page, id: number): Promise<void> {
  await goTo(page, `/factura/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}
/**
 * The record counts as saved once its page has gone, so rows read from the back-end afterwards
 * include the change.
 */
async function save(page: Page): Promise<void> {
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
}
/**
 * Clicking the field brings up a text box outside it, which takes the date as day/month/year and
 * is confirmed with Enter. The last field of that name is used, as an earlier page may hold one
 * too.
 */
async function typeDate(page: Page, field: string, date: string): Promise<void> {
  await page.locator(`[formcontrolname=${field}]`).last().click();
  await page.locator('.typed-date').fill(typed(date));
  await page.keyboard.press('Enter');
}

/** What guests of a company have ridden, and nothing else of theirs. */
interface Ride {
  client: Row;
  /** The company whose taxi it was. */
  taxi: number;
  /**
   * Decides pagada and idPayment of the ride, and through them the estado its invoice starts with.
   */
  isPaid: boolean;
}
async function ride(backend: Backend, all: readonly Ride[]): Promise<void> {
  const [trips, taken] = [await backend.rows<Row>('servicios'), await backend.rows<Row>('prestaciones')];
  const [clients, taxis] = [await backend.rows<Row>('clientes'), await backend.rows<Row>('vehiculos')];
  // Trips point to rows of clientes and not to the company itself, so the company's guests have to
  // be looked up first.
  const linksOf = ({ idreg }: Row) => clients.filter((one) => one['idEmpresa'] === idreg);
  const guests = new Set(all.flatMap(({ client }) => linksOf(client)).map(({ idreg }) => idreg));
  const theirs = trips.filter((one) => guests.has(Number(one['idCliente'])));
  // Hands all earlier trips of these guests to client 1, so that billing finds just the rides set
  // up below.
  await backend.putRows(
    'servicios',
    theirs.map(({ idreg }) => ({ idreg, idCliente: 1 })),
  );
  // Picks rides that are on no invoice yet and are the only one of their trip. Rewriting such a
  // trip changes no other vehicle's ride, and each entry gets a trip of its own. There must be at
  // least as many of them as entries in the list.
  const alone = taken.filter(
    (one) =>
      !one['idDetalleFactura'] &&
      taken.filter((other) => other['idServicio'] === one['idServicio']).length === 1,
  );
  for (const [index, { client, taxi, isPaid }] of all.entries()) {
    const { idreg, idServicio } = alone[index];
    const idVehiculo = taxis.find((one) => one['idEmpresa'] === taxi)!.idreg;
    const trip = { idCliente: linksOf(client)[0].idreg, estado: 8, recogida: `${LAST} 10:00` };
    await backend.putRows('servicios', { idreg: idServicio, ...trip });
    // The 24 euros include fees and VAT: less 2 of fees they leave 22, which is a base of 20 with
    // 10 % on top.
    const charged = {
      importe: 24,
      tasas: 2,
      descuento: 0,
      propina: 0,
      cargoPasajero: 0,
      estado: 8,
      cobro: 2,
    };
    const paid = { pagada: Number(isPaid), idPayment: isPaid ? 1 : null };
    await backend.putRows('prestaciones', { idreg, idVehiculo, ...charged, ...paid });
  }
}

/** Bills all that a company still has to pay, and answers the invoices. */
async function bill(page: Page, backend: Backend, client: string): Promise<Invoice[]> {
  // New invoices come at the end of the table, so cutting off the earlier number of rows leaves
  // the ones made here.
  const before = (await backend.rows<Invoice>('facturas')).length;
  await goTo(page, '/servicios');
  await page.getByText('Facturar servicios', { exact: true }).click();
  const companies = page.locator('ion-modal app-empresas-list');
  await companies.locator('ion-searchbar input').fill(client);
  await companies.locator('.list-row', { hasText: client }).first().click();
  await page.locator('app-prestaciones-pendientes #checkAll').click();
  await page.locator('#acceptMultiSelect').click();
  // The rows are read only after this message, when billing is done. A count such as "1 de 2"
  // doesn't match by itself, so a partly billed month stops here.
  await expect(page.getByRole('alertdialog')).toContainText(/correctamente|Se han facturado 2 de 2/);
  await press(page, 'Aceptar');
  return (await backend.rows<Invoice>('facturas')).slice(before);
}

/**
 * Works on the record that open() has brought up: first the kind of copy is chosen, then the
 * question is accepted.
 */
async function issue(page: Page): Promise<void> {
  await record(page).locator('#emitirFacturaButton').click();
  await press(page, 'Emitir original');
  await press(page, 'Aceptar');
}

/** The steps from base to total, in cents, as they stand on the page. */
async function readSums(page: Page) {
  // Reads all labels and amounts in one go within the page. This call doesn't wait for elements,
  // so the record must be loaded by then.
  const steps = await record(page)
    .locator('sum-step')
    .evaluateAll((all) =>
      all.map((step) =>
        ['.sum-label', '.sum-amount'].map((part) => step.querySelector(part)?.textContent?.trim() ?? ''),
      ),
    );
  // Labels are matched by their beginning and may occur more than once, as VAT has one step for
  // each rate.
  const of = (label: string) =>
    steps.filter(([text]) => text.startsWith(label)).map(([, amount]) => cents(eurosOf(amount)));
  // Fees and withholding may be absent and then count as 0. Base and total have no default, so a
  // page without them fails the comparison.
  const [base, fees = 0, withheld = 0, total] = ['Base', 'Tasas', 'Imp. I.R.P.F.', 'Total'].map(
    (label) => of(label)[0],
  );
  return { base, vat: of('Importe I.V.A.'), fees, withheld, total };
}

/** Prints one of the lists, and reads it. */
async function printed(page: Page, print: () => Promise<void>): Promise<string> {
  // The wait for the download starts before the click that causes it, or a quick download could be
  // missed.
  const [document] = await Promise.all([page.waitForEvent('download'), print()]);
  return readPaper(document);
}

test('an office closes a month for two fleets, and every figure adds up', async ({ page, backend }) => {
  const companies = await backend.rows<Row>('empresas');
  const companyOf = (id: unknown) => companies.find(({ idreg }) => idreg === id)!;
  const named = (name: string) => companies.find((one) => String(one['razonSocial']).startsWith(name))!;
  const [hotel, clinic] = [named('Hotel Montseny'), named('Clínica Empordà')];
  // This issuer gets a withholding rate of 15 %, so that one of the invoices has a sum below base
  // plus VAT plus fees.
  const driver = companies.find((one) => one['tipo'] === 3 && one['idFlota'] === 2)!.idreg;
  await backend.putRows('empresas', { idreg: driver, tipoIrpf: 0.15 });
  // Four rides make three invoices: the hotel's two share an issuer, while the clinic's two come
  // from different ones.
  await ride(backend, [
    { client: hotel, taxi: 1, isPaid: true },
    { client: hotel, taxi: 1, isPaid: true },
    { client: clinic, taxi: 2, isPaid: false },
    { client: clinic, taxi: driver, isPaid: false },
  ]);

  await signIn(page);
  const made = [
    ...(await bill(page, backend, 'Hotel Montseny')),
    ...(await bill(page, backend, 'Clínica Empordà')),
  ];
  expect(made.map((one) => [one.idEmpresaEmisora, one.estado, one['idPayment']])).toEqual([
    [1, 3, 1],
    [2, 2, 6],
    [driver, 2, 6],
  ]);

  // They belong to the month before, and one ride of each came to more.
  const corrected = [];
  for (const { idreg, numero } of made) {
    // Each invoice is opened and saved twice: the first round only sets it back to "Pendiente",
    // the second changes the line and the date.
    await open(page, idreg);
    await record(page).locator('[formcontrolname=estado]').click();
    await page.getByRole('radio', { name: 'Pendiente' }).click();
    await save(page);
    await open(page, idreg);
    await lines(page)
      .first()
      .click({ position: { x: 400, y: 10 } });
    await inLine(page, 'total').fill('35');
    await page.locator('app-factura-concepto #saveRowButton').click();
    await typeDate(page, 'emision', LAST);
    // It has gone out under its number: that stays, and so does the invoice.
    await expect(record(page).locator('[formcontrolname=numero] .control-lock')).toBeVisible();
    await expect(record(page).locator('[formcontrolname=numero] input')).toHaveValue(numero);
    await expect(record(page).locator('#deleteRowButton')).toHaveClass(/button-disabled/);
    // The answer gets lost, and the invoice doesn't.
    await backend.answer({ method: 'PUT', path: 'factura', lose: true, times: 1 });
    // Passes only if the page closes in spite of the lost answer. Reopening the invoice then shows
    // whether the change was stored.
    await save(page);
    await open(page, idreg);
    await issue(page);
    corrected.push(await readSums(page));
  }
  // The new line total of 35 is worked backwards. The hotel has 35 + 24 = 59, less 4 of fees is
  // 55, so the base is 50 and VAT 5. With 15 % withheld, 33 is 95 % of the base (100 + 10 - 15),
  // which gives 34.74, 3.47 and -5.21.
  expect(corrected).toEqual([
    { base: 5000, vat: [500], fees: 400, withheld: 0, total: 5900 },
    { base: 3000, vat: [300], fees: 200, withheld: 0, total: 3500 },
    { base: 3474, vat: [347], fees: 200, withheld: -521, total: 3500 },
  ]);

  // What was charged too much is given back.
  await goTo(page, '/facturas-cobro?idFlota=2');
  await page.getByText('Nueva factura de cliente').click();
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Palafrugell' }).click();
  await page.locator('ion-modal .list-row', { hasText: 'Clínica Empordà' }).click();
  await expect(record(page).locator('[formcontrolname=numero] input')).toHaveValue(/\d{5}$/);
  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'cantidad').fill('-1,5');
  await inLine(page, 'importeUnitario').fill('12,35');
  await inLine(page, 'concepto').fill('Abono');
  await page.locator('app-factura-concepto #saveRowButton').click();
  await typeDate(page, 'emision', LAST);
  // The number has to follow the date just typed, so its year is that of the closed month even
  // when today's is another.
  await expect(record(page).locator('[formcontrolname=numero] input')).toHaveValue(new RegExp(`^${YEAR}`));
  await save(page);
  await open(page, (await backend.rows<Invoice>('facturas')).at(-1)!.idreg);
  await issue(page);
  // -1.5 × 12.35 is -18.525, and the half cent goes up to -18.52. VAT at 21 % is -3.89, which
  // makes -22.41.
  expect(await readSums(page)).toEqual({ base: -1852, vat: [-389], fees: 0, withheld: 0, total: -2241 });

  const invoices = await backend.rows<Invoice>('facturas');
  const details = await backend.rows<Row>('detallesFactura');
  for (const fleet of [1, 2]) {
    // Keeps what this fleet has issued in the year. The yearly declaration needs all of it, the
    // VAT list only the month taken from it below.
    const ofYear = invoices.filter(
      ({ emision, estado, idEmpresaEmisora, tipo }) =>
        estado > DRAFT &&
        tipo < 4 &&
        emision.startsWith(YEAR) &&
        companyOf(idEmpresaEmisora)['idFlota'] === fleet,
    );
    const ofMonth = ofYear.filter(({ emision }) => emision >= FIRST && emision <= LAST);
    // Sums in cents by issuer and then by VAT rate, gathered over all invoices of the month.
    const issuers = new Map<number, Map<number, { base: number; vat: number }>>();
    for (const { idEmpresaEmisora, idreg, importeTotal, numero } of ofMonth) {
      const rates = issuers.get(idEmpresaEmisora) ?? new Map<number, { base: number; vat: number }>();
      issuers.set(idEmpresaEmisora, rates);
      await open(page, idreg);
      const { base, vat, fees, withheld, total } = await readSums(page);
      const all = vat.reduce((sum, one) => sum + one, 0);
      // The steps on the page must add up to its total, and the stored total must be the same.
      // Withholding is already negative, so it is added: 3474 + 347 + 200 - 521 = 3500.
      expect([base + all + fees + withheld, cents(importeTotal)], numero).toEqual([total, total]);
      const own = details.filter(({ idFactura }) => idFactura === idreg);
      // Rates are taken in the order in which the lines first bring them, and the VAT steps on the
      // page are matched by that position.
      for (const [index, rate] of [...new Set(own.map((one) => Number(one['tipoIva'])))].entries()) {
        const ofRate = own.filter((one) => one['tipoIva'] === rate);
        const sums = rates.get(rate) ?? { base: 0, vat: 0 };
        const bases = ofRate.reduce((sum, one) => sum + cents(Number(one['baseImponible'])), 0);
        rates.set(rate, { base: sums.base + bases, vat: sums.vat + vat[index] });
      }
    }

    await goTo(page, `/facturas-cobro?idFlota=${fleet}`);
    await expect(list(page).locator('.list-row').first()).toBeVisible();
    await page.getByText('Listado de I.V.A.', { exact: true }).click();
    // Only fleet 1 has its dates typed in. Fleet 2 keeps what the dialog proposes, which must then
    // be the closed month as well.
    if (fleet === 1) {
      await page.locator('app-facturas-print-iva-options').getByText('Fecha de emisión').click();
      await typeDate(page, 'emisionDesde', FIRST);
      await typeDate(page, 'emisionHasta', LAST);
    }
    const vatList = await printed(page, () =>
      page.locator('app-facturas-print-iva-options #saveRowButton').click(),
    );
    for (const [id, rates] of issuers) {
      const { nif, razonSocial } = companyOf(id);
      const table = [...rates]
        .sort(([a], [b]) => a - b)
        .map(([rate, { base, vat }]) => `${rate * 100} % ${euros(base)} ${euros(vat)}`);
      const head = `${razonSocial} · ${nif} · Facturas de cobro Tipo Base imponible Cuota`;
      const count = ofMonth.filter((one) => one.idEmpresaEmisora === id).length;
      // The printed text must hold heading, rates in rising order and count without a gap. The
      // singular "factura" also matches the start of "facturas", so any count fits.
      expect(vatList).toContain([head, ...table, count, 'factura'].join(' '));
    }

    await page.getByText('Listado modelo 347', { exact: true }).click();
    await page.locator('ion-alert input').fill(YEAR);
    const declaration = await printed(page, () => press(page, 'Imprimir'));
    // Each issuer declares its own clients, with base and VAT.
    const totals = new Map<string, number>();
    for (const one of ofYear) {
      const pair = `${one.idEmpresaEmisora} ${one.idEmpresaReceptora}`;
      const { importeIrpf, importeTotal, tasas } = one;
      // Adding the withholding back and taking the fees off leaves base plus VAT: 35 + 5.21 - 2 =
      // 38.21, which is 34.74 + 3.47.
      totals.set(pair, (totals.get(pair) ?? 0) + cents(importeTotal + Number(importeIrpf) - Number(tasas)));
    }
    // Only pairs above 3005.06 euros in the year are declared; exactly that amount is not.
    const declared = [...totals].filter(([, total]) => total > 300_506);
    for (const [pair, total] of declared) {
      const [issuer, client] = pair.split(' ').map((id) => companyOf(Number(id)));
      // Searches from the issuer's heading onwards, as the same client may also stand under an
      // earlier issuer. Without the heading only the last character is left, and the check fails.
      const own = declaration.slice(declaration.indexOf(`${issuer['razonSocial']} · ${issuer['nif']}`));
      expect(own).toContain(`${client['razonSocial']} ${euros(total)}`);
    }
    // One euro sign for each declared pair shows that nothing else was printed. With no pair at
    // all match() gives null and this fails, so each fleet needs at least one.
    expect(declaration.match(/€/g)).toHaveLength(declared.length);
  }

  // A commission that has gone onto an invoice line must equal the base of that line; those not
  // yet invoiced are skipped.
  for (const { idDetalleFactura, total } of await backend.rows<Row>('comisiones'))
    if (idDetalleFactura)
      expect(details.find(({ idreg }) => idreg === idDetalleFactura)).toMatchObject({ baseImponible: total });
});
