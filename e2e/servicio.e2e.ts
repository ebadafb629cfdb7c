import { expect, goTo, otherConsole, signIn, test } from './harness';
import { answer, press, type Row, trip, twoVehicles, vehicle, vehiclesOf } from './trips';

test('a vehicle is driven and paid for, and a second console follows it while it writes', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 3);
  await signIn(page, 'flota');
  await goTo(page, `/servicio/${id}`);
  const other = await otherConsole(browser);
  await signIn(other, 'flota');
  await goTo(other, `/servicio/${id}`);
  // fill leaves the cursor in the field, so the remark is still being written when the change from
  // the first console comes in.
  const remarks = vehicle(other, 1).locator('textarea');
  await remarks.fill('Espera en llegadas');

  await press(page, 1, 'Esperando');
  await expect(vehicle(page, 1)).toContainText('Esperando');
  // The button has to vanish here first: it proves that the change has reached this console.
  // Without that wait, the check of the text could pass before there was anything to survive.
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
  // The first vehicle ends in state 8 and paid, while the second keeps the 3 that twoVehicles was
  // given. Driving and charging one must not touch the other.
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
  // The sv-SE format gives "2025-03-04 18:25:10", and its first 16 characters are the "2025-03-04
  // 18:25" that is stored. The fixed zone keeps the pickup twenty minutes ahead in Madrid,
  // whatever the zone of the machine.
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
  // A refused request must not leave the button disabled, or the driver could not try again.
  await expect(vehicle(page, 2).getByRole('button', { name: 'Esperando' })).toBeEnabled();

  await trip(page).locator('#servicios_cancelar').click();
  const question = page.locator('app-cancelar-servicio');
  // The price is for the whole trip: 20,00 here is the 10 that each of the two vehicles has as its
  // importe afterwards.
  await expect(question).toContainText('20,00');
  await question.getByRole('button', { name: 'Cancelar' }).click();
  await expect
    .poll(async () => (await vehiclesOf(backend, id)).map(({ importe }) => importe))
    .toEqual([10, 10]);
});

test('a client pays by app with another card, refused first, and keeps it', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 8);
  await signIn(page, 'cliente');
  await goTo(page, `/servicio/${id}`);
  await trip(page).locator('#servicios_pagar').click();
  const payment = page.locator('app-pagar-servicio');
  await expect(payment).toContainText('40,00');
  // Goes through one payment up to the closed gateway window. The wait for the new page starts
  // before the clicks, since a window that opened earlier than the listener would be missed.
  const pay = async (how: string) => {
    const opening = page.context().waitForEvent('page');
    await payment.locator('.gateways button').first().click();
    await page.locator('ion-action-sheet').getByText('Otra').click();
    const gateway = await opening;
    await gateway.getByRole('link', { name: how }).click();
    await expect(gateway.locator('body')).toContainText('Puede cerrar esta ventana');
    await gateway.close();
  };
  // Dismissing the card choice must open no window, so the context still holds a single page, and
  // the gateway can be chosen again.
  await payment.locator('.gateways button').first().click();
  await page.locator('ion-action-sheet').getByText('Cancelar').click();
  await expect(page.locator('ion-action-sheet')).toHaveCount(0);
  await expect(payment.locator('.gateways button').first()).toBeEnabled();
  expect(page.context().pages()).toHaveLength(1);
  await pay('Rechazar');
  await expect(page.locator('ion-alert')).toContainText('La tarjeta ha sido rechazada.');
  await answer(page, 'Aceptar');
  await pay('Pagar');
  await page.locator('#AlertButtonYes').click();
  // The name is typed on the bare keyboard, so it only lands in the alert if its input already has
  // the focus.
  await expect(page.locator('ion-alert input')).toBeFocused();
  await page.keyboard.type('Tarjeta nueva');
  await page.keyboard.press('Enter');
  await expect
    .poll(async () =>
      (await backend.rows<{ store: unknown; descripcion: string }>('paymentsClientes')).at(-1),
    )
    .toMatchObject({ store: 1, descripcion: 'Tarjeta nueva' });
  await expect.poll(async () => (await vehiclesOf(backend, id)).map(({ pagada }) => pagada)).toEqual([1, 1]);
  await expect(payment).toHaveCount(0);
});

test.describe('in the desktop window', () => {
  test.use({ userAgent: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/140.0 QuendraDesktop/1.6.7' });

  // The script runs before the page's own code on each load, so the page finds the plugin from the
  // start. openWindow keeps the handle that getUrl and closeWindow use later; before any window is
  // opened, getUrl reports an empty address and not closed. Reading location.href works only while
  // that window shows a page of the same origin.
  test.beforeEach(({ page }) =>
    page.addInitScript(`{
      let outside;
      const getUrl = async () => ({ url: outside?.closed ? '' : outside?.location.href ?? '', isClosed: !!outside?.closed });
      const openWindow = async ({ url }) => void (outside = open(url));
      const OrvalenDesktopShell = { openWindow, getUrl, closeWindow: async () => outside?.close() };
      globalThis.desktopPlatform = { name: 'desktop', plugins: { OrvalenDesktopShell } };
    }`),
  );

  test('a payment left half-way can be tried again', async ({ page, backend }) => {
    const id = await twoVehicles(backend, 8);
    await signIn(page, 'cliente');
    await goTo(page, `/servicio/${id}`);
    await trip(page).locator('#servicios_pagar').click();
    const payment = page.locator('app-pagar-servicio');
    // The second round is the real check: it needs the payment to be on offer again after the
    // first window was closed.
    for (let time = 1; time <= 2; time++) {
      await expect(payment).toContainText('40,00');
      const opening = page.context().waitForEvent('page');
      await payment.locator('.gateways button').first().click();
      await page.locator('ion-action-sheet').getByText('Otra').click();
      const gateway = await opening;
      await expect(gateway.getByRole('link', { name: 'Pagar' })).toBeVisible();
      await expect(payment.getByRole('status')).toBeVisible();
      // The window is looked at now and then.
      await page.waitForTimeout(1500);
      await gateway.close();
    }
    await expect(payment).toContainText('40,00');
    await expect(payment.locator('.gateways button').first()).toBeEnabled();
  });

  test('nobody pays twice while a gateway takes its time', async ({ page, backend }) => {
    const id = await twoVehicles(backend, 8);
    await signIn(page, 'cliente');
    await goTo(page, `/servicio/${id}`);
    await trip(page).locator('#servicios_pagar').click();
    const payment = page.locator('app-pagar-servicio');
    const isProcessed = async () => {
      await expect(payment.getByRole('status')).toContainText('procesando');
      await expect(payment.locator('.gateways, ion-button[color=danger]')).toHaveCount(0);
    };
    const opening = page.context().waitForEvent('page');
    await payment.locator('.gateways button').first().click();
    await page.locator('ion-action-sheet').getByText('Otra').click();
    const gateway = await opening;
    // The test does not close this window itself, so it listens for the closing before it presses
    // the link.
    const closing = gateway.waitForEvent('close');
    await gateway.getByRole('link', { name: 'Responder tarde' }).click();
    await closing;
    await isProcessed();

    // Leaving takes nothing back, and whoever returns still waits.
    await page.goBack();
    await trip(page).locator('#servicios_pagar').click();
    await isProcessed();
    // Going back must not have cancelled the pending payment, which would leave the late answer
    // with nothing to settle.
    expect(await backend.requests('servicios.undoPendientesPasarela')).toEqual([]);
    await backend.live(20);
    await expect
      .poll(async () => (await vehiclesOf(backend, id)).map(({ pagada }) => pagada))
      .toEqual([1, 1]);
    await expect(payment).toHaveCount(0);
  });
});

test('a driver who gives a trip back is not told that it is gone', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 2);
  const own = (await backend.rows<Row>('proveedores')).find(({ idUser }) => idUser === 6)!;
  const [{ idreg }] = await vehiclesOf(backend, id);
  // The vehicle has to belong to the driver before the sign-in, so that the trip is theirs to
  // reject.
  await backend.putRows('prestaciones', { idreg, idProveedor: own.idreg });
  await signIn(page, 'conductor');
  await goTo(page, `/servicio/${id}`);
  await press(page, 1, 'Rechazar');
  // The trip must be gone before alerts are counted; an earlier count could pass just because no
  // message had come up yet.
  await expect(trip(page)).toHaveCount(0);
  await expect(page.locator('ion-alert')).toHaveCount(0);
});
