/*
 * Takes the console through its device, security and call settings in a real browser, with a
 * backend the tests can tell to fail or to lose an answer. Signing in is what puts a device on the
 * list, so the first test opens two consoles before it counts rows. A failure is set up with
 * `backend.answer` just before the click or navigation that meets it, and `times: 1` lets the next
 * attempt through. Outcomes are read from the page or, where the page could mislead, from the
 * stored rows.
 */
import type { Page } from '@playwright/test';
import { expect, goTo, otherConsole, PASSWORD, signIn, test } from './harness';

/**
 * Ionic keeps earlier pages in the document, so more than one Guardar button can match; the last
 * one belongs to the page opened most recently.
 */
const save = (page: Page) => page.getByRole('button', { name: 'Guardar' }).last().click();
const toggle = (page: Page, label: string) => page.locator('app-toggle', { hasText: label }).last().click();

test('finds the lost computer among the devices and signs it out', async ({ page, backend, browser }) => {
  // Both consoles have to be signed in before the list opens, since the two rows expected below
  // are these two sessions.
  const lost = await otherConsole(browser);
  await signIn(lost);
  await signIn(page);

  await goTo(page, '/devices');
  const rows = page.locator('app-devices-list .list-row');
  await expect(rows).toHaveCount(2);
  await expect(rows.filter({ hasText: 'Este dispositivo' })).toHaveCount(1);
  // A browser has no model, and is searched all the same.
  const search = page.locator('app-devices-list ion-searchbar input');
  await search.fill('zzz');
  await expect(rows).toHaveCount(0);
  // Without emptying the search the list would stay at no rows, and the next click would wait for
  // a row that can't come.
  await search.fill('');
  await rows.filter({ hasText: 'Sesión abierta' }).click();
  await page.getByLabel('Personalizar nombre').fill('Portátil de la oficina');
  await save(page);
  await rows.filter({ hasText: 'Portátil de la oficina' }).click();
  // Nobody takes it for signed out while it isn't.
  await backend.answer({ method: 'PUT', path: 'device', status: 500, times: 1 });
  // This click uses up the one failure, so the same click after the alert reaches the backend and
  // ends the session.
  await page.locator('#closeSession').click();
  await expect(page.locator('ion-alert')).toContainText('error inesperado');
  await page.locator('#AlertButtonAceptar').click();
  await page.locator('#closeSession').click();
  await expect(page.locator('ion-alert')).toContainText('ha sido cerrada');
  await page.keyboard.press('Escape');

  // Nothing is clicked in the lost console: it has to notice by itself that its session is over.
  await expect(lost.locator('app-login')).toContainText('La sesión ha terminado');
  // After a reload the missing button comes from what is stored, not from what the page still had
  // in memory.
  await page.reload();
  await expect(page.locator('#closeSession')).toHaveCount(0);

  await goTo(page, '/devices');
  // Answers the confirmation too, so the caller is left with the outcome, an alert or a shorter
  // list. The row is hovered first, then its Eliminar button is clicked.
  const remove = async () => {
    await rows.filter({ hasText: 'Portátil de la oficina' }).hover();
    await page.locator('app-devices-list').getByRole('button', { name: 'Eliminar' }).click();
    await page.locator('#AlertButtonYes').click();
  };
  await backend.answer({ method: 'DELETE', path: 'device', status: 500, times: 1 });
  await remove();
  await expect(page.locator('ion-alert')).toContainText('error inesperado');
  await page.locator('#AlertButtonAceptar').click();
  // Finds the row by its name once more, which shows that the refused removal left it in the list.
  await remove();
  await expect(rows).toHaveCount(1);
});

test('changes the password and asks for the second step from then on', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/security-settings');
  // Placeholders match by part of their text and without regard to case, so without `exact` this
  // would also find "Repetir contraseña".
  await page.getByPlaceholder('Contraseña', { exact: true }).fill('Nueva4567');
  await page.getByPlaceholder('Repetir contraseña').fill('Nueva4567');
  await toggle(page, 'Activar autenticación de doble factor');
  await page.locator('#showTwoFactorAuthenticationCode').click();
  await expect(page.locator('app-google-auth img').first()).toBeVisible();
  // The new key holds, whoever hears of it.
  const key = page.locator('app-google-auth code');
  const former = (await key.textContent())!;
  await backend.answer({ method: 'GET', path: 'googleAuth', lose: true, times: 1 });
  await page.locator('#generateNewCode').click();
  // Waits for the key to change before it is read again; read at once, the text could still be the
  // former key.
  await expect(key).not.toHaveText(former);
  const keys = (await backend.rows<{ googleSecret: string }>('users')).map(
    ({ googleSecret }) => googleSecret,
  );
  expect(keys).toContain(await key.textContent());
  await page.locator('app-google-auth').getByRole('button', { name: 'Cerrar' }).click();
  await save(page);
  // The page closing tells that the save went through. Clearing the cookies earlier could cut the
  // session off under it.
  await expect(page.locator('app-device-security')).toHaveCount(0);

  const enter = async (password: string) => {
    await page.locator('app-login input[type=email]').fill('super@quendra.test');
    await page.locator('app-login input[type=password]').fill(password);
    await page.keyboard.press('Enter');
  };
  // Cookies and local storage both go, so that the login form has to be filled in again.
  await page.context().clearCookies();
  await page.evaluate(() => localStorage.clear());
  await page.goto('/login');
  // The former password has to be refused first, or the sign-in below would prove nothing about
  // the change.
  await enter(PASSWORD);
  await expect(page.locator('ion-alert')).toBeVisible();
  await page.keyboard.press('Escape');
  await enter('Nueva4567');
  // As the authenticator shows it.
  await page.locator('app-validation input').first().fill('123 456');
  await page.keyboard.press('Enter');
  await page.waitForURL('**/home');
});

test('rings with its own sound on one device and as on the others on the rest', async ({ page, backend }) => {
  await signIn(page);
  // Set before the navigation because the page reads its settings as it opens.
  await backend.answer({ method: 'POST', path: 'search/deviceCalls', status: 500, times: 1 });
  await goTo(page, '/calls-settings/1');
  await expect(page.locator('ion-alert')).toContainText('No se ha podido leer la configuración');
  // Nobody answers while the page before it still slides away.
  await expect(page.locator('ion-router-outlet > .ion-page:not(.ion-page-hidden)')).toHaveCount(1);
  await page.keyboard.press('Escape');
  // Closing the alert also leaves the page, as there are no settings to edit.
  await expect(page.locator('app-device-calls')).toHaveCount(0);

  await goTo(page, '/calls-settings/1');
  const own = page.locator('app-device-calls app-checkbox');
  const volume = page.locator('app-device-calls app-range');
  await expect(volume.locator('ion-range')).toHaveClass(/range-disabled/);
  // Back again, nothing is left to save.
  await own.click();
  await own.click();
  await expect(page.getByRole('button', { name: 'Guardar' }).last()).toBeDisabled();
  // The third click leaves the device on its own settings: on, off with nothing to save, on again.
  await own.click();
  await page.locator('sound-choice button').click();
  await page.getByRole('button', { name: 'Campanas' }).click();
  await page.getByRole('button', { name: 'Aceptar' }).click();
  await expect(page.locator('sound-choice')).toContainText('Campanas');
  await save(page);
  // Cuts the stored rows down to device and sound. The row with a null device holds for all the
  // others, so a device with its own sound adds a second pair, here `[1, 'ring2.mp3']`.
  const sounds = async () =>
    (await backend.rows<{ idDevice: number | null; tono: string }>('deviceCalls')).map((row) => [
      row.idDevice,
      row.tono,
    ]);
  await expect.poll(sounds).toEqual([
    [null, ''],
    [1, 'ring2.mp3'],
  ]);

  await page.goto('/calls-settings/1');
  await expect(page.locator('sound-choice')).toContainText('Campanas');
  // Unticking goes back to the shared sound, and saving it removes the device's row instead of
  // storing a copy.
  await own.click();
  await expect(page.locator('sound-choice')).not.toContainText('Campanas');
  await save(page);
  await expect.poll(sounds).toEqual([[null, '']]);
});

test('is rung where calls are received, from the moment one says so', async ({ page, backend }) => {
  // Makes a call and hangs up at once, so that polling again doesn't meet a call left over from
  // the try before. No call at all counts as false.
  const rings = async () => {
    const call = await backend.ring({ idUser: 1, from: '600111222' });
    if (call) await backend.hangUp(call.id);
    return !!call;
  };
  const receive = async (address: string, change: () => Promise<void>) => {
    await goTo(page, address);
    await change();
    await save(page);
    await expect(page.locator('app-device-calls')).toHaveCount(0);
  };
  await signIn(page);
  // Polled, as the console may not be ready to be rung the moment the sign-in returns.
  await expect.poll(rings).toBe(true);
  await receive('/calls-settings/1', async () => {
    await page.locator('app-device-calls app-checkbox').click();
    await page.locator('app-device-calls app-toggle').first().click();
  });
  await expect.poll(rings).toBe(false);
  // Giving up its own settings puts the device back under the shared ones, which do receive calls.
  await receive('/calls-settings/1', () => page.locator('app-device-calls app-checkbox').click());
  await expect.poll(rings).toBe(true);
});

test('in a new password Tab leads to its second field, whose eye shows both', async ({ page }) => {
  await signIn(page);
  await goTo(page, '/security-settings');
  const fields = page.locator('new-password input');
  await fields.first().click();
  await page.keyboard.type('Nueva123');
  await page.keyboard.press('Tab');
  await expect(fields.nth(1)).toBeFocused();
  // From the second field the next stop is the eye. Enter presses it, and the check on the first
  // field shows that one eye uncovers both.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(fields.first()).toHaveAttribute('type', 'text');
});
