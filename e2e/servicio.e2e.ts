import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Row {
  idreg: number;
  [column: string]: unknown;
}
interface Vehicle extends Row {
  estado: number;
  pagada: number;
  importe: number;
  observacionesConductor: string | null;
}

const trip = (page: Page) => page.locator('app-servicio-detail:not(.ion-page-hidden)').last();
const vehicle = (page: Page, number: number) =>
  trip(page)
    .locator('trip-vehicle')
    .nth(number - 1);
const press = (page: Page, number: number, name: string) =>
  vehicle(page, number).getByRole('button', { name, exact: true }).click();
const answer = (page: Page, name: string) =>
  page.locator('ion-alert').getByRole('button', { name, exact: true }).click();

/** A trip of the sample client in two vehicles with drivers, two hours from now; `more` holds for each vehicle. */
async function twoVehicles(backend: Backend, estado: number, more: object = {}): Promise<number> {
  const all = await backend.rows<Vehicle>('prestaciones');
  const links = await backend.rows<Row>('flotasAsignadas');
  const [drivers, taxis] = [await backend.rows<Row>('proveedores'), await backend.rows<Row>('vehiculos')];
  const companies = await backend.rows<Row>('empresas');
  const own = companies.find((one) => one['idFlota'] === 1)!;
  const ofFleet = drivers.filter((one) => one['esConductor'] && one['idEmpresa'] === own.idreg);
  const found = links.find(
    ({ idFlota, idServicio }) =>
      idFlota === 1 && all.filter((one) => one['idServicio'] === idServicio).length === 2,
  )!;
  const idreg = Number(found['idServicio']);
  const vehicles = all.filter((one) => one['idServicio'] === idreg);
  const taxi = taxis.find((one) => one['idEmpresa'] === own.idreg)!;
  await backend.putRows(
    'prestaciones',
    vehicles.map((one, index) => ({
      ...{ idreg: one.idreg, estado, pagada: 0, idPayment: null, importe: 20, tipoImporte: 1 },
      ...{ cargoPasajero: 0, idDetalleFactura: null, idDetallePresupuesto: null },
      ...{ idProveedor: ofFleet[index].idreg, idVehiculo: taxi.idreg, ...more },
    })),
  );
  const at = new Date(Date.now() + (estado === 8 ? -2 : 2) * 3_600_000);
  const recogida = at.toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' }).slice(0, 16);
  await backend.putRows('servicios', { idreg, idCliente: 1, tipo: 1, estado, recogida, llegada: null });
  return idreg;
}

const vehiclesOf = async (backend: Backend, idServicio: number) =>
  (await backend.rows<Vehicle>('prestaciones')).filter((one) => one['idServicio'] === idServicio);

test('a vehicle is driven and paid for, and a second console follows it while it writes', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 3);
  await signIn(page, 'flota');
  await goTo(page, `/servicio/${id}`);
  const other = await (await browser.newContext({ baseURL: backend.url, locale: 'es-ES' })).newPage();
  await signIn(other, 'flota');
  await goTo(other, `/servicio/${id}`);
  const remarks = vehicle(other, 1).locator('textarea');
  await remarks.fill('Espera en llegadas');

  await press(page, 1, 'Esperando');
  await expect(vehicle(page, 1)).toContainText('Esperando');
  await expect(vehicle(other, 1).getByRole('button', { name: 'Esperando' })).toHaveCount(0);
  await expect(remarks).toHaveValue('Espera en llegadas');
  await remarks.blur();
  await expect
    .poll(async () => (await vehiclesOf(backend, id))[0].observacionesConductor)
    .toBe('Espera en llegadas');

  await press(page, 1, 'Iniciar');
  await page.locator('#AlertButtonYes').click();
  await expect(vehicle(page, 1)).toContainText('En curso');
  await press(page, 1, 'Finalizar');
  await expect(vehicle(page, 1)).toContainText('Realizado');
  await press(page, 1, 'Efectivo');
  await page.locator('#AlertButtonYes').click();
  await expect(vehicle(page, 1).getByRole('img', { name: 'Servicio pagado' })).toBeVisible();
  expect((await vehiclesOf(backend, id)).map(({ estado, pagada }) => [estado, pagada])).toEqual([
    [8, 1],
    [3, 0],
  ]);
});

test('a refusal is told in the words of the server, and a late cancellation has its price', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 3);
  const soon = new Date(Date.now() + 20 * 60_000).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' });
  await backend.putRows('servicios', { idreg: id, recogida: soon.slice(0, 16) });
  await signIn(page, 'flota');
  await goTo(page, `/servicio/${id}`);
  const path = '/api/servicios.esperando';
  await backend.answer({
    method: 'PUT',
    path,
    status: 409,
    body: { api_code: 409, message: 'El taxi no está aquí.' },
  });
  await press(page, 2, 'Esperando');
  await expect(page.locator('ion-alert')).toContainText('El taxi no está aquí.');
  await answer(page, 'Aceptar');
  await expect(vehicle(page, 2).getByRole('button', { name: 'Esperando' })).toBeEnabled();

  await trip(page).locator('#servicios_cancelar').click();
  const question = page.locator('app-cancelar-servicio');
  await expect(question).toContainText('20,00');
  await question.getByRole('button', { name: 'Cancelar' }).click();
  await expect
    .poll(async () => (await vehiclesOf(backend, id)).map(({ importe }) => importe))
    .toEqual([10, 10]);
});

test('a client pays by app: refused first, then paid', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 8);
  await signIn(page, 'cliente');
  await goTo(page, `/servicio/${id}`);
  await trip(page).locator('#servicios_pagar').click();
  const payment = page.locator('app-pagar-servicio');
  await expect(payment).toContainText('40,00');
  const pay = async (how: string) => {
    const opening = page.context().waitForEvent('page');
    await payment.locator('.gateways button').first().click();
    const gateway = await opening;
    await gateway.getByRole('link', { name: how }).click();
    await gateway.close();
  };
  await pay('Rechazar');
  await expect(page.locator('ion-alert')).toContainText('La tarjeta ha sido rechazada.');
  await answer(page, 'Aceptar');
  await pay('Pagar');
  await expect.poll(async () => (await vehiclesOf(backend, id)).map(({ pagada }) => pagada)).toEqual([1, 1]);
  await expect(payment).toHaveCount(0);
});
