/*
 * Drives the screen for translated texts in a browser and checks the outcome both on the page and
 * in the backend's tables. A 'dev' user signs in and opens the list before each test; from there a
 * search fills the list, a click on a row opens its record, and saving leads back to the list. One
 * text is one `idLocalize` with a row in `localize_lang` for each of three languages, so the list
 * grows and shrinks by three. Stored rows are read after the page has shown that an action is
 * over.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

/**
 * `idreg` is the row's own number, while `idLocalize` is shared by the translations of one text.
 */
interface Texto {
  idreg: number;
  idLocalize: number;
  idLang: number;
  description: string;
}

const list = (page: Page) => page.locator('app-traducciones-list');
const record = (page: Page) => page.locator('app-traduccion-detail');
const rows = (page: Page) => list(page).locator('.list-row');
const texts = (page: Page) => record(page).locator('textarea');
/**
 * The match is exact because a loose one ignores case and takes parts of names: 'Guardar' would
 * also find 'Copiar y guardar'.
 */
const button = (page: Page, name: string) => record(page).getByRole('button', { name, exact: true });

async function search(page: Page, words: string): Promise<void> {
  const bar = list(page).locator('ion-searchbar input');
  await bar.fill(words);
  await bar.press('Enter');
}

/**
 * The table is read afresh at each call, so a call after a deletion sees what is left.
 */
const textsOf = async (backend: Backend, idLocalize: number) =>
  (await backend.rows<Texto>('localize_lang')).filter((text) => text.idLocalize === idLocalize);

// The sample data are put back before anybody signs in.
test.beforeEach(async ({ backend: _backend, page }) => {
  await signIn(page, 'dev');
  await goTo(page, '/traducciones');
});

test('a text is found, changed and copied, and a new one speaks three languages', async ({
  page,
  backend,
}) => {
  await expect(list(page).getByText('Descripción')).toBeVisible();
  // The heading is awaited first: a count of zero would also hold for a page that has not been
  // drawn yet.
  await expect(rows(page)).toHaveCount(0);
  expect(await backend.requests('search/localize_lang')).toHaveLength(0);

  await search(page, 'buttons save_copy');
  await expect(rows(page)).toHaveCount(3);
  await rows(page).filter({ hasText: 'Copiar y guardar' }).click();
  await expect(texts(page)).toHaveCount(3);
  // The second input is the key, as the body of the POST shows further down.
  await record(page).locator('app-input input').nth(1).fill('save_copy.2');
  await expect(record(page).getByText('Las claves no pueden contener puntos')).toBeVisible();
  await expect(button(page, 'Guardar')).toBeDisabled();
  await record(page).locator('app-input input').nth(1).fill('save_copy_2');
  await texts(page).first().fill('Duplicar');
  await button(page, 'Copiar y guardar').click();
  // Waiting for the button comes before reading the requests, which does not wait for anything by
  // itself.
  await expect(button(page, 'Guardar')).toBeDisabled();
  const [copy] = (await backend.requests('localize')).filter(({ method }) => method === 'POST');
  expect(copy.body).toMatchObject({ path: 'buttons', key: 'save_copy_2' });

  // The open record is now the copy, so this save must leave the original's 'Copiar y guardar'
  // alone.
  await texts(page).first().fill('Duplicar y guardar');
  await button(page, 'Guardar').click();
  await expect(record(page)).toHaveCount(0);
  // The search still applies and its words also fit `save_copy_2`: three rows of the original and
  // three of the copy.
  await expect(rows(page)).toHaveCount(6);
  await expect(rows(page).filter({ hasText: 'Duplicar y guardar' })).toHaveCount(1);
  await expect(rows(page).filter({ hasText: 'Copiar y guardar' })).toHaveCount(1);

  await list(page).locator('#createNewRowButton').click();
  await record(page).locator('app-input input').nth(1).fill('saludo');
  for (const [place, text] of ['Hola', 'Bon dia', 'Hello'].entries()) await texts(page).nth(place).fill(text);
  await button(page, 'Guardar').click();
  await expect(record(page)).toHaveCount(0);
  // The new rows are expected at the end of the table, in the order of the text areas.
  const stored = (await backend.rows<Texto>('localize_lang')).slice(-3);
  expect(stored.map(({ idLang, description }) => [idLang, description])).toEqual([
    [1, 'Hola'],
    [2, 'Bon dia'],
    [3, 'Hello'],
  ]);
  // Three languages, one text: a set of size 1 means that they share their `idLocalize`.
  expect(new Set(stored.map(({ idLocalize }) => idLocalize)).size).toBe(1);
});

test('a refused copy leaves the record what it was; a deleted one takes its own texts along', async ({
  page,
  backend,
}) => {
  await search(page, 'buttons');
  await rows(page).filter({ hasText: 'Cerrar' }).click();
  await texts(page).first().fill('Cerrar todo');
  const refusal = { http_code: 500, api_code: 4000, message: 'La clave ya existe' };
  // `times: 1` spends the refusal on the copy.
  await backend.answer({ method: 'POST', path: 'localize', status: 500, body: refusal, times: 1 });
  await button(page, 'Copiar y guardar').click();
  await page.getByRole('alertdialog').getByRole('button').click();
  await button(page, 'Guardar').click();
  await expect(rows(page).filter({ hasText: 'Cerrar todo' })).toHaveCount(1);

  const count = await rows(page).count();
  await rows(page).filter({ hasText: 'Cerrar todo' }).click();
  // `page.url()` does not wait, so the address has to be right before the number is cut from its
  // end.
  await expect(page).toHaveURL(/traduccion\/\d+/);
  const idLocalize = Number(page.url().split('/').pop());
  expect(await textsOf(backend, idLocalize)).toHaveLength(3);
  await button(page, 'Eliminar').click();
  await page.getByRole('button', { name: 'Si', exact: true }).click();
  // Comparing with the count from before keeps the test independent of how many texts the search
  // finds.
  await expect(rows(page)).toHaveCount(count - 3);
  expect(await textsOf(backend, idLocalize)).toHaveLength(0);
});
