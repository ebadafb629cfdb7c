/*
 * Browser tests for the list of trips, the map that follows a driver, and billing a company from
 * the list. The helpers at the top read the list as a user sees it: its rows, its kind buttons,
 * its side menu and the number in its results line. Tests set that number against the body of the
 * last search request, which tells filtering inside the page from a new question to the server.
 * Tests that need a particular situation write rows or prepare a failing answer first, and the
 * page has to load or search after that to meet it.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

/**
 * Rows of both prestaciones and servicios are read with this type; of the latter only idreg and
 * estado are used.
 */
interface Vehicle {
  idreg: number;
  estado: number;
  idServicio: number;
  idProveedor: number | null;
}

const list = (page: Page) => page.locator('app-servicios-list');
const rows = (page: Page) => list(page).locator('.list-row');
/**
 * The pattern is tied to the start of the label only, so a button may show more text after the
 * name. The name goes into it unescaped and must hold no special characters.
 */
const tool = (page: Page, name: string) =>
  list(page)
    .locator('.list-tools')
    .getByRole('button', { name: new RegExp(`^${name}`) });
/**
 * An empty element counts as 0, and text that is not a number becomes NaN, which fails the
 * comparisons made with it.
 */
const shown = async (page: Page) => Number(await list(page).locator('results-line b').first().textContent());
const entry = (page: Page, name: string) =>
  list(page).locator('side-menu aside').getByText(name, { exact: true }).click();
/**
 * Gives undefined as long as no search has been sent.
 */
const lastSearch = async (backend: Backend) => (await backend.requests('search/pasajeros')).at(-1)?.body;

/**
 * Waits for a first row, so that a count read right afterwards belongs to a loaded list.
 */
async function openList(page: Page, who = 'super'): Promise<void> {
  await signIn(page, who);
  await goTo(page, '/servicios');
  await expect(rows(page).first()).toBeVisible();
}

test('an operator watches the trips of today, finds others and takes them along', async ({
  page,
  backend,
}) => {
  await openList(page);
  await expect(list(page).locator('.list-today')).toHaveCount(1);
  // It comes to rest on a whole row.
  const isRowWhole = () =>
    list(page).evaluate((element) => {
      // Two things must hold: the line that marks today sits in the top 200 pixels, and some row
      // begins where it ends. The tolerance of less than one pixel allows for fractions in the
      // layout; a row cut in half by the line would miss it.
      const { bottom } = element.querySelector('.list-today')!.getBoundingClientRect();
      const tops = [...element.querySelectorAll('.list-row')].map((row) => row.getBoundingClientRect().top);
      return bottom < 200 && tops.some((top) => Math.abs(top - bottom) < 1);
    });
  await expect.poll(isRowWhole).toBe(true);
  expect(await lastSearch(backend)).toEqual({ AND: [['DATE(servicio.recogida)', '>=', expect.any(String)]] });

  // An hour brings news of its own, which can wait.
  const news = page.locator('ion-alert', { hasText: 'Notificaciones recibidas' });
  // The handler closes the message whenever it stands in the way of a later step. It is set before
  // the hour passes, because nobody can say at which step the message will come up.
  await page.addLocatorHandler(news, () => news.locator('#AlertButtonNo, button').first().click());
  // People go on asking for taxis, and nobody has to look for them.
  const before = await shown(page);
  await backend.live(3600);
  await expect.poll(() => shown(page)).toBeGreaterThan(before);
  // The count has grown, yet the search made on opening is still the only one: the new trips came
  // in without asking for the list again.
  expect(await backend.requests('search/pasajeros')).toHaveLength(1);

  // The kinds that show are a matter of this screen, until the server is asked.
  const all = await shown(page);
  await tool(page, 'Reserva').click();
  await expect.poll(() => shown(page)).toBeLessThan(all);
  await tool(page, 'Solicitud').click();
  await expect(tool(page, 'Solicitud')).toHaveAttribute('aria-pressed', 'true');

  await entry(page, 'Realizado');
  await expect(list(page).locator('results-line')).toContainText('realizado');
  // With Reserva switched off and Solicitud on, type 2 is the kind that is left. The searches
  // below carry it next to their own condition, for example state 8 and type 2.
  const requests = { OR: [['servicio.tipo', '=', 2]] };
  expect(await lastSearch(backend)).toEqual({ AND: [['servicio.estado', '=', 8], requests] });
  await list(page).locator('results-line button').click();
  await expect(list(page).locator('results-line')).not.toContainText('realizado');

  await entry(page, 'Búsqueda avanzada');
  const search = page.locator('app-servicios-search');
  await search.getByText('Estados del servicio').click();
  await search.getByText('En curso', { exact: true }).click();
  await search.locator('#searchButton').click();
  await expect(list(page).locator('results-line')).toContainText('usando búsqueda avanzada');
  // The advanced search puts its states in an OR group even when there is one, unlike the menu
  // entry above, which sends the bare condition.
  expect(await lastSearch(backend)).toEqual({ AND: [{ OR: [['servicio.estado', '=', 7]] }, requests] });

  await entry(page, 'Exportar a Excel');
  // The listener comes before the click, or a quick download could be missed.
  const arrives = page.waitForEvent('download');
  await search.locator('#searchButton').click();
  expect((await arrives).suggestedFilename()).toMatch(/\.xlsx$/);
});

test('words narrow the search in force, and whoever empties them is back in it', async ({
  page,
  backend,
}) => {
  await openList(page);
  await entry(page, 'Realizado');
  await expect(list(page).locator('results-line')).toContainText('realizado');
  const done = await shown(page);
  await list(page).locator('#toggleSearchbar').click();
  const words = list(page).locator('ion-searchbar input');
  // A word that no trip contains, so the expected count is exactly 0.
  await words.fill('zzzqx');
  await expect.poll(() => shown(page)).toBe(0);
  // Once nothing is left of the loaded rows, the server is asked.
  const asked = expect.poll(async () => JSON.stringify(await lastSearch(backend)));
  await asked.toMatch(/"servicio.estado","=",8.*%zzzqx%/);
  await words.fill('');
  await expect.poll(() => shown(page)).toBe(done);
  await expect(list(page).locator('results-line')).toContainText('realizado');

  // Enter looks everywhere, and the arrow leads back from there.
  await words.fill('zzzqx');
  await words.press('Enter');
  await expect(list(page).locator('results-line')).not.toContainText('realizado');
  await list(page).locator('results-line button').click();
  await expect.poll(() => shown(page)).toBe(done);
  await expect(words).toHaveValue('');
});

test('a search that fails can be asked again, and the trips of today are never lost to it', async ({
  page,
  backend,
}) => {
  await openList(page);
  const today = await shown(page);
  // Prepared after the list has opened, since the first search of the list would otherwise use up
  // the single failure. With times at 1, the retry gets a real answer.
  await backend.answer({ method: 'POST', path: '/api/search/pasajeros', status: 500, body: {}, times: 1 });
  await entry(page, 'Realizado');
  await page.getByRole('button', { name: 'Reintentar' }).click();
  await expect(list(page).locator('results-line')).toContainText('pág. 1');
  await list(page).locator('results-line button').click();
  await expect.poll(() => shown(page)).toBe(today);

  // Without any trips there is nothing to watch: back to where one came from.
  await goTo(page, '/home');
  // This time the failure meets the first search of the list itself, so there are no earlier trips
  // to fall back on.
  await backend.answer({ method: 'POST', path: '/api/search/pasajeros', status: 500, body: {}, times: 1 });
  await page.locator('#listadoServicios').click();
  await page.locator('ion-alert button').click();
  await expect(page).toHaveURL(/home$/);
});

test('a trip is followed on the map until its driver is there', async ({ page, backend }) => {
  const vehicles = await backend.rows<Vehicle>('prestaciones');
  // Takes a vehicle with a driver, in state 4 or 5. The seeded data must hold one, otherwise the
  // test stops at its first use.
  const coming = vehicles.find(({ estado, idProveedor }) => idProveedor && (estado === 4 || estado === 5))!;
  const over = (await backend.rows<Vehicle>('servicios')).find(({ estado }) => estado === 8)!;
  await signIn(page);
  // Whoever reads late that the taxi was coming looks for nobody.
  await goTo(page, `/servicio/${over.idreg}/tracking`);
  await expect(page).not.toHaveURL(/tracking/);

  await goTo(page, `/servicio/${coming.idServicio}/tracking`);
  const tracking = page.locator('app-servicio-tracking');
  await expect(tracking.locator('#followConductorButton')).toBeEnabled();
  await expect(tracking.getByRole('status')).toHaveCount(0);
});

test('the question about a taxi that nobody hears of goes once it is seen', async ({ page, backend }) => {
  const vehicles = await backend.rows<Vehicle>('prestaciones');
  const coming = vehicles.find(({ estado, idProveedor }) => idProveedor && (estado === 4 || estado === 5))!;
  const drivers = await backend.rows<{ idreg: number; alias: string }>('proveedores');
  // Nothing is known of a driver who has only just signed in.
  const unseen = drivers.find(({ alias }) => alias.startsWith('Conrad'))!.idreg;
  // Whose vehicle was called off is on the way to somebody else.
  const calledOff = { ...coming, idreg: 990_000, numVehiculo: 2, estado: 9 };
  await backend.putRows('prestaciones', [{ idreg: coming.idreg, idProveedor: unseen }, calledOff]);
  // The clock is replaced before the page loads, so the page's timers run on it and sixteen
  // seconds pass at once.
  await page.clock.install();
  await signIn(page);
  await goTo(page, `/servicio/${coming.idServicio}/tracking`);
  const tracking = page.locator('app-servicio-tracking');
  await expect(tracking).toContainText('Buscando al conductor');
  await page.clock.fastForward(16_000);
  await expect(page.getByRole('alertdialog')).toContainText('la ubicación del conductor');

  // Nobody answers the question: the position that arrives has to take it away.
  await backend.driver(unseen, { location: { lat: 41.78, lng: 3.03 } });
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(tracking.locator('#followConductorButton')).toBeEnabled();
});

test('what a company owes is billed from the list, paid in one way at a time', async ({ page, backend }) => {
  const clients = await backend.rows<{ idreg: number; idEmpresa: number | null }>('clientes');
  const trips = await backend.rows<{ idreg: number; idCliente: number; recogida: string }>('servicios');
  // A trip names its client and the client names the company, so this map is the step between the
  // two.
  const companyOf = new Map(clients.map(({ idreg, idEmpresa }) => [idreg, idEmpresa]));
  const companies = await backend.rows<{
    idreg: number;
    razonSocial: string;
    tipo: number;
    deleted: unknown;
  }>('empresas');
  // Asking for more than five trips makes sure that the slice below really yields four.
  const company = companies.find(
    ({ idreg, tipo, deleted }) =>
      tipo === 1 && !deleted && trips.filter((one) => companyOf.get(one.idCliente) === idreg).length > 5,
  )!;
  const owed = trips.filter((one) => companyOf.get(one.idCliente) === company.idreg).slice(0, 4);
  const vehicles = (await backend.rows<Vehicle & { idreg: number }>('prestaciones')).filter(
    ({ idServicio }) => owed.some(({ idreg }) => idreg === idServicio),
  );
  // The vehicles are finished and paid but have no idDetalleFactura. Their way of payment
  // alternates by place: 1, 7, 1, 7 and so on, so the list offers two kinds.
  const paid = { estado: 8, pagada: 1, importe: 12, descuento: 0, propina: 0, cargoPasajero: 0 };
  await backend.putRows(
    'prestaciones',
    vehicles.map(({ idreg }, place) => ({
      idreg,
      ...paid,
      idPayment: place % 2 ? 7 : 1,
      idDetalleFactura: null,
    })),
  );
  // One day is 86,400,000 milliseconds, and the first ten characters of the ISO form are the date
  // in UTC.
  const yesterday = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);
  await backend.putRows(
    'servicios',
    owed.map(({ idreg }) => ({ idreg, estado: 8, recogida: `${yesterday} 10:00` })),
  );

  await openList(page);
  await entry(page, 'Facturar servicios');
  const choice = page.locator('ion-modal app-empresas-list');
  await choice.locator('ion-searchbar input').fill(company.razonSocial);
  await choice.locator('.list-row', { hasText: company.razonSocial }).first().click();
  const pending = page.locator('app-prestaciones-pendientes');
  const offered = pending.locator('.list-row');
  await expect(offered.first()).toBeVisible();
  const all = await offered.count();
  const top = async () => (await offered.first().boundingBox())!.y;
  const before = await top();
  await offered.first().click();
  // Choosing one row removes those paid in another way. Its top edge is compared before and after,
  // because the list must not jump under the pointer.
  await expect.poll(() => offered.count()).toBeLessThan(all);
  await expect(pending).toContainText('pagadas con');
  expect(await top()).toBe(before);
  await pending.locator('#acceptMultiSelect').click();
  // The \s also accepts the non-breaking space that currency formatting can put before the euro
  // sign.
  await expect(page.locator('ion-alert')).toContainText(/Servicios facturados correctamente.*: \d+,\d\d\s€/);
  const [sent] = (await backend.requests('facturas.facturarServicio')).map(({ body }) => body);
  expect(sent).toMatchObject({
    facturas: [
      { idEmpresaReceptora: company.idreg, periodo: null, detalles: [{ total: expect.any(Number) }] },
    ],
  });
});

test('a search for kinds that are hidden shows them, and leaves the buttons as they were', async ({
  page,
  backend,
}) => {
  await openList(page);
  const parada = tool(page, 'Servicio parada');
  await expect(parada).toHaveAttribute('aria-pressed', 'false');
  await entry(page, 'Búsqueda avanzada');
  const search = page.locator('app-servicios-search');
  await search.getByText('Tipos de servicio').click();
  await search.getByText('Servicio parada', { exact: true }).click();
  await search.locator('#searchButton').click();
  // The search turned this button on by itself. Clearing the search at the end has to turn it off
  // again, as it was before.
  await expect(parada).toHaveAttribute('aria-pressed', 'true');
  await expect.poll(() => shown(page)).toBeGreaterThan(0);
  // The buttons change the search.
  const found = await shown(page);
  // Another kind is added to the search in force, so more trips show and the request has to name
  // type 4.
  await tool(page, 'Servicio de calle').click();
  await expect.poll(() => shown(page)).toBeGreaterThan(found);
  expect(JSON.stringify(await lastSearch(backend))).toContain('["servicio.tipo","=",4]');
  await list(page).locator('results-line button').click();
  await expect(parada).toHaveAttribute('aria-pressed', 'false');
});
