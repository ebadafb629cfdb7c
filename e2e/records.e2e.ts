/*
 * Types into record forms in a real browser and checks that the text survives a refused save, a
 * lost network and a reload, and that a refused deletion leaves the record open. The language
 * tests begin in openRecord, change the own name through field and, where a save is to succeed,
 * read the table back through stored. Failures are prepared on the backend or the browser context
 * before the action that meets them. The last test leaves the languages and types into forms that
 * are still opening.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

test.use({ isFarAway: true });

interface Idioma {
  idreg: number;
  nativeName: string;
  isoName: string;
}

const CATALAN = 2;
const record = (page: Page) => page.locator('app-idioma-detail');
/** By its place: name in English, own name, codes, formats. */
const field = (page: Page, place: number) => record(page).locator('app-input input').nth(place);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Reads the table anew on every call, so call it after the page has shown that the save is
 * through. Without a matching row it gives undefined, and the comparison fails.
 */
const stored = async (backend: Backend, idreg = CATALAN) =>
  (await backend.rows<Idioma>('lang')).find((row) => row.idreg === idreg);

async function openRecord(page: Page): Promise<void> {
  await signIn(page, 'dev');
  await goTo(page, '/idiomas');
  await page.locator('app-idiomas-list .list-row', { hasText: 'Català' }).click();
  // Typing has to wait until the form has lost its waiting class, or a fill could meet a form that
  // is not ready for it.
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

test('leaving a record waits for the save, and nothing typed gets lost', async ({ page, backend }) => {
  await openRecord(page);
  await field(page, 1).fill('Català central');
  // The refusal holds for one PUT, so the later save in this test gets through and can be found in
  // the table.
  await backend.answer({
    method: 'PUT',
    path: 'lang',
    status: 500,
    body: { http_code: 500, api_code: 4000, message: 'El idioma ya existe' },
    times: 1,
  });

  await page.goBack();
  await button(page, 'Si').click();
  await expect(page.getByRole('alertdialog')).toContainText('El idioma ya existe');
  await button(page, 'Aceptar').click();
  await expect(field(page, 1)).toHaveValue('Català central');
  await expect(record(page)).toContainText('El idioma ya existe');

  // The refused save left the change unsaved, so going back asks again. Cancelar stays on the
  // record, and the Si after it saves.
  await page.goBack();
  await button(page, 'Cancelar').click();
  await expect(page).toHaveURL(/idioma\/2$/);

  await page.goBack();
  await button(page, 'Si').click();
  await expect(record(page)).toHaveCount(0);
  await expect(page).toHaveURL(/idiomas$/);
  expect(await stored(backend)).toMatchObject({ nativeName: 'Català central' });
});

test('without network a save says so and keeps everything', async ({ page, context, backend }) => {
  await openRecord(page);
  await field(page, 1).fill('Català central');
  // The first save gets no response at all, unlike the 500 of the test before, and the typed name
  // must still be there once the message is closed.
  await context.setOffline(true);
  await page.locator('#saveRowButton').click();
  await button(page, 'Aceptar').click();
  await expect(field(page, 1)).toHaveValue('Català central');
  await context.setOffline(false);
  await page.locator('#saveRowButton').click();
  await expect(record(page)).toHaveCount(0);
  expect(await stored(backend)).toMatchObject({ nativeName: 'Català central' });
});

test('a record that has to stay says why', async ({ page, backend }) => {
  await openRecord(page);
  const message = 'Hay usuarios con este idioma';
  const body = { http_code: 409, api_code: 409, message };
  await backend.answer({ method: 'DELETE', path: 'lang', status: 409, body });
  await page.locator('#deleteRowButton').click();
  await page.locator('#AlertButtonYes').click();
  await expect(page.getByRole('alertdialog')).toContainText(message);
  await button(page, 'Aceptar').click();
  await expect(record(page)).toBeVisible();
});

test('the browser asks before a closed or reloaded window takes along what was typed', async ({ page }) => {
  await openRecord(page);
  // A real click and key are needed: browsers ask on beforeunload only after the user has done
  // something on the page.
  await field(page, 1).click();
  await page.keyboard.type('!');
  // Waiting starts before the reload, so the dialog cannot be missed, and with a listener
  // Playwright leaves it open instead of closing it by itself.
  const question = page.waitForEvent('dialog');
  // The timeout lets evaluate return first; a reload within the call could leave it hanging behind
  // the dialog.
  await page.evaluate(() => void setTimeout(() => location.reload()));
  expect((await question).type()).toBe('beforeunload');
  await (await question).dismiss();
  await expect(field(page, 1)).toHaveValue(/!/);
});

test('whoever types while a record, a line of one or a conversation opens loses no key', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/referidos');
  await page.getByText('Nuevo código de referido').click();
  // Nothing waits for the form here: the keys go out while it opens and must still land in its
  // first field.
  await page.keyboard.type('NOU');
  await page.keyboard.press('Tab');
  await page.keyboard.type('7,5');
  const typed = (name: string) => page.locator(`[formcontrolname=${name}] input`).last();
  await expect(typed('comisionDerivacion')).toHaveValue('7,5');
  await expect(typed('codigoReferido')).toHaveValue('NOU');
  await button(page, 'Cancelar').click();

  await goTo(page, '/interactions');
  await page.locator('app-interaction-sessions .list-row').first().click();
  await page.keyboard.type('Bon dia');
  await expect(page.locator('chat-composer textarea')).toHaveValue('Bon dia');

  const invoices = await backend.rows<{ idreg: number; tipo: number; estado: number }>('facturas');
  await goTo(page, `/factura/${invoices.find(({ tipo, estado }) => tipo === 4 && estado === 1)!.idreg}`);
  await page.locator('app-factura-detail').getByRole('button', { name: 'Añadir' }).click();
  await page.keyboard.type('3');
  await page.keyboard.press('Tab');
  await page.keyboard.type('12,5');
  await expect(typed('importeUnitario')).toHaveValue('12,5');
  await expect(typed('cantidad')).toHaveValue('3');
});
