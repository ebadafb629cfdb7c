/*
 * Drives the console in a browser through what surrounds its pages: conditions to accept,
 * maintenance, menus, code that fails to load, a lost connection and the weight of the login
 * screen. The tests put the backend or the network into a state, act on the page, and then check
 * what is shown and often which requests were recorded. Order matters: an answer or a blocked
 * route has to stand before the step that triggers the request, and recorded requests are
 * forgotten before the stretch that is to be counted.
 */
import type { Page } from '@playwright/test';
import { brotliCompressSync } from 'node:zlib';
import { type Backend, codeOf, expect, goTo, signIn, test, typeCredentials } from './harness';

const accept = (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: 'Aceptar' }).click();

const maintenance = (active: boolean) => ({
  method: 'GET',
  path: 'checkAppMantinance',
  body: { mantinance: { active, showAlert: false, ini: '2027-03-01 02:00', end: '2027-03-01 04:30' } },
  times: 1000,
});

test.describe('the legal conditions', () => {
  // Setting acceptedPolicy back to 0 has to come before the credentials, so that this login meets
  // a user who still has to accept. Closing the alert accepts nothing yet: both tests start on the
  // open article, and the answer itself is the button inside app-legal.
  const beforeAccepting = async (page: Page, backend: Backend) => {
    const users = await backend.rows<{ idreg: number; email: string }>('users');
    const { idreg } = users.find(({ email }) => email === 'operador@quendra.test')!;
    await backend.putRows('users', { idreg, acceptedPolicy: 0 });
    await typeCredentials(page, 'operador');
    await expect(page.getByRole('alertdialog')).toContainText('lea y acepte las nuevas condiciones');
    await accept(page);
    await expect(page.locator('app-legal article')).toContainText('Condiciones generales');
  };

  test('are accepted once', async ({ page, backend }) => {
    await beforeAccepting(page, backend);
    // Nothing else opens meanwhile, and whoever loads the page anew is asked again.
    await goTo(page, '/usuarios');
    await expect(page.locator('app-usuarios-list, main-menu')).toHaveCount(0);
    await page.goto('/notificaciones');
    await accept(page);
    await expect(page.locator('app-legal article')).toContainText('Condiciones generales');
    // No search has gone out, so the page asked for is held back before it fetches its data and
    // not merely covered.
    expect(await backend.requests('search/notifiedUsers')).toEqual([]);
    await page.locator('app-legal').getByRole('button', { name: 'Aceptar' }).click();
    // The address asked for before the conditions were accepted is the one that opens afterwards.
    await expect(page).toHaveURL(/notificaciones$/);
    expect(await backend.requests('users.acceptPolicy')).toHaveLength(1);
    await page.reload();
    await expect(page.locator('app-notificaciones-list')).toBeVisible();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  });

  test('are refused by whoever leaves without an answer', async ({ page, backend }) => {
    await beforeAccepting(page, backend);
    await page.goBack();
    await page.waitForURL('**/login');
    expect(await backend.requests('users.acceptPolicy')).toHaveLength(0);
  });
});

test('maintenance sends everybody out once, and lets them in again when it is over', async ({
  page,
  backend,
}) => {
  // The clock has to be installed before the app loads, so that the timers it starts run on the
  // clock that fastForward moves later.
  await page.clock.install();
  await signIn(page);
  await goTo(page, '/usuario/7');
  // An unsaved change makes leaving the page raise a question. Maintenance then arrives while that
  // question is open and has to clear it away.
  await page.locator('app-usuario-detail input').first().fill('Nombre nuevo');
  await page.locator('#menu-config').click();
  const question = page.getByRole('alertdialog');
  await expect(question).toContainText('¿Quiere guardar los cambios?');
  // The answer stands before the event is emitted, because the event carries only an empty list
  // and the end time shown comes from this answer. Forgetting the requests here keeps the sign-in
  // out of the list checked below.
  await backend.answer(maintenance(true));
  await backend.forgetRequests();
  const screen = page.locator('app-version-control');
  await backend.emit('checkAppMantinance', []);
  await expect(screen).toContainText('La aplicación está en mantenimiento');
  await expect(screen).toContainText('1 de marzo de 2027 4:30');
  await expect(question).toHaveCount(0);
  const menus = page.locator('ion-menu');
  // Elements do not come back from the browser as such, so only the emptiness of this list means
  // anything. It is polled because the menus may be disabled a moment after the screen appears.
  const inUse = () =>
    menus.evaluateAll((all) => all.filter((menu) => !(menu as HTMLIonMenuElement).disabled));
  await expect.poll(inUse).toEqual([]);
  await page.reload();
  await expect(screen).toContainText('La aplicación está en mantenimiento');
  // Across the event and the reload a single logout is allowed, with no new login and no token
  // refresh. The time is part of the text so that a failure shows when each request came.
  const session = (await backend.requests()).filter(({ path }) => /(login|refreshToken|logout)$/.test(path));
  expect(session.map(({ method, path, at }) => `${at} ${method} ${path}`)).toEqual([
    expect.stringMatching(/GET .*logout$/),
  ]);
  // A bound instead of an exact number: the event and the reload may each ask, but the check must
  // not repeat in a tight loop.
  expect((await backend.requests('checkAppMantinance')).length).toBeLessThan(6);

  // The maintenance answer has to go before the clock jumps, or the next check would find
  // maintenance still on. The 61 seconds take the page just past a full minute.
  await backend.forgetAnswers();
  await page.clock.fastForward(61_000);
  await page.waitForURL('**/login');
});

test.describe('in the desktop window', () => {
  test.use({ userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0 QuendraDesktop/1.6.7' });

  test('a version that is too old goes no further', async ({ page, backend }) => {
    await page.addInitScript('globalThis.desktopPlatform = { name: "desktop", plugins: {} }');
    // The version has two parts against the three of 1.6.7 and still counts as newer: the first
    // parts are equal, then 7 is above 6.
    await backend.answer({ method: 'GET', path: 'checkAppVersion', body: { version: '1.7' }, times: 100 });
    await page.goto('/');
    await expect(page.getByRole('heading', { name: 'Actualización requerida' })).toBeVisible();
    await expect(page.locator('app-version-control')).toContainText('v1.6.7 => 1.7');
    await expect(page.locator('app-version-control')).toContainText('Pida la versión nueva a quien instaló');
    expect((await backend.requests('checkAppVersion'))[0].query).toEqual({
      id: 'com.quendra.app',
      platform: 'windows',
      version: '1.6.7',
    });
  });

  test('the menu ends with the way out', async ({ page }) => {
    await page.addInitScript(`globalThis.desktopPlatform = {
      name: "desktop",
      plugins: { OrvalenDesktopShell: { exitApp: () => document.title = "closed" } },
    }`);
    await signIn(page);
    await page.locator('main-menu ion-item').last().click();
    await expect(page).toHaveTitle(/closed$/);
  });
});

test('every role has its own menu and home', async ({ page }) => {
  await signIn(page, 'cliente');
  // A locator is resolved anew at each use, so this one serves the second role too, after the
  // logout.
  const menu = page.locator('main-menu');
  await expect(menu.getByText('Contactar')).toBeVisible();
  await expect(menu.getByText('Salir de la Aplicación')).toHaveCount(0);
  await page.locator('app-home #contactar').click();
  await expect(page.locator('app-contactar')).toBeVisible();
  await menu.getByText('Legal').click();
  await expect(page.locator('app-legal article')).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL(/home$/);
  await menu.getByText('Cerrar sesión').click();

  await signIn(page, 'conductor');
  await expect(page.locator('vehicle-card')).toContainText(/\d{4} [A-Z]{3}/);
  await expect(menu.getByText('Contactar')).toHaveCount(0);
});

test('an address without a page leads home, and a page whose code does not come says so', async ({
  page,
}) => {
  await signIn(page);
  const code = codeOf('app-administracion');
  await page.route(code, (route) => route.abort());
  // Loading the app anew also drops modules already in memory, so the click below really has to
  // fetch the blocked code.
  await page.goto('/nowhere');
  await page.waitForURL('**/home');
  const administration = page.locator('main-menu #menu-administracion');
  await administration.click();
  await expect(page.getByRole('alertdialog')).toContainText('El servidor no responde');
  await accept(page);
  // The second click comes without a reload, so a failed load must not be remembered as final.
  await page.unroute(code);
  await administration.click();
  await expect(page.locator('app-administracion')).toBeVisible();
});

test('a console whose own code does not come says so in plain words', async ({ page }) => {
  // One script is blocked at a time and released before the next round, so each failure has to
  // bring up the message by itself.
  for (const code of ['**/framework-*.js', '**/sign-in-*.js']) {
    await page.route(code, (route) => route.abort());
    await page.goto('/');
    await expect(page.getByText('La consola no ha podido arrancar')).toBeVisible();
    await page.unroute(code);
  }
});

test('a window whose code does not come says so, and opens once it does', async ({ page }) => {
  const code = codeOf('app-recovery');
  await page.route(code, (route) => route.abort());
  await page.goto('/login');
  await page.locator('#forgot-pass').click();
  await expect(page.getByRole('alertdialog')).toContainText('El servidor no responde');
  await accept(page);
  await page.unroute(code);
  await page.locator('#forgot-pass').click();
  await expect(page.locator('app-recovery')).toBeVisible();
});

test('the main menu comes and goes with the width of the window, also beside a list with its own', async ({
  page,
}) => {
  await signIn(page, 'flota');
  await page.setViewportSize({ width: 1000, height: 800 });
  await goTo(page, '/usuarios');
  const main = page.locator('main-menu');
  await expect(page.locator('app-usuarios-list #menuButton')).toBeVisible();
  await expect(main).toBeHidden();
  await page.setViewportSize({ width: 1280, height: 800 });
  await expect(main.locator('#menu-home')).toBeVisible();
  // Not cut off by the entry that it stands in.
  await expect(main.locator('.on-rail')).toBeInViewport({ ratio: 1 });
});

test('the folded menu keeps its icons whatever scrolls it, and unfolds for the keyboard', async ({
  page,
}) => {
  await signIn(page, 'flota');
  const legal = page.locator('#menu-legal');
  const places = () =>
    page
      .locator('main-menu ion-icon')
      .evaluateAll((icons) => icons.map((icon) => `${icon.getBoundingClientRect().x}`));
  // Waiting until the home page has placed its focus keeps that from happening later, when the
  // test moves the focus through the menu.
  await expect(page.locator('app-home button').first()).toBeFocused();
  const before = await places();
  // Script can scroll even boxes with hidden overflow. The walk goes up through slots, parents and
  // shadow hosts, and ends at the document, which has no host.
  await legal.locator('ion-label').evaluate((label) => {
    label.scrollIntoView({ inline: 'center' });
    // Whatever lies around it, also where the kit has hidden it.
    for (
      let around: Element | undefined = label;
      around;
      around = around.assignedSlot ?? around.parentElement ?? (around.getRootNode() as ShadowRoot).host
    )
      around.scrollLeft = 100;
  });
  expect(await places()).toEqual(before);

  const name = legal.getByText('Legal');
  // Opacity is checked because Playwright regards a fully transparent element as visible.
  await expect(name).toHaveCSS('opacity', '0');
  await page.locator('#menu-config button').focus();
  await page.keyboard.press('Tab');
  await expect(name).toHaveCSS('opacity', '1');
  expect(await places()).toEqual(before);
  await page.keyboard.press('Enter');
  await expect(page.locator('app-legal article')).toBeVisible();
  await expect(name).toHaveCSS('opacity', '0');
});

test('a message that could not be sent stays as it was typed', async ({ page, backend }) => {
  await signIn(page, 'cliente');
  await goTo(page, '/contactar');
  const send = page.locator('app-contactar #saveRowButton');
  const text = page.locator('app-contactar textarea').first();
  await expect(page.locator('app-contactar input[type=email]')).toHaveValue('cliente@quendra.test');
  await expect(send).toHaveAttribute('aria-disabled', 'true');
  await text.fill('He olvidado un paraguas en el taxi.');
  // Valid for one request: the first send fails with 500, the second gets the backend's usual
  // answer, which makes the two requests counted at the end.
  await backend.answer({
    method: 'POST',
    path: 'contactar',
    status: 500,
    body: { http_code: 500, api_code: 500, message: 'contactar.errorEnviandoEmail' },
    times: 1,
  });
  await send.click();
  await expect(page.getByRole('alertdialog')).toContainText('No se ha podido enviar el mensaje.');
  await accept(page);
  await expect(text).toHaveValue('He olvidado un paraguas en el taxi.');

  await send.click();
  await expect(page.getByRole('alertdialog')).toContainText('se ha enviado correctamente');
  await accept(page);
  await expect(page).toHaveURL(/home$/);
  expect(await backend.requests('contactar')).toHaveLength(2);
});

test('a network that drops is told, and nothing typed is lost', async ({ page, context }) => {
  await page.goto('/contactar');
  const text = page.locator('app-contactar textarea').first();
  await text.fill('Buenos días');
  await context.setOffline(true);
  const banner = page.getByRole('status').filter({ hasText: 'Se requiere conexión a Internet' });
  await expect(banner).toBeVisible();
  // Typed key by key, since fill would replace the text and hide whether the part written before
  // the connection dropped had survived.
  await text.pressSequentially(', quería');
  await context.setOffline(false);
  await expect(banner).toHaveCount(0);
  await expect(text).toHaveValue('Buenos días, quería');
});

test('a pressed entry looks pressed before its page takes the machine, and no longer when it was left', async ({
  page,
}) => {
  await signIn(page, 'operador');
  for (const [from, entry] of [
    ['/home', 'app-home #listadoServicios'],
    ['/administracion', 'app-administracion #conductores'],
  ]) {
    await goTo(page, from);
    const door = page.locator(entry);
    await door.waitFor();
    // Look, click and second look run in one call inside the page, because separate calls would
    // leave time for the navigation. One frame after the click the background must differ while
    // the path is still the old one.
    const seen = await door.evaluate(async (element: HTMLElement) => {
      const look = () => getComputedStyle(element).backgroundImage;
      const before = look();
      element.click();
      await new Promise(requestAnimationFrame);
      return { isPressed: look() !== before, at: location.pathname };
    });
    expect(seen).toEqual({ isPressed: true, at: from });
    await page.waitForURL((url) => url.pathname !== from);
    await page.goBack();
    await page.waitForURL(`**${from}`);
    await expect(door).not.toHaveClass(/pressed/);
  }
});

test('the login screen needs at most 300 kB of compressed script', async ({ page, request }) => {
  // From there on the other pages are loaded in the background.
  await page.addInitScript(() => {
    // The bind is needed because createElement fails when called without its document. The mark
    // set at the first app-login divides the scripts needed for this screen from those loaded
    // later.
    const create = document.createElement.bind(document);
    document.createElement = (name: string, options?: ElementCreationOptions) => {
      if (name === 'app-login') performance.mark('login');
      return create(name, options);
    };
  });
  await page.goto('/login');
  await expect(page.locator('app-login')).toBeVisible();
  const scripts = await page.evaluate(() => {
    const { startTime } = performance.getEntriesByName('login')[0];
    const loaded = performance.getEntriesByType('resource').filter((entry) => entry.startTime < startTime);
    // The set counts a script once even if it was requested twice.
    return [...new Set(loaded.map(({ name }) => name))].filter((name) => name.endsWith('.js'));
  });
  // Compressed here, so the result does not depend on how the server delivers the files.
  const sizes = await Promise.all(
    scripts.map(async (url) => brotliCompressSync(await (await request.get(url)).body()).length),
  );
  const total = sizes.reduce((sum, size) => sum + size, 0);
  // The lower bound catches a measurement that found nothing: an empty list adds up to 0 and would
  // pass the limit below.
  expect(total).toBeGreaterThan(100_000);
  expect(total).toBeLessThan(300_000);
});
