/*
 * Cuts a browser off, changes data behind its back and checks that the screen catches up by itself
 * once the line returns. Each entry of SCREENS brings one screen into a known state and returns
 * two closures: happens makes the change in the back-end during the outage, shows waits for its
 * trace on the screen. The loop at the end runs each entry with a short and a long outage. Nothing
 * in shows may reload the page, or it would prove nothing about catching up.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { type Row, trip, twoVehicles, vehiclesOf } from './trips';

/**
 * State numbers as the rows hold them; the console shows 1 as Confirmado and 3 as Aceptado.
 */
const [CONFIRMED, ACCEPTED, ARRIVING, CALLED_OFF] = [1, 3, 5, 9];
/** How long after the line's return a screen may show what was, in milliseconds. */
const SOON = { timeout: 10_000 };

/** What has happened behind somebody's back, and how their screen tells it. */
interface Change {
  happens: () => Promise<unknown>;
  shows: () => Promise<unknown>;
}

/**
 * Takes the first match. If there is none, the test stops at the first property read from
 * undefined.
 */
const find = async (backend: Backend, plural: string, is: (row: Row) => unknown): Promise<Row> =>
  (await backend.rows<Row>(plural)).find(is)!;

/**
 * The state is kept on the trip and on each of its vehicles, so both are written.
 */
const setState = async (backend: Backend, id: number, estado: number) => {
  const vehicles = await vehiclesOf(backend, id);
  await backend.putRows(
    'prestaciones',
    vehicles.map(({ idreg }) => ({ idreg, estado })),
  );
  await backend.putRows('servicios', { idreg: id, estado });
};

const SCREENS: Record<string, (page: Page, backend: Backend) => Promise<Change>> = {
  "a driver's home": async (page, backend) => {
    const user = await find(backend, 'users', ({ email }) => email === 'conductor@quendra.test');
    const { idreg, idVehiculo } = await find(backend, 'proveedores', ({ idUser }) => idUser === user.idreg);
    const { idEmpresa } = await find(backend, 'vehiculos', (one) => one.idreg === idVehiculo);
    await backend.putRows('vehiculos', { idreg: 1, idEmpresa, matricula: '1111 TTT' });
    // A known start, whatever the test data say; otherwise the later change might change nothing.
    await backend.putRows('proveedores', { idreg, fueraServicio: 0, fueraTurno: 0, disponible: 1 });
    await signIn(page, 'conductor');
    const home = page.locator('app-home');
    await expect(home).toContainText('En turno, disponible');
    return {
      happens: () => backend.putRows('proveedores', { idreg, fueraServicio: 1, idVehiculo: 1 }),
      shows: async () => {
        await expect(home).toContainText('Fuera de servicio', SOON);
        await expect(home.locator('vehicle-card')).toContainText('1111 TTT', SOON);
      },
    };
  },
  'a chat': async (page, backend) => {
    const { idreg } = await find(
      backend,
      'interactionSessions',
      (one) => !one['closed'] && one['idFlota'] === 1 && one['providerType'] === 1 && one.idreg > 1,
    );
    await signIn(page, 'operador');
    await goTo(page, '/interactions');
    await page.locator(`#interactionSession_${idreg}`).click();
    await expect(page.getByPlaceholder('Escriba un mensaje')).toBeVisible();
    return {
      happens: () => backend.putRows('interactionSessions', { idreg, closed: '2030-01-01 10:00' }),
      shows: () => expect(page.getByPlaceholder('La conversación está cerrada')).toBeVisible(SOON),
    };
  },
  'the map of an arriving taxi': async (page, backend) => {
    const id = await twoVehicles(backend, ARRIVING);
    await signIn(page, 'cliente');
    await goTo(page, `/servicio/${id}/tracking`);
    const map = page.locator('app-servicio-tracking');
    await expect(map).toBeVisible();
    // Only then is the trip there.
    await expect(map.getByRole('status')).toHaveCount(0);
    return {
      happens: () => setState(backend, id, CALLED_OFF),
      shows: () => expect(map).toHaveCount(0, SOON),
    };
  },
  'the map of an arriving taxi, opened as the line fell,': async (page, backend) => {
    const id = await twoVehicles(backend, ARRIVING);
    const [{ idProveedor }] = await vehiclesOf(backend, id);
    await signIn(page, 'cliente');
    // Matches /api/servicio with or without a query, but not longer paths such as /api/servicios.
    const question = /\/api\/servicio(\?|$)/;
    await page.route(question, (route) => route.abort());
    // Listening has to start before the navigation, or the failed request could be over by then.
    // The promise is awaited further down.
    const fails = page.waitForEvent('requestfailed', (request) => question.test(request.url()));
    await goTo(page, `/servicio/${id}/tracking`);
    await fails;
    const map = page.locator('app-servicio-tracking');
    // The button is disabled as long as the trip is unknown, which shows that the question really
    // went unanswered.
    await expect(map.locator('#followConductorButton')).toHaveClass(/button-disabled/);
    return {
      happens: async () => {
        // From here on the question may pass, but the browser is offline, so it can't be answered
        // before the line is back.
        await page.unroute(question);
        await backend.driver(Number(idProveedor), { location: { lat: 41.85, lng: 3.12 } });
      },
      shows: async () => {
        await expect(map.locator('#followConductorButton')).not.toHaveClass(/button-disabled/, SOON);
        await expect(page.getByRole('alertdialog')).toHaveCount(0);
      },
    };
  },
  "a fleet's map": async (page, backend) => {
    // Drivers with a known position. The one chosen below must also belong to a company of fleet
    // 1, have a vehicle and not be out of service.
    const seen = new Set((await backend.rows<Row>('trackings')).map(({ idreg }) => idreg));
    const company = await find(backend, 'empresas', ({ idFlota }) => idFlota === 1);
    const { idreg } = await find(
      backend,
      'proveedores',
      (one) =>
        seen.has(one.idreg) &&
        one['idEmpresa'] === company.idreg &&
        one['idVehiculo'] &&
        !one['fueraServicio'],
    );
    await signIn(page, 'flota');
    await goTo(page, '/situacion-flota/list');
    await page.locator(`#situacionFlota_${idreg}`).click();
    const driver = page.locator('driver-window button');
    await expect(driver).toBeVisible();
    return {
      happens: () => backend.putRows('proveedores', { idreg, alias: 'Garbí 14' }),
      shows: () => expect(driver).toContainText('Garbí 14', SOON),
    };
  },
  'a trip in a panel of the operator console': async (page, backend) => {
    const id = await twoVehicles(backend, CONFIRMED);
    await signIn(page, 'operador');
    await page.locator('#call-center').click();
    // The row of the second vehicle: for trip 40 the text looked for is 40-2.
    await page.locator('app-call-center-servicios .list-row', { hasText: `${id}-2` }).click();
    const title = trip(page).locator('.head .title');
    await expect(title).toHaveText('Confirmado');
    return {
      happens: () => setState(backend, id, ACCEPTED),
      shows: () => expect(title).toHaveText('Aceptado', SOON),
    };
  },
  'a list with a search': async (page, backend) => {
    await signIn(page);
    await goTo(page, '/usuarios');
    const rows = page.locator('app-usuarios-list .list-row');
    await page.locator('app-usuarios-list ion-searchbar input').fill('montserrat');
    await expect(rows.first()).toContainText('Montserrat');
    // Waits for the search to take effect; before that the first row could still be replaced by
    // another.
    await expect(rows.filter({ hasNotText: 'Montserrat' })).toHaveCount(0);
    // The row's id ends in the user's number: usuario_12 gives 12.
    const idreg = Number((await rows.first().getAttribute('id'))!.split('_')[1]);
    return {
      happens: () => backend.putRows('users', { idreg, apellidos: 'Garbí Nou' }),
      shows: () => expect(page.locator(`#usuario_${idreg}`)).toContainText('Garbí Nou', SOON),
    };
  },
};

for (const [screen, open] of Object.entries(SCREENS)) {
  for (const seconds of [5, 60]) {
    test(`${screen} shows what has changed while the line was lost for ${seconds} seconds`, async ({
      page,
      context,
      backend,
    }) => {
      // Comes before the page loads, so that its timers run on the clock that is moved below.
      // There, 60 seconds go by in twelve jumps, each of which fires a due timer once at most.
      await page.clock.install();
      const { happens, shows } = await open(page, backend);
      // A browser that is offline keeps the channels that it has.
      await context.setOffline(true);
      await backend.channel(false);
      await happens();
      // In steps, for whoever tries again and again.
      for (let passed = 0; passed < seconds; passed += 5) await page.clock.fastForward(5_000);
      // The channel is let through first, so that it can be opened as soon as the browser notices
      // that it is online.
      await backend.channel(true);
      await context.setOffline(false);
      await shows();
    });
  }
}
