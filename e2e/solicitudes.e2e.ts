/*
 * Checks quick requests from the button to what the back-end receives, where the users of that
 * screen land after signing in, and how a booked flight is shown. The tests compare the page with
 * the requests that were sent and with rows that they change themselves. Counts are taken relative
 * to what the list held before, and the number printed in a row serves as the id of its service.
 */
import { expect, goTo, signIn, test } from './harness';
import { answer, trip, twoVehicles, vehiclesOf } from './trips';

test('a taxi with two touches, and the last one called off alone', async ({ page, backend }) => {
  await signIn(page, 'secretaria');
  // Whoever works with quick requests begins there.
  await page.waitForURL('**/solicitudesRapidas');
  const screen = page.locator('app-solicitudes-rapidas');
  const rows = screen.locator('.list-row');
  const badge = screen.locator('#cancelarButton b');
  await expect(screen.locator('#taxiYaButton')).toBeEnabled();
  // Taken only once the button is enabled. The checks below add to this count, so requests that
  // were there already do no harm.
  const before = await rows.count();

  await screen.locator('#taxiYaButton').click();
  await page.locator('app-suplementos textarea').fill('En la puerta de atrás');
  await page.locator('#submitSuplementosButton').click();
  await expect(rows).toHaveCount(before + 1);
  await screen.locator('#UBICACION_AEROPUERTO').click();
  await page.locator('app-infraestructuras-list .list-row').first().click();
  await page.locator('#submitSuplementosButton').click();
  await expect(rows).toHaveCount(before + 2);

  // The two bodies are told apart by nothing but the order in which they were posted: first the
  // request without a destination, then the one to the airport.
  const [withoutPlace, toAirport] = (await backend.requests('servicio'))
    .filter(({ method }) => method === 'POST')
    .map(({ body }) => body as Record<string, unknown>);
  // `toMatchObject` compares just the fields named here, so the body may hold more. The note may
  // likewise have other text around it.
  expect(withoutPlace).toMatchObject({
    tipo: 2,
    recogidaSeleccion: 2,
    recogidaObservaciones: expect.stringContaining('En la puerta de atrás'),
    prestaciones: [{ cargoPasajero: true, tipoPasajero: 1 }],
  });
  expect(toAirport).toMatchObject({ tipo: 2, destinoSeleccion: 3, destinoIdUbicacion: expect.any(Number) });

  const numbers = await rows.locator('.row-number').allInnerTexts();
  const count = Number(await badge.innerText());
  // What it costs to call it off is more than the list knows.
  const idServicio = Math.max(...numbers.map(Number));
  const [taxi] = await vehiclesOf(backend, idServicio);
  await backend.putRows('prestaciones', { idreg: taxi.idreg, tipoImporte: 1, importe: 20 });
  // A refusal is told and takes nothing away.
  const body = { http_code: 409, api_code: 409, message: 'El taxi ya está en la puerta.' };
  // The refusal holds for one request. The second attempt below therefore reaches the back-end
  // itself and succeeds.
  await backend.answer({ method: 'PUT', path: 'servicios.cancelar', status: 409, body, times: 1 });
  await screen.locator('#cancelarButton').click();
  await expect(page.locator('ion-alert')).toContainText('Aeropuerto');
  await expect(page.locator('ion-alert')).toContainText('20,00');
  await answer(page, 'Si');
  await expect(page.locator('ion-alert')).toContainText(body.message);
  await page.locator('ion-alert button').click();
  // The badge must still show the old count here. It goes down by one only after the attempt that
  // was accepted.
  await expect(badge).toHaveText(String(count));

  await screen.locator('#cancelarButton').click();
  await answer(page, 'Si');
  await expect(badge).toHaveText(String(count - 1));
  // Filtering keeps the order, so the comparison also fails if the remaining rows change places.
  const left = numbers.filter((one) => Number(one) !== idServicio);
  expect(await rows.locator('.row-number').allInnerTexts()).toEqual(left);
});

test('on a telephone the supplements of a request leave its buttons in reach', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 800 });
  await signIn(page, 'secretaria');
  const rows = page.locator('app-solicitudes-rapidas .list-row');
  await page.locator('#taxiYaButton').click();
  // The click is itself the check: Playwright clicks only what it can scroll into view and what
  // nothing else covers.
  await page.locator('#submitSuplementosButton').click();
  await expect(rows).toHaveCount(1);
});

test('whoever lives on quick requests begins there once, and stays where they have gone', async ({
  page,
}) => {
  const QUICK = '**/solicitudesRapidas';
  await signIn(page, 'secretaria');
  await page.waitForURL(QUICK);
  await goTo(page, '/home');
  const home = page.locator('app-home');
  await expect(home).toBeVisible();
  // A redirect that comes late needs time to show itself. Without the pause the address would be
  // right at once and the check would prove nothing.
  await page.waitForTimeout(1500);
  await expect(page).toHaveURL(/home$/);
  // A restart begins anew, however late the dashboard comes.
  await page.reload();
  await page.waitForURL(QUICK);
  // Who asks for another page stays there.
  await goTo(page, '/mi-perfil');
  await page.reload();
  await expect(page.locator('app-mi-perfil')).toBeVisible();
  await page.waitForTimeout(1500);
  await expect(page).toHaveURL(/mi-perfil$/);
});

test('a flight is shown with what is expected now; an unknown one says so', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 3);
  // Written in small letters and with a space on purpose: the button has to turn it into "ZV" and
  // "2418" for the address.
  await backend.putRows('servicios', { idreg: id, recogidaTrackingNum: 'zv 2418' });
  await signIn(page);
  await goTo(page, `/servicio/${id}`);
  // Waiting starts before the click, because the new page could otherwise open before anybody
  // listens. The promise is awaited only afterwards.
  const opens = page.context().waitForEvent('page');
  await trip(page).getByRole('button', { name: 'Vuelo' }).click();
  const site = await opens;
  await expect(site.locator('h1')).toHaveText('ZV 2418');
  expect(site.url()).toMatch(/v2\/flight-details\/ZV\/2418\?year=\d{4}&month=\d{1,2}&date=\d{1,2}$/);
  await site.close();

  await goTo(page, '/info-vuelos/recogida/ZV2418/2027-01-02');
  const flight = page.locator('app-info-vuelos article');
  await expect(flight).toContainText('ZV2418');
  await expect(flight.locator('section').last()).toContainText('GRO');
  // The same address with another flight number, for which there is no information, has to lead to
  // a message.
  await goTo(page, '/info-vuelos/recogida/ZV2400/2027-01-02');
  await expect(page.locator('ion-alert')).toContainText('No hay Información para este número de vuelo');
});
