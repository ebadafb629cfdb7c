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
    await prepare(page);
    await signIn(page, 'secretaria');
    const before = (await trips(backend)).length;
    const order = async () => {
      await page.locator('#taxiYaButton').click();
      await page.locator('#submitSuplementosButton').click();
    };
    await backend.answer({ method: 'POST', path: 'servicio', lose: true });
    await order();
    await expect(page.locator('ion-toast')).toContainText('Solicitud realizada');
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
    await order();
    await expect(page.locator('ion-toast').last()).toContainText('Solicitud realizada');
    expect(await trips(backend)).toHaveLength(before + 2);
  });
}

test('a trip that somebody has revived can be cancelled again after a lost answer', async ({
  page,
  backend,
}) => {
  const id = await twoVehicles(backend, 1);
  await signIn(page, 'flota');
  await goTo(page, `/servicio/${id}`);
  const state = async () => (await trips(backend)).find(({ idreg }) => idreg === id)!['estado'];
  const cancel = async () => {
    await trip(page).locator('#servicios_cancelar').click();
    await page.locator('#AlertButtonYes').click();
  };
  await backend.answer({ method: 'PUT', path: 'servicios.cancelar', lose: true, times: 3 });
  await cancel();
  await answer(page, 'Aceptar');
  await expect.poll(state).toBeGreaterThan(8);
  await expect(trip(page).locator('#servicios_cancelar')).toHaveCount(0);

  const vehicles = (await backend.rows<Row>('prestaciones')).filter((one) => one['idServicio'] === id);
  await backend.putRows(
    'prestaciones',
    vehicles.map(({ idreg }) => ({ idreg, estado: 1 })),
  );
  await backend.putRows('servicios', { idreg: id, estado: 1 });
  await goTo(page, '/home');
  await goTo(page, `/servicio/${id}`);
  await cancel();
  await expect.poll(state).toBeGreaterThan(8);
});
