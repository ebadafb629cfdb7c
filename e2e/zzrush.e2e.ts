/*
 * Drives one service with two vehicles from three signed-in consoles at once, to see whether their
 * screens stay in step. In each round `act` presses a random button on every page and answers what
 * it opens; after a pause, `seen` reads the screens, which are compared with each other and logged
 * beside the stored rows. Mismatches go into the shared `log`, printed at the end, and do not fail
 * the test. The rounds stop early once the service's `estado` passes 7.
 */
import { expect, type Page } from '@playwright/test';
import { goTo, otherConsole, signIn, test } from './harness';
import { type Row, trip, twoVehicles, vehiclesOf } from './trips';

const SEED = Number(process.env['SEED'] ?? 1);
/**
 * SEED fixes the sequence of numbers, but the pages draw from this one state while they run side
 * by side, so which page gets which number still depends on timing.
 */
let state = SEED * 7919;
const random = () => (state = (state * 1103515245 + 12345) % 2147483648) / 2147483648;
const any = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)];
const SKIP =
  /Modificar|Tracking|Imprimir|Valorar|destino|Navegar|Anular|Duplicar|Derivar|Liberar|Pago|Factura|presupuesto|importe|Suplementos|Finalizar|Iniciar|ofertas|Cobrar|Efectivo|TPV/i;
const wait = (ms: number) => new Promise((r) => setTimeout(r, ms));

async function act(page: Page, log: string[], who: string) {
  const buttons = trip(page).locator(
    'trip-action button:not([disabled]), trip-action ion-button:not([disabled])',
  );
  const names = (await buttons.allInnerTexts()).map((one) => one.trim());
  // Keeps positions rather than names, because `nth(index)` needs the place among all enabled
  // buttons: ['Anular', 'Aceptar', ''] gives [1].
  const open = names.flatMap((name, index) =>
    name && !SKIP.test(name) && (!/Cancelar/i.test(name) || false) ? [index] : [],
  );
  if (!open.length) return void log.push(`${who}: nothing (${names.join('|')})`);
  const index = any(open);
  log.push(`${who}: ${names[index]}`);
  // The locator is resolved again at the click, so a button that has vanished since the names were
  // read ends as "gone" instead of an error.
  await buttons
    .nth(index)
    .click({ timeout: 1000 })
    .catch(() => log.push(`${who}: gone`));
  // Polls up to 40 times, 250 ms apart, answering alerts and driver lists as they turn up. A pass
  // that finds neither ends the loop only from i = 15, about 4 seconds in, which leaves room for a
  // slow reply.
  for (let i = 0; i < 40; i++) {
    await wait(250);
    const alert = page.locator('ion-alert').last();
    if (await alert.count()) {
      const text = (await alert.innerText().catch(() => '')).replace(/\s+/g, ' ');
      const answer = alert
        .locator('button')
        .filter({ hasText: /^(Si|Aceptar)$/ })
        .last();
      log.push(`${who}:   alert ${text}`);
      await answer.click({ timeout: 1000 }).catch(() => undefined);
      continue;
    }
    const rows = page.locator('app-conductores-list .list-row');
    if (await rows.count()) {
      const row = rows.nth(Math.floor(random() * Math.min(4, await rows.count())));
      const name = (await row.innerText().catch(() => '')).split('\n').slice(0, 3).join(' ');
      // Leaves up to 1.5 seconds between reading a row and clicking it, in which another page can
      // choose the same driver.
      await wait(random() * 1500);
      log.push(`${who}:   chooses ${name}`);
      await row.click({ timeout: 2000 }).catch(() => undefined);
      await wait(400);
    } else if (i > 14) return;
  }
}

/**
 * The inner function runs in the browser, so it can use nothing declared outside itself. It gives
 * undefined when no service screen is showing, hence the `?.` where the views are read.
 */
const seen = (page: Page) =>
  page.evaluate(() => {
    const screen = [...document.querySelectorAll('app-servicio-detail:not(.ion-page-hidden)')].at(-1);
    const text = (e?: Element | null) => (e?.textContent ?? '').replace(/\s+/g, ' ').trim();
    return (
      screen && {
        state: text(screen.querySelector('.head .title')),
        vehicles: [...screen.querySelectorAll('trip-vehicle')].map((one) => text(one).slice(0, 160)),
        alert: text(document.querySelector('ion-alert')),
        toast: [...document.querySelectorAll('ion-toast')].map((t) => text(t.shadowRoot as never)),
      }
    );
  });

test('rush', async ({ page, browser, backend }) => {
  test.setTimeout(600_000);
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  await backend.putRows('servicios', { idreg: id, tipo: 1, estado: 1 });
  const pages = {
    flota: page,
    flota2: await otherConsole(browser, { locale: 'es-ES' }),
    super: await otherConsole(browser, { locale: 'es-ES' }),
  };
  for (const [who, one] of Object.entries(pages)) {
    // `flota2` signs in as `flota`, so two of the consoles share one user.
    await signIn(one, who.replace('2', ''));
    await goTo(one, `/servicio/${id}`);
    await expect(trip(one).locator('.head .title')).toBeVisible();
  }
  // Sent after the pages are open, so signing in and loading come before the delay is set.
  await fetch(`${backend.url}/sandbox/delay`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '[500, 2500]',
  });
  const log: string[] = [];
  for (let round = 0; round < 14; round++) {
    log.push(`--- ${round}`);
    await Promise.all(
      Object.entries(pages).map(async ([who, one]) => {
        await wait(random() * 1500);
        await act(one, log, who);
      }),
    );
    await wait(6000);
    const [all, drivers, [servicio]] = [
      await vehiclesOf(backend, id),
      await backend.rows<Row>('proveedores'),
      (await backend.rows<Row>('servicios')).filter((one) => one.idreg === id),
    ];
    const truth = all.map(
      (one) => `${one.estado} ${drivers.find(({ idreg }) => idreg === one['idProveedor'])?.['alias'] ?? '-'}`,
    );
    const views = await Promise.all(Object.values(pages).map(seen));
    // Alerts and toasts stay out of the comparison, since they may rightly differ from page to
    // page.
    const texts = views.map((view) => JSON.stringify([view?.state, view?.vehicles]));
    log.push(`DB ${servicio['estado']} ${truth.join(' | ')}`);
    // Drivers of vehicles whose `estado` is below 8, without the empty ones. A repeated id shrinks
    // the set: [5, 5] has size 1 against length 2.
    const taken = all
      .filter((one) => Number(one.estado) < 8)
      .map((one) => one['idProveedor'])
      .filter(Boolean);
    if (new Set(taken).size < taken.length) log.push('!!! ONE DRIVER FOR TWO');
    if (new Set(texts).size > 1) log.push('!!! DIFFERENT: ' + texts.join('\n     '));
    else log.push(texts[0]);
    for (const view of views) if (view?.alert) log.push(`   open alert: ${view.alert}`);
    if (Number(servicio['estado']) > 7) break;
  }
  console.log(log.join('\n'));
});
