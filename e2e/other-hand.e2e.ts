/*
 * Does one round of edits twice, each time on a back-end that has just been reset, and compares
 * the tables left behind. The second run differs only in that otherHand() is called before signing
 * in. Everything is entered through the pages, so a difference in the rows means that a page has
 * read or sent something differently.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import type { Row } from './trips';

test.use({ viewport: { width: 1920, height: 1080 } });

/** Where the work of this journey is stored, with what hangs there. */
const TABLES = `
  vehiculos atributosVehiculo proveedores atributosConductor users atributosPersona empresas atributosCliente clientes
  servicios prestaciones pasajeros flotasAsignadas direcciones ubicaciones facturas detallesFactura`
  .trim()
  .split(/\s+/);
/**
 * Columns that depend on when a run took place. They are removed from every row, as two runs would
 * differ in them anyway.
 */
const TIMES = ['created', 'updated', 'lastLogin', 'fecha'];

const record = (page: Page, selector: string) => page.locator(`${selector}:not(.ion-page-hidden)`).last();
const field = (page: Page, name: string) =>
  page.locator(`[formcontrolname=${name}]`).locator('input, textarea').last();

/** Corrects a vehicle, a driver and two companies, adds a wish to a booking and a line to an invoice. */
async function work(page: Page, backend: Backend): Promise<void> {
  // Waits until the first form of the page is no longer waiting, so that nothing is typed into a
  // record still loading.
  const open = async (path: string, selector: string) => {
    await goTo(page, path);
    await expect(record(page, selector).locator('form').first()).not.toHaveClass(/waiting/);
  };
  // Counts hidden pages too, so the record must have left the document altogether before the next
  // one is opened.
  const save = async (selector: string) => {
    await record(page, selector).locator('#saveRowButton').click();
    await expect(page.locator(selector)).toHaveCount(0);
  };
  // Records are looked up by what they are, and the reset makes both runs find the same ones.
  const hotel = (await backend.rows<Row>('empresas')).find((one) =>
    String(one['razonSocial']).startsWith('Hotel Montseny'),
  )!;
  const driver = (await backend.rows<Row>('proveedores')).find(
    (one) => one['esConductor'] && one['idVehiculo'],
  )!;
  for (const [path, selector, name, value] of [
    ['/vehiculo/3', 'app-vehiculo-detail', 'matricula', '4321 BCD'],
    [`/conductor/${driver.idreg}`, 'app-conductor-detail', 'alias', 'Garbí 14'],
    [`/cliente/${hotel.idreg}`, 'app-empresa-cliente-detail', 'observaciones', 'Paga el día 5'],
    ['/proveedor/3', 'app-empresa-proveedor-detail', 'codigo', 'SF3'],
  ]) {
    await open(path, selector);
    await field(page, name).fill(value);
    await save(selector);
  }

  // The booking must already have a destination, as the steps below are clicked through without
  // entering one.
  const booked = (await backend.rows<Row>('servicios')).find(
    (one) => one['tipo'] === 1 && one['estado'] === 1 && one['destinoIdUbicacion'],
  )!;
  await goTo(page, `/reservar/${booked.idreg}`);
  const booking = record(page, 'app-reservar');
  await booking.getByText('Requisitos del vehículo', { exact: true }).click();
  await booking.locator('ion-checkbox', { hasText: 'Aire acondicionado' }).click();
  // The order matters: each click leads to the slide with the next button, and the last one saves.
  for (const step of ['nextSlideToRecorrido', 'nextSlideToConfirmar', 'saveRowButton'])
    await booking.locator(`#${step}`).click();
  await expect(page.locator('app-reservar')).toHaveCount(0);

  const draft = (await backend.rows<Row>('facturas')).find(
    (one) => one['tipo'] === 4 && one['estado'] === 1,
  )!;
  await open(`/factura/${draft.idreg}`, 'app-factura-detail');
  await record(page, 'app-factura-detail').getByRole('button', { name: 'Añadir' }).click();
  await field(page, 'cantidad').fill('1,5');
  await field(page, 'importeUnitario').fill('12,35');
  await field(page, 'concepto').fill('Carteles');
  await page.locator('app-factura-concepto #saveRowButton').click();
  // Saving the line closes only its own dialog; the invoice has to be saved as well.
  await save('app-factura-detail');
}

test('the same work leaves the same rows, however the back-end writes its answers', async ({
  backend,
  browser,
}) => {
  const storedAfterWork = async (isOther: boolean) => {
    // The reset comes first, so that the second run doesn't start from the rows of the first. The
    // way of answering is set before signing in and so covers the whole run.
    await backend.reset();
    if (isOther) await backend.otherHand();
    const page = await otherConsole(browser, { viewport: { width: 1920, height: 1080 }, locale: 'es-ES' });
    await signIn(page);
    await work(page, backend);
    // The window is closed before the tables are read, so it can't send anything more in between.
    await page.context().close();
    const stored: Record<string, Row[]> = {};
    for (const name of TABLES) {
      stored[name] = await backend.rows<Row>(name);
      for (const row of stored[name]) for (const time of TIMES) delete row[time];
    }
    return stored;
  };
  const first = await storedAfterWork(false);
  // Makes sure that the work has reached the tables. Two runs that stored nothing would be equal
  // too.
  expect(first['detallesFactura'].at(-1)).toMatchObject({ concepto: 'Carteles', cantidad: 1.5 });
  expect(await storedAfterWork(true)).toEqual(first);
});
