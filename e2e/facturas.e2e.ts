/*
 * Drives the invoicing screens in a browser and compares what they show with the rows and requests
 * the test backend holds. Most tests have the same shape: rows are prepared in the backend, a user
 * signs in, a record is opened, changed and saved, and the stored rows are read back. Where two
 * people work at once, a second console is opened, and the order in which both open and save makes
 * the conflict. Rows written while a page is open stand for a colleague's work, so they must come
 * after that page has read its data. Amounts typed or read on screen have a decimal comma, those
 * in the backend are plain numbers.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { trip, twoVehicles, vehiclesOf } from './trips';

/**
 * The columns of an invoice that these tests read. The total has VAT added and the withheld
 * importeIrpf taken off, and pagado is the amount received so far.
 */
interface Factura {
  idreg: number;
  tipo: number;
  estado: number;
  numero: string;
  idEmpresaEmisora: number;
  idEmpresaReceptora: number;
  importeTotal: number;
  importeIrpf: number;
  pagado: number;
}
/**
 * One line of an invoice. Its idPrestacion names the ride it bills and is empty on a line written
 * by hand; numLinea gives its place on the invoice.
 */
interface Detalle {
  idreg: number;
  idFactura: number;
  idPrestacion: number | null;
  numLinea: number;
  concepto: string;
  total: number;
}

// An accountant's screen, with the options beside.
test.use({ viewport: { width: 1920, height: 1080 } });

/**
 * One vehicle's ride within a trip, so several can share an idServicio. Its idDetalleFactura names
 * the invoice line that bills it, and is empty as long as it can still be billed.
 */
interface Vehicle {
  idreg: number;
  idServicio: number;
  idDetalleFactura: number | null;
}

/**
 * The values of an invoice's estado, in the order it normally goes through them.
 */
const [DRAFT, ISSUED, PAID] = [1, 2, 3];
/**
 * Ionic keeps pages one has left in the document and marks them hidden, so these are passed over
 * and the topmost one is taken. After saving, a count of 0 here tells that the record has closed.
 */
const record = (page: Page) => page.locator('app-factura-detail:not(.ion-page-hidden)').last();
const lines = (page: Page) => record(page).locator('.linked-row');
const total = (page: Page) => record(page).locator('sum-step.total .sum-amount');
const field = (page: Page, name: string) => record(page).locator(`[formcontrolname=${name}] input`);
const editor = (page: Page) => page.locator('app-factura-concepto');
/**
 * A field of the line editor may be an input or a textarea, and either is found by its control's
 * name.
 */
const inLine = (page: Page, name: string) =>
  editor(page).locator(`[formcontrolname=${name}]`).locator('input, textarea').first();
/**
 * The name must match in full, so that a short one like "Si" doesn't also find longer names that
 * contain it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const list = (page: Page) => page.locator('app-facturas-list:not(.ion-page-hidden)').last();

const invoices = (backend: Backend) => backend.rows<Factura>('facturas');
/**
 * Reads the rows afresh at each call, so it shows what is stored now and not what was found
 * earlier in the test.
 */
const invoice = async (backend: Backend, id: number) =>
  (await invoices(backend)).find(({ idreg }) => idreg === id)!;
/**
 * Takes the first match in the backend's order, so two calls give the same invoice as long as
 * neither its tipo nor its estado changes.
 */
const first = async (backend: Backend, tipo: number, estado: number) =>
  (await invoices(backend)).find((one) => one.tipo === tipo && one.estado === estado)!;
/**
 * Sorted by line number, so that a test can compare the order of the lines and not only their
 * content.
 */
const linesOf = async (backend: Backend, id: number) =>
  (await backend.rows<Detalle>('detallesFactura'))
    .filter(({ idFactura }) => idFactura === id)
    .sort((a, b) => a.numLinea - b.numLinea);

/**
 * Waits until the form has lost its waiting class, so that a test doesn't type into a record that
 * is still loading.
 */
async function open(page: Page, id: number): Promise<void> {
  await goTo(page, `/factura/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

test('an invoice is written by hand, and its total follows every key', async ({ page, backend }) => {
  // A supplier who withholds fifteen per cent bills the platform.
  const draft = await first(backend, 4, DRAFT);
  // The rate at the company alone leaves this draft's total as it is: the sums below have nothing
  // withheld until 15 is typed into the invoice itself.
  await backend.putRows('empresas', { idreg: draft.idEmpresaEmisora, tipoIrpf: 0.15 });
  await signIn(page);
  await open(page, draft.idreg);
  // Removes the draft's one line by keyboard, so that the totals below come from the new lines
  // alone.
  await lines(page).getByRole('button', { name: 'Eliminar' }).focus();
  await page.keyboard.press('Delete');
  await expect(lines(page)).toHaveCount(0);

  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'cantidad').fill('4');
  await inLine(page, 'importeUnitario').fill('12,50');
  // 4 × 12,50 = 50,00, and 21 per cent VAT of 10,50 makes 60,50. The line isn't confirmed yet, but
  // counts already.
  await expect(total(page)).toHaveText(/^60,50/);
  await inLine(page, 'concepto').fill('Carteles');
  await page.keyboard.press('Enter');
  // The next one stands ready where this one was.
  await expect(inLine(page, 'concepto')).toHaveValue('');
  // The quantity is left as it is offered, which is one: 100 with 10 per cent VAT adds 110 to the
  // 60,50.
  await inLine(page, 'importeUnitario').fill('100');
  await inLine(page, 'tipoIva').fill('10');
  await inLine(page, 'concepto').fill('Traslado');
  await editor(page).locator('#saveRowButton').click();
  await expect(lines(page)).toHaveText([/Carteles/, /Traslado/]);
  await expect(total(page)).toHaveText(/^170,50/);
  // Withholding is reckoned on the amounts before VAT: 15 per cent of 150 is 22,50, and 170,50 −
  // 22,50 = 148,00.
  await field(page, 'tipoIrpf').fill('15');
  await expect(total(page)).toHaveText(/^148,00/);

  // The row must have the focus for Alt and the arrow to move it. The last of two goes up, so the
  // order is turned round.
  await lines(page).last().locator('.row-layer').focus();
  await page.keyboard.press('Alt+ArrowUp');
  await expect(lines(page)).toHaveText([/Traslado/, /Carteles/]);
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await invoice(backend, draft.idreg)).toMatchObject({ importeTotal: 148, importeIrpf: 22.5 });
  // The lines come sorted by their stored number, so this proves that the move was saved and not
  // just shown.
  expect((await linesOf(backend, draft.idreg)).map(({ concepto }) => concepto)).toEqual([
    'Traslado',
    'Carteles',
  ]);
});

test('a new invoice gets its number, is issued, printed and paid, and back', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  await page.getByText('Nueva factura de cliente').click();
  // The first list gives the company that issues, the second the one that is billed.
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Palamós' }).click();
  await page.locator('ion-modal .list-row', { hasText: 'Hotel Montseny' }).click();
  // Waits for the number to be filled in before reading it: a year, the series and five digits.
  // The stored invoice is found by it later, as its idreg isn't known here.
  await expect(field(page, 'numero')).toHaveValue(/^2\d{3}-F1-\d{5}$/);
  const numero = await field(page, 'numero').inputValue();
  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'importeUnitario').fill('100');
  await inLine(page, 'concepto').fill('Vehículo a disposición');
  await editor(page).locator('#saveRowButton').click();
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  const made = (await invoices(backend)).find((one) => one.numero === numero)!;
  // Quantity and VAT rate are left as offered, so 100 comes to 121.
  expect(made).toMatchObject({ tipo: 2, estado: DRAFT, importeTotal: 121 });

  // Refused, it stays a draft and says why.
  await open(page, made.idreg);
  const refusal = { http_code: 409, api_code: 409, message: 'Falta el certificado' };
  // Holds for one request only, so the first attempt to issue is refused and the second reaches
  // the backend.
  await backend.answer({ method: 'POST', path: 'facturas.emitir', status: 409, body: refusal, times: 1 });
  const issue = async () => {
    await record(page).locator('#emitirFacturaButton').click();
    await press(page, 'Emitir original');
  };
  await issue();
  await expect(page.getByRole('alertdialog')).toContainText('Falta el certificado');
  await press(page, 'Aceptar');
  await issue();
  await expect(page.getByRole('alertdialog')).toContainText('Proceso completado con éxito');
  await press(page, 'Aceptar');
  // Once issued, the number can no longer be changed, which the lock in its field shows.
  await expect(record(page).locator('[formcontrolname=numero] .control-lock')).toBeVisible();
  expect((await invoice(backend, made.idreg)).estado).toBe(ISSUED);

  // The download is awaited from before the click, as it could otherwise begin unnoticed.
  const [document] = await Promise.all([
    page.waitForEvent('download'),
    page
      .getByText('Imprimir factura', { exact: true })
      .click()
      .then(() => press(page, 'Copia')),
  ]);
  expect(document.suggestedFilename()).toBe(`factura-${numero}.pdf`);

  // The state alone says it, too, until one thinks better of it.
  const received = field(page, 'pagado');
  // Choosing "Pagada" fills in the whole total as received, and going back to "Emitida" sets it to
  // zero.
  for (const [estado, amount] of [
    ['Pagada', /^121,00/],
    ['Emitida', /^0,00/],
  ] as const) {
    await record(page).locator('[formcontrolname=estado]').click();
    await page.getByRole('radio', { name: estado, exact: true }).click();
    await expect(received).toHaveValue(amount);
  }
  // Now the other way round: the amount is typed, and receiving the full 121 turns the state to
  // paid once the field is left.
  await received.fill('121');
  await received.press('Tab');
  await expect(record(page).locator('[formcontrolname=estado]')).toContainText('Pagada');
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await invoice(backend, made.idreg)).toMatchObject({ estado: PAID, pagado: 121 });

  // The bank takes half of it back.
  await open(page, made.idreg);
  await record(page).locator('[formcontrolname=estado]').click();
  await page.getByRole('radio', { name: 'Emitida' }).click();
  // 60,50 of 121 is less than the total, so the invoice stays issued, with a part of it received.
  await field(page, 'pagado').fill('60,5');
  await field(page, 'pagado').press('Tab');
  await expect(record(page).locator('[formcontrolname=estado]')).toContainText('Emitida');
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await invoice(backend, made.idreg)).toMatchObject({ estado: ISSUED, pagado: 60.5 });
});

test('all shown invoices are issued in one request', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  // The list must have been read before the rows change below, or the page would show the new
  // values from the start and have no change to report.
  await expect(list(page).locator('.list-row').first()).toBeVisible();
  // Must pick the same invoices as the page lists, since the number of issued ones expected below
  // is counted from it.
  const drafts = (await invoices(backend)).filter((one) => one.estado === DRAFT && one.tipo < 4);
  const issueAll = async () => {
    await page.getByText('Emitir facturas', { exact: true }).click();
    await press(page, 'Si');
  };
  // Two colleagues have been at work since the list was read: one has changed an invoice, the other has issued one.
  const [changed, gone] = drafts;
  await backend.putRows('facturas', [
    { idreg: changed.idreg, importeTotal: 6160 },
    { idreg: gone.idreg, estado: ISSUED },
  ]);
  await issueAll();
  // The dialog names the invoice and its new amount. The dot of the thousands is escaped, as it
  // would otherwise match any character.
  await expect(page.getByRole('alertdialog')).toContainText(new RegExp(`${changed.numero}: .* → 6\\.160,00`));
  await press(page, 'Aceptar');
  // Nothing has been sent yet: a changed amount has to be read first, and the list then shows it.
  expect(await backend.requests('facturas.emitir')).toEqual([]);
  await expect(list(page)).toContainText('6.160,00');
  // The one a colleague has issued is no longer a draft, so one fewer is left to issue.
  const count = drafts.length - 1;
  await issueAll();
  await expect(page.getByRole('alertdialog')).toContainText(`Emitidas: ${count}.`);
  await press(page, 'Aceptar');
  // However many invoices there are, they go out together in a single request.
  expect(await backend.requests('facturas.emitir')).toHaveLength(1);
  await expect(list(page).locator('.state-dot[title=Pendiente]')).toHaveCount(0);

  await page.getByText('Listado de I.V.A.', { exact: true }).click();
  const vat = page.locator('app-facturas-print-iva-options');
  await vat.getByText('Trimestre', { exact: true }).click();
  // In January last year's is declared.
  await vat.locator('[formcontrolname=ejercicio] input').fill('2026');
  const third = vat.locator('ion-toggle', { hasText: '3º Trimestre 2026' });
  // Choosing the third quarter has to switch off the first, as the next line checks.
  await third.click();
  await expect(vat.locator('ion-toggle', { hasText: '1º Trimestre' })).toHaveJSProperty('checked', false);
  const downloaded = page.waitForEvent('download');
  await vat.locator('#saveRowButton').click();
  expect((await downloaded).suggestedFilename()).toBe('listado-iva.pdf');
  await page.getByText('Listado modelo 347', { exact: true }).click();
  await expect(page.locator('ion-alert input')).toBeFocused();
  // Two digits are no valid year here, so a message comes instead of a document, and the dialog
  // has to be opened again.
  await page.keyboard.type('26');
  await press(page, 'Imprimir');
  await expect(page.getByRole('alertdialog')).toContainText('Ejecicio inválido');
  await press(page, 'Aceptar');
  await page.getByText('Listado modelo 347', { exact: true }).click();
  await expect(page.locator('ion-alert input')).toBeFocused();
  await page.keyboard.type('2025');
  // Enter does the same as the button "Imprimir", and the download is again awaited from before
  // the key.
  const [declaration] = await Promise.all([page.waitForEvent('download'), page.keyboard.press('Enter')]);
  expect(declaration.suggestedFilename()).toContain('347');
});

test('a month of more invoices than one page is printed whole', async ({ page, backend }) => {
  const month = (await invoices(backend)).filter((one) => one.estado === DRAFT && one.tipo < 4);
  // 250 copies of one draft, which differ from it in key and amount. Their keys start at 9000 to
  // keep clear of those already there.
  const more = Array.from({ length: 250 }, (_, at) => ({ ...month[0], idreg: 9000 + at, importeTotal: 1 }));
  await backend.putRows('facturas', more);
  await signIn(page);
  await goTo(page, '/facturas-cobro');
  const sum = list(page).locator('.list-sum');
  // The page says that its sum covers the first page only. Printing has to fetch the rest, after
  // which this remark is gone.
  await expect(sum).toContainText('(pág. 1)');
  const printed = page.waitForEvent('download');
  await page.getByText('Listado de facturas', { exact: true }).click();
  await printed;
  const [{ body }] = await backend.requests('facturas.print.list');
  // Checks the request and not the document: it must carry every invoice of the month, those from
  // before and the 250 new ones.
  expect((body as { facturas: Factura[] }).facturas).toHaveLength(month.length + more.length);
  await expect(sum).not.toContainText('pág.');
});

/** Finished rides of a hotel's guests, paid in cash. */
async function fortyRides(backend: Backend, more = 0) {
  const companies = await backend.rows<{ idreg: number; razonSocial: string }>('empresas');
  const hotel = companies.find(({ razonSocial }) => razonSocial.startsWith('Hotel Montseny'))!;
  const clients = await backend.rows<{ idreg: number; idEmpresa: number }>('clientes');
  const { idreg: idCliente } = clients.find(({ idEmpresa }) => idEmpresa === hotel.idreg)!;
  const vehicles = await backend.rows<Vehicle & { idVehiculo: number }>('prestaciones');
  // Rides with a vehicle that no invoice line names yet. The rows must hold at least forty such,
  // or the counts and sums expected by the tests don't come out.
  const taken = vehicles.filter((one) => one.idVehiculo && !one.idDetalleFactura).slice(0, 40);
  const own = new Set(clients.filter((one) => one.idEmpresa === hotel.idreg).map(({ idreg }) => idreg));
  const trips = await backend.rows<{ idreg: number; idCliente: number }>('servicios');
  // Nothing else of theirs can be billed.
  const elsewhere = trips
    .filter((one) => own.has(one.idCliente))
    .map(({ idreg }) => ({ idreg, idCliente: 1 }));
  // This has to come before the chosen trips are given to the hotel's client: a trip that is in
  // both groups would otherwise be taken away from it again.
  await backend.putRows('servicios', elsewhere);
  // Two days ago, cut to the date, so that the trip lies in the past at whatever hour the test
  // runs.
  const recogida = new Date(Date.now() - 2 * 86_400_000).toISOString().slice(0, 10);
  // Two rides can belong to one trip, and the set writes each trip once.
  await backend.putRows(
    'servicios',
    [...new Set(taken.map(({ idServicio }) => idServicio))].map((idreg) => ({
      idreg,
      idCliente,
      estado: 8,
      recogida: `${recogida} 10:00`,
    })),
  );
  // Forty rides at 18,10 make 724, the total expected where all of them are billed.
  const ride = { estado: 8, pagada: 1, idPayment: 1, importe: 18.1, descuento: 0, propina: 0, tasas: 0 };
  // Every ride gets the first one's vehicle and has no invoice line.
  const taxi = { idVehiculo: taken[0].idVehiculo, cobro: 2, cargoPasajero: 0, idDetalleFactura: null };
  await backend.putRows(
    'prestaciones',
    taken.map(({ idreg }) => ({ idreg, ...ride, ...taxi })),
  );
  // The copies are spread over the trips of the first forty: with 80 more, each of these rides is
  // copied twice. The list grows meanwhile, but the remainder keeps the source within the first
  // forty.
  for (let count = 0; count < more; count++) {
    const idreg = 90_000 + count;
    await backend.putRows('prestaciones', { ...taken[count % 40], idreg, ...ride, ...taxi });
    // Only the key matters here, as the keys are all that is returned of the added rides.
    taken.push({ ...taken[0], idreg });
  }
  return { idEmpresa: hotel.idreg, rides: taken.map(({ idreg }) => idreg), trip: taken[0].idServicio };
}

/** What a hotel's guests have ridden, to be billed. */
async function choose(desk: Page) {
  await goTo(desk, '/servicios');
  await desk.getByText('Facturar servicios', { exact: true }).click();
  const companies = desk.locator('ion-modal app-empresas-list');
  await companies.locator('ion-searchbar input').fill('Hotel Montseny');
  await companies.locator('.list-row', { hasText: 'Hotel Montseny' }).first().click();
  const pending = desk.locator('app-prestaciones-pendientes');
  await expect(pending.locator('.list-row').first()).toBeVisible();
  return pending;
}

test('forty rides of a hotel are billed once, also by two offices and after a lost answer', async ({
  page,
  backend,
  browser,
}) => {
  const hotel = await fortyRides(backend);
  const checkAll = async (pending: ReturnType<Page['locator']>) => {
    await pending.locator('.list-row').first().click();
    await pending.getByRole('button', { name: /todo/i }).first().click();
  };
  await signIn(page);
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  await signIn(other, 'flota');
  // Both offices read their lists before either of them bills, so the second one chooses rides
  // that are billed by the time it sends them.
  const [here, there] = [await choose(page), await choose(other)];
  await checkAll(here);
  await checkAll(there);

  // The request does its work but its answer is lost. The first office gets a message, and the
  // second learns that the rides are billed already.
  await backend.answer({ method: 'POST', path: 'facturas.facturarServicio', lose: true, times: 1 });
  await here.locator('#acceptMultiSelect').click();
  await expect(page.getByRole('alertdialog')).toBeVisible();
  await there.locator('#acceptMultiSelect').click();
  await expect(other.getByRole('alertdialog')).toContainText('Los servicios elegidos ya se han factura');
  // What fleets ask of each other for a ride is no bill of it.
  const ofHotel = (await invoices(backend)).filter((one) => one.idEmpresaReceptora === hotel.idEmpresa);
  const billed = (await backend.rows<Detalle>('detallesFactura')).filter(
    ({ idFactura, idPrestacion }) =>
      hotel.rides.includes(idPrestacion!) && ofHotel.some(({ idreg }) => idreg === idFactura),
  );
  // A second billing would put further lines on the hotel's invoices, so more than forty would be
  // found.
  expect(billed).toHaveLength(40);
  const [made] = (await invoices(backend)).filter(({ idreg }) => idreg === billed[0].idFactura);
  // 40 × 18,10 = 724. The rides had been paid already, so their invoice is stored as paid in full
  // at once.
  expect(made).toMatchObject({ estado: PAID, importeTotal: 724, pagado: 724 });

  // Numbers that look like links lead there, and back.
  await press(page, 'Aceptar');
  await goTo(page, `/servicio/${hotel.trip}`);
  // The trip shows the invoice's number as a button, and the invoice shows the trip's number on
  // its lines, so each leads to the other.
  await trip(page).getByRole('button', { name: made.numero }).click();
  await expect(lines(page)).toHaveCount(40);
  await lines(page)
    .getByRole('button', { name: String(hotel.trip), exact: true })
    .first()
    .click();
  await expect(trip(page)).toContainText(made.numero);
});

test('whoever bills rides reads why it could not be done', async ({ page, backend }) => {
  await fortyRides(backend);
  await signIn(page);
  const pending = await choose(page);
  await pending.locator('.list-row').first().click();
  // The request for the company fails while the rides are being billed. The answer carries only
  // the key of a message, and the user must read it as a sentence.
  await backend.answer({
    method: 'GET',
    path: 'empresa',
    status: 500,
    body: { api_code: 1, message: 'api.noAnswer' },
  });
  await page.locator('#acceptMultiSelect').click();
  await expect(page.getByRole('alertdialog')).toContainText('El servidor no');
});

test('trips are put on an open invoice, corrected and taken off', async ({ page, backend }) => {
  const { rides } = await fortyRides(backend);
  const companies = await backend.rows<{ idreg: number; razonSocial: string }>('empresas');
  const hotel = companies.find(({ razonSocial }) => razonSocial.startsWith('Hotel Montseny'))!;
  const draft = (await invoices(backend)).find(
    (one) => one.tipo === 5 && one.estado === DRAFT && one.idEmpresaReceptora === hotel.idreg,
  )!;
  await signIn(page);
  await open(page, draft.idreg);
  await record(page).locator('#associateButton').click();
  const pending = page.locator('app-prestaciones-pendientes');
  // The draft has two lines of its own, so these two rides make four. The first of them stands at
  // index 2 and is the one corrected next.
  for (const place of [0, 1]) await pending.locator('.list-row').nth(place).click();
  await pending.locator('#acceptMultiSelect').click();
  await expect(lines(page)).toHaveCount(4);
  await lines(page)
    .nth(2)
    .click({ position: { x: 400, y: 10 } });
  // The price of a ride comes from the ride and can't be changed on the line, while its text can.
  await expect(inLine(page, 'importeUnitario')).not.toBeEditable();
  await inLine(page, 'concepto').fill('Traslado de ponentes');
  await editor(page).locator('#saveRowButton').click();
  await lines(page).last().hover();
  await lines(page).last().locator('.remove').click();
  // The draft's own 170,50 and the one ride left, at 18,10, make 188,60.
  await expect(total(page)).toHaveText(/^188,60/);
  // A colleague corrects the ride before it is billed.
  await backend.putRows(
    'prestaciones',
    rides.map((idreg) => ({ idreg, importe: 20 })),
  );
  // The first attempt ends in a dialog with the old and the new price. The invoice then comes to
  // 170,50 + 20,00 = 190,50 and needs saving once more.
  await record(page).locator('#saveRowButton').click();
  await expect(page.getByRole('alertdialog')).toContainText(/: 18,10.* → 20,00/);
  await press(page, 'Aceptar');
  await expect(total(page)).toHaveText(/^190,50/);
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  const stored = await linesOf(backend, draft.idreg);
  // The line kept is the third, with the corrected text and the new price.
  expect(stored.at(-1)).toMatchObject({ concepto: 'Traslado de ponentes', total: 20, numLinea: 3 });
  const billed = (await backend.rows<Vehicle>('prestaciones')).filter(
    (one) => rides.includes(one.idreg) && one.idDetalleFactura,
  );
  // Only the ride still on the invoice is marked as billed, and it names that line. The one taken
  // off stays free for another invoice.
  expect(billed.map(({ idDetalleFactura }) => idDetalleFactura)).toEqual([stored.at(-1)!.idreg]);
});

test('a finished trip bills itself, each vehicle once', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 8, { cobro: 2 });
  const drivers = await backend.rows<{ idreg: number; idUser: number }>('proveedores');
  const conrad = drivers.find(({ idUser }) => idUser === 6)!;
  const [first, second] = await vehiclesOf(backend, id);
  // The client must have both a company, which is billed, and a user.
  const [{ idreg: idCliente }] = (
    await backend.rows<{ idreg: number; idEmpresa: number; idUser: number }>('clientes')
  ).filter(({ idEmpresa, idUser }) => idEmpresa && idUser);
  const { idEmpresa } = (await backend.rows<{ idreg: number; idEmpresa: number }>('clientes')).find(
    ({ idreg }) => idreg === idCliente,
  )!;
  await backend.putRows('servicios', { idreg: id, idCliente });
  // The company is billed by itself as soon as a trip is paid, without delay or collecting over a
  // period, and gets its invoice by e-mail.
  const terms = {
    facturarAutomaticamente: 1,
    pagoDemorado: 0,
    periodoFacturacion: 0,
    enviarEmailAutomaticamente: 1,
  };
  await backend.putRows('empresas', { idreg: idEmpresa, ...terms });
  // The other vehicle was paid and billed before.
  const [line] = await backend.rows<Detalle>('detallesFactura');
  // The first vehicle goes to the driver found above and is still to be paid. The second already
  // names an invoice line and so must not be billed again.
  await backend.putRows('prestaciones', [
    { idreg: first.idreg, idProveedor: conrad.idreg },
    { idreg: second.idreg, pagada: 1, idPayment: 1, idDetalleFactura: line.idreg },
  ]);
  await signIn(page, 'conductor');
  await goTo(page, `/servicio/${id}`);
  await press(page, 'Efectivo');
  await press(page, 'Si');
  await expect(page.getByRole('alertdialog')).toContainText('Ha recibido un correo electrónico');
  await press(page, 'Aceptar');
  const [request] = (await backend.requests('facturas.facturarServicio')).map(
    ({ body }) => body as { facturas: (Factura & { detalles: Detalle[] })[] },
  );
  // Flattens the lines of all invoices in the request into a list of ride keys. It holds the first
  // vehicle alone, although the trip has two.
  expect(
    request.facturas.flatMap(({ detalles }) => detalles.map(({ idPrestacion }) => idPrestacion)),
  ).toEqual([first.idreg]);
});

test('who is billed reads invoices and changes nothing', async ({ page, backend }) => {
  const clients = await backend.rows<{ idUser: number; idEmpresa: number }>('clientes');
  const companies = await backend.rows<{ idreg: number; email: string }>('users');
  const secretary = companies.find(({ email }) => email === 'secretaria@quendra.test')!;
  // The client's record ties the user to a company, and those without one are passed over.
  const own = clients.find(({ idUser, idEmpresa }) => idUser === secretary.idreg && idEmpresa)!;
  const draft = (await invoices(backend)).find(
    (one) => one.idEmpresaReceptora === own.idEmpresa && one.estado === DRAFT,
  )!;
  // The kind of the draft is changed before signing in, so that the list already finds it that
  // way.
  await backend.putRows('facturas', { idreg: draft.idreg, tipo: 2 });
  await signIn(page, 'secretaria');
  await goTo(page, '/mis-facturas-cliente-pago');
  await list(page).locator('.list-row', { hasText: draft.numero }).click();
  await expect(total(page)).toHaveText(/^170,50/);
  await expect(record(page).locator('form')).toHaveClass(/locked/);
  // Nothing that edits may be there: no line that opens, no handle to move or button to remove
  // one, and nothing to save with. Lines may be present as long as they are disabled.
  await expect(record(page).locator('.row-layer:enabled, .remove, .handle, #saveRowButton')).toHaveCount(0);
  await expect(record(page).getByRole('button', { name: 'Añadir' })).toHaveCount(0);
});

test('whoever sends what another company has still to issue reads why it stays', async ({
  page,
  backend,
}) => {
  await signIn(page, 'flota');
  // The invoice is of a kind another company issues, so sending it by e-mail, which would mean
  // issuing the draft, is refused.
  await open(page, (await first(backend, 4, DRAFT)).idreg);
  await page.getByText('Enviar factura por email').click();
  await expect(page.getByRole('alertdialog')).toContainText('no se puede emitir');
  // The refusal comes from the page itself, before any request to issue has gone out.
  expect(await backend.requests('facturas.emitir')).toHaveLength(0);
});

test('two people write on one invoice, and both keep their lines', async ({ page, backend, browser }) => {
  const draft = await first(backend, 4, DRAFT);
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  // Both open the draft and add a line before either saves, so each works from a copy that doesn't
  // have the other's line.
  for (const desk of [page, other]) {
    await signIn(desk);
    await open(desk, draft.idreg);
    await record(desk).getByRole('button', { name: 'Añadir' }).click();
    await inLine(desk, 'importeUnitario').fill(desk === page ? '100' : '50');
    await inLine(desk, 'concepto').fill(desk === page ? 'De una' : 'De otra');
    await editor(desk).locator('#saveRowButton').click();
  }
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  // The answer gets lost, the line doesn't come twice.
  await backend.answer({ method: 'PUT', path: 'factura', lose: true, times: 1 });
  await record(other).locator('#saveRowButton').click();
  await expect(record(other)).toHaveCount(0);
  const stored = await linesOf(backend, draft.idreg);
  // The draft's own line is left out. The line saved last goes in at number 2, and the one stored
  // before it moves to 3.
  expect(stored.slice(1).map(({ concepto, numLinea }) => [numLinea, concepto])).toEqual([
    [2, 'De otra'],
    [3, 'De una'],
  ]);
  // 100 and 50 with 21 per cent VAT are 121 + 60,50 = 181,50. Rounding to cents removes what
  // adding decimal fractions leaves over.
  const due = Math.round((draft.importeTotal + 181.5) * 100) / 100;
  await expect.poll(async () => (await invoice(backend, draft.idreg)).importeTotal).toBe(due);
});

test('two people save one invoice at the same moment, and it comes to the lines of both', async ({
  page,
  backend,
  browser,
}) => {
  const draft = await first(backend, 4, DRAFT);
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  for (const desk of [page, other]) {
    await signIn(desk);
    await open(desk, draft.idreg);
    await record(desk).getByRole('button', { name: 'Añadir' }).click();
    await inLine(desk, 'importeUnitario').fill(desk === page ? '100' : '50');
    await inLine(desk, 'concepto').fill(desk === page ? 'De una' : 'De otra');
    await editor(desk).locator('#saveRowButton').click();
  }
  // The one is on its way while the other is read, changed and stored.
  await backend.answer({ method: 'PUT', path: 'factura', delay: 1500, times: 1 });
  await record(page).locator('#saveRowButton').click();
  // Other requests go to the same path, so only a PUT counts. Without waiting for it, the second
  // person could be the first to send and take the delay.
  const isSent = async () => (await backend.requests('factura')).some(({ method }) => method === 'PUT');
  await expect.poll(isSent).toBe(true);
  // The second person has to save before the first one's window is waited for. The other way
  // round, the saves would follow each other and no longer overlap.
  for (const desk of [other, page]) {
    if (desk === other) await record(desk).locator('#saveRowButton').click();
    await expect(record(desk)).toHaveCount(0);
  }
  // The draft's own line and one from each person.
  expect(await linesOf(backend, draft.idreg)).toHaveLength(3);
  const due = Math.round((draft.importeTotal + 181.5) * 100) / 100;
  // The total has to be that of all three lines, whichever request was finished last.
  expect((await invoice(backend, draft.idreg)).importeTotal).toBe(due);
});

test('what goes out while somebody writes on it stays as it went out', async ({ page, backend, browser }) => {
  const draft = await first(backend, 2, DRAFT);
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  for (const desk of [page, other]) {
    await signIn(desk);
    await open(desk, draft.idreg);
  }
  // This line is confirmed in the editor but not yet saved when the other person issues the
  // invoice.
  await record(page).getByRole('button', { name: 'Añadir' }).click();
  await inLine(page, 'importeUnitario').fill('100');
  await inLine(page, 'concepto').fill('Tarde');
  await editor(page).locator('#saveRowButton').click();
  await record(other).locator('#emitirFacturaButton').click();
  await press(other, 'Emitir original');
  await press(other, 'Aceptar');

  await record(page).locator('[formcontrolname=observaciones] textarea').fill('Gracias');
  await record(page).locator('#saveRowButton').click();
  // The first save is turned down with this message. The added line is dropped and the two issued
  // ones stay, so the total is 170,50 and not 121 more.
  await expect(page.getByRole('alertdialog')).toContainText('se ha emitido entretanto');
  await press(page, 'Aceptar');
  await expect(lines(page)).toHaveCount(2);
  await expect(total(page)).toHaveText(/^170,50/);
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  const stored = { estado: ISSUED, importeTotal: 170.5, observaciones: 'Gracias' };
  // Remarks may still be added after issuing, so the text is stored while state and total stay as
  // they were.
  expect(await invoice(backend, draft.idreg)).toMatchObject(stored);
});

test('two offices begin an invoice with the same number, and each stores its own', async ({
  page,
  backend,
  browser,
}) => {
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  // Both begin before either saves, so both are offered the same number.
  for (const desk of [page, other]) {
    await signIn(desk);
    await goTo(desk, '/facturas-cobro');
    await desk.getByText('Nueva factura de cliente').click();
    await desk.locator('ion-modal .list-row', { hasText: 'Taxis Palamós' }).click();
    await desk.locator('ion-modal .list-row', { hasText: 'Hotel Montseny' }).click();
    await expect(field(desk, 'numero')).toHaveValue(/\d{5}$/);
    await record(desk).getByRole('button', { name: 'Añadir' }).click();
    await inLine(desk, 'importeUnitario').fill('100');
    await inLine(desk, 'concepto').fill('Vehículo a disposición');
    await editor(desk).locator('#saveRowButton').click();
  }
  const taken = await field(other, 'numero').inputValue();
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  await record(other).locator('#saveRowButton').click();
  // The message names the number that is taken, and the form then gets another one. Saving again
  // stores the invoice under it.
  await expect(other.getByRole('alertdialog')).toContainText(taken);
  await press(other, 'Aceptar');
  await expect(field(other, 'numero')).not.toHaveValue(taken);
  await record(other).locator('#saveRowButton').click();
  await expect(record(other)).toHaveCount(0);
  // Takes the two rows stored last and reads the five digits at the end as a number, so 00041
  // becomes 41. The second must follow the first without a gap.
  const numbers = (await invoices(backend)).slice(-2).map(({ numero }) => Number(numero.slice(-5)));
  expect(numbers[1]).toBe(numbers[0] + 1);
});

test('two people put the same trips on invoices, and each of them is billed once', async ({
  page,
  backend,
  browser,
}) => {
  const { idEmpresa } = await fortyRides(backend);
  const draft = (await invoices(backend)).find(
    (one) => one.tipo === 5 && one.estado === DRAFT && one.idEmpresaReceptora === idEmpresa,
  )!;
  // A second draft for the same hotel, with a key and number of its own. Only the invoice is
  // copied and not its lines, so it starts empty.
  await backend.putRows('facturas', { ...draft, idreg: 9999, numero: '2027-F1-09999' });
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 } });
  await signIn(page);
  await signIn(other);
  // Puts rides on an invoice by their places in the list, counted from zero, without saving. The
  // places refer to the list as it stands when it is opened.
  const associate = async (desk: Page, id: number, ...places: number[]) => {
    await open(desk, id);
    await record(desk).locator('#associateButton').click();
    const pending = desk.locator('app-prestaciones-pendientes');
    for (const place of places) await pending.locator('.list-row').nth(place).click();
    await pending.locator('#acceptMultiSelect').click();
    await expect(pending).toHaveCount(0);
  };
  const save = async (desk: Page) => {
    await record(desk).locator('#saveRowButton').click();
    await expect(record(desk)).toHaveCount(0);
  };
  // Counts lines that bill a ride, so the draft's handwritten ones are left out.
  const tripsOn = async (id: number) =>
    (await linesOf(backend, id)).filter((line) => line.idPrestacion).length;

  // Both choose the ride at place 1. On the same invoice this is no conflict: it is put there
  // once, and 0, 1 and 2 make three.
  await associate(page, draft.idreg, 0, 1);
  await associate(other, draft.idreg, 1, 2);
  await save(page);
  await save(other);
  expect(await tripsOn(draft.idreg)).toBe(3);

  // Now the shared ride goes on two different invoices. The first to save gets it.
  await associate(page, draft.idreg, 0);
  await associate(other, 9999, 0, 1);
  await save(page);
  await record(other).locator('#saveRowButton').click();
  await expect(other.getByRole('alertdialog')).toContainText('ya está facturado');
  await press(other, 'Aceptar');
  // The second person is asked whether to go on with the others, which is one ride. After "Si"
  // that ride alone is left on the invoice.
  await expect(other.getByRole('alertdialog')).toContainText('los demás (1)');
  await press(other, 'Si');
  await expect(lines(other)).toHaveCount(1);
  await save(other);
  expect(await tripsOn(9999)).toBe(1);
});

test('a hotel’s rides are all chosen at once, and whoever bills them reads which were left out', async ({
  page,
  backend,
}) => {
  // Forty rides and 80 more make 120.
  const { rides } = await fortyRides(backend, 80);
  await signIn(page);
  await goTo(page, '/servicios');
  await page.getByText('Facturar servicios', { exact: true }).click();
  const companies = page.locator('ion-modal app-empresas-list');
  await companies.locator('ion-searchbar input').fill('Hotel Montseny');
  await companies.locator('.list-row', { hasText: 'Hotel Montseny' }).first().click();
  await page.locator('app-prestaciones-pendientes #checkAll').click();
  // Three rides change after they were chosen: one is no longer paid, one has no vehicle and one
  // costs more. The first two can't be billed, the third only has to be confirmed.
  await backend.putRows('prestaciones', [
    { idreg: rides[0], pagada: 0 },
    { idreg: rides[1], idVehiculo: null },
    { idreg: rides[2], importe: 30 },
  ]);
  await page.locator('app-prestaciones-pendientes #acceptMultiSelect').click();
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText(/ha cambiado estos importes.*18,10.*→ 30,00/);
  await press(page, 'Si');
  // 120 less the two that can't be billed. The ride with the new price is among the 118.
  await expect(told).toContainText('Se han facturado 118 de 120 servicios');
  // The two reasons may come in either order, so the pattern allows for both.
  await expect(told).toContainText(/no está pagado.*no tiene vehículo|no tiene vehículo.*no está pagado/);
});

test('an administrator bills for his own company, a corrected ride keeps its VAT, and each year its numbers', async ({
  page,
  backend,
}) => {
  await signIn(page, 'flota');
  await goTo(page, '/facturas-cobro');
  await page.getByText('Nueva factura de cliente').click();
  // Just the client is asked for here, since the user's own company is the one that issues.
  await page.locator('ion-modal .list-row', { hasText: 'Hotel Montseny' }).click();
  await expect(field(page, 'numero')).toHaveValue(/\d{5}$/);
  await expect(record(page).locator('form')).not.toHaveClass(/locked/);
  await expect(record(page).getByRole('button', { name: 'Añadir' })).toBeFocused();
  await expect(record(page).locator('side-menu aside')).toHaveCount(0);
  // The button "Añadir" has the focus, so Enter opens the line editor without a click.
  await page.keyboard.press('Enter');
  await inLine(page, 'importeUnitario').fill('10');
  await inLine(page, 'cantidad').fill('1,5');
  await inLine(page, 'concepto').fill('Espera');
  await editor(page).locator('#saveRowButton').click();
  await expect(lines(page)).toContainText('1,5 x 10,00 €');
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);

  // Set back to be corrected: what was charged has its fees in it.
  const made = (await invoices(backend)).at(-1)!;
  const [line] = await linesOf(backend, made.idreg);
  const ride = {
    cantidad: 1,
    importeUnitario: 20,
    baseImponible: 20,
    tipoIva: 0.1,
    importeIva: 4,
    total: 24,
    tasas: 2,
  };
  const [{ idreg: idPrestacion }] = await backend.rows<Vehicle>('prestaciones');
  // Turns the handwritten line into one that bills a ride and includes 2,00 of fees. The invoice
  // is marked below as having VAT in its lines.
  await backend.putRows('detallesFactura', { ...line, ...ride, idPrestacion });
  await backend.putRows('facturas', { idreg: made.idreg, tipo: 2, detallesIncluyenIva: 1 });
  await open(page, made.idreg);
  await lines(page)
    .first()
    .click({ position: { x: 400, y: 10 } });
  await inLine(page, 'total').fill('35');
  await editor(page).locator('#saveRowButton').click();
  // From the 35,00 typed in, the 2,00 of fees come off first. The remaining 33,00 has 10 per cent
  // VAT in it, so 33 / 1,1 = 30,00 before VAT and 3,00 of VAT.
  await expect(record(page).locator('sum-step')).toContainText([/30,00/, /2,00/, /3,00/, /35,00/]);

  const before = await field(page, 'numero').inputValue();
  await record(page).locator('[formcontrolname=emision]').click();
  // A year of two digits is understood here, and the date falls into 2025, which has its own
  // numbering.
  await page.locator('.typed-date').fill('31/12/25');
  await page.keyboard.press('Enter');
  // Keeps the series and replaces year and counter, so 2026-F1-00012 would become 2025-F1-00001.
  // The pattern has a single group, so "$10" is read as the first group followed by a zero.
  await expect(field(page, 'numero')).toHaveValue(before.replace(/^\d{4}(.*)\d{5}$/, '2025$100001'));
});
