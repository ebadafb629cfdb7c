/*
 * Checks what the console does when a back-end carries out a change but its answer never arrives.
 * The tests let answers to chosen requests get lost, act through the screen, and then look at the
 * stored rows or at what the screen claims. The first two run twice, once with the configuration
 * as it is and once with its requests entry emptied by forgetKeys. What they guard is that a
 * change isn't doubled, dropped or called failed while its fate is unknown.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { answer, type Row, trip, twoVehicles } from './trips';

/** Without it the console knows no way to say that it repeats a change. */
const forgetKeys = (page: Page) =>
  page.route('**/assets/environment.json', async (route) => {
    const environment = await route.fetch();
    await route.fulfill({ json: { ...(await environment.json()), requests: {} } });
  });
const trips = (backend: Backend) => backend.rows<Row>('servicios');

for (const [back, prepare] of [
  ['that knows repeated changes', () => undefined],
  ['of any other kind', forgetKeys],
] as const) {
  test(`one taxi is sent for, however often its answer gets lost, by a back-end ${back}`, async ({
    page,
    backend,
  }) => {
    // Has to come before signing in, so that the route is in place when the page asks for its
    // configuration.
    await prepare(page);
    await signIn(page, 'secretaria');
    const before = (await trips(backend)).length;
    const order = async (remarks = '') => {
      await page.locator('#taxiYaButton').click();
      await page.locator('app-suplementos textarea').fill(remarks);
      await page.locator('#submitSuplementosButton').click();
    };
    await backend.answer({ method: 'POST', path: 'servicio', lose: true });
    await order();
    await expect(page.locator('ion-toast')).toContainText('Solicitud realizada');
    // One more, not two: whatever was sent again after the loss must not have become a second
    // trip.
    expect(await trips(backend)).toHaveLength(before + 1);

    // Nothing can be found out either: the console says so, and looks before it sends for another one.
    await backend.answer([
      { method: 'POST', path: 'servicio', lose: true, times: 3 },
      { method: 'POST', path: 'search/pasajeros', status: 503, times: 9 },
    ]);
    await order();
    await expect(page.locator('ion-alert')).toContainText('no se sabe si ha hecho el cambio');
    await answer(page, 'Aceptar');
    await backend.forgetAnswers();
    // Somebody else's is another one.
    await order('Habitación 205');
    // One from the first order, one that was made without the console knowing, and one with other
    // remarks: three.
    await expect.poll(async () => (await trips(backend)).length).toBe(before + 3);
    await expect(page.locator('#taxiYaButton')).toBeEnabled();
    // The same order as the one of unknown fate. It reports success, yet the count stays, so the
    // trip already there is taken for its result.
    await order();
    await expect(page.locator('ion-toast').last()).toContainText('Solicitud realizada');
    expect(await trips(backend)).toHaveLength(before + 3);
  });

  test(`what follows from an action follows without its answer, too, from a back-end ${back}`, async ({
    page,
    backend,
  }) => {
    const id = await twoVehicles(backend, 1);
    // Its way back, which nobody needs who doesn't go.
    const [other] = (await trips(backend)).filter(({ idreg, estado }) => idreg !== id && estado === 1);
    // Thirty hours ahead in local time; the Swedish format gives 2030-01-02 13:45:00, and 16
    // characters drop the seconds.
    const recogida = new Date(Date.now() + 30 * 3_600_000).toLocaleString('sv-SE').slice(0, 16);
    const { idCliente } = (await trips(backend)).find(({ idreg }) => idreg === id)!;
    // The link is written on both trips, forwards and backwards, and they share the client.
    await backend.putRows('servicios', { idreg: other.idreg, idCliente, recogida, idServicioAnterior: id });
    await backend.putRows('servicios', { idreg: id, idServicioSiguiente: other.idreg });
    await prepare(page);
    await signIn(page, 'super');
    await goTo(page, `/servicio/${id}`);
    await backend.answer({ method: 'PUT', path: 'servicios.cancelar', lose: true });
    await trip(page).locator('#servicios_cancelar').click();
    await page.locator('#AlertButtonYes').click();
    await expect(page.locator('ion-alert')).toContainText(/vuelta/);
  });
}

test('a save of which nobody knows is not said to have failed', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/security-settings');
  // A password is never read: nobody can look whether it is the new one.
  for (const place of [0, 1]) await page.locator('new-password input').nth(place).fill('Nueva4567');
  // Enough losses that repeats of the save get no answer either.
  await backend.answer({ method: 'PUT', path: 'deviceSecurity', lose: true, times: 9 });
  await page.locator('#saveRowButton').click();
  await answer(page, 'Aceptar');
  await expect(page.locator('record-frame .failure')).toHaveText(/^\s*El servidor no responde y no se sabe/);
});

test('the same change made again, after somebody had changed it back, is made again', async ({
  page,
  backend,
}) => {
  const AREA = 1;
  const stored = async () =>
    (await backend.rows<Row>('areas')).find(({ idreg }) => idreg === AREA)!['precioCerrado'];
  const before = await stored();
  const record = page.locator('app-area-detail');
  const change = async () => {
    await goTo(page, `/area/${AREA}`);
    // The toggle turns round what it shows, so the stored value has to be there first.
    await expect(record.locator('form')).not.toHaveClass(/waiting/);
    await record.locator('ion-toggle').click();
    await page.locator('#saveRowButton').click();
  };
  await signIn(page, 'dev');
  await backend.answer({ method: 'PUT', path: 'area', lose: true, times: 3 });
  await change();
  await answer(page, 'Aceptar');
  await expect.poll(stored).not.toBe(before);
  await backend.forgetAnswers();
  await goTo(page, '/home');
  // The record must be gone before the value is put back, so the next visit doesn't start from the
  // old one.
  await expect(record).toHaveCount(0);

  await backend.putRows('areas', { idreg: AREA, precioCerrado: before });
  // Sends the same value as the first time. Taken for a repeat of that request, it would leave the
  // old value in place.
  await change();
  await expect(record).toHaveCount(0);
  expect(await stored()).not.toBe(before);
});
