/*
 * Lets two browser sessions, or one session and a direct write to the backend, change the same
 * record, and checks what is stored and what each person gets to see. Most tests first bring rows
 * into a known state, then open the record on each side before anybody changes it, so that the
 * later save starts from old data. Where the order of the saves matters, a step waits for a
 * visible sign that the one before has ended. Amounts are chosen so that a lost change shows up in
 * the totals.
 */
import type { Browser, Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { drag, findMap, placeOf, type Point } from './map';
import { type Row, trip, twoVehicles } from './trips';

/** Two offices have the same record open, and each saves what it has changed. */
test.use({ viewport: { width: 1920, height: 1080 } });

/**
 * Values of `estado` in `facturas`; issuing takes an invoice from the first to the second.
 */
const [DRAFT, ISSUED] = [1, 2];
/**
 * Pages left behind may stay in the document, so hidden ones are passed over and the last of the
 * others is taken.
 */
const record = (page: Page, selector = 'app-factura-detail') =>
  page.locator(`${selector}:not(.ion-page-hidden)`).last();
const lines = (page: Page, selector?: string) => record(page, selector).locator('.linked-row');
/**
 * A field may be an input or a textarea; taking either lets one helper serve prices as well as
 * descriptions.
 */
const inLine = (page: Page, name: string) =>
  page.locator(`app-factura-concepto [formcontrolname=${name}]`).locator('input, textarea').first();
const question = (page: Page) => page.getByRole('alertdialog');
const say = (page: Page, answer: string) =>
  question(page).getByRole('button', { name: answer, exact: true }).click();

/**
 * Opens `path` for the given page and for a second session, and returns the second. Both are
 * loaded before this ends, so neither can pick up a change of the other while opening. A form is
 * ready once it has lost its `waiting` class; a trip is ready once its first vehicle is visible.
 */
async function offices(browser: Browser, page: Page, path: string, selector?: string, who?: string) {
  const other = await otherConsole(browser, { viewport: { width: 1920, height: 1080 }, locale: 'es-ES' });
  for (const desk of [page, other]) {
    await signIn(desk, who);
    await goTo(desk, path);
    const isTrip = selector === 'app-servicio-detail';
    if (isTrip) await expect(trip(desk).locator('trip-vehicle').first()).toBeVisible();
    else await expect(record(desk, selector).locator('form')).not.toHaveClass(/waiting/);
  }
  return other;
}

const invoice = async (backend: Backend, id: number) =>
  (await backend.rows<Row>('facturas')).find(({ idreg }) => idreg === id)!;
const linesOf = async (backend: Backend, id: number) =>
  (await backend.rows<Row>('detallesFactura')).filter((line) => line['idFactura'] === id);
/** An invoice between companies with one line by hand. */
async function oneLine(backend: Backend, estado: number): Promise<Row> {
  const found = (await backend.rows<Row>('facturas')).find(
    (one) => one['tipo'] === 4 && one['estado'] === DRAFT,
  )!;
  const [first, ...others] = await linesOf(backend, found.idreg);
  // The first line becomes 1 × 60 with 21 % tax, 12.60, and so 72.60 in total. The others are
  // detached from the invoice, so that `linesOf` finds just this one. The invoice must have a line
  // to begin with.
  await backend.putRows('detallesFactura', [
    {
      ...first,
      idPrestacion: null,
      cantidad: 1,
      importeUnitario: 60,
      baseImponible: 60,
      tipoIva: 0.21,
      importeIva: 12.6,
      total: 72.6,
      tasas: 0,
    },
    ...others.map(({ idreg }) => ({ idreg, idFactura: null })),
  ]);
  const sums = {
    importeBase: 60,
    baseImponible: 60,
    importeIrpf: 0,
    tipoIrpf: 0,
    importeTotal: 72.6,
    tasas: 0,
    descuento: 0,
  };
  // The invoice gets the same sums as its line, so that both agree at the start. What is returned
  // is the row as it was read before this write: use its `idreg`, not its amounts or its state.
  await backend.putRows('facturas', { ...found, ...sums, estado, pagado: 0 });
  return found;
}
/**
 * The record closes after a successful save, and waiting for that keeps the next step from
 * overtaking it. It does not suit a save that raises a question, since the record then stays open.
 */
const save = async (page: Page) => {
  await record(page).locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
};

test('one gives a line its price, the other its quantity: it comes to both', async ({
  page,
  backend,
  browser,
}) => {
  const { idreg } = await oneLine(backend, DRAFT);
  const other = await offices(browser, page, `/factura/${idreg}`);
  // Both edit their line before either saves. `as const` keeps each entry a triple, so that `desk`
  // is typed as a page and not as a page or a string.
  for (const [desk, name, value] of [
    [page, 'importeUnitario', '500'],
    [other, 'cantidad', '3'],
  ] as const) {
    await lines(desk)
      .first()
      .click({ position: { x: 400, y: 10 } });
    await inLine(desk, name).fill(value);
    await desk.locator('app-factura-concepto #saveRowButton').click();
  }
  await save(page);
  await save(other);
  // 3 × 500 is 1500, with 315 of tax 1815. Had the second save written its whole line back, the
  // old price would have returned: 3 × 60, or 180.
  expect(await linesOf(backend, idreg)).toMatchObject([
    { cantidad: 3, importeUnitario: 500, baseImponible: 1500, importeIva: 315, total: 1815 },
  ]);
  expect(await invoice(backend, idreg)).toMatchObject({ baseImponible: 1500, importeTotal: 1815 });
});

test('a quoted vehicle stays its trip’s, whoever writes on its line', async ({ page, backend, browser }) => {
  const id = await twoVehicles(backend, 0);
  const [quote] = (await backend.rows<Row>('presupuestos')).filter(({ estado }) => estado === 0);
  const vehicles = (await backend.rows<Row>('prestaciones')).filter(({ idServicio }) => idServicio === id);
  const known = (await backend.rows<Row>('detallesPresupuesto')).filter(
    (one) => one['idPresupuesto'] === quote.idreg,
  );
  const others = (await backend.rows<Row>('prestaciones')).filter(({ idServicio }) => idServicio !== id);
  const prices = { cantidad: 1, importeUnitario: 30, total: 30, idPresupuesto: quote.idreg };
  // The quote is emptied first, then gets three lines: Taxi 1 and Taxi 2 are the two vehicles of
  // the trip, Taxi 3 belongs to another trip and shows later what must stay.
  await backend.putRows('detallesPresupuesto', [
    ...known.map(({ idreg }) => ({ idreg, idPresupuesto: null })),
    ...[...vehicles, others[0]].map((one, at) => ({
      ...prices,
      idPrestacion: one.idreg,
      concepto: `Taxi ${at + 1}`,
    })),
  ]);
  const selector = 'app-presupuesto-detail';
  const other = await offices(browser, page, `/presupuesto/${quote.idreg}`, selector);
  const write = async (desk: Page, line: string) => {
    await lines(desk, selector).filter({ hasText: line }).click();
    await desk.locator('app-presupuesto-concepto textarea').fill(`${line}, con silla`);
    await desk.locator('app-presupuesto-concepto #saveRowButton').click();
  };
  await write(page, 'Taxi 1');
  await page.locator('#savePresupuestoButton').click();
  // The other desk has neither saved nor reloaded: the new text has to reach its open quote by
  // itself, before it writes on the second line.
  await expect(lines(other, selector).first()).toContainText('Taxi 1, con silla');
  await write(other, 'Taxi 2');
  // The lines are recognised by the trip's number in their text. The locator is evaluated anew at
  // each use, so it also tells whether a rewritten line still carries that number.
  const ofTrip = lines(other, selector).filter({ hasText: String(id) });
  await expect(ofTrip).toHaveText([/Taxi 1, con silla/, /Taxi 2, con silla/]);
  // Vehicles of one trip leave the quote together.
  await ofTrip.first().hover();
  await ofTrip.first().locator('.remove').click();
  await expect(lines(other, selector)).toHaveText([/Taxi 3/]);
});

test('a pickup that was changed here, and then elsewhere, is what was agreed last', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 1);
  const other = await offices(browser, page, `/servicio/${id}`, 'app-servicio-detail', 'flota');
  const pickup = (desk: Page) => trip(desk).locator('.route app-datetime').first();
  for (const [desk, time] of [
    [page, '21:15'],
    [other, '22:00'],
  ] as const) {
    await pickup(desk).click();
    await desk.locator('.typed-time').fill(time);
    await desk.keyboard.press('Enter');
    // Both desks must show the time before the next one is typed. This makes 22:00 a change to
    // 21:15 and not to the pickup they opened with.
    for (const seen of [page, other]) await expect(pickup(seen)).toContainText(time);
  }
});

test('what was received, and a line that was written on, are given up by nobody unasked', async ({
  page,
  backend,
  browser,
}) => {
  const { idreg } = await oneLine(backend, ISSUED);
  const other = await offices(browser, page, `/factura/${idreg}`);
  const received = (desk: Page) => record(desk).locator('[formcontrolname=pagado] input');
  // Both amounts are typed before anybody saves, so each starts from the 0 that `oneLine` has
  // stored.
  for (const [desk, amount] of [
    [page, '20'],
    [other, '30'],
  ] as const) {
    await received(desk).fill(amount);
    // `fill` leaves the focus in the field; Tab moves it out, as somebody typing would.
    await received(desk).press('Tab');
  }
  await save(page);
  // `save` can't be used here: a question comes up and the record stays open.
  await record(other).locator('#saveRowButton').click();
  // The question sets the colleague's stored 20 against the 30 typed here, not against the 0 this
  // desk had opened.
  await expect(question(other)).toContainText('Pagado: 20,00 € → 30,00 €');
  // 'No' has the focus, so that a hasty Enter does not overwrite the colleague's amount.
  await expect(question(other).getByRole('button', { name: 'No', exact: true })).toBeFocused();
  await other.keyboard.press('Enter');
  // Declining keeps the typed 30 in the form, while the stored amount remains 20.
  await expect(received(other)).toHaveValue(/^30/);
  expect(await invoice(backend, idreg)).toMatchObject({ pagado: 20 });
  // An earlier 'No' settles nothing for later: another amount is asked about again, and 'Si' then
  // stores it.
  await received(other).fill('50');
  await record(other).locator('#saveRowButton').click();
  await expect(question(other)).toContainText('Pagado: 20,00 € → 50,00 €');
  await say(other, 'Si');
  await expect(record(other)).toHaveCount(0);
  expect(await invoice(backend, idreg)).toMatchObject({ pagado: 50 });

  // The first invoice was stored as issued, so the search for a draft finds another one.
  const draft = await oneLine(backend, DRAFT);
  for (const desk of [page, other]) {
    await goTo(desk, `/factura/${draft.idreg}`);
    await expect(record(desk).locator('form')).not.toHaveClass(/waiting/);
  }
  await lines(page).first().hover();
  await lines(page).first().locator('.remove').click();
  // From here on the line is gone from the stored invoice, while the other desk still shows it and
  // can write on it.
  await save(page);
  await lines(other)
    .first()
    .click({ position: { x: 400, y: 10 } });
  await inLine(other, 'concepto').fill('Carteles');
  await other.locator('app-factura-concepto #saveRowButton').click();
  await record(other).locator('#saveRowButton').click();
  // The question names the line at stake by its new description.
  await expect(question(other)).toContainText('Carteles');
  await say(other, 'Si');
  await expect(record(other)).toHaveCount(0);
  // With 'Si' the line is back on the invoice, with the new description and its former total.
  expect(await linesOf(backend, draft.idreg)).toMatchObject([{ concepto: 'Carteles', total: 72.6 }]);
});

test('an open invoice hears that a colleague has issued it, and is issued once', async ({
  page,
  backend,
  browser,
}) => {
  const { idreg } = await oneLine(backend, DRAFT);
  const other = await offices(browser, page, `/factura/${idreg}`);
  const issue = async (desk: Page) => {
    await record(desk).locator('#emitirFacturaButton').click();
    await desk.getByRole('button', { name: 'Emitir original', exact: true }).click();
  };
  // The first page is still open on the draft while the other desk issues it.
  await issue(other);
  await expect(question(other)).toContainText('Proceso completado con éxito');
  await issue(page);
  await expect(question(page)).toContainText('Otra persona ya ha emitido esta factura');
  await say(page, 'Aceptar');
  // After the refusal the page shows the state the colleague has brought about, and no longer
  // offers to issue.
  await expect(record(page).locator('[formcontrolname=estado]')).toContainText('Emitida');
  await expect(record(page).locator('#emitirFacturaButton')).toHaveCount(0);
  // One request in all: the second attempt was stopped before it was sent.
  expect(await backend.requests('facturas.emitir')).toHaveLength(1);

  await backend.putRows('facturas', { idreg, observaciones: 'Pagará en enero' });
  // The remark was written straight to the table; the `focus` event plays somebody coming back to
  // the window, after which the open record has to show it.
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await expect(record(page).locator('[formcontrolname=observaciones] textarea')).toHaveValue(/enero/);
});

test('an invoice goes out and is printed as it was seen, also where a colleague has changed it', async ({
  page,
  backend,
}) => {
  const { idreg } = await oneLine(backend, DRAFT);
  await signIn(page);
  await goTo(page, `/factura/${idreg}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
  const [line] = await linesOf(backend, idreg);
  // Plays the colleague by writing the line and the invoice's sums together, so that they agree:
  // 100 gives 21 of tax and 121 in total. The quantity stays at 1, which is why the unit price is
  // also the base.
  const change = async (importeUnitario: number) => {
    const amounts = { importeUnitario, baseImponible: importeUnitario, importeIva: importeUnitario * 0.21 };
    const total = importeUnitario * 1.21;
    await backend.putRows('detallesFactura', { ...line, ...amounts, total });
    const sums = { importeBase: importeUnitario, baseImponible: importeUnitario, importeTotal: total };
    await backend.putRows('facturas', { idreg, ...sums });
  };
  // `open` brings up the choice and `choice` is the button to press in it; issuing and printing
  // share this.
  const press = async (open: () => Promise<void>, choice: string) => {
    await open();
    await page.getByRole('button', { name: choice, exact: true }).click();
  };
  const issue = () => press(() => record(page).locator('#emitirFacturaButton').click(), 'Emitir original');
  const print = () => press(() => page.getByText('Imprimir factura', { exact: true }).click(), 'Original');

  // It also goes out by its state alone, or with a mail that saves a remark first.
  await record(page).locator('[formcontrolname=estado]').click();
  await page.getByRole('radio', { name: 'Pagada', exact: true }).click();
  // The price changes after the page has loaded, so the 72.60 on the screen is out of date when
  // the record is saved.
  await change(100);
  await record(page).locator('#saveRowButton').click();
  await expect(question(page)).toContainText('ya no son 72,60');
  await say(page, 'Aceptar');
  // Nothing of the save went through, neither the state nor the payment.
  expect(await invoice(backend, idreg)).toMatchObject({ estado: DRAFT, pagado: 0 });
  // The form still says that the invoice is paid, and the amount received follows the new total:
  // 100 × 1.21.
  await expect(record(page).locator('[formcontrolname=pagado] input')).toHaveValue(/^121,00/);
  await record(page).locator('[formcontrolname=estado]').click();
  await page.getByRole('radio', { name: 'Pendiente', exact: true }).click();
  await record(page).locator('[formcontrolname=observaciones] textarea').fill('Gracias');
  // The stored total returns to 72.60, while the page has just learnt of 121.00.
  await change(60);
  await page.getByText('Enviar factura por email', { exact: true }).click();
  // This agrees to the mail itself; the objection to the changed total comes after it.
  await say(page, 'Si');
  await expect(question(page)).toContainText('ya no son 121,00');
  await say(page, 'Aceptar');

  await change(500);
  await issue();
  // The page knew 72.60 since the last message; 500 × 1.21 makes it 605.00.
  await expect(question(page)).toContainText('ya no son 72,60');
  await expect(question(page)).toContainText('605,00');
  await say(page, 'Aceptar');
  expect(await backend.requests('facturas.emitir')).toEqual([]);
  // A colleague stores another price while it is on its way.
  await backend.answer({ method: 'POST', path: 'facturas.emitir', delay: 800, times: 1 });
  await issue();
  // The request must be on its way before the price changes. A change made sooner would be noticed
  // in the page, as above, and the delayed answer would not be put to the test.
  await expect.poll(() => backend.requests('facturas.emitir')).toHaveLength(1);
  await change(400);
  await expect(question(page)).toContainText('Descartadas: 1');
  await say(page, 'Aceptar');
  // The page has taken over the colleague's price: 400 × 1.21.
  await expect(record(page).locator('sum-step.total')).toContainText('484,00');
  // What was stored isn't what the lines come to: the page has said that, and that goes out.
  await backend.putRows('facturas', { idreg, importeTotal: 1 });
  await issue();
  await expect(question(page)).toContainText('Proceso completado con éxito');
  await say(page, 'Aceptar');
  // The stored total of 1 has given way to 484, what the line comes to.
  expect(await invoice(backend, idreg)).toMatchObject({ estado: ISSUED, importeTotal: 484 });

  // An issued invoice is compared in the same way before it is printed: 1000 × 1.21 is 1210, not
  // the 484 on the screen.
  await change(1000);
  await print();
  await expect(question(page)).toContainText('1.210,00');
  await say(page, 'Aceptar');
  // The print was held back before anything was asked of the backend.
  expect(await backend.requests('facturas.print.facturaPdf')).toEqual([]);
});

test('of two people who ask for something in a taxi, both are heard', async ({ page, backend, browser }) => {
  const source = (await backend.rows<Row>('servicios')).find(
    (one) => one['tipo'] === 1 && one['estado'] === 1 && one['destinoIdUbicacion'],
  )!;
  const other = await otherConsole(browser, { locale: 'es-ES' });
  const booking = (desk: Page) => record(desk, 'app-reservar');
  const wishes = [
    [other, 'Adaptado a silla de ruedas'],
    [page, 'Aire acondicionado'],
  ] as const;
  // Both tick their wish before either saves, so neither form knows of the other's.
  for (const [desk, wish] of wishes) {
    await signIn(desk);
    await goTo(desk, `/reservar/${source.idreg}`);
    await booking(desk).getByText('Requisitos del vehículo', { exact: true }).click();
    await booking(desk).locator('ion-checkbox', { hasText: wish }).click();
  }
  for (const [desk] of wishes) {
    // The three buttons lead through the steps of the booking in this order, the last one saving
    // it.
    for (const id of ['nextSlideToRecorrido', 'nextSlideToConfirmar', 'saveRowButton'])
      await booking(desk).locator(`#${id}`).click();
    // The first booking has to be finished before the second is saved, or it would be open which
    // of them came last.
    await expect(desk.locator('app-reservar')).toHaveCount(0);
  }
  const [vehicle] = (await backend.rows<Row>('prestaciones')).filter(
    ({ idServicio }) => idServicio === source.idreg,
  );
  const needs = await backend.rows<Row>('atributosVehiculo');
  // Both wishes must stand in the one row the vehicle refers to; a second save that replaced the
  // first would leave one of them unset.
  expect(needs.find(({ idreg }) => idreg === vehicle['idRequisitosVehiculo'])).toMatchObject({
    adaptado: true,
    aireAcondicionado: true,
  });
});

test('a driver who goes home while the office saves his record stays at home', async ({ page, backend }) => {
  // The driver must be on duty and have a vehicle, or going home would change nothing.
  const driver = (await backend.rows<Row>('proveedores')).find(
    (one) => one['esConductor'] && one['idVehiculo'] && !one['fueraServicio'] && !one['deleted'],
  )!;
  await signIn(page, 'super');
  await goTo(page, `/conductor/${driver.idreg}`);
  const driving = record(page, 'app-conductor-detail');
  await expect(driving.locator('form')).not.toHaveClass(/waiting/);
  await driving.locator('[formcontrolname=alias] input').fill('Garbí 14');
  // Holding the answer back leaves time to change the driver's row while the save is under way.
  await backend.answer({ method: 'PUT', path: 'proveedor', delay: 1500, times: 1 });
  // The wait is set up before the click, or a quick request could pass unnoticed; it is awaited
  // after it.
  const saving = page.waitForRequest((request) => request.method() === 'PUT');
  await driving.locator('#saveRowButton').click();
  await saving;
  await backend.putRows('proveedores', { idreg: driver.idreg, fueraServicio: 1, idVehiculo: null });
  await expect(driving).toHaveCount(0);
  const [stored] = (await backend.rows<Row>('proveedores')).filter(({ idreg }) => idreg === driver.idreg);
  // The name comes from the office, the other two values from the driver: the save must not bring
  // back what the form had loaded for them.
  expect(stored).toMatchObject({ alias: 'Garbí 14', fueraServicio: 1, idVehiculo: null });
});

/**
 * Reads each pair of numbers parted by a space, longitude first: `2.1 41.3, 2.2 41.4` gives [2.1,
 * 41.3] and [2.2, 41.4].
 */
const cornersOf = (polygon: unknown): Point[] =>
  [...String(polygon).matchAll(/([\d.-]+) ([\d.-]+)/g)].map(
    ([, lng, lat]) => [Number(lng), Number(lat)] as const,
  );

test('one draws an outer corner, the other one of the border: zones neither overlap nor leave a gap', async ({
  page,
  backend,
  browser,
}) => {
  const other = await (
    await browser.newContext({
      baseURL: backend.url,
      viewport: { width: 1920, height: 1080 },
      locale: 'es-ES',
    })
  ).newPage();
  const zones = async () => (await backend.rows<Row>('zonas')).filter(({ idFlota }) => idFlota === 1);
  const corners = async (name: string) =>
    cornersOf((await zones()).find(({ descripcion }) => descripcion === name)!['polygon']);
  const before = await corners('Port');
  // Corners are compared as text such as `2.1,41.3`, since a set tells two arrays apart even when
  // their numbers are equal.
  const neighbours = new Set(
    (await zones()).flatMap((one) =>
      one['descripcion'] === 'Port' ? [] : cornersOf(one['polygon']).map(String),
    ),
  );
  // A corner that also occurs in another zone lies on the border; one that occurs in none belongs
  // to Port alone.
  const border = before.find((one) => neighbours.has(String(one)))!;
  const outer = before.find((one) => !neighbours.has(String(one)))!;
  // Port itself is among these zones, so more than one is needed for a real neighbour.
  const meeting = (await zones()).filter((one) =>
    cornersOf(one['polygon']).map(String).includes(String(border)),
  );
  expect(meeting.length).toBeGreaterThan(1);

  // The title must be Port and nothing more, or zones with longer names containing it would match
  // too.
  const name = (desk: Page) =>
    desk.locator('app-zonas-list .list-row').filter({ has: desk.locator('.title', { hasText: /^Port$/ }) });
  for (const desk of [page, other]) {
    await signIn(desk, 'flota');
    await goTo(desk, '/zonas?idFlota=1');
    await expect(name(desk)).toBeVisible();
    await desk.waitForSelector('app-zonas-map .ol-viewport');
    await findMap(desk);
    await name(desk).click();
    await desk.locator('app-zonas-map #editZonesButton').click();
    // Each desk drags a different corner, and both do so before either saves.
    const at = await placeOf(desk, desk === page ? outer : border);
    await drag(desk, at, { x: at.x + 14, y: at.y + 23 });
  }
  for (const desk of [page, other]) {
    const button = desk.locator('app-zonas-list #saveZonesButton');
    await button.click();
    // A disabled button shows that this save has been taken, and the next desk waits for it.
    await expect(button).toHaveAttribute('disabled');
  }
  const after = await corners('Port');
  const moved = [border, outer].map((one) => after.map(String).includes(String(one)));
  expect(moved, 'both corners have moved').toEqual([false, false]);
  // Two corners of Port are new; the shared one is the one nearer to the old border corner than to
  // the old outer one.
  const [shared] = after.filter(
    (one) =>
      !before.map(String).includes(String(one)) &&
      Math.hypot(one[0] - border[0], one[1] - border[1]) < Math.hypot(one[0] - outer[0], one[1] - outer[1]),
  );
  // Zones that met at the old corner must all have the new one with the very same numbers; a zone
  // left behind would overlap Port or leave a gap.
  for (const one of await zones())
    if (meeting.some(({ idreg }) => idreg === one.idreg))
      expect(cornersOf(one['polygon']).map(String), String(one['descripcion'])).toContain(String(shared));
});
