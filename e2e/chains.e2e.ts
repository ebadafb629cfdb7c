/*
 * Takes whole taxi trips from the first request to payment, invoice or cancellation, with several
 * signed-in browser pages working on one backend. A test signs its people in, gets the number of a
 * trip, opens that trip on their pages and passes it from hand to hand. The steps mostly run
 * through people.after, which is given the state to expect and the action meant to bring it about.
 * The order matters: rows that a session needs are written before sign-in, and a page has to hold
 * the trip before somebody else changes it.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, test } from './harness';
import { newestTrip, officeOf, People } from './people';
import { press, type Row, trip, twoVehicles, type Vehicle, vehicle, vehiclesOf } from './trips';

test.use({ isOtherHand: true });

/** A whole day's chains: with what one person does, the next one has to be able to go on. */

const yes = (page: Page) => page.locator('#AlertButtonYes').last().click();
/**
 * Two alerts can stand in the page at once, and Playwright refuses to click a locator that matches
 * several elements. With last() the one that comes last in the document is answered.
 */
const no = (page: Page) => page.locator('#AlertButtonNo').last().click();
/**
 * For buttons of the trip as a whole, found by id. What belongs to a single taxi goes through
 * press, which takes the number of the vehicle and the label.
 */
const action = (page: Page, id: string) => trip(page).locator(`#${id}`).click();

/** The fleet lets its client send for a taxi at one touch, to the address of the profile. */
async function letHail(backend: Backend): Promise<void> {
  // The exclamation mark only quiets the compiler. If no user has this address, reading
  // client.idreg further down throws and the test ends there.
  const client = (await backend.rows<Row>('users')).find(({ email }) => email === 'cliente@quendra.test')!;
  const permissions = { granted: ['servicios.solicitudesSinDestino'], denied: [] };
  // Has to run before People.signIn, so that the client's session begins with the permission. The
  // tests that press #solicitar call it first.
  await backend.putRows('users', { idreg: client.idreg, permissions });
}

/** Nobody is sent to a driver who isn't at work. */
async function goOnDuty(driver: Page): Promise<void> {
  // The entry is found by the end of its text, comma included: "X, disponible" matches, "X, no
  // disponible" does not.
  await driver.locator('#selectUserEstadoConductor').click();
  await driver
    .locator('ion-popover')
    .getByText(/, disponible$/)
    .first()
    .click();
  // An open popover would lie over the page and catch the next click, so wait until it has gone.
  await expect(driver.locator('ion-popover')).toHaveCount(0);
}

/** Chooses a driver for a vehicle, by name, or whoever stands first. */
async function assign(page: Page, number: number, driver = ''): Promise<void> {
  await press(page, number, 'Asignar');
  const list = page.locator('ion-modal app-conductores-list');
  // An empty name skips the search and leaves the list as it came.
  if (driver) await list.locator('input').fill(driver);
  // The name is asked for here as well, because the list may not have been narrowed yet and its
  // first row could be somebody else. An empty text matches any row, so then the top one is taken.
  await list.locator('.list-row', { hasText: driver }).first().click();
  await expect(list).toHaveCount(0);
}

/**
 * Iniciar asks back before the ride starts, so the press needs a yes after it. The hailed taxi in
 * the first test can't use this, since it is asked for a destination first.
 */
const begin = async (page: Page, number: number) => {
  await press(page, number, 'Iniciar');
  await yes(page);
};

/** Asked for an amount, or for another one. */
async function enterAmount(page: Page, amount: string): Promise<void> {
  const window = page.locator('app-importe-prestacion');
  // The locator matches only once the field has the focus, so fill waits for that, and a window
  // that opens without focusing its field fails here. Amounts are typed with a decimal comma, as
  // in "45,50".
  await window.locator('input:focus').fill(amount);
  await window.getByRole('button', { name: 'Enviar' }).click();
}

/**
 * Types on the keyboard, into whatever has the focus. The caller must first make sure that the
 * right field has it, or the text ends up elsewhere.
 */
async function choosePlace(page: Page, text: string, point?: string): Promise<void> {
  const places = page.locator('app-reservar place-list button');
  await page.keyboard.type(text);
  await places.first().click();
  // A locator is looked up afresh at each use, so after the first click the same one finds the
  // doors now listed in place of the search results.
  if (point) await places.filter({ hasText: point }).click();
}

/**
 * Only the destination is required. Without more, book orders one vehicle for tomorrow and leaves
 * the references and the price as the form has them.
 */
interface Booking {
  vehicles?: number;
  /** Days from today, at half past six. */
  days?: number;
  /**
   * What is typed into the search, not the address that comes out of it: "aeropuerto de barcelona"
   * with its point ends as "T1, salidas, Aeropuerto de Barcelona (BCN)".
   */
  to: string;
  /** Which of the destination's doors. */
  point?: string;
  /**
   * Filled in by position, the first value into the first reference field. More values than fields
   * would leave fill waiting until it times out.
   */
  references?: readonly string[];
  /**
   * The visible text of the price option to click, such as "Precio cerrado", not an amount.
   */
  price?: string;
}

/** An operator books with the caller on the line. */
async function book(office: Page, backend: Backend, idCliente: number, booking: Booking): Promise<number> {
  // These are the trips from before the booking, for newestTrip to compare with. Read after the
  // save, they would already contain the new one.
  const known = await backend.rows<Row>('servicios');
  const { vehicles = 1, days = 1, to, point, references = [], price } = booking;
  // Ionic keeps pages left behind in the document and marks them hidden, so an earlier booking
  // form may still be there. The locator is only resolved when used, which is why it can stand
  // before goTo.
  const page = office.locator('app-reservar:not(.ion-page-hidden)').last();
  await goTo(office, `/reservar/new/${idCliente}?tipo=1`);
  // The form starts with one vehicle, so the count starts at 1: two vehicles take one click, one
  // takes none.
  for (let more = 1; more < vehicles; more++) await page.locator('#addPrestacion').click();
  await page.locator('#nextSlideToRecorrido').click();
  // choosePlace types blindly, so the focus has to have arrived first. The same goes for the
  // destination and the date below.
  await expect(page.locator('#recogida')).toBeFocused();
  await choosePlace(office, 'hotel mirador palamos');
  await expect(page.locator('#destino')).toBeFocused();
  await choosePlace(office, to, point);
  await page.locator('#nextSlideToConfirmar').click();
  await expect(page.locator('#fechaRecogida button').first()).toBeFocused();
  const date = new Date(Date.now() + days * 86_400_000);
  // Day and month without a year, then the time: 5 March becomes "5/3 1830". getMonth counts from
  // 0, hence the 1 added.
  await office.keyboard.type(`${date.getDate()}/${date.getMonth() + 1} 1830`);
  await office.keyboard.press('Enter');
  if (price) await page.getByText(price).click();
  for (const [index, value] of references.entries())
    await page.locator('.reference input').nth(index).fill(value);
  await page.locator('#saveRowButton').click();
  // Saving brings up a question. It is answered with no before the new trip is looked for.
  await no(office);
  return newestTrip(backend, known);
}

test('a taxi asked for by a client is driven, and paid by app', async ({ browser, backend }) => {
  await letHail(backend);
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    driver: 'conductor',
    client: 'cliente',
  });
  const [office, driver, client] = (['office', 'driver', 'client'] as const).map((name) => people.of(name));
  await goOnDuty(driver);
  const known = await backend.rows<Row>('servicios');
  await client.locator('#solicitar').click();
  const id = await newestTrip(backend, known);
  await people.open(id);
  // From here each state opens the way to the next: the office confirms before it assigns, and the
  // driver accepts before setting out.
  await people.after('Confirmado', () => press(office, 1, 'Confirmar'));
  await people.after('Asignado', () => assign(office, 1, 'Conrad'));
  await people.after('Aceptado', () => press(driver, 1, 'Aceptar'));
  await people.after('En camino', () => press(driver, 1, 'En camino'));
  await people.after('Llegando', () => press(driver, 1, 'Llegando'));
  // The client's map has opened by itself, and closes when the taxi is there.
  await expect(client.locator('app-servicio-tracking')).toBeVisible();
  await people.after('Esperando', () => press(driver, 1, 'Esperando'));

  // Who asks for a taxi in a hurry says in it where to. That moves no hour.
  const hour = async () =>
    (await backend.rows<Row>('servicios')).find(({ idreg }) => idreg === id)!['recogida'];
  // Read before the destination is entered, to be compared with the hour after the form is saved.
  const asked = await hour();
  await press(driver, 1, 'Iniciar');
  await driver.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await expect(driver.locator('app-reservar input:focus')).toBeVisible();
  await choosePlace(driver, 'farmacia palamos');
  await driver.locator('#nextSlideToConfirmar').click();
  // Saving the destination must not start the ride: the state stays at "Esperando" and only the
  // address changes.
  await people.after('Esperando', () => driver.locator('app-reservar #saveRowButton').click(), {
    to: 'Farmacia, Palamós',
  });
  expect(await hour()).toBe(asked);
  // Back with a destination, the ride goes on where it was asked for.
  await expect(driver.locator('ion-alert')).toContainText('iniciar');
  await people.after('En curso', () => yes(driver));
  // Finalizar opens the window for the amount here, so the ride counts as done only after the
  // amount is sent.
  const done = async () => {
    await press(driver, 1, 'Finalizar');
    await enterAmount(driver, '45,50');
  };
  await people.after('Realizado', done, { prices: ['45,50 €'] });

  // Whoever is paying hears of another price, and then pays that one.
  await action(client, 'servicios_pagar');
  // The payment has to be open at the old price before the office changes it, or there would be
  // nobody paying to tell.
  await expect(client.locator('app-pagar-servicio')).toContainText('45,50');
  await trip(office).locator('.amount').click();
  await enterAmount(office, '40');
  await client.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await action(client, 'servicios_pagar');
  const payment = client.locator('app-pagar-servicio');
  await payment.getByText('10 %').click();
  // Ten per cent on 40 makes 44,00. On the old 45,50 it would be 50,05, so this also shows that
  // the new price is the one being paid.
  await expect(payment).toContainText('44,00');
  // Listening starts before the click that opens the new tab. Begun afterwards, it could miss the
  // event, so the promise is kept here and awaited only after the choice is made.
  const opening = client.context().waitForEvent('page');
  await payment.locator('.gateways button').first().click();
  await client.locator('ion-action-sheet').getByText('Otra').click();
  const gateway = await opening;
  await gateway.getByRole('link', { name: 'Pagar' }).click();
  await no(client);
  await expect(payment).toHaveCount(0);
  // Nothing is left to do, so the action is empty and only the outcome is checked: the price now
  // includes the ten per cent.
  await people.after('Realizado', () => Promise.resolve(), { prices: ['44,00 €'] });
  people.inTime();
});

test('a company books two taxis by telephone, and is invoiced for both', async ({ browser, backend }) => {
  const companies = await backend.rows<Row>('empresas');
  const company = companies.find((one) => one['idFlota'] === 1 && one['codigo'] && one['pagoDemorado'])!;
  const links = (await backend.rows<Row>('clientes')).filter((one) => one['idEmpresa'] === company.idreg);
  // Two different people of the company are needed: this one has a user and signs in, while the
  // taxis are booked below for one who has none.
  const boss = links.find((one) => one['idUser'] && one['esAdminEmpresa'])!;
  const ready = { validated: 3, permanentTrusted: 1, banned: null, deleted: null, idLang: 1 };
  // Must be written before the sign-in below, which names "empresa" as the client.
  await backend.putRows('users', { idreg: boss['idUser'], ...ready, email: 'empresa@quendra.test' });
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    driver: 'conductor',
    client: 'empresa',
  });
  const [office, driver] = (['office', 'driver'] as const).map((name) => people.of(name));
  await goOnDuty(driver);
  // Counts the non-empty parts between the # signs: "a##b" gives 2, and a missing value gives 0,
  // because the empty string is filtered out.
  const count = String(company['trazabilidad'] ?? '')
    .split('#')
    .filter(Boolean).length;
  // As many references are given as the company has parts, two at most: with one part only "412"
  // is filled in, with none nothing is.
  const id = await book(office, backend, links.find((one) => !one['idUser'])!.idreg, {
    ...{ vehicles: 2, to: 'aeropuerto de barcelona', point: 'T1, salidas' },
    references: ['412', '7'].slice(0, count),
  });
  await people.open(id);
  const to = 'T1, salidas, Aeropuerto de Barcelona (BCN)';
  await people.after('Confirmado', () => press(office, 1, 'Confirmar'));
  await people.after('Confirmado', () => press(office, 2, 'Confirmar'));
  await people.after('Asignado', () => assign(office, 1, 'Conrad'), { to });
  await people.after('Asignado', () => assign(office, 2));
  await people.after('Aceptado', () => press(driver, 1, 'Aceptar'));
  await press(office, 2, 'Aceptar');
  await people.after('En curso', () => begin(driver, 1));
  await people.after('En curso', () => begin(office, 2));
  // One taxi has finished and the other is still driving, so the trip stays "En curso". Only the
  // second one's end makes it "Realizado".
  await people.after('En curso', () => press(driver, 1, 'Finalizar'));
  await people.after('Realizado', () => press(office, 2, 'Finalizar'));
  // The driver bills it, too, and is a moment too late.
  let isBilled = () => {};
  // The function given to a Promise runs at once, so isBilled is already the real resolve when the
  // handler below is set up.
  const billed = new Promise<void>((resolve) => (isBilled = resolve));
  // Holds back the driver's request alone, as the route belongs to that page, and has to be in
  // place before the driver clicks. The office's request passes freely, which fixes who comes
  // first.
  await driver.route('**/facturas.facturarServicio*', async (route) => {
    await billed;
    await route.fallback();
  });
  await action(driver, 'facturas_facturarServicio');
  await action(office, 'facturas_facturarServicio');
  await office.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  // Let go only after the office has confirmed its own alert. Any sooner, the driver's request
  // might win and the refusal would show up on the other page.
  isBilled();
  await expect(driver.locator('ion-alert')).toContainText('Este servicio ya está facturado');
  const lines = await backend.rows<Row>('detallesFactura');
  for (const { idDetalleFactura } of (await vehiclesOf(backend, id)) as (Vehicle & Row)[]) {
    // Each vehicle points to an invoice line of its own. If one is missing, line is undefined and
    // the checks below fail: undefined isn't truthy, and Number(undefined) is NaN, which is not
    // above 0.
    const line = lines.find(({ idreg }) => idreg === idDetalleFactura);
    expect(line?.['idFactura']).toBeTruthy();
    expect(Number(line?.['importeUnitario'])).toBeGreaterThan(0);
  }
  people.inTime();
});

test('a trip that its fleets let go is always the one’s who took it', async ({ browser, backend }) => {
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    other: await officeOf(backend, 2),
    third: await officeOf(backend, 3),
    client: 'cliente',
  });
  const [office, other, third] = (['office', 'other', 'third'] as const).map((name) => people.of(name));
  const id = await book(office, backend, 1, { to: 'farmacia palamos' });
  // Opened only for those named. The other offices get the trip later, each after it has been
  // released to them.
  await people.open(id, 'office', 'client');
  await people.after('Confirmado', () => press(office, 1, 'Confirmar'));
  await press(office, 1, 'Liberar');
  await yes(office);
  await expect(other.locator('ion-toast')).toContainText(`liberada nº: ${id}`);
  await people.open(id, 'other');
  const actions = (page: Page) => vehicle(page, 1).locator('.trip-action');
  // No buttons left means that the office can still see the vehicle but no longer act on it.
  await expect(actions(office)).toHaveCount(0);
  await people.after('Confirmado', () => press(other, 1, 'Confirmar'));
  // Whoever let it go reads who has it.
  await expect(vehicle(office, 1)).toContainText('Taxis Palafrugell');

  // That fleet hands it on to a third one, which drives it.
  await press(other, 1, 'Liberar');
  await yes(other);
  // It has heard of the first time, too: by now both may be counted on one card.
  const news = third.getByText(new RegExp(`liberada nº: ${id}|Notificaciones recibidas`));
  await expect(news.first()).toBeVisible();
  await people.open(id, 'third');
  await people.after('Confirmado', () => press(third, 1, 'Confirmar'));
  await people.after('Asignado', () => assign(third, 1));
  await people.after('Aceptado', () => press(third, 1, 'Aceptar'));
  // Checked again once the third fleet has worked on the trip, since a change of state could bring
  // buttons back to those who gave it away.
  for (const page of [office, other]) await expect(actions(page)).toHaveCount(0);
  people.inTime();
});

test('of two taxis one goes to whichever fleet takes it, and each office has its own', async ({
  browser,
  backend,
}) => {
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    quick: await officeOf(backend, 2),
    late: await officeOf(backend, 3),
  });
  const [office, quick, late] = (['office', 'quick', 'late'] as const).map((name) => people.of(name));
  const id = await book(office, backend, 1, { to: 'farmacia palamos', vehicles: 2 });
  await people.open(id, 'office');
  for (const number of [1, 2]) await press(office, number, 'Confirmar');
  await press(office, 2, 'Derivar');
  const fleets = office.locator('ion-modal app-flotas-list');
  // Never to oneself.
  await expect(fleets.locator('.list-row')).toHaveCount(2);
  // The list takes several choices, so both fleets are ticked before accepting, and whichever
  // confirms first gets the taxi.
  for (const name of ['Palafrugell', 'Feliu']) await fleets.locator('.list-row', { hasText: name }).click();
  await fleets.locator('#acceptMultiSelect').click();
  await expect(fleets).toHaveCount(0);
  await people.open(id, 'quick', 'late');
  const actions = (page: Page, number: number) => vehicle(page, number).locator('.trip-action');
  // The late office must have the offer on its screen before the quick one takes it. Otherwise it
  // would never see the taxi go, and no alert would come.
  await expect(actions(late, 2).getByText('Confirmar')).toBeVisible();
  await press(quick, 2, 'Confirmar');

  // Whoever looks at it while another one takes it is told, and finds it no more.
  await expect(late.locator('ion-alert')).toBeVisible();
  await late.locator('ion-alert button').last().click();
  await expect(trip(late)).toHaveCount(0);
  await expect(vehicle(office, 2)).toContainText('Taxis Palafrugell');
  // Each row holds a page, the number of the vehicle it may work on and the number of the one it
  // may not.
  for (const [page, own, other] of [
    [office, 1, 2],
    [quick, 2, 1],
  ] as const) {
    await expect(actions(page, own).getByText('Asignar')).toBeVisible();
    await expect(actions(page, other)).toHaveCount(0);
  }
  // Cancelling concerns the whole trip and stays with the office that booked it. The fleet that
  // took one taxi only sees the result.
  await expect(trip(quick).locator('#servicios_cancelar')).toHaveCount(0);
  await action(office, 'servicios_cancelar');
  await yes(office);
  await expect(trip(quick)).toContainText('Cancelado');
});

test('a quote is asked for, made, refused, made again, and the trip is booked at its price', async ({
  browser,
  backend,
}) => {
  const people = await People.signIn(browser, backend, { office: 'flota', client: 'cliente' });
  const [office, client] = (['office', 'client'] as const).map((name) => people.of(name));
  const id = await book(office, backend, 1, { to: 'ayuntamiento girona', price: 'Pedir presupuesto' });
  await people.open(id);
  const price = async () => {
    await trip(office).locator('.amount').click();
    await enterAmount(office, '80');
  };
  // Setting the amount leaves the trip pending. It is the basis for the quote, which still has to
  // be made and issued.
  await people.after('Pendiente', price, { prices: ['80,00 €'] });
  const quote = client.locator('app-presupuesto-detail');
  // One full round: the office makes the quote, issues it, and the client answers. It begins by
  // expecting "Pendiente", so the second round also shows that a refusal leaves the trip pending.
  const offer = async (answer: string) => {
    await people.after('Pendiente', () => action(office, 'servicios_presupuestar'));
    await people.after('Presupuesto pendiente de aceptar', () => action(office, 'presupuestos_emitir'));
    await action(client, 'presupuestos_verPresupuesto');
    await quote.getByRole('button', { name: answer }).click();
    await expect(quote).toHaveCount(0);
  };
  await offer('Rechazar');
  // Nobody drives for a price that was refused: there is another quote to be made.
  await expect(trip(office).locator('#servicios_presupuestar')).toBeVisible();
  await expect(vehicle(office, 1).getByRole('button', { name: 'Confirmar' })).toHaveCount(0);
  await offer('Aceptar');
  // The client's yes is enough to confirm the trip: the office presses nothing, so the action is
  // empty.
  await people.after('Confirmado', () => Promise.resolve(), { prices: ['80,00 €'] });
  people.inTime();
});

test('who cancels in time pays nothing, and later a part', async ({ browser, backend }) => {
  await letHail(backend);
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    client: 'cliente',
    driver: 'conductor',
  });
  const [office, client] = (['office', 'client'] as const).map((name) => people.of(name));
  const closed = { to: 'farmacia palamos', price: 'Precio cerrado' };
  // Thirty days ahead is well in time, so cancelling brings the price down to 0,00.
  await people.open(await book(office, backend, 1, { ...closed, days: 30 }), 'office', 'client');
  const cancel = async () => {
    await action(client, 'servicios_cancelar');
    await yes(client);
  };
  await people.after('Cancelado', cancel, { prices: ['0,00 €'] });

  const late = await book(office, backend, 1, closed);
  // The Swedish format writes the date as year-month-day and then the time, for instance
  // "2030-05-01 18:30:00", of which 16 characters are kept, up to the minutes. Naming the time
  // zone keeps the result independent of the machine's own.
  const soon = new Date(Date.now() + 20 * 60_000).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' });
  await backend.putRows('servicios', { idreg: late, recogida: soon.slice(0, 16) });
  const [{ idreg }] = await vehiclesOf(backend, late);
  // With a price of 20 on the only vehicle, the 10,00 expected below is half of it.
  await backend.putRows('prestaciones', { idreg, importe: 20 });
  // Opened only after the hour and the price have been changed in the backend, so that the pages
  // load the trip as it is to be cancelled.
  await people.open(late, 'office', 'client');
  // This close to the pick-up the office gets a window of its own for cancelling, not the plain
  // yes-or-no question.
  const cancelLate = async () => {
    await action(office, 'servicios_cancelar');
    await office.locator('app-cancelar-servicio').getByRole('button', { name: 'Cancelar' }).click();
  };
  await people.after('Cancelado admin', cancelLate, { prices: ['10,00 €'] });
  people.inTime();

  // Whoever thinks of driving a trip reads why it is gone.
  const known = await backend.rows<Row>('servicios');
  await goTo(client, '/home');
  await client.locator('#solicitar').click();
  await people.open(await newestTrip(backend, known), 'client', 'driver');
  await cancel();
  await expect(people.of('driver').locator('ion-alert')).toContainText('Servicio cancelado');
});

test('a driver drops out on the way, and the client sees who comes instead', async ({ browser, backend }) => {
  await letHail(backend);
  const people = await People.signIn(browser, backend, {
    office: 'flota',
    driver: 'conductor',
    client: 'cliente',
  });
  const [office, driver, client] = (['office', 'driver', 'client'] as const).map((name) => people.of(name));
  await goOnDuty(driver);
  const known = await backend.rows<Row>('servicios');
  await client.locator('#solicitar').click();
  const id = await newestTrip(backend, known);
  await people.open(id);
  await people.after('Confirmado', () => press(office, 1, 'Confirmar'));
  await people.after('Asignado', () => assign(office, 1, 'Conrad'));
  await people.after('Aceptado', () => press(driver, 1, 'Aceptar'));
  await people.after('Llegando', () => press(driver, 1, 'Llegando'));
  const map = client.locator('app-servicio-tracking');
  const drivers = await backend.rows<Row>('proveedores');
  const conrad = drivers.find(({ alias }) => String(alias).startsWith('Conrad'))!;
  const place = { lat: 41.78, lng: 3.03 };
  // The map can follow a driver only when it has a position, so the button becomes usable after
  // this.
  await backend.driver(conrad.idreg, { location: place });
  await expect(map.locator('#followConductorButton')).toBeEnabled();

  const [before] = await vehiclesOf(backend, id);
  // Assigning again takes the trip back from "Llegando" to "Asignado", and the new driver has to
  // accept and set out anew.
  await people.after('Asignado', () => assign(office, 1));
  const [after] = await vehiclesOf(backend, id);
  // No name was given, so the first in the list was taken. This makes sure that it is not the same
  // driver again.
  expect(after['idProveedor']).not.toBe(before['idProveedor']);
  // Nobody looks out for the first taxi any more, and its driver is free for others.
  await expect(map).toContainText('Buscando al conductor');
  // Read again, because the rows fetched earlier still show the driver as he was before the
  // change.
  const free = (await backend.rows<Row>('proveedores')).find(({ idreg }) => idreg === conrad.idreg);
  expect(free?.['disponible']).toBe(1);
  await people.after('Aceptado', () => press(office, 1, 'Aceptar'));
  await people.after('Llegando', () => press(office, 1, 'Llegando'));
  // The place is the same but the driver is the new one: the button has to come back for him, not
  // for the first.
  await backend.driver(Number(after['idProveedor']), { location: place });
  await expect(map.locator('#followConductorButton')).toBeEnabled();

  // Nobody looks out for a taxi that was called off.
  const cancel = async () => {
    await action(office, 'servicios_cancelar');
    await yes(office);
  };
  await people.after('Cancelado admin', cancel);
  await expect(map).toHaveCount(0);
  await expect(client.locator('ion-toast', { hasText: 'Servicio cancelado' })).toBeVisible();
  people.inTime();
});

test('a client who is paying by app hears that the driver has been paid', async ({ browser, backend }) => {
  const id = await twoVehicles(backend, 8);
  const people = await People.signIn(browser, backend, { office: 'flota', client: 'cliente' });
  const [office, client] = (['office', 'client'] as const).map((name) => people.of(name));
  await people.open(id);
  await action(client, 'servicios_pagar');
  const payment = client.locator('app-pagar-servicio');
  // Both vehicles are still to be paid, 40,00 together. Once one has been settled in cash, the
  // 20,00 of the other remain.
  await expect(payment).toContainText('40,00');
  await press(office, 1, 'Efectivo');
  await yes(office);
  await client.locator('ion-alert', { hasText: 'interrumpido' }).getByRole('button').click();
  await expect(payment).toHaveCount(0);
  // What is left can still be paid.
  await action(client, 'servicios_pagar');
  await expect(payment).toContainText('20,00');
});
