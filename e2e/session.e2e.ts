/*
 * Browser tests for how a session begins, goes on and ends: passwords and PINs, registration,
 * recovery, renewal of an expired token, and windows that share one browser. Most tests start at
 * the sign-in screen, set user rows or prepare answers on the backend, and then read both the page
 * and the list of requests that arrived. Who is signed in is read from the title of the sign-out
 * button. Pages of one context share their storage, so a second page there is a second window of
 * the same person, whereas a reload keeps only what was stored. Prepared answers and listeners
 * have to be in place before the step that triggers them.
 */
import type { Page, Route } from '@playwright/test';
import { type Backend, codeOf, expect, goTo, PASSWORD, signIn, test, typeCredentials } from './harness';

interface User {
  idreg: number;
  email: string;
}

/**
 * A 401 with code 490 leads to a renewal of the token and a repeat of the request. The 401 with
 * code 498 used further down ends the session instead.
 */
const expired = { http_code: 401, api_code: 490, message: 'La sesión ha caducado.' };
/**
 * Pass an answer only where a question is expected, since the helper then waits for that dialog.
 * It returns once the sign-in address is reached, so the next step can use the form.
 */
const signOut = async (page: Page, answer?: string) => {
  await page.locator('#logout').click();
  if (answer) await page.getByRole('alertdialog').getByRole('button', { name: answer }).click();
  await page.waitForURL('**/login');
};
const emailField = (page: Page) => page.locator('app-login input[type=email]');

test('a first sign-in asks for the PIN that was sent by e-mail', async ({ page, backend }) => {
  const users = await backend.rows<User>('users');
  const { idreg } = users.find(({ email }) => email === 'flota@quendra.test')!;
  // The row is changed before the sign-in, because this value is what makes the account go through
  // the PIN window.
  await backend.putRows('users', { idreg, validated: 1 });
  await page.goto('/');
  await emailField(page).fill('flota@quendra.test');
  await page.locator('app-login input[type=password]').fill(PASSWORD);
  await page.locator('#login-button').click();

  const modal = page.locator('app-validation');
  await expect(modal).toContainText('correo electrónico');
  // Only part of the address is shown: of "flota" the first four letters remain, followed by
  // stars.
  await expect(modal).toContainText('flot***@quendra.test');
  const confirm = modal.getByRole('button', { name: 'CONFIRMAR' });
  await expect(confirm).toBeDisabled();
  await modal.getByRole('button', { name: 'Enviar Pin' }).click();
  // Once the PIN is sent, the button turns into a countdown, such as "25 s". The pattern covers
  // the whole label, so the old text would not match.
  await expect(modal.getByRole('button', { name: /^\d+ s$/ })).toBeVisible();
  await modal.locator('input').fill('123456');
  await confirm.click();
  await page.waitForURL('**/home');
});

test('signing in over a slow line shows that it goes on, and turning back at the PIN keeps what is remembered', async ({
  page,
  backend,
}) => {
  const users = await backend.rows<User>('users');
  const { idreg } = users.find(({ email }) => email === 'operador@quendra.test')!;
  await backend.putRows('users', { idreg, permanentTrusted: 0 });
  // The code of the PIN window is held back for a second and a half. Without that delay the
  // progress label might be gone before it could be checked.
  await page.route(codeOf('app-validation'), async (route) => {
    await page.waitForTimeout(1_500);
    await route.continue();
  });
  await page.goto('/login');
  await page.locator('app-login app-checkbox').click();
  await emailField(page).fill('operador@quendra.test');
  const password = page.locator('app-login input[type=password]');
  await password.fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expect(page.locator('#login-button')).toContainText('Iniciando sesión');
  await expect(password).toHaveValue(PASSWORD);
  // The label is checked again after the password, so the sign-in is still seen to be running
  // while the field keeps its text.
  await expect(page.locator('#login-button')).toContainText('Iniciando sesión');
  await page.locator('app-validation').getByRole('button', { name: 'CANCELAR' }).click();
  await expect(page.locator('app-validation')).toHaveCount(0);
  // Cancelling has to bring back the form as it was: password in place, and a button that can
  // start again.
  await expect(password).toHaveValue(PASSWORD);
  await expect(page.locator('#login-button')).toContainText('Iniciar sesión');
});

test('refused credentials say so and keep what was typed', async ({ page }) => {
  await page.goto('/login');
  await emailField(page).fill('super@quendra.test');
  await page.locator('app-login input[type=password]').fill('Equivocada1');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toContainText('Las credenciales no son correctas.');
  await page.getByRole('button', { name: 'Aceptar' }).click();
  await expect(emailField(page)).toHaveValue('super@quendra.test');
});

test('a session survives a restart with one renewal and goes on where it was', async ({ page, backend }) => {
  await signIn(page);
  // Clears the record of the sign-in, so the counts below belong to the restart alone. The full
  // page load then drops what the page held in memory.
  await backend.forgetRequests();
  await page.goto('/notificaciones');
  await expect(page.locator('app-notificaciones-list .list-row').first()).toBeVisible();
  await expect(page).toHaveURL(/notificaciones$/);
  // One renewal and no login: the session was continued from what was stored, without asking for
  // the password.
  expect(await backend.requests('refreshToken')).toHaveLength(1);
  expect(await backend.requests('login')).toHaveLength(0);
});

test('requests that find the token expired share one renewal, also the late ones', async ({
  page,
  backend,
}) => {
  const [trips, notices] = ['search/prestaciones', 'search/notifiedUsers'];
  // The first request for notices is refused as expired and sets off the renewal; its repeat gets
  // the normal answer.
  await backend.answer({ method: 'POST', path: notices, status: 401, body: expired, times: 1 });
  const renewed = page.waitForResponse(/refreshToken/);
  // Holds the request for trips until the renewal has been answered and only then reports the old
  // token as expired. By that time a new token exists, so the request should be repeated with it
  // and not renew a second time.
  const late = async (route: Route) => {
    await renewed;
    await route.fulfill({ status: 401, json: expired });
  };
  await page.route(`**/${trips}*`, late, { times: 1 });
  await signIn(page, 'conductor');
  // The held request was answered inside the browser and did not reach the backend. It therefore
  // counts one request for trips, the repeat, but two for notices: the refused one and its repeat.
  await expect.poll(async () => (await backend.requests(trips)).length).toBe(1);
  await expect.poll(async () => (await backend.requests(notices)).length).toBe(2);
  const [repeated] = await backend.requests(trips);
  const [first, second] = await backend.requests(notices);
  // The repeat of the notices carries a new token, and the late request must carry that same one.
  expect(second.authorization).not.toBe(first.authorization);
  expect(repeated.authorization).toBe(second.authorization);
  expect(await backend.requests('refreshToken')).toHaveLength(1);
  await expect(page).toHaveURL(/home$/);
});

test('a forbidden request ends the session', async ({ page, backend }) => {
  await backend.answer({
    method: 'POST',
    path: 'search/prestaciones',
    status: 403,
    body: { http_code: 403, api_code: 403, message: 'No tiene permiso.' },
  });
  await page.goto('/login');
  await emailField(page).fill('conductor@quendra.test');
  await page.locator('app-login input[type=password]').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await expect.poll(async () => (await backend.requests('logout')).length).toBe(1);
  await expect(page).toHaveURL(/login$/);
  // The reload shows that the session is gone from storage too, not just from the screen.
  await page.reload();
  await expect(emailField(page)).toBeVisible();
});

test('a session waits for a server that is away at the start, and goes on by itself', async ({
  page,
  backend,
}) => {
  await signIn(page);
  // The stored session is still there, but each call to the server fails, so the page cannot renew
  // it when it loads.
  await page.route('**/api/**', (route) => route.abort());
  await page.goto('/usuarios');
  await expect(page.locator('app-login').getByRole('alert')).toContainText('El servidor no responde');
  const banner = page.getByRole('status').filter({ hasText: 'La consola sigue intentándolo' });
  await expect(banner).toBeVisible();
  // Nobody presses anything from here on: the page has to notice the server by itself and open the
  // address that was asked for.
  await page.unroute('**/api/**');
  await expect(page.locator('app-usuarios-list')).toBeVisible();
  await expect(banner).toHaveCount(0);

  // The server is there, and only this one answer got lost.
  const body = '<h1>502 Bad Gateway</h1>';
  // The answer is HTML and not the JSON a renewal gives, and it comes once, so one more attempt is
  // enough.
  await backend.answer({ method: 'POST', path: 'refreshToken', status: 502, body, times: 1 });
  await page.goto('/roles');
  await expect(page.locator('app-roles-list')).toBeVisible();
  // One renewal opened /usuarios, and /roles took two: the lost one and its repeat. The attempts
  // aborted in the browser did not reach the backend and are not counted.
  expect(await backend.requests('refreshToken')).toHaveLength(3);
});

test('signing out without network leaves nothing of the user', async ({ page, context, backend }) => {
  await signIn(page);
  await context.setOffline(true);
  await signOut(page);
  // The user is already out although the server has not heard of it. The request is kept and goes
  // out once the network is back.
  expect(await backend.requests('logout')).toEqual([]);
  await context.setOffline(false);
  await expect.poll(async () => (await backend.requests('logout')).length).toBe(1);
  await page.goto('/home');
  await page.waitForURL('**/login');
  await expect(emailField(page)).toHaveValue('');
});

test('two people share one machine', async ({ page, backend }) => {
  await page.goto('/login');
  await page.getByText('Recordar mis credenciales').click();
  await signInHere(page, 'super');
  await signOut(page);
  await expect(emailField(page)).toHaveValue('super@quendra.test');

  // The second click switches the remembering off again, so after this sign-out both fields have
  // to be empty.
  await page.getByText('Recordar mis credenciales').click();
  await signInHere(page, 'operador');
  await expect(page.locator('#logout')).toHaveAttribute('title', 'operador@quendra.test');
  await expect(page.locator('#logout')).not.toHaveAttribute('title', 'super@quendra.test');
  await signOut(page);
  await expect(emailField(page)).toHaveValue('');
  await expect(page.locator('app-login input[type=password]')).toHaveValue('');

  // The machine is known by the same sign both times, and nobody can read it off the browser's storage.
  const signs = (await backend.requests('login')).map(
    ({ body }) => (body as { device: { uuid: string } }).device.uuid,
  );
  // The second expected element is the first sign itself, so the list matches only if there were
  // two sign-ins with equal signs. The pattern asks for 32 hexadecimal digits in lower case.
  expect(signs).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/), signs[0]]);
  // The whole storage is turned into one string, so the sign would be found under any key.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(signs[0]);
});

/**
 * Signs in on the form that is already open and does not navigate to it. It waits for /home, so it
 * suits only accounts that are not stopped by a PIN.
 */
async function signInHere(page: Page, who: string) {
  await emailField(page).fill(`${who}@quendra.test`);
  await page.locator('app-login input[type=password]').fill(PASSWORD);
  await page.keyboard.press('Enter');
  await page.waitForURL('**/home');
}

test('a forgotten password is replaced by a PIN, however the last message is closed', async ({ page }) => {
  await page.goto('/login');
  await emailField(page).fill('operador@quendra.test');
  await page.locator('#forgot-pass').click();
  const recovery = page.locator('app-recovery');
  const send = recovery.getByRole('button', { name: 'ENVIAR' });
  await send.click();
  await page.getByRole('button', { name: 'Aceptar' }).click();
  // The same button first asks for the PIN and then sends it, so it has to wait until one is
  // typed.
  await expect(send).toBeDisabled();
  await recovery.getByLabel('PIN', { exact: true }).fill('123456');
  await send.click();
  await expect(page.getByRole('alertdialog')).toContainText('PIN valido');
  // Closed with Escape and not with its button: the sign-in that follows must not hang on how the
  // message goes away.
  await page.keyboard.press('Escape');
  await expect(page.locator('#logout')).toHaveAttribute('title', 'operador@quendra.test');

  // It leads to where a new one is set, also after a reload.
  const renewal = page.locator('app-device-security');
  await expect(renewal).toBeVisible();
  // The new password is still due after a reload, otherwise reloading would be a way round setting
  // one.
  await page.reload();
  await renewal.getByLabel('Contraseña', { exact: true }).fill('Nueva1234');
  await renewal.getByLabel('Repetir contraseña').fill('Nueva1234');
  await renewal.getByRole('button', { name: 'Guardar' }).click();
  await expect(page.locator('ion-toast')).toContainText('Su contraseña ha cambiado');
  await expect(renewal).toHaveCount(0);
  await signOut(page);
  // The form is filled in by hand here, because signInHere types the old password.
  await emailField(page).fill('operador@quendra.test');
  await page.locator('app-login input[type=password]').fill('Nueva1234');
  await page.keyboard.press('Enter');
  await page.waitForURL('**/home');
});

test('an invitation is followed once, and nobody is taken back to it', async ({ page }) => {
  await page.goto('/login?to=register&codigoReferido=TAXI7');
  await page.waitForURL('**/register?*');
  await expect(page.locator('app-register').getByLabel('Código referido')).toHaveValue('TAXI7');
  await page.locator('app-register ion-back-button').click();
  await expect(emailField(page)).toBeVisible();
  await signInHere(page, 'operador');
  await signOut(page);
  // That no redirect happens cannot be waited for, so the test gives it two seconds to occur and
  // then looks at the address.
  await page.waitForTimeout(2000);
  await expect(page).toHaveURL(/login$/);
});

test('a private person opens an account and leaves no data in the form', async ({ page, backend }) => {
  await page.goto('/register?codigoReferido=');
  const form = page.locator('app-register');
  const save = form.getByRole('button', { name: 'REGISTRARSE' });
  await form.getByLabel('Nombre').fill('Laia');
  await form.getByLabel('Apellidos').fill('Puig Serra');
  await form.getByLabel('Teléfono', { exact: true }).fill('+34 600 11 22 33');
  await form.getByLabel('Correo electrónico').fill('laia@quendra.test');
  await form.getByLabel('Contraseña', { exact: true }).fill(PASSWORD);
  // A different password comes first, to see the mismatch reported before it is corrected.
  await form.getByLabel('Repetir contraseña').fill('Clave1234');
  await expect(form).toContainText('Las contraseñas no coinciden');
  await form.getByLabel('Repetir contraseña').fill(PASSWORD);
  // All the fields are in order now and only the switch is missing, so the button must still be
  // disabled.
  await expect(save).toBeDisabled();
  await form.locator('ion-toggle [part=track]').click();
  await save.click();

  await expect(page.getByRole('alertdialog')).toContainText('Le hemos enviado un código pin');
  const [{ body }] = await backend.requests('register');
  // The phone number was typed as "+34 600 11 22 33" and is sent as "600112233", without prefix
  // and spaces. The second number was left empty and goes out as null.
  expect(body).toMatchObject({
    telefono: '600112233',
    telefono2: null,
    password: PASSWORD,
    idAbstractRole: 6,
  });
  // The repeated password serves the check in the form and must not be sent.
  expect(Object.keys(body as object)).not.toContain('confirm');
  await page.getByRole('button', { name: 'Aceptar' }).click();
  const modal = page.locator('app-validation');
  await modal.locator('input').fill('123456');
  await modal.getByRole('button', { name: 'CONFIRMAR' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('¡ Enhorabuena !');
  await page.getByRole('button', { name: 'Aceptar' }).click();
  await signOut(page);
  await page.locator('#registro').click();
  await expect(form.getByLabel('Nombre')).toBeVisible();
  // all() takes the fields that exist at that moment and does not wait, which is why the form has
  // to be visible first. Checkboxes are left out, as their value says nothing about what was
  // typed.
  for (const field of await form.locator('input:not([type=checkbox])').all()) {
    await expect(field).toHaveValue('');
  }
});

test('an account that was opened but not entered waits at the door, and half a registration for nobody', async ({
  page,
  backend,
}) => {
  const form = page.locator('app-register');
  await page.goto('/login');
  await emailField(page).fill('otro@quendra.test');
  await page.locator('#registro').click();
  await form.getByLabel('Nombre').fill('Laia');
  await form.getByLabel('Apellidos').fill('Puig Serra');
  await form.getByLabel('Teléfono', { exact: true }).fill('600112233');
  await form.getByLabel('Correo electrónico').fill('laia@quendra.test');
  await form.getByLabel('Contraseña', { exact: true }).fill(PASSWORD);
  await form.getByLabel('Repetir contraseña').fill(PASSWORD);
  await form.locator('ion-toggle [part=track]').click();
  const body = { http_code: 500, api_code: 1, message: 'Fallo' };
  // Only the sign-in after the registration fails. The account exists by then, so the message must
  // say so, and the form must offer the new address in place of the one typed at first.
  await backend.answer({ method: 'POST', path: 'login', status: 500, body });
  await form.getByRole('button', { name: 'REGISTRARSE' }).click();
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Su cuenta ya está creada');
  await told.getByRole('button').click();
  await expect(emailField(page)).toHaveValue('laia@quendra.test');

  await page.locator('#registro').click();
  await form.getByLabel('Nombre').fill('Marc');
  // Leaves a half-filled form behind. Somebody else signs in and out before it is opened again,
  // and must not find the name there.
  await page.goBack();
  await signInHere(page, 'operador');
  await signOut(page);
  await page.locator('#registro').click();
  await expect(form.getByLabel('Nombre')).toHaveValue('');
});

test('the sign-in screen leaves the focus where somebody is typing', async ({ page }) => {
  await page.goto('/login');
  const password = page.locator('app-login input[type=password]');
  await password.click();
  // Slowly enough to be at it when the screen has settled.
  await page.keyboard.type(PASSWORD, { delay: 120 });
  // Had the screen moved the focus during the typing, the rest of the password would have ended up
  // in the e-mail field. So both fields are checked.
  await expect(password).toHaveValue(PASSWORD);
  await expect(emailField(page)).toHaveValue('');
});

test('a hasty hand opens one window, and a session that ends takes it along', async ({ page, backend }) => {
  // Collects errors that the page itself does not catch. The listener is set before the first load
  // and the list is checked at the very end, so it covers the whole run.
  const faults: Error[] = [];
  page.on('pageerror', (fault) => faults.push(fault));
  await page.goto('/login');
  await page.locator('app-login select').selectOption({ label: 'English' });
  await emailField(page).fill('super@quendra.test');
  await page.locator('#forgot-pass').dblclick();
  await expect(page.locator('app-recovery')).toBeVisible();
  // A count of one would pass at once, before a second window had time to open. The pause gives it
  // that time.
  await page.waitForTimeout(500);
  await expect(page.locator('app-recovery')).toHaveCount(1);
  await page.getByRole('button', { name: 'CANCEL' }).click();
  await expect(page.locator('app-recovery')).toHaveCount(0);
  await page.locator('#registro').click();
  await page.locator('app-register ion-back-button').click();
  await expect(page.locator('app-register')).toHaveCount(0);
  await expect(emailField(page)).toHaveValue('super@quendra.test');

  await page.locator('app-login input[type=password]').fill(PASSWORD);
  // Enter on this button must only show or hide the password. As it sits in the sign-in form, it
  // could also submit it, hence the count of login requests.
  await page.getByRole('button', { name: 'Show password' }).press('Enter');
  expect(await backend.requests('login')).toHaveLength(0);
  await page.getByRole('button', { name: 'Hide password' }).press('Enter');
  await page.locator('app-login input[type=password]').press('Enter');
  await page.waitForURL('**/home');

  await goTo(page, '/usuarios');
  await page.locator('app-usuarios-list ion-header help-button').dblclick();
  await expect(page.locator('ion-modal')).toHaveCount(1);
  // The answer has to be ready before the event is sent, since the event makes the page ask for
  // it. An active maintenance then ends the session and closes the open help window.
  await backend.answer({
    method: 'GET',
    path: 'checkAppMantinance',
    body: { mantinance: { active: true, showAlert: false, ini: null, end: null } },
  });
  await backend.emit('checkAppMantinance', []);
  await page.waitForURL('**/login');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  expect(faults).toEqual([]);
});

test('a question goes with the session that asked it: the next person has nothing to answer', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/usuario/7');
  await page.locator('app-usuario-detail #deleteRowButton').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('¿Está seguro');
  const invalid = { http_code: 401, api_code: 498, message: 'La sesión no es válida.' };
  // Here the session is refused outright while the question whether to delete is still open.
  await backend.answer({ method: 'GET', path: 'checkAppMantinance', status: 401, body: invalid });
  await backend.emit('checkAppMantinance', []);
  await page.waitForURL('**/login');
  await expect(question).toHaveCount(0);
  await signInHere(page, 'operador');
  await expect(question).toHaveCount(0);
  // The question disappeared without an answer, so nothing may have been deleted, neither for the
  // first person nor for the next.
  expect((await backend.requests('user')).filter(({ method }) => method === 'DELETE')).toEqual([]);
});

test('nobody gets past the PIN: not by an address, nor when its window does not come', async ({
  page,
  backend,
}) => {
  const users = await backend.rows<User>('users');
  const { idreg } = users.find(({ email }) => email === 'operador@quendra.test')!;
  await backend.putRows('users', { idreg, permanentTrusted: 0 });
  await typeCredentials(page, 'operador');
  const modal = page.locator('app-validation');
  await expect(modal).toBeVisible();
  // Both attempts at an inner address must end at the PIN window again, one after the other.
  await goTo(page, '/home');
  await page.goto('/usuarios');
  await expect(modal).toBeVisible();
  await expect(page.locator('app-usuarios-list, app-home, main-menu')).toHaveCount(0);
  const asked = (await backend.requests()).map(({ path }) => path.replace('/api/', ''));
  // Hidden screens are not enough: no data of the inner screens may even be requested while the
  // PIN is due.
  expect(asked.filter((path) => /users|flotas|notified|channel/.test(path))).toEqual([]);

  // Now the PIN window cannot load at all. That must count as not signed in: an alert tells of it,
  // and /home leads back to the sign-in.
  await page.route(codeOf('app-validation'), (route) => route.abort());
  await page.reload();
  await expect(page.locator('app-login').getByRole('alert')).toContainText('No se ha podido completar');
  await page.goto('/home');
  await expect(page).toHaveURL(/login$/);
});

test('two windows of one browser sign out together, and keep to the session that is there', async ({
  page,
  context,
  backend,
}) => {
  await signIn(page, 'operador');
  // A page of the same context shares the stored session, so it opens /usuarios without a sign-in.
  const other = await context.newPage();
  await other.goto('/usuarios');
  await expect(other.locator('app-usuarios-list')).toBeVisible();
  await signOut(page);
  // This window was not touched: it has to learn of the sign-out from the other one and say where
  // it happened.
  await expect(other.locator('app-login').getByRole('alert')).toContainText('en otra ventana');

  // Somebody else signs in: both windows are theirs, also after a reload.
  await signInHere(page, 'super');
  await expect(other.locator('#logout')).toHaveAttribute('title', 'super@quendra.test');
  // An expired token forces a renewal after the change of user. The session it renews has to be
  // the new one, which the reload then confirms from storage.
  await backend.answer({ method: 'GET', path: 'checkAppMantinance', status: 401, body: expired });
  await backend.emit('checkAppMantinance', []);
  await expect.poll(async () => (await backend.requests('refreshToken')).length).toBeGreaterThan(1);
  await page.reload();
  await expect(page.locator('#logout')).toHaveAttribute('title', 'super@quendra.test');

  // Two people sign in at two open doors: the last one has both windows.
  await signOut(page);
  await expect(other.locator('app-login').getByRole('alert')).toContainText('en otra ventana');
  // An address is already typed in this window when the other one signs in. The form has to stay
  // open, because signInHere needs its fields two lines later.
  await emailField(other).fill('operador@quendra.test');
  await signInHere(page, 'super');
  await signInHere(other, 'operador');
  await expect(page.locator('#logout')).toHaveAttribute('title', 'operador@quendra.test');
});

test.describe('of two windows each answers for itself', () => {
  // Stands for the whole PIN window; the input and the buttons are looked up inside it.
  const pinField = (page: Page) => page.locator('app-validation');
  const typePin = async (page: Page) => {
    await pinField(page).getByRole('button', { name: 'Enviar Pin' }).first().click();
    await pinField(page).locator('input').first().fill('123456');
    await pinField(page).getByRole('button', { name: 'CONFIRMAR' }).click();
  };
  const isOf = (page: Page, who: string) =>
    expect(page.locator('#logout')).toHaveAttribute('title', `${who}@quendra.test`);
  /** Signs in where a PIN is asked for, and opens a second window at the same door. */
  const atTheDoor = async (page: Page, backend: Backend) => {
    const { idreg } = (await backend.rows<User>('users')).find(
      ({ email }) => email === 'operador@quendra.test',
    )!;
    // Must come before the credentials, as it is what makes this account stop at the PIN.
    await backend.putRows('users', { idreg, permanentTrusted: 0 });
    await page.goto('/login');
    await typeCredentials(page, 'operador');
    await pinField(page).waitFor();
    // The second window asks for /home and is expected to end up at the PIN as well, because it
    // shares the unfinished session.
    const other = await page.context().newPage();
    await other.goto('/home');
    await pinField(other).waitFor();
    return other;
  };

  test('a PIN opens both, and neither a server error nor a wrong password closes them', async ({
    page,
    backend,
  }) => {
    const other = await atTheDoor(page, backend);
    await typePin(page);
    await isOf(page, 'operador');
    // Nobody typed anything in the other window: the PIN given in the first one has to close this
    // one too.
    await expect(pinField(other)).toHaveCount(0);
    await isOf(other, 'operador');

    const body = { http_code: 500, api_code: 1, message: 'Fallo' };
    // The high count lets the renewals of the reloaded window fail until forgetAnswers is called,
    // even if it tries several times.
    await backend.answer({ method: 'POST', path: 'refreshToken', status: 500, body, times: 100 });
    await other.reload();
    await expect(other.locator('app-login').getByRole('alert')).toContainText('podrá seguir donde estaba');
    await emailField(other).fill('operador@quendra.test');
    // A wrong password in one window must not cost the other its session, which is checked right
    // after the message is closed.
    await other.locator('app-login input[type=password]').fill('Otra9876');
    await other.keyboard.press('Enter');
    await other.getByRole('alertdialog').getByRole('button').click();
    await isOf(page, 'operador');
    await backend.forgetAnswers();
    await other.goto('/home');
    await isOf(other, 'operador');
    await isOf(page, 'operador');
  });

  test('whoever signs in while another one stands at the PIN stays', async ({ page, backend }) => {
    const other = await atTheDoor(page, backend);
    await other.close();
    // A different person signs in while the first window still waits for a PIN. That window has to
    // follow to the new session.
    const third = await page.context().newPage();
    await typeCredentials(third, 'super');
    await isOf(third, 'super');
    await isOf(page, 'super');
    // The reload reads the session from storage, so it would show if the one waiting for a PIN had
    // been written over it.
    await third.reload();
    await isOf(third, 'super');
  });
});

test('signing out in one window asks what another one would lose', async ({ page }) => {
  await signIn(page);
  const other = await page.context().newPage();
  await other.goto('/usuario/7');
  // The change is not saved and exists only in this window, yet the sign-out starts in the other
  // one, which has to ask about it.
  await other.locator('app-usuario-detail input').first().fill('Nombre nuevo');
  await page.locator('#logout').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('¿Quiere descartar los cambios?');
  await question.getByRole('button', { name: 'No' }).click();
  // "No" must leave the other window untouched, with its text still in the field.
  await expect(other.locator('app-usuario-detail input').first()).toHaveValue('Nombre nuevo');
  await signOut(page, 'Si');
  await expect(other.locator('app-login')).toBeVisible();
});

test('whoever signs in while somebody is at work in another window is asked before anything is lost there', async ({
  page,
  backend,
}) => {
  await signIn(page, 'operador');
  await goTo(page, '/usuario/7');
  const name = page.locator('app-usuario-detail input').first();
  await name.fill('Nombre nuevo');
  const other = await page.context().newPage();
  // Both matter: the text is still there, and the window still belongs to the person who typed it.
  const stays = async () => {
    await expect(name).toHaveValue('Nombre nuevo');
    await expect(page.locator('#logout')).toHaveAttribute('title', 'operador@quendra.test');
  };

  // The same person simply goes on in both.
  await signIn(other, 'operador');
  await stays();

  // The sign-in of the same person above is cleared away, so that the login count further down
  // starts from zero.
  await backend.forgetRequests();
  // Its window has much to do just then.
  const isDone = page.evaluate(() => {
    for (const end = Date.now() + 3_000; Date.now() < end;);
  });
  await typeCredentials(other, 'super');
  await isDone;
  const question = other.getByRole('alertdialog');
  await expect(question).toContainText('¿Quiere descartar los cambios?');
  await expect(question).toContainText('en otra ventana de este navegador');
  await question.getByRole('button', { name: 'No' }).click();
  await expect(question).toHaveCount(0);
  // The question comes before the credentials are sent, so a "No" means that no login request went
  // out.
  expect(await backend.requests('login')).toEqual([]);
  await stays();

  // The form still holds the credentials, so pressing the button is enough to try again.
  await other.locator('#login-button').click();
  await question.getByRole('button', { name: 'Si' }).click();
  await expect(page.locator('#logout')).toHaveAttribute('title', 'super@quendra.test');
  await expect(name).toHaveCount(0);
  // Method and body are joined into one string per request, so the text would be found in any of
  // them. Agreeing to discard must not save the change on the way out.
  const sent = (await backend.requests()).map(({ method, body }) => method + JSON.stringify(body));
  expect(sent.filter((request) => request.includes('Nombre nuevo'))).toEqual([]);
});

test('what somebody chose for a list is stored before they are forgotten', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/usuarios');
  await page.locator('app-usuarios-list #menuButton').click();
  await page.locator('list-settings').getByRole('radio', { name: 'Alta' }).click();
  await page.keyboard.press('Escape');
  // The sign-out follows the choice directly, so a setting still waiting to be sent has to go out
  // first. Afterwards there would be no session to store it for.
  await signOut(page);
  const stored = await backend.requests('usuariosListSettings');
  expect(
    stored.map(({ body }) => (body as { value: { group: { current: string } } }).value.group.current),
  ).toEqual(['mesCreacion']);
  await signInHere(page, 'operador');
  await signOut(page);
  // Still one request: the next person changed nothing, so their sign-out must not store the
  // choice of the first one under their name.
  expect(await backend.requests('usuariosListSettings')).toHaveLength(1);
});

test.describe('in the desktop window', () => {
  test.use({ userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0 QuendraDesktop/1.6.7' });

  test('every way out asks once, and "Cancelar" keeps everything', async ({ page }) => {
    // Quitting is replaced by a change of the title, so the page stays open for the remaining
    // checks. The script has to be added before the first load, as the page finds the plugin from
    // the start.
    await page.addInitScript(`globalThis.desktopPlatform = {
    name: "desktop",
    plugins: { OrvalenDesktopShell: { exitApp: () => document.title = "closed" } },
  }`);
    await signIn(page);
    await goTo(page, '/usuario/7');
    const field = page.locator('app-usuario-detail input').first();
    const question = page.getByRole('alertdialog');
    const answer = (name: string) => question.getByRole('button', { name }).click();
    await field.fill('Nombre nuevo');
    // The three ways lead out of the application, out of the session and to another screen. After
    // each "Cancelar" the text and the focus must be back, which also prepares the next round.
    for (const way of ['#quit', '#logout', '#menu-config']) {
      await page.locator(way).click();
      await expect(question).toContainText('¿Quiere guardar los cambios?');
      await answer('Cancelar');
      await expect(question).toHaveCount(0);
      await expect(field).toHaveValue('Nombre nuevo');
      await expect(field).toBeFocused();
    }
    await page.locator('#logout').click();
    // "No" goes on without saving. The count after the change of address makes sure that the
    // question does not come a second time.
    await answer('No');
    await page.waitForURL('**/login');
    await expect(question).toHaveCount(0);
  });
});
