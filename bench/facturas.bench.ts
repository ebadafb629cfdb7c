import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { report } from './measure';

/** What a hotel's guests ride in a month, on one invoice. */
const LINES = 400;
const ROUNDS = 8;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const { store } = sandbox;
const draft = store
  .table('facturas')
  .all()
  .find(({ tipo, estado }) => tipo === 5 && estado === 1)!;
const lines = store.table('detallesFactura');
for (const { idreg } of [...lines.by('idFactura', draft.idreg)]) lines.remove(idreg);
for (let numLinea = 1; numLinea <= LINES; numLinea++) {
  lines.add({
    ...{ idFactura: draft.idreg, numLinea, concepto: `Hotel Montseny - Aeropuerto, ${numLinea}` },
    ...{ fecha: '2027-01-05 10:00:00', importeUnitario: 20, baseImponible: 20 },
    ...{ tipoIva: 0.1, importeIva: 2, total: 22 },
  });
}
const sums = { importeBase: 20 * LINES, baseImponible: 20 * LINES, importeTotal: 22 * LINES };
store.table('facturas').change(draft.idreg, sums);

const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
const page = await browser.newPage({ baseURL: url, viewport: { width: 1920, height: 1080 } });
await signIn(page);
const openings: number[] = [];
for (let round = -2; round < ROUNDS; round++) {
  const time = await page.evaluate(async (id) => {
    const start = performance.now();
    history.pushState(null, '', `/factura/${id}`);
    dispatchEvent(new PopStateEvent('popstate'));
    while (!document.querySelector('app-factura-detail .linked-row'))
      await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, draft.idreg);
  if (round >= 0) openings.push(time);
  await page
    .locator('.linked-row')
    .nth(LINES - 1)
    .waitFor({ state: 'attached' });
  if (round === ROUNDS - 1) break;
  await page.waitForTimeout(600);
  await goTo(page, '/home');
  await page.waitForSelector('app-factura-detail', { state: 'detached' });
  await page.waitForTimeout(300);
}
report({
  name: `An invoice of ${LINES} lines opened, until they show`,
  yardstick: 'three tenths of a second',
  atMost: 1,
  // The best, which a busy machine stretches least.
  worked: Math.min(...openings),
  compared: 300,
});

await page.locator('.row-layer').first().click();
const price = page.locator('app-factura-concepto [formcontrolname=importeUnitario] input');
await price.focus();
const session = await page.context().newCDPSession(page);
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
const worked = async () => {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
};
const strokes: number[] = [];
for (let round = 0; round < 20; round++) {
  const before = await worked();
  await page.keyboard.press(String(round % 10));
  await page.waitForTimeout(60);
  strokes.push((await worked()) - before);
}
report({
  name: 'A key in one of its lines, all work of the page',
  yardstick: 'one frame',
  atMost: 1,
  worked: Math.min(...strokes),
  compared: 16,
});

await browser.close();
await close();
process.exit();
