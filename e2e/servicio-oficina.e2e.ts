/*
 * Takes one trip with two vehicles through what the office, a driver and a client do with it, and
 * checks both the page and the backend's rows. A test seeds the trip, opens it as one of the
 * users, acts through buttons and dialogs, and polls the backend until the change has been stored.
 * Direct writes with putRows stand for what others do meanwhile, so their place between two clicks
 * matters. Tests with two parties open a second console next to the first.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { answer, press, type Row, trip, twoVehicles, vehicle, type Vehicle, vehiclesOf } from './trips';

/**
 * Presses yes whatever the question is, so where its wording matters the caller has to check that
 * first.
 */
const yes = (page: Page) => page.locator('#AlertButtonYes').click();
const menu = (page: Page, name: string) =>
  trip(page).locator('side-menu aside').getByText(name, { exact: true }).click();
/**
 * Index 0 here is the vehicle that the page helpers call 1.
 */
const first = async (backend: Backend, id: number) => (await vehiclesOf(backend, id))[0];
const tripRow = async (backend: Backend, id: number) =>
  (await backend.rows<Row>('servicios')).find(({ idreg }) => idreg === id)!;

/**
 * Returns once a vehicle has been drawn, so that callers can press its buttons at once.
 */
async function open(page: Page, id: number, who = 'super'): Promise<void> {
  await signIn(page, who);
  await goTo(page, `/servicio/${id}`);
  await expect(trip(page).locator('trip-vehicle').first()).toBeVisible();
}

test('what a vehicle costs, and how and by whom it was paid, can be put right', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 8, { cargoPasajero: 1 });
  await open(page, id);
  // Gives back a poll without its matcher: now('importe').toBe(31.5) reads the vehicle again until
  // the amount is 31.5 or the time is up.
  const now = (field: keyof Vehicle) => expect.poll(async () => (await first(backend, id))[field]);

  await vehicle(page, 1).locator('.amount').click();
  const amount = page.locator('app-importe-prestacion');
  // The field takes a decimal comma: "31,5" is stored as the number 31.5 and shown as "31,50".
  await amount.locator('.numeric-field input').fill('31,5');
  await page.keyboard.press('Enter');
  await now('importe').toBe(31.5);
  await expect(vehicle(page, 1).locator('.amount')).toContainText('31,50');

  await press(page, 1, 'Suplementos');
  await page.locator('app-suplementos').getByText('Silla infantil').click();
  await page.locator('#submitSuplementosButton').click();
  await expect(vehicle(page, 1).locator('.chips').getByTitle('Silla infantil')).toBeVisible();

  // A gateway still holds the payment.
  const { idreg } = await first(backend, id);
  // Makes the vehicle unpaid, so that the wait for pagada to become 1 further down proves the
  // forced payment.
  await backend.putRows('prestaciones', { idreg, pagada: 0 });
  const held = { api_code: 4402, message: 'La pasarela retiene este pago. ¿Forzarlo?' };
  // Refuses the first payment only. The second attempt has to reach the backend for the row to
  // change.
  await backend.answer({
    method: 'PUT',
    path: '/api/servicios.payment.tpv',
    status: 400,
    body: held,
    times: 1,
  });
  await press(page, 1, 'TPV');
  // The first yes sends the payment. Its refusal comes back as a question with the server's
  // message, and the second yes repeats the request with forzarPago, which travels in the query
  // and is therefore the text '1'.
  await yes(page);
  await expect(page.locator('ion-alert')).toContainText(held.message);
  await yes(page);
  await now('pagada').toBe(1);
  expect((await backend.requests('servicios.payment.tpv')).at(-1)?.query).toMatchObject({ forzarPago: '1' });

  await vehicle(page, 1).getByRole('button', { name: 'Métodos de pago' }).click();
  await yes(page);
  await page.locator('app-forma-pago-prestacion').getByRole('button', { name: 'Efectivo' }).click();
  await now('idPayment').toBe(1);
  await now('cargoPasajero').toBeFalsy();

  await vehicle(page, 2).getByRole('button', { name: 'A cargo del pasajero' }).click();
  await yes(page);
  // Vehicle 2 on the page is index 1 in the rows.
  await expect.poll(async () => (await vehiclesOf(backend, id))[1]['cargoPasajero']).toBeFalsy();
});

test('what is typed about a vehicle is not lost by a click beside it, nor on the way back', async ({
  page,
  backend,
}) => {
  await open(page, await twoVehicles(backend, 8));
  const [amount, alert] = [page.locator('app-importe-prestacion'), page.locator('ion-alert')];
  // A point in the corner of the page, outside the window that is open.
  const beside = () => page.mouse.click(5, 5);
  const answerNo = () => alert.getByRole('button', { name: 'No', exact: true }).click();
  await vehicle(page, 1).locator('.amount').click();
  // The focus shows that the window is up and listening. Nothing has been typed yet, so the click
  // beside it closes it without a question.
  await expect(amount.locator('.numeric-field input')).toBeFocused();
  await beside();
  await expect(amount).toHaveCount(0);

  await vehicle(page, 1).locator('.amount').click();
  await amount.locator('.numeric-field input').fill('31,5');
  // Both ways of leaving have to ask first, and a no has to keep the window and what was typed.
  // The second round starts from the field as the first one left it.
  for (const leave of [beside, () => page.keyboard.press('Escape')]) {
    // A window that is still coming up hears of nothing.
    await expect(async () => {
      // Repeated until the question appears. The short timeout inside keeps one unheard attempt
      // from using up the time for the others.
      await leave();
      await expect(alert).toContainText('descartar', { timeout: 1000 });
    }).toPass();
    await answerNo();
    await expect(alert).toHaveCount(0);
    // Leaves open whether the field has meanwhile filled the amount up to "31,50".
    await expect(amount.locator('.numeric-field input')).toHaveValue(/^31,5/);
  }
  // Going back raises the question too. A yes lets the page go, and the window has to go with it.
  await page.goBack();
  await alert.getByRole('button', { name: 'Si', exact: true }).click();
  await page.waitForURL('**/home');
  await expect(amount).toHaveCount(0);
});

test('a ticket is printed, or sent to an address that can be one', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 8, { cargoPasajero: 1, pagada: 1, idPayment: 1 });
  await open(page, id);
  // Left without await on purpose: the wait has to begin before the click, or a quick download
  // would be missed.
  const arrives = page.waitForEvent('download');
  await press(page, 1, 'Imprimir ticket');
  await page.locator('ion-action-sheet').getByText('Imprimir', { exact: true }).click();
  expect((await arrives).suggestedFilename()).toMatch(/\.pdf$/);

  await press(page, 1, 'Imprimir ticket');
  await page.locator('ion-action-sheet button').nth(1).click();
  // An address without a domain is refused. After the message is closed the input is there again,
  // and the second address goes through.
  await page.locator('ion-alert input').fill('clara@');
  await answer(page, 'Enviar');
  await expect(page.locator('ion-alert').last()).toContainText('formato reconocible');
  await answer(page, 'Aceptar');
  await page.locator('ion-alert input').fill('clara@correo.test');
  await answer(page, 'Enviar');
  await expect
    .poll(async () => (await backend.requests('servicios.imprimirTicket')).at(-1)?.body)
    .toMatchObject({ email: 'clara@correo.test' });
});

test('a vehicle gets another driver, and one of two is annulled late for a part of its price', async ({
  page,
  backend,
}) => {
  // Without a driver the vehicle can be assigned, which the first step needs.
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  await open(page, id, 'flota');
  await press(page, 1, 'Asignar');
  const drivers = page.locator('ion-modal app-conductores-list');
  await drivers.locator('.list-row').first().click();
  // Any number will do, as the list decides who comes first. Null, the value before, does not
  // match.
  await expect.poll(async () => (await first(backend, id))['idProveedor']).toEqual(expect.any(Number));
  // The ending is left off, so the text may agree with either gender.
  await expect(vehicle(page, 1)).toContainText('Asignad');
  await press(page, 1, 'Desasignar');
  await expect.poll(async () => (await first(backend, id))['idProveedor']).toBeNull();

  await press(page, 1, 'Derivar');
  const fleets = page.locator('ion-modal app-flotas-list');
  // Read before the click, because the window with the list closes once the choice is accepted.
  const other = await fleets.locator('.list-row').last().innerText();
  await fleets.locator('.list-row').last().click();
  await fleets.locator('#acceptMultiSelect').click();
  await expect(vehicle(page, 1)).toContainText(other.trim());

  // Twenty minutes ahead, in Madrid time whatever zone the test machine has, which makes the
  // annulment below a late one.
  const soon = new Date(Date.now() + 20 * 60_000).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' });
  await backend.putRows('servicios', { idreg: id, recogida: soon.slice(0, 16) });
  // Leaving the trip and opening it again makes the page start from the new pick-up time.
  await goTo(page, '/home');
  await goTo(page, `/servicio/${id}`);
  await press(page, 2, 'Anular');
  const penalty = page.locator('app-anular-prestacion');
  await expect(penalty).toContainText('10,00');
  await penalty.getByRole('button', { name: 'Anular' }).click();
  await expect(vehicle(page, 2)).toContainText('Anulado');
  // The first vehicle keeps its price of 20, and the annulled one is left with 10. The rows can be
  // read without polling because the page already says "Anulado".
  expect((await vehiclesOf(backend, id)).map(({ estado, importe }) => [estado, importe])).toEqual([
    // It waits for the other fleet.
    [0, 20],
    [9, 10],
  ]);
});

test('of two dispatchers none gives both taxis of a trip to one driver, or calls off the last one unasked', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  const [one, other] = await vehiclesOf(backend, id);
  await open(page, id, 'flota');
  await press(page, 2, 'Asignar');
  const drivers = page.locator('ion-modal app-conductores-list .list-row');
  // The row's id ends in the driver's number after an underscore, so "x_12" gives 12.
  const chosen = Number((await drivers.first().getAttribute('id'))!.split('_')[1]);
  // Stands for the colleague: the driver goes to the first vehicle while the list for the second
  // is still open here and still offers him.
  await backend.putRows('prestaciones', { idreg: one.idreg, idProveedor: chosen, estado: 2 });
  // Bound to the driver's number and not to a place in the list, since first() will mean somebody
  // else after the list is asked for again. The underscore keeps "_12" from matching "_112".
  const sent = page.locator(`ion-modal app-conductores-list [id$="_${chosen}"]`);
  // This choice is out of date and must be refused, not stored.
  await sent.click();
  // Asked again, without whom a colleague has sent to the first one.
  await expect(page.locator('ion-toast')).toContainText('modificado por otro usuario');
  await expect(drivers.first()).toBeVisible();
  await expect(sent).toHaveCount(0);
  await drivers.first().click();
  const taken = async () => (await vehiclesOf(backend, id)).map(({ idProveedor }) => idProveedor);
  await expect.poll(taken).toEqual([chosen, expect.any(Number)]);
  // The matcher above would also accept the same number twice. Two different values in the set
  // prove two drivers.
  expect(new Set(await taken()).size).toBe(2);

  await press(page, 2, 'Anular');
  await expect(page.locator('ion-alert')).toContainText('anular esta prestación');
  // Comes while the question is open. It was put when the trip had two vehicles, and now a yes
  // would call off the last one.
  await backend.putRows('prestaciones', { idreg: one.idreg, estado: 9, idProveedor: null });
  // The yes belongs to a state that has passed, so the page reports the change and asks again. The
  // no then has to leave the second vehicle at state 2.
  await page.locator('#AlertButtonYes').click();
  await expect(page.locator('ion-toast').last()).toContainText('modificado por otro usuario');
  await page.locator('#AlertButtonNo').click();
  expect((await vehiclesOf(backend, id)).find(({ idreg }) => idreg === other.idreg)!.estado).toBe(2);
});

test('whose button somebody else has made needless still has the hands on the vehicle', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 2);
  await open(page, id, 'flota');
  const accept = vehicle(page, 1).getByRole('button', { name: 'Aceptar', exact: true });
  // The button must hold the focus before it disappears. Otherwise the test could not tell where
  // the focus goes.
  await accept.focus();
  // Vehicle and trip both move on from outside, and the button to accept goes with them.
  await backend.putRows('prestaciones', { idreg: (await first(backend, id)).idreg, estado: 3 });
  await backend.putRows('servicios', { idreg: id, estado: 3 });
  await expect(accept).toHaveCount(0);
  // If the focus were lost to the document, somebody working with the keyboard would have to start
  // again from the top of the page.
  await expect(vehicle(page, 1)).toBeFocused();
});

test('a question goes with its page, and Escape closes it also while something is told', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 8);
  await open(page, id, 'flota');
  const cash = vehicle(page, 1).getByRole('button', { name: 'Efectivo', exact: true });
  const question = page.locator('ion-alert');
  // Opens the question by keyboard, so that the focus has a button to return to, and waits until
  // yes is focused. Before that a key might miss the question.
  const ask = async () => {
    await cash.focus();
    await page.keyboard.press('Enter');
    await expect(question.locator('#AlertButtonYes')).toBeFocused();
  };
  const [{ idreg }] = await backend.rows<Row>('trackings');
  // Brings up a message before the question. The second one arrives while the question is open and
  // must not catch the Escape meant for it.
  await backend.driver(idreg, { redButton: true });
  await expect(page.locator('ion-toast')).toBeAttached();
  await ask();
  await backend.driver(idreg, { redButton: true });
  await expect(page.locator('ion-toast')).toHaveCount(2);
  await page.keyboard.press('Escape');
  await expect(question).toHaveCount(0);
  // Closing gives the focus back to the button that opened the question.
  await expect(cash).toBeFocused();

  await ask();
  // Leaves with the question still unanswered: it must not stay on top of the next page, and the
  // focus has to land on something visible there.
  await page.goBack();
  await expect(question).toHaveCount(0);
  await expect(page.locator('app-home button:focus')).toBeVisible();
  // Neither question got a yes, so nothing may have been paid.
  expect((await first(backend, id)).pagada).toBe(0);
});

test('kind, time, client and passenger of a trip are corrected, and a cancelled one comes back', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  // Starts from kind 2, so that the later change to 4 is seen to come from the menu.
  await backend.putRows('servicios', { idreg: id, tipo: 2 });
  await open(page, id);
  // Like now above, but for the trip's own row. The caller adds the matcher, and may put .not
  // before it.
  const trips = (field: string) => expect.poll(async () => (await tripRow(backend, id))[field]);

  await vehicle(page, 1).getByRole('button', { name: 'Otro pasajero' }).click();
  const people = page.locator('ion-modal app-personas-list');
  await people.locator('.list-row').first().click();
  await expect.poll(async () => (await first(backend, id))['tipoPasajero']).toBe(2);

  await menu(page, 'Cambiar cliente');
  const clients = page.locator('ion-modal app-clientes-selector');
  await clients.locator('ion-searchbar input').fill('hotel');
  await clients.locator('.list-row').first().click();
  await trips('idCliente').not.toBe(1);
  // The passenger chosen above belonged to the former client, so changing the client has to let go
  // of that choice.
  await expect.poll(async () => (await first(backend, id))['tipoPasajero']).not.toBe(2);

  await trip(page).locator('.route app-datetime').first().click();
  await page.locator('datetime-picker input').last().fill('23:35');
  await page.keyboard.press('Enter');
  // The leading space ties the match to the start of the time and leaves the day open.
  await trips('recogida').toContain(' 23:35');
  await expect(trip(page).locator('.route')).toContainText('23:35');

  await menu(page, 'Cambiar tipo de servicio');
  await page.locator('ion-action-sheet').getByText('Servicio de calle').click();
  await trips('tipo').toBe(4);

  await trip(page).locator('#servicios_cancelar').click();
  await yes(page);
  // The cancellation has to be stored before the menu is used, as the last step is to bring a
  // cancelled trip back to state 1.
  await trips('estado').toBe(10);
  await menu(page, 'Cambiar estado');
  await page.locator('ion-action-sheet').getByText('Confirmado').click();
  await trips('estado').toBe(1);
});

test('the office proposes other times, and the client takes one of them', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 0, { idProveedor: null, idVehiculo: null });
  await open(page, id, 'flota');
  await trip(page).locator('#servicios_enviarOfertas').click();
  const offers = page.locator('app-ofertas-list');
  await offers.locator('#createNewRowButton').click();
  const offer = page.locator('app-oferta-detail');
  await offer.locator('app-datetime').last().click();
  // Typed without a colon: "2345" is read as 23:45.
  await page.keyboard.type('2345');
  await page.keyboard.press('Enter');
  await offer.locator('#saveRowButton').click();
  await expect(offers.locator('.list-row')).toHaveCount(1);

  // A session of its own, so that the client and the office are signed in side by side.
  const home = await otherConsole(browser);
  await signIn(home, 'cliente');
  await goTo(home, `/servicio/${id}`);
  // The client's page has to be up before the offers go out, since it must learn of them while
  // open.
  await expect(trip(home).locator('trip-vehicle').first()).toBeVisible();
  await offers.locator('#enviarOfertasButton').click();
  await expect(trip(page).locator('#servicios_enviarOfertas')).toBeVisible();

  // The client is led to them, reads why the first choice is refused, and chooses again.
  await home.locator('ion-alert button').last().click();
  const choice = home.locator('app-ofertas-list');
  await choice.locator('ion-radio').first().click();
  const body = { api_code: 409, message: 'Esta oferta ya no existe.' };
  // The first acceptance fails with the server's message and the next one goes through.
  await backend.answer({ method: 'PUT', path: '/api/servicios.aceptarOferta', status: 409, body, times: 1 });
  await choice.locator('#acceptOfertaButton').click();
  await expect(home.locator('ion-alert')).toContainText(body.message);
  await answer(home, 'Aceptar');
  // The radio is not touched again: the choice has to outlive the refusal for this press to work.
  await choice.locator('#acceptOfertaButton').click();
  await expect.poll(async () => (await tripRow(backend, id))['estado']).toBe(1);
  // Nobody touched the office's page since the offers were sent, so the new state must have
  // reached it by itself.
  await expect(trip(page)).toContainText('Confirmado');
});

test('a driver takes what is free, drives it and is rated; a collaborator sees no more than is his', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  await open(page, id, 'conductor');
  await press(page, 1, 'Asignar');
  await yes(page);
  // The mark shows that the vehicle is now the driver's own. The buttons pressed next depend on
  // that.
  await expect(vehicle(page, 1)).toHaveClass(/mine/);
  // The order is that of the ride, and each press needs the state left by the one before. Starting
  // it asks for a yes, waiting and finishing do not.
  await press(page, 1, 'Esperando');
  await press(page, 1, 'Iniciar');
  await yes(page);
  await press(page, 1, 'Finalizar');
  // The client signs in only after the ride is stored as finished, because rating needs a finished
  // ride.
  await expect.poll(async () => (await first(backend, id)).estado).toBe(8);

  const home = await otherConsole(browser);
  await signIn(home, 'cliente');
  await goTo(home, `/servicio/${id}`);
  await press(home, 1, 'Valorar');
  await home.locator('#servicios_valorar_conductor_4').click();
  await home.locator('#submitValoracionButton').click();
  await expect.poll(async () => (await first(backend, id))['valoracionConductor']).toBe(4);
});

test('a finished ride whose destination is filled in later costs what it did, and its driver stays free', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 8);
  const drivers = await backend.rows<Row>('proveedores');
  // The ride is given to the driver with idUser 6, whose row is compared again at the end.
  const { idreg: idProveedor } = drivers.find(({ idUser }) => idUser === 6)!;
  const [{ idreg }] = await vehiclesOf(backend, id);
  await backend.putRows('prestaciones', { idreg, idProveedor });
  // Without a destination the trip offers the line that asks for the address.
  await backend.putRows('servicios', { idreg: id, tipo: 4, destinoIdUbicacion: null });
  // Written before and compared after with the same object: filling in an address on a finished
  // ride must not mark its driver as busy.
  const isFree = { disponible: 1, fueraServicio: 0 };
  await backend.putRows('proveedores', { idreg: idProveedor, ...isFree });
  await signIn(page, 'conductor');
  await goTo(page, `/servicio/${id}`);
  await trip(page).getByText('Indique la dirección').click();
  const booking = page.locator('app-reservar');
  await booking.locator('app-search-address input').fill('Carrer Major');
  // The arrow key needs a suggestion to move to, so the list has to be there first.
  await expect(booking.locator('place-list button').first()).toContainText('Major');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await booking.locator('#iniciar').click();
  await expect(booking).toHaveCount(0);
  await expect(trip(page)).toContainText('Carrer Major');
  // The window is gone and the trip shows the address, so the change has been stored, and both
  // prices must still be 20.
  expect((await vehiclesOf(backend, id)).map(({ importe }) => importe)).toEqual([20, 20]);
  const driver = (await backend.rows<Row>('proveedores')).find((one) => one.idreg === idProveedor);
  expect(driver).toMatchObject(isFree);
});

test('whoever fills in where a ride goes is not held up by its payment', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 7);
  // Takes the destination away, so that the one found at the end can only come from this test.
  await backend.putRows('servicios', { idreg: id, destinoIdUbicacion: null });
  await signIn(page);
  await goTo(page, `/reservar/${id}?editDestino=true`);
  const booking = page.locator('app-reservar');
  await booking.locator('app-search-address input').fill('Carrer Major');
  await expect(booking.locator('place-list button').first()).toContainText('Major');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await booking.locator('#nextSlideToConfirmar').click();
  await expect(booking.locator('.prices')).toHaveCount(2);
  // The other way costs something else, and the driver has been paid for this one.
  const [{ idreg }] = await vehiclesOf(backend, id);
  // The ride ends and is paid while the new price is still on offer. From here on the amount is
  // settled and may not follow the new route.
  await backend.putRows('prestaciones', { idreg, estado: 8, pagada: 1, idPayment: 1 });
  await answer(page, 'Aceptar');
  // One price instead of two shows that the page has taken in the payment. Saving now changes the
  // destination alone.
  await expect(booking.locator('.prices')).toHaveCount(1);
  await booking.locator('#saveRowButton').click();
  await expect(booking).toHaveCount(0);
  // The paid vehicle keeps its 20, although the address is stored.
  expect((await vehiclesOf(backend, id))[0].importe).toBe(20);
  expect(
    (await backend.rows<Row>('servicios')).find((one) => one.idreg === id)!['destinoIdUbicacion'],
  ).toBeTruthy();
});

test('a street ride that the office ends has gone to where its taxi is', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 7);
  await backend.putRows('servicios', { idreg: id, tipo: 4, destinoIdUbicacion: null });
  const { idProveedor } = await first(backend, id);
  const location = { lat: 41.85, lng: 3.12 };
  // The taxi's position has to be known before the ride is ended, since the ride has no
  // destination and takes that position for it.
  await backend.driver(Number(idProveedor), { location });
  await open(page, id, 'flota');
  await press(page, 1, 'Finalizar');
  await expect.poll(async () => (await first(backend, id)).estado).toBe(8);
  // Reads the first request for an address. Had none been sent, asked would be undefined and the
  // next line would fail.
  const [asked] = await backend.requests('maps.geocodeCoordinates');
  expect(asked.body).toMatchObject({ location });
});
