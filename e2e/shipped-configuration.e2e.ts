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
  const trip = (await backend.rows<Row>('servicios')).find((one) => one['tipo'] === 1 && one['estado'] === 0)!;
  await backend.putRows('servicios', { idreg: trip.idreg, ...flight });
  await goTo(page, `/reservar/${trip.idreg}`);
  const booking = page.locator('app-reservar');
  await booking.locator('#nextSlideToRecorrido').click();
  await booking.locator('#nextSlideToConfirmar').click();
  await booking.getByRole('button', { name: 'Vuelo' }).click();
  const info = page.locator('app-info-vuelos');
  await expect(info.locator('article')).toBeVisible();
  await info.getByRole('button', { name: 'Cerrar' }).click();
  await expect(booking).toBeVisible();

  // No key comes with a change: one whose answer got lost is looked for.
  const keys: (string | undefined)[] = [];
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().includes('/api/area?'))
      keys.push(Object.keys(request.headers()).find((name) => name.includes('operation')));
  });
  await goTo(page, '/area/new');
  await page.locator('app-area-detail input').first().fill('Costa nova');
  await backend.answer({ method: 'POST', path: 'area', lose: true });
  await page.locator('app-area-detail').getByRole('button', { name: 'Guardar' }).click();
  const made = async () => (await backend.rows<Row>('areas')).filter((one) => one['nombre'] === 'Costa nova');
  await expect.poll(async () => (await made()).length).toBe(1);
  await expect(page.locator('app-area-detail')).toHaveCount(0);
  expect(await made()).toHaveLength(1);
  expect(keys).toEqual([undefined]);
});
