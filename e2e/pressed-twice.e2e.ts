/*
 * Presses buttons twice, at four distances in time, and checks in the back-end what came of it.
 * The group of tests is declared once for the mouse and once for touch, and both go through
 * pressTwice, which hits the same point of the screen two times. The tests then compare the states
 * or the number of trips with what a single press should leave.
 */
import type { Locator, Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { twoVehicles, vehicle, vehiclesOf } from './trips';

const PHONE = { viewport: { width: 390, height: 800 }, hasTouch: true, isMobile: true };
/** Milliseconds between two presses of somebody who has seen nothing happen. */
const APART = [200, 400, 600, 950];

/**
 * Pairs of key and state, so that one comparison notices a new trip as well as a changed one.
 */
const taxisOf = async (backend: Backend) =>
  (await backend.rows<{ idreg: number; estado: number }>('servicios')).map(({ idreg, estado }) => [
    idreg,
    estado,
  ]);

for (const [where, options] of [
  ['at the desk', {}],
  ['on a telephone', PHONE],
] as const) {
  test.describe(`what is pressed twice ${where} is done once`, () => {
    test.use(options);
    // Only the telephone's options have hasTouch, without which Playwright refuses to tap.
    const isPhone = 'hasTouch' in options;

    const pressTwice = async (page: Page, button: Locator, apart: number) => {
      // A trial click waits until the button can be pressed, but does not press it.
      await button.click({ trial: true });
      // Buttons that have just changed take no press, and a page that is still coming moves them.
      await page.waitForTimeout(1000);
      // Measured once: the second press hits the same point, whatever stands there by then.
      // Clicking through the locator would wait for the button and follow it.
      const { x, y, width, height } = (await button.boundingBox())!;
      const at = [x + width / 2, y + height / 2] as const;
      const press = () => (isPhone ? page.touchscreen.tap(...at) : page.mouse.click(...at));
      await press();
      await page.waitForTimeout(apart);
      await press();
      await page.waitForTimeout(400);
    };

    test('a taxi takes one step', async ({ page, backend }) => {
      await signIn(page, 'flota');
      for (const apart of APART) {
        const id = await twoVehicles(backend, 2);
        await goTo(page, `/servicio/${id}`);
        await pressTwice(page, vehicle(page, 1).getByRole('button', { name: 'Aceptar', exact: true }), apart);
        // One step takes the first vehicle to 3 and leaves the second at 2. A further step would
        // carry the first one on.
        expect((await vehiclesOf(backend, id)).map(({ estado }) => estado)).toEqual([3, 2]);
        // Whoever means the next step takes it.
        await vehicle(page, 1).getByRole('button', { name: 'Esperando' }).click();
        await expect.poll(async () => (await vehiclesOf(backend, id))[0].estado).toBe(6);
        await goTo(page, '/home');
      }
    });

    test('a taxi to a station is one taxi, however long its price takes', async ({ page, backend }) => {
      // The answer takes 700 ms, which lies between the last two gaps, 600 and 950.
      await backend.answer({ method: 'POST', path: 'servicios.validateFecha', delay: 700 });
      for (const apart of APART) {
        await signIn(page, 'secretaria');
        await expect(page.locator('#UBICACION_TREN')).toBeEnabled();
        const before = (await taxisOf(backend)).length;
        await page.locator('#UBICACION_TREN').click();
        await page.locator('app-infraestructuras-list .list-row').first().click();
        await pressTwice(page, page.locator('#submitSuplementosButton'), apart);
        await expect.poll(async () => (await taxisOf(backend)).length).toBe(before + 1);
        // The poll ends with the first new trip. Another might still be on its way, so the trips
        // are counted again after a second.
        await page.waitForTimeout(1000);
        expect((await taxisOf(backend)).length).toBe(before + 1);
      }
    });

    test('a taxi is sent for, and called off, alone', async ({ page, backend }) => {
      await signIn(page, 'secretaria');
      const rows = page.locator('app-solicitudes-rapidas .list-row');
      // Two requests, so that the question below could name the wrong one: it must be about 207,
      // the later.
      for (const room of ['Habitación 205', 'Habitación 207']) {
        const count = await rows.count();
        await page.locator('#taxiYaButton').click();
        await page.locator('app-suplementos textarea').fill(room);
        await page.locator('#submitSuplementosButton').click();
        await expect(rows).toHaveCount(count + 1);
      }
      const before = await taxisOf(backend);
      const question = page.locator('ion-alert');
      for (const apart of APART) {
        await pressTwice(page, page.locator('#cancelarButton'), apart);
        // Two presses may open the question but must not answer it: the trips keep their states.
        expect(await taxisOf(backend)).toEqual(before);
        // A tap beside the question closes it.
        if (!(await question.count())) continue;
        await expect(question).toContainText('Habitación 207');
        await question.getByRole('button', { name: 'No' }).click();
        await expect(question).toHaveCount(0);
      }
    });
  });
}
