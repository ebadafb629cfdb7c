/*
 * Lets a page go on working with data that has since changed, and checks that the newer state
 * survives. The change comes straight from the back-end or from a second console, and it has to
 * fall between what the page has loaded and what it does next, so the order of steps is the point
 * of these tests. The last one stays in one window and checks that a tick made after choosing a
 * new company is still sent.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { answer, press, type Row, trip, twoVehicles, vehicle, vehiclesOf } from './trips';

/**
 * Returns only when the first vehicle is on the page, so that its buttons can be pressed at once.
 */
async function open(page: Page, id: number, who = 'flota'): Promise<void> {
  await signIn(page, who);
  await goTo(page, `/servicio/${id}`);
  await expect(trip(page).locator('trip-vehicle').first()).toBeVisible();
}
/**
 * Reads the first vehicle's price from the back-end and not from the page, which may still show an
 * older one.
 */
const price = async (backend: Backend, id: number) => (await vehiclesOf(backend, id))[0].importe;
const change = async (backend: Backend, id: number, values: object) =>
  backend.putRows('prestaciones', { idreg: (await vehiclesOf(backend, id))[0].idreg, ...values });

test('what somebody else enters under an open question counts', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 7, { importe: 0, tipoImporte: 0 });
  await open(page, id);
  await press(page, 1, 'Finalizar');
  const amount = page.locator('app-importe-prestacion');
  // The focus shows that the question is open. Only then is the price changed behind it, or the
  // page could have started out with 42.
  await expect(amount.locator('.numeric-field input')).toBeFocused();
  await change(backend, id, { importe: 42 });
  await amount.locator('.numeric-field input').fill('5');
  await page.keyboard.press('Enter');
  await expect(vehicle(page, 1)).toContainText('Realizado');
  // The 5 typed into the open question must not replace the 42 that was entered meanwhile.
  expect(await price(backend, id)).toBe(42);

  const late = await twoVehicles(backend, 1);
  // The pickup is 20 minutes from now in Madrid time, whatever zone the machine is in. The format
  // gives "2025-03-01 10:20:00", and the first 16 characters leave out the seconds.
  const recogida = new Date(Date.now() + 20 * 60_000).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' });
  await backend.putRows('servicios', { idreg: late, recogida: recogida.slice(0, 16) });
  await goTo(page, '/home');
  await goTo(page, `/servicio/${late}`);
  await press(page, 1, 'Anular');
  const penalty = page.locator('app-anular-prestacion');
  await expect(penalty).toContainText('10,00');
  await change(backend, late, { importe: 60 });
  // The first click must not cancel at the old penalty of 10: it brings up the new one, 30 for a
  // price of 60. The second click accepts that.
  await penalty.getByRole('button', { name: 'Anular' }).click();
  await expect(penalty).toContainText('30,00');
  await penalty.getByRole('button', { name: 'Anular' }).click();
  // Asked repeatedly, as the click returns before the penalty is stored.
  await expect.poll(() => price(backend, late)).toBe(30);
});

test('a trip that is cancelled while it is changed stays cancelled, and one that is deleted says so', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 1);
  await open(page, id);
  await goTo(page, `/reservar/${id}`);
  const booking = page.locator('app-reservar');
  await booking.locator('#nextSlideToRecorrido').click();
  await booking.locator('#nextSlideToConfirmar').click();
  await booking
    .getByText(/precio cerrado/)
    .first()
    .click();
  // The channel is off while the trip is cancelled, so the page has to find out when it saves.
  await backend.channel(false);
  await backend.putRows('servicios', { idreg: id, estado: 9 });
  await booking.locator('#saveRowButton').click();
  await expect(page.locator('ion-alert')).toContainText('se ha cancelado mientras');
  await answer(page, 'Aceptar');
  // A warning alone isn't enough: the changed trip must not have been sent at all, or it could
  // have undone the cancellation.
  expect((await backend.requests('servicio')).filter(({ method }) => method === 'PUT')).toEqual([]);
  await backend.channel(true);

  const other = await otherConsole(browser);
  const gone = await twoVehicles(backend, 1);
  await open(other, gone, 'super');
  await backend.putRows('servicios', { idreg: gone, deleted: '2026-01-01 10:00:00' });
  // The row is marked as deleted first and then announced by hand, with the negative of its id.
  // Whoever reads the row again on this message finds it deleted already.
  await backend.emit('rowAction', [{ action: 'delete', entity: 'servicios', data: { idreg: -gone } }]);
  await expect(trip(other)).toContainText('Este registro ha sido eliminado');
  await expect(trip(other).locator('trip-action button, #servicios_cancelar')).toHaveCount(0);
});

test('an answer that comes late takes back nothing that others have done meanwhile', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 3);
  const other = await otherConsole(browser);
  await open(other, id);
  await signIn(page, 'flota');
  /** By the time its answer comes, this is how the trip was. */
  const whileAnswering = (path: string, act: () => Promise<unknown>) =>
    page.route(
      ({ pathname }) => pathname === `/api/${path}`,
      async (route) => {
        // The answer is fetched before act() runs and handed over after it, so it reaches the page
        // already out of date. Just one request is held up; later ones pass as usual.
        const response = await route.fetch();
        await act();
        await route.fulfill({ response });
      },
      { times: 1 },
    );

  await whileAnswering('servicio', async () => {
    await press(other, 1, 'Esperando');
    await expect(vehicle(other, 1)).toContainText('Esperando');
  });
  await goTo(page, `/servicio/${id}`);
  // The held answer still has vehicle 1 before "Esperando". The page must offer the step that
  // follows it and not the one already taken.
  await expect(vehicle(page, 1).getByRole('button', { name: 'Iniciar' })).toBeVisible();
  await expect(vehicle(page, 1).getByRole('button', { name: 'Esperando' })).toHaveCount(0);

  // Now the late answer belongs to the page's own action on vehicle 2, while the other console
  // starts vehicle 1.
  await whileAnswering('servicios.esperando', async () => {
    await press(other, 1, 'Iniciar');
    await other.locator('#AlertButtonYes').click();
    await expect(vehicle(other, 1)).toContainText('En curso');
  });
  await press(page, 2, 'Esperando');
  // The enabled button shows that the late answer has been dealt with. Without this wait, the
  // check on vehicle 1 could pass before the answer had any effect.
  await expect(vehicle(page, 2).getByRole('button', { name: 'Iniciar' })).toBeEnabled();
  await expect(vehicle(page, 1)).toContainText('En curso');
});

test('a payment that is open in one window is neither undone nor begun again in another', async ({
  page,
  backend,
  browser,
}) => {
  const id = await twoVehicles(backend, 8);
  await open(page, id, 'cliente');
  await trip(page).locator('#servicios_pagar').click();
  // Waiting begins before the clicks that open the gateway, so its window can't be missed.
  const opening = page.context().waitForEvent('page');
  await page.locator('app-pagar-servicio .gateways button').first().click();
  await page.locator('ion-action-sheet').getByText('Otra').click();
  const gateway = await opening;
  // Puts both vehicles at pagada 2, the state in which the second window must find the payment
  // open; paying turns it into 1.
  for (const { idreg } of await vehiclesOf(backend, id))
    await backend.putRows('prestaciones', { idreg, pagada: 2 });

  const other = await otherConsole(browser);
  await open(other, id, 'cliente');
  await goTo(other, `/servicio/${id}/pagar`);
  const payment = other.locator('app-pagar-servicio');
  await expect(payment.getByRole('status')).toBeVisible();
  await expect(payment.locator('.gateways button')).toHaveCount(0);
  // Checked after the status is visible, when the second window has made up its mind. Undoing here
  // would break the payment still open in the first.
  expect(await backend.requests('servicios.undoPendientesPasarela')).toEqual([]);
  // The first window must still be able to finish, and both vehicles must end up paid.
  await gateway.getByRole('link', { name: 'Pagar' }).click();
  await expect.poll(async () => (await vehiclesOf(backend, id)).map(({ pagada }) => pagada)).toEqual([1, 1]);
});

test('a vehicle that moves to a fleet keeps what was just ticked there', async ({ page, backend }) => {
  const [{ idreg }] = await backend.rows<Row>('vehiculos');
  // So far it belongs to nobody whose attributes would count.
  await backend.putRows('vehiculos', { idreg, idEmpresa: null, idAtributosVehiculo: null });
  await signIn(page);
  await goTo(page, `/vehiculo/${idreg}`);
  const record = page.locator('app-vehiculo-detail');
  await record.locator('[formcontrolname=idEmpresa] input').click();
  await page.locator('ion-modal .list-row', { hasText: 'Taxis Sant Feliu' }).click();
  await record.getByText('Atributos del vehículo').click();
  await record.locator('#mascotas').click();
  // Pages that are hidden may have a button with the same id, so the visible one is picked.
  await page.locator('#saveRowButton >> visible=true').click();
  await expect(record).toHaveCount(0);
  // Looks at what the page sent last and not at the stored row. If nothing was sent, this is
  // undefined and the check below fails.
  const sent = (await backend.requests('vehiculo')).filter(({ method }) => method === 'PUT').at(-1)?.body;
  expect(sent).toMatchObject({ atributosVehiculo: { mascotas: true } });
});
