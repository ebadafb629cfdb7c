/*
 * Follows vehicles through the console: one is created and given a device, one is refused by the
 * back-end, and one is taken over by a driver. The helpers find fields by control name and
 * attributes by label, and pick fills the fields that open a list in a modal. Results are checked
 * on screen as well as in the back-end's rows or request bodies, read after the page has shown
 * that the save is over.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

/** The account of conductor@quendra.test. */
const DRIVER = 6;

const list = (page: Page) => page.locator('app-vehiculos-list');
const record = (page: Page) => page.locator('app-vehiculo-detail');
const field = (page: Page, name: string) => record(page).locator(`[formcontrolname=${name}] input`);
const attribute = (page: Page, name: string) => record(page).locator('.json-field', { hasText: name });
const picker = (page: Page) => page.locator('ion-modal .list-row');
/**
 * Searched in the whole page, because the device record uses it too; hidden pages may keep a
 * button with the same id, hence the filter.
 */
const save = (page: Page) => page.locator('#saveRowButton >> visible=true');

async function pick(page: Page, name: string, row: string): Promise<void> {
  await field(page, name).click();
  await picker(page).filter({ hasText: row }).click();
  // The modal covers the form, so the next field can be reached only once it has gone.
  await expect(page.locator('ion-modal')).toHaveCount(0);
}

/**
 * Readings of the same path are recorded too and are skipped here, so this is the latest change.
 */
const lastBody = async (backend: Backend, path: string) =>
  (await backend.requests(path)).filter(({ method }) => method !== 'GET').at(-1)?.body;

test('a vehicle joins a company and gets a device', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/vehiculos?idFlota=1');
  await page.locator('#createNewRowButton').click();
  // The list's fleet says what a vehicle can have until a company does.
  await expect(attribute(page, 'Maletero grande')).toBeVisible();
  await pick(page, 'idArea', 'Baix Empordà');
  await pick(page, 'idEmpresa', 'Taxis Sant Feliu');
  // From now on the company's fleet decides. It doesn't offer this attribute, but it does offer
  // the child seat ticked next.
  await expect(attribute(page, 'Maletero grande')).toHaveCount(0);
  await attribute(page, 'Silla infantil').locator('ion-checkbox').click();
  await field(page, 'matricula').fill('1234 BCD');
  // Only the description is still missing.
  await expect(save(page)).toHaveClass(/button-disabled/);
  await field(page, 'descripcion').fill('Furgoneta blanca');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect(await lastBody(backend, 'vehiculo')).toMatchObject({
    matricula: '1234 BCD',
    atributosVehiculo: { idreg: 'new', sillaInfantil: true },
  });

  // Leaves the list that was opened for fleet 1. Waiting until it has gone makes sure that the
  // word below is typed into a new list, without that filter.
  await goTo(page, '/home');
  await expect(list(page)).toHaveCount(0);
  await goTo(page, '/vehiculos');
  await list(page).locator('input').fill('blanca');
  await expect(list(page).locator('.list-row')).toHaveCount(1);
  await expect(list(page).locator('.list-divider')).toHaveText(/^Taxis Sant Feliu/);
  await list(page).locator('.list-row').click();
  await page.locator('page-header [aria-label=Opciones] >> visible=true').click();
  await page.getByText('Dispositivos del vehículo').click();
  await page.locator('app-dispositivos-list #createNewRowButton').click();
  await page.locator('app-dispositivo-detail ion-select').click();
  await page.getByRole('radio', { name: 'AUTOCAB' }).click();
  await save(page).click();
  await expect(page.locator('app-dispositivos-list .list-row')).toContainText('No conectado');
});

test('a refused vehicle loses nothing', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/vehiculo/3');
  await field(page, 'matricula').fill('9999 ZZZ');
  const refusal = { http_code: 500, api_code: 4000, message: 'La matrícula ya existe' };
  // Refuses a single PUT, so the second click on the same button goes through with the plate still
  // in its field.
  await backend.answer({ method: 'PUT', path: 'vehiculo', status: 500, body: refusal, times: 1 });
  await save(page).click();
  await page.getByRole('alertdialog').getByRole('button').click();
  // The message stays in the record after the dialog has been closed.
  await expect(record(page).locator('.failure')).toContainText('La matrícula ya existe');
  await expect(field(page, 'matricula')).toHaveValue('9999 ZZZ');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  const rows = await backend.rows<{ idreg: number; matricula: string }>('vehiculos');
  expect(rows.find(({ idreg }) => idreg === 3)?.matricula).toBe('9999 ZZZ');
});

test('a driver takes another taxi, and hears of its device', async ({ page, backend }) => {
  const drivers = await backend.rows<{ idreg: number; idUser: number; idVehiculo: number }>('proveedores');
  // The way goes from the account to its row in proveedores, from there to the present vehicle,
  // and on to that vehicle's company.
  const driver = drivers.find(({ idUser }) => idUser === DRIVER)!;
  const vehicles = await backend.rows<{ idreg: number; idEmpresa: number }>('vehiculos');
  const { idEmpresa } = vehicles.find(({ idreg }) => idreg === driver.idVehiculo)!;
  // Vehicle 1 joins the same company, so that the driver can choose it, with a plate that is easy
  // to find.
  await backend.putRows('vehiculos', { idreg: 1, idEmpresa, matricula: '1111 TTT' });
  await backend.putRows('vehiculoDispositivo', { idreg: 900, idVehiculo: 1, model: 1, address: 'AA:BB' });
  await signIn(page, 'conductor');

  await page.locator('vehicle-card button').click();
  await picker(page).filter({ hasText: '1111 TTT' }).click();
  await expect(page.locator('vehicle-card')).toContainText('1111 TTT');
  // No device answers outside a telephone.
  const question = page.getByRole('alertdialog', { name: 'Atención' });
  await expect(question).toContainText('No se pudo conectar con el dispositivo AUTOCAB');
  await question.getByRole('button', { name: 'Reintentar' }).click();
  await expect(question).toHaveCount(0);
  const saved = await backend.rows<{ idreg: number; idVehiculo: number }>('proveedores');
  // The device that can't be reached doesn't undo the choice: the driver's row names vehicle 1.
  expect(saved.find(({ idreg }) => idreg === driver.idreg)?.idVehiculo).toBe(1);
});
