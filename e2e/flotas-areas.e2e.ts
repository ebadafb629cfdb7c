/*
 * Edits the links between an area and its fleets and towns, once as 'dev' and once as 'super', who
 * may change less. Links are added and removed on the open record and reach the backend together
 * when it is saved. The tests therefore look at three things: the counts on the screen, the body
 * of the last PUT, and what is there when the area is opened or read again.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Area {
  idreg: number;
  nombre: string;
}

const EMPORDA = 1;
const record = (page: Page) => page.locator('app-area-detail');
/** The block of linked fleets, and the one of linked towns. */
const links = (page: Page, title: 'Flotas' | 'Poblaciones') =>
  record(page).locator('link-list', { hasText: title });
const picker = (page: Page) => page.locator('ion-modal');
const save = (page: Page) => page.locator('#saveRowButton');

async function openArea(page: Page, nombre: string): Promise<void> {
  await goTo(page, '/areas');
  await page.locator('app-areas-list .list-row', { hasText: nombre }).click();
  // Until the form stops waiting, the counts and rows of the links may not be there yet.
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

async function unlink(page: Page, title: 'Flotas' | 'Poblaciones', name: string): Promise<void> {
  const link = links(page, title).locator('.linked-row', { hasText: name });
  // The row is hovered before its button is used, and the question that follows has to be answered
  // with yes.
  await link.hover();
  await link.getByRole('button').click();
  await page.getByRole('button', { name: 'Si', exact: true }).click();
  await expect(link).toHaveCount(0);
}

/**
 * With several saves the last one counts; without any the result is undefined.
 */
const lastBody = async (backend: Backend) =>
  (await backend.requests('area')).filter(({ method }) => method === 'PUT').at(-1)?.body;

test('an area gains and loses fleets and towns', async ({ page, backend }) => {
  await signIn(page, 'dev');
  await openArea(page, 'Baix Empordà');

  await links(page, 'Flotas').getByRole('button', { name: 'Añadir' }).click();
  await expect(picker(page).locator('.list-row', { hasText: 'Taxi Tossa' })).toBeVisible();
  // A fleet that is already linked isn't offered a second time.
  await expect(picker(page).locator('.list-row', { hasText: 'Taxis Sant Feliu' })).toHaveCount(0);
  await picker(page).locator('input').fill('tossa');
  await expect(picker(page).locator('.list-row')).toHaveCount(1);
  await picker(page).locator('.list-row').click();
  // Three fleets were linked before, and Tossa makes four.
  await expect(links(page, 'Flotas')).toContainText('( 4 )');

  await links(page, 'Poblaciones').getByRole('button', { name: 'Añadir' }).click();
  await picker(page).locator('input').fill('girona');
  await picker(page).locator('.list-row', { hasText: 'Girona' }).click();
  await unlink(page, 'Flotas', 'Taxis Sant Feliu');
  // Girona was added a moment ago and never saved, so taking it away must leave the 16 towns as
  // they were.
  await unlink(page, 'Poblaciones', 'Girona');
  await expect(links(page, 'Poblaciones')).toContainText('( 16 )');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);

  const body = (await lastBody(backend)) as { areasFlotas: object[]; areasPoblaciones: object[] };
  // A new link is sent with 'new' for its id, and a removed one with its id made negative: link 3
  // goes out as -3, not simply left out.
  expect(body.areasFlotas).toContainEqual({ idreg: 'new', idFlota: 4 });
  expect(body.areasFlotas).toContainEqual({ idreg: -3, idFlota: 3 });
  // A trace of Girona in the body would make this 17.
  expect(body.areasPoblaciones).toHaveLength(16);
  await openArea(page, 'Baix Empordà');
  await expect(links(page, 'Flotas').locator('.linked-row')).toHaveText([
    'Taxis Palamós',
    'Taxis Palafrugell',
    'Taxi Tossa',
  ]);
});

test('each person changes what is theirs to change, and a refusal loses nothing', async ({
  page,
  backend,
}) => {
  await signIn(page, 'super');
  await openArea(page, 'Baix Empordà');
  await expect(record(page).locator('app-input input')).not.toBeEditable();
  await expect(page.getByRole('button', { name: 'Eliminar', exact: true })).toBeDisabled();
  await expect(links(page, 'Poblaciones').getByRole('button', { name: 'Añadir' })).toHaveCount(0);

  await unlink(page, 'Flotas', 'Taxis Palafrugell');
  const refusal = { http_code: 500, api_code: 4000, message: 'El área está en uso' };
  // The refusal is given once, so the second save, with nothing entered again, goes through.
  await backend.answer({ method: 'PUT', path: 'area', status: 500, body: refusal, times: 1 });
  await save(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('El área está en uso');
  await page.getByRole('alertdialog').getByRole('button').click();
  // Three fleets less the one removed: the change is still there after the refusal.
  await expect(links(page, 'Flotas')).toContainText('( 2 )');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect((await backend.rows<Area>('areas')).find(({ idreg }) => idreg === EMPORDA)?.nombre).toBe(
    'Baix Empordà',
  );
  // The name can't be edited here but has to be sent along unchanged.
  expect(await lastBody(backend)).toMatchObject({ idreg: EMPORDA, nombre: 'Baix Empordà' });
});
