import type { Browser, Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Area {
  idreg: number;
  nombre: string;
  precioCerrado: number;
}
interface AreaFlota {
  idArea: number;
  idFlota: number;
}

const BARCELONA = 1;
const GIRONA = 1;
const record = (page: Page) => page.locator('app-area-detail');
const name = (page: Page) => record(page).locator('app-input input');
const fleets = (page: Page) => record(page).locator('link-list', { hasText: 'Flotas' });
const save = (page: Page) => page.locator('#saveRowButton').click();
const accept = (page: Page) => page.getByRole('button', { name: 'Aceptar', exact: true }).click();

async function open(page: Page, id: number | 'new'): Promise<void> {
  await goTo(page, `/area/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}
async function enter(page: Page, id: number | 'new'): Promise<void> {
  await signIn(page, 'dev');
  await open(page, id);
}
async function linkFleet(page: Page, flota: string): Promise<void> {
  await fleets(page).getByRole('button', { name: 'Añadir' }).click();
  await page.locator('ion-modal .list-row', { hasText: flota }).click();
  await expect(fleets(page)).toContainText(flota);
}
const secondConsole = async (browser: Browser) => (await browser.newContext()).newPage();
const areas = async (backend: Backend, nombre: string) =>
  (await backend.rows<Area>('areas')).filter((area) => area.nombre.startsWith(nombre));

/** Without it the console knows no way to say that it repeats a change. */
const forgetKeys = (page: Page) =>
  page.route('**/assets/environment.json', async (route) => {
    const answer = await route.fetch();
    await route.fulfill({ json: { ...(await answer.json()), requests: {} } });
  });

for (const [back, prepare] of [
  ['a back-end that knows repeated changes', () => undefined],
  ['any other back-end', forgetKeys],
] as const) {
  test(`a save whose answer got lost is saved once by ${back}`, async ({ page, backend }) => {
    await prepare(page);
    await enter(page, 'new');
    await name(page).fill('Costa');
    await backend.answer({ method: 'POST', path: 'area', lose: true });
    await save(page);
    await accept(page);
    await name(page).fill('Costa Brava');
    await save(page);
    await expect(record(page)).toHaveCount(0);
    expect((await areas(backend, 'Costa')).map(({ nombre }) => nombre)).toEqual(['Costa Brava']);

    await open(page, BARCELONA);
    await linkFleet(page, 'Taxis Girona');
    await backend.answer({ method: 'PUT', path: 'area', lose: true });
    await save(page);
    await accept(page);
    // The record has looked by itself: there is nothing left to save.
    await expect(page.locator('#saveRowButton')).toHaveAttribute('aria-disabled', 'true');
    const links = (await backend.rows<AreaFlota>('areasFlotas')).filter(({ idArea }) => idArea === BARCELONA);
    expect(links.filter(({ idFlota }) => idFlota === GIRONA)).toHaveLength(1);
  });
}

test('two people who change one record both keep their change, also without the channel', async ({
  page,
  browser,
  backend,
}) => {
  test.slow();
  const other = await secondConsole(browser);
  const [{ precioCerrado }] = await areas(backend, 'Barcelona');
  await enter(page, BARCELONA);
  await enter(other, BARCELONA);
  await backend.channel(false);
  await name(page).fill('Barcelona y Vallès');
  await linkFleet(page, 'Taxis Girona');
  await record(other).locator('ion-toggle').click();
  await save(other);
  await expect(record(other)).toHaveCount(0);
  await save(page);
  await expect(record(page)).toHaveCount(0);
  expect(await areas(backend, 'Barcelona')).toMatchObject([
    { nombre: 'Barcelona y Vallès', precioCerrado: 1 - precioCerrado },
  ]);
  const links = (await backend.rows<AreaFlota>('areasFlotas')).filter(({ idArea }) => idArea === BARCELONA);
  expect(links.map(({ idFlota }) => idFlota)).toContain(GIRONA);
});

test('a record deleted elsewhere says so, and nobody saves into the void', async ({
  page,
  browser,
  backend,
}) => {
  test.slow();
  const other = await secondConsole(browser);
  await enter(page, BARCELONA);
  await enter(other, BARCELONA);
  await backend.channel(false);
  await name(page).fill('Barcelona y Vallès');
  await other.getByRole('button', { name: 'Eliminar', exact: true }).click();
  await other.getByRole('button', { name: 'Si', exact: true }).click();
  await expect(record(other)).toHaveCount(0);
  await save(page);
  await expect(page.getByRole('alertdialog')).toContainText('Este registro ha sido eliminado');
  await accept(page);
  await expect(record(page)).toContainText('Este registro ha sido eliminado');
  await expect(name(page)).toHaveValue('Barcelona y Vallès');
  expect(await areas(backend, 'Barcelona')).toEqual([]);
});
