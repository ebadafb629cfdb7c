/*
 * Follows single drivers through the fleet screen, from their row in the list to their window on
 * the map, and checks that both keep up with the back-end. The drivers are picked out of the
 * back-end's own rows when a test starts, and `idreg` ties together the driver, the tracking and
 * the row on the page. A test then changes rows, moves a driver or cuts the channel through
 * `backend`, and waits until the page shows it. Names and telephone numbers that are expected come
 * from the same rows.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

/**
 * Only `idreg` has a known type. The other columns are `unknown`, so a value has to be converted
 * or compared before it is used as a number or a text.
 */
interface Row {
  idreg: number;
  [column: string]: unknown;
}

const fleet = (page: Page) => page.locator('app-situacion-flota-page');
const list = (page: Page) => fleet(page).locator('app-situacion-flota-list');
/**
 * The id is built from `idreg` and not from the name, so the locator goes on pointing at the same
 * driver when the alias changes, as it does in the outage test.
 */
const rowOf = (page: Page, { idreg }: Row) => list(page).locator(`#situacionFlota_${idreg}`);
const driverWindow = (page: Page) => fleet(page).locator('driver-window button');

/** Somebody of the sample admin's fleet who is free and has been seen. */
async function freeDriver(backend: Backend): Promise<Row & { alias: string }> {
  const [drivers, companies] = [await backend.rows<Row>('proveedores'), await backend.rows<Row>('empresas')];
  // A device in the taxi may say that it is taken.
  const trackings = (await backend.rows<Row>('trackings')).filter((one) => !one['dispositivoConectado']);
  // Trackings and drivers share `idreg`, so a driver counts as seen when this set holds their own
  // number.
  const seen = new Set(trackings.map(({ idreg }) => idreg));
  const own = new Set(companies.filter(({ idFlota }) => idFlota === 1).map(({ idreg }) => idreg));
  // `idEmpresa` is converted because a set compares without conversion: the text "4" would not be
  // found among numbers. When no driver passes, `found` is undefined in spite of the cast, and the
  // test stops at the first property that it reads.
  const found = drivers.find(
    ({ idreg, idEmpresa, idVehiculo, fueraServicio, disponible }) =>
      seen.has(idreg) && own.has(Number(idEmpresa)) && idVehiculo && !fueraServicio && disponible === 1,
  );
  return found as Row & { alias: string };
}

async function standOf(backend: Backend, name: string) {
  const stand = (await backend.rows<Row>('zonas')).find(({ descripcion }) => descripcion === name);
  // The longitude comes first in the text and the latitude second: "3.11 41.85" gives lng 3.11 and
  // lat 41.85. Only digits and dots are matched, so this holds for positive coordinates. An
  // unknown stand leaves no match, and the destructuring throws.
  const [lng, lat] = String(stand?.['labelPoint']).match(/[\d.]+/g)!;
  return { lat: Number(lat), lng: Number(lng) };
}

test('a driver comes to a stand, calls for help, and is shown on the map and found in the list again', async ({
  page,
  backend,
}) => {
  const driver = await freeDriver(backend);
  await signIn(page, 'flota');
  await goTo(page, '/situacion-flota');
  await expect(page).toHaveURL(/\/situacion-flota\/map$/);
  await fleet(page).locator('#showListButton').click();
  const search = list(page).locator('ion-searchbar input');
  // The first word of the alias stays in the search field while the map is open, and is looked for
  // there again at the end of the test.
  await search.fill(driver.alias.split(' ')[0]);
  const row = rowOf(page, driver);
  await backend.driver(driver.idreg, { location: await standOf(backend, 'Parada Port') });
  await backend.emit('redButtonAlertChanged', [{ idProveedor: driver.idreg, active: true }]);
  await expect(row).toContainText('Parada Port');
  await expect(row.getByRole('img', { name: 'Botó vermell premut' })).toBeVisible();

  await row.click();
  await expect(page).toHaveURL(/\/situacion-flota\/map$/);
  await expect(driverWindow(page)).toContainText(driver.alias);
  await expect(driverWindow(page).getByRole('img', { name: 'Botó vermell premut' })).toBeVisible();
  // The place on the page is kept before the driver moves. The window has to follow them to the
  // other stand, and as that takes a moment, the horizontal position is polled until it differs.
  const before = await driverWindow(page).boundingBox();
  await backend.driver(driver.idreg, { location: await standOf(backend, 'Parada Hospital') });
  await expect.poll(async () => (await driverWindow(page).boundingBox())?.x).not.toBe(before?.x);
  // Also under a pointer that rests while the map moves.
  await expect(driverWindow(page)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(driverWindow(page)).toBeHidden();
  // Nothing is clicked between the two keys. Enter can bring the list back only if closing the
  // window left the focus on something that opens it.
  await page.keyboard.press('Enter');
  await expect(search).toHaveValue(driver.alias.split(' ')[0]);
  await expect(row).toBeFocused();
  await expect(row).toContainText('Parada Hospital');
});

test('after an outage the fleet is true again by itself, and says meanwhile since when it is not', async ({
  page,
  backend,
}) => {
  const driver = await freeDriver(backend);
  await signIn(page, 'flota');
  await goTo(page, '/situacion-flota/list');
  const row = rowOf(page, driver);
  await expect(row.getByRole('img', { name: /disponible$/ })).toBeVisible();
  const notice = list(page).locator('connection-strip');
  await expect(notice).toBeEmpty();
  // An order that only the screen knows is never asked of the back-end.
  await list(page).getByRole('button', { name: 'Minutos en la parada' }).click();

  await backend.channel(false);
  await expect(notice).toContainText('No conectado');
  await expect(notice).toContainText('Última conexión');
  // The row changes while the channel is down, so the new name has to be fetched once the channel
  // is back. One search is answered with 500 on top of that, which the page must get over without
  // anybody's help.
  await backend.putRows('proveedores', { idreg: driver.idreg, disponible: 3, alias: 'Garbí 14' });
  await backend.answer({ method: 'POST', path: 'search/situacionFlota', status: 500, times: 1 });
  await backend.channel(true);
  await expect(row).toContainText('Garbí 14');
  await expect(row.getByRole('img', { name: /ocupado$/ })).toBeVisible();
  await expect(notice).toBeEmpty();

  await backend.putRows('trackings', { idreg: driver.idreg, lat: null, lng: null });
  // The event carries the user's number and not the driver's `idreg`. The coordinates are set to
  // null first, so that whatever the page reads after the event already lacks a place.
  await backend.emit('conductorDisconnected', [driver['idUser']]);
  await expect(row.locator('[style*="no-geo"]')).toBeVisible();
});

test('who has never been seen anywhere can be called from the map', async ({ page, backend }) => {
  // Unlike in `freeDriver`, trackings with a connected device count here too, because this driver
  // must have no tracking at all.
  const seen = new Set((await backend.rows<Row>('trackings')).map(({ idreg }) => idreg));
  const lost = (await backend.rows<Row>('proveedores')).find(
    ({ idreg, idVehiculo, esConductor }) => !seen.has(idreg) && idVehiculo && esConductor,
  )!;
  await signIn(page);
  await goTo(page, '/situacion-flota/list');
  await fleet(page).locator('#fueraServicioButton').click();
  await rowOf(page, lost).click();
  // The telephone number stands with the user and not with the driver, so it is looked up through
  // `idUser`.
  const { telefono } = (await backend.rows<Row>('users')).find(({ idreg }) => idreg === lost['idUser'])!;
  await expect(driverWindow(page)).toContainText(`${telefono} No se han podido obtener las coordenadas`);

  // Off duty, but in danger: list and map show where they are.
  await backend.driver(lost.idreg, { redButton: true, location: await standOf(backend, 'Parada Port') });
  await expect(driverWindow(page)).not.toContainText('coordenadas');
  await page.keyboard.press('Escape');
  await fleet(page).locator('#showListButton').click();
  await fleet(page).locator('#fueraServicioButton').click();
  await expect(rowOf(page, lost)).toContainText('Parada Port');
});

test('a driver who signs in is seen where they are', async ({ browser, page, backend }) => {
  const user = (await backend.rows<Row>('users')).find(({ email }) => email === 'conductor@quendra.test')!;
  const driver = (await backend.rows<Row>('proveedores')).find(({ idUser }) => idUser === user.idreg)!;
  // Puts the driver on duty and free beforehand, so that the test does not depend on how an
  // earlier step or the sample left them.
  await backend.putRows('proveedores', { idreg: driver.idreg, fueraServicio: 0, disponible: 1 });
  const place = { latitude: 41.8485, longitude: 3.11 };
  // A context of its own keeps the driver's session and position apart from those of `page`, so
  // both can be signed in at the same time. The permission is granted in advance, as nobody is
  // there to answer the browser's question.
  const phone = await browser.newContext({
    baseURL: backend.url,
    locale: 'es-ES',
    permissions: ['geolocation'],
    geolocation: place,
  });
  await signIn(await phone.newPage(), 'conductor');
  // Reads the rows anew on every call, which is what makes it fit for polling. Until a tracking
  // exists it gives undefined, and the poll goes on.
  const seen = async () => (await backend.rows<Row>('trackings')).find(({ idreg }) => idreg === driver.idreg);
  await expect.poll(async () => (await seen())?.['lat']).toBe(place.latitude);
  await signIn(page, 'flota');
  await goTo(page, '/situacion-flota/list');
  // The second position differs in latitude alone, 41.85 after 41.8485, and shows that a move is
  // reported as well as the first place.
  await phone.setGeolocation({ ...place, latitude: 41.85 });
  await expect.poll(async () => (await seen())?.['lat']).toBe(41.85);
  await rowOf(page, driver).click();
  await expect(driverWindow(page)).toContainText(String(user['nombre']));
});

test('with forty fleets one types to find one, which stays in sight beside "all"', async ({
  page,
  backend,
}) => {
  const [own] = await backend.rows<Row>('flotas');
  // Copies of an existing fleet, so the remaining columns are filled in, with the numbers 100 to
  // 135 and the names "Vila 1" to "Vila 36".
  const more = Array.from({ length: 36 }, (_, at) => ({ ...own, idreg: 100 + at, nombre: `Vila ${at + 1}` }));
  await backend.putRows('flotas', more);
  await signIn(page);
  await goTo(page, '/situacion-flota/map');
  const fleets = fleet(page).locator('app-flotas-selector');
  // Given a list, `toHaveText` checks count and order as well: "Vila 10" has to come after "Vila
  // 9", not after "Vila 1".
  await expect(fleets.getByText('Vila')).toHaveText(more.map(({ nombre }) => nombre));
  await expect(fleets.getByRole('button', { name: 'Todas' })).toBeInViewport({ ratio: 1 });
  await fleets.locator('.find').click();
  await page.keyboard.type('Vila 27');
  // `hasText` also matches parts of a text. "Vila 27" fits one of the 36 names, whereas "Vila 2"
  // would fit eleven.
  await page.locator('ion-modal .list-row', { hasText: 'Vila 27' }).click();
  const chosen = fleets.locator('.fleets [aria-pressed=true]');
  await expect(chosen).toHaveText('Vila 27');
  await expect(chosen).toBeInViewport({ ratio: 1 });
});
