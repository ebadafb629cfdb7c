/*
 * Runs the app on the environment.json that ships, with only addresses pointed at the sandbox, and
 * follows a trip as far as its flight information. The route has to stand before signIn, which is
 * when the app needs its configuration.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, goTo, signIn, test } from './harness';
import type { Row } from './trips';

const SHIPPED = JSON.parse(readFileSync(join(import.meta.dirname, '../assets/environment.json'), 'utf8')) as {
  google: { maps: object };
};

test('the configuration that goes out works with nothing but addresses added', async ({
  page,
  backend,
  sandboxUrl,
}) => {
  // Later keys win: api, ws and google replace the shipped ones, while spreading google.maps again
  // keeps its other settings beside the new url.
  await page.route('**/assets/environment.json', (route) =>
    route.fulfill({
      json: {
        ...SHIPPED,
        api: `${sandboxUrl}/api`,
        ws: { url: sandboxUrl, path: '/ws/socket.io' },
        google: { maps: { ...SHIPPED.google.maps, url: `${sandboxUrl}/maps/library.js` } },
      },
    }),
  );
  await signIn(page);

  // Where no site for flights is named, the back-end knows them.
  const flight = { tipo: 1, estado: 0, recogidaSeleccion: 3, recogidaTrackingNum: 'VY1234' };
  const trip = (await backend.rows<Row>('servicios')).find(
    (one) => one['tipo'] === 1 && one['estado'] === 0,
  )!;
  // The row is changed before the booking page opens, so that it loads as a flight pickup.
  await backend.putRows('servicios', { idreg: trip.idreg, ...flight });
  await goTo(page, `/reservar/${trip.idreg}`);
  const booking = page.locator('app-reservar');
  await booking.locator('#nextSlideToRecorrido').click();
  await booking.locator('#nextSlideToConfirmar').click();
  await booking.getByRole('button', { name: 'Vuelo' }).click();
  const info = page.locator('app-info-vuelos');
  await expect(info.locator('article')).toBeVisible();
  await info.getByRole('button', { name: 'Cerrar' }).click();
  await expect(info).toHaveCount(0);
});
