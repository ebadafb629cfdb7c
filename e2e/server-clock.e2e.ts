/*
 * Runs the console on computers whose clock or time zone differs from the office's. Only the
 * browser is shifted: expected times come from the test process, through madrid(), and so keep to
 * real time. The shift has to be installed before the page loads, which is why it sits in the
 * hooks and not in the tests.
 */
import { expect, goTo, signIn, test } from './harness';
import { trip, twoVehicles, vehiclesOf } from './trips';

const HOUR_MS = 3_600_000;
/**
 * The Swedish format gives "2030-01-05 09:07:00", which sorts as text in order of time and can be
 * cut to minutes with slice(0, 16).
 */
const madrid = (at: number) => new Date(at).toLocaleString('sv-SE', { timeZone: 'Europe/Madrid' });

test.describe('on a computer set to New York, and a day behind', () => {
  test.use({ timezoneId: 'America/New_York' });
  // Runs in the page ahead of its own scripts. The function is sent there as text, so the hours
  // have to come in as an argument.
  test.beforeEach(({ page }) =>
    page.addInitScript((behind) => {
      const real = Date;
      const now = () => real.now() - behind;
      globalThis.Date = new Proxy(real, {
        // new Date() without arguments gets the shifted time, while a given date is built
        // unchanged.
        construct: (target, given) => Reflect.construct(target, given.length ? given : [now()]) as Date,
        get: (target, name) => (name === 'now' ? now : (Reflect.get(target, name) as unknown)),
      });
    }, 24 * HOUR_MS),
  );

  test('a taxi now is one for now', async ({ page, backend }) => {
    await signIn(page, 'secretaria');
    await page.locator('#taxiYaButton').click();
    await page.locator('#submitSuplementosButton').click();
    const sent = async () => (await backend.requests('servicio')).find(({ method }) => method === 'POST');
    await expect.poll(sent).toBeTruthy();
    const { recogida } = (await sent())!.body as { recogida: string };
    // Both sides are texts in the same order of year to second, so comparing them compares times.
    expect(recogida >= madrid(Date.now() - 60_000) && recogida <= madrid(Date.now() + 5 * 60_000)).toBe(true);
  });

  test('a late cancellation costs what it costs', async ({ page, backend }) => {
    const id = await twoVehicles(backend, 3);
    // Twenty minutes from now. By the computer's own clock the trip would still be a day and
    // twenty minutes away, and no late cancellation.
    const recogida = madrid(Date.now() + HOUR_MS / 3).slice(0, 16);
    await backend.putRows('servicios', { idreg: id, recogida });
    await signIn(page, 'flota');
    await goTo(page, `/servicio/${id}`);
    await trip(page).locator('#servicios_cancelar').click();
    await page.locator('app-cancelar-servicio').getByRole('button', { name: 'Cancelar' }).click();
    await expect
      .poll(async () => (await vehiclesOf(backend, id)).map(({ importe }) => importe))
      .toEqual([10, 10]);
  });
});

test.describe('on a computer a day ahead', () => {
  test.beforeEach(({ page }) => page.clock.install({ time: Date.now() + 24 * HOUR_MS }));

  for (const tells of ['each answer', 'the channel alone']) {
    test(`today’s trips are there after a reload, where ${tells} tells the time`, async ({
      page,
      backend,
    }) => {
      const id = await twoVehicles(backend, 3);
      await signIn(page, 'flota');
      await goTo(page, '/servicios');
      if (tells === 'the channel alone') {
        // Takes the date header off the API's answers, which leaves the socket to tell the time.
        await page.route('**/api/**', async (route) => {
          const response = await route.fetch();
          const { date: _, ...headers } = response.headers();
          await route.fulfill({ response, headers });
        });
        // Its greeting comes once the list has asked for the wrong day.
        await page.routeWebSocket(/socket\.io/, (socket) => {
          // With a handler set, Playwright no longer passes the server's messages on by itself, so
          // the late send is what delivers them. The other direction still flows freely. The route
          // takes hold of the socket opened by the reload.
          const server = socket.connectToServer();
          server.onMessage((message) => void setTimeout(() => socket.send(message), 1_500));
        });
      }
      await page.reload();
      const list = page.locator('app-servicios-list');
      await expect(list.locator('.list-row', { hasText: String(id) }).first()).toBeVisible();
      await expect(list.locator('.list-today')).toHaveCount(1);
    });
  }
});

test.describe('in London', () => {
  test.use({ timezoneId: 'Europe/London' });

  test('the night in which the clocks go forward has the hours of the office', async ({ page, backend }) => {
    const id = await twoVehicles(backend, 3);
    const year = Number(madrid(Date.now()).slice(0, 4)) + 1;
    // The last Sunday of March: if the 31st is a Wednesday, day 3, the result is 28. It cannot
    // fall below 25, so the day has two digits. Next year's is taken so that it lies ahead.
    const sunday = `${year}-03-${31 - new Date(Date.UTC(year, 2, 31)).getUTCDay()}`;
    await backend.putRows('servicios', {
      idreg: id,
      recogida: `${sunday} 01:30`,
      llegada: `${sunday} 04:30`,
    });
    await signIn(page, 'flota');
    await goTo(page, `/servicio/${id}`);
    const field = trip(page).locator('app-datetime[formcontrolname=recogida]');
    // London skips from 01:00 to 02:00 that night, so 01:30 does not exist on this computer but
    // does in Madrid.
    await expect(field).toContainText('01:30');
    await field.locator('.datetime-button').press('0');
    // Together with the 0 that opened the field this makes 02:30, which Madrid skips. The field
    // moves it an hour on, to 03:30.
    await page.keyboard.type('230');
    await page.keyboard.press('Enter');
    await expect(field).toContainText('03:30');
    await expect(field.locator('error-message')).toContainText('los relojes se adelantan');
    const sent = async () => (await backend.requests('servicios.edit.recogida')).at(-1)?.body;
    await expect.poll(sent).toMatchObject({ recogida: `${sunday} 03:30` });
  });
});
