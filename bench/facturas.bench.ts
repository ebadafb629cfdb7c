/*
 * Measures the invoice screens at size: opening an invoice of 400 lines, typing in one of its
 * lines, and typing over a list of 5,000 invoices. The store is filled directly, first with the
 * lines of one draft and later with a year of copies. The first two measurements share a page, and
 * the last opening leaves the invoice there for the keys. The list gets a page of its own from
 * enter, after the copies are in.
 */
import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { median, report } from './measure';

/** What a hotel's guests ride in a month, on one invoice. */
const LINES = 400;
const ROUNDS = 8;
/** What an office issues in a year. */
const YEAR = 5000;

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
// Spread into an array first, so that removing lines can't disturb the walk over them.
for (const { idreg } of [...lines.by('idFactura', draft.idreg)]) lines.remove(idreg);
for (let numLinea = 1; numLinea <= LINES; numLinea++) {
  lines.add({
    idFactura: draft.idreg,
    numLinea,
    concepto: `Hotel Montseny - Aeropuerto, ${numLinea}`,
    fecha: '2027-01-05 10:00:00',
    importeUnitario: 20,
    baseImponible: 20,
    tipoIva: 0.1,
    importeIva: 2,
    total: 22,
  });
}
/**
 * The invoice's own sums must match its new lines: 400 times 20 is 8,000 before tax, and 400 times
 * 22 is 8,800 with it.
 */
const sums = { importeBase: 20 * LINES, baseImponible: 20 * LINES, importeTotal: 22 * LINES };
store.table('facturas').change(draft.idreg, sums);

const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
/**
 * browser.newPage makes a context of its own, so each page signs in for itself and has its own
 * counters.
 */
const enter = async () => {
  const page = await browser.newPage({ baseURL: url, viewport: { width: 1920, height: 1080 } });
  await signIn(page);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  /** Milliseconds that the page has worked so far. */
  const worked = async (metric: 'TaskDuration' | 'ScriptDuration') => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === metric)!.value * 1000;
  };
  return { page, worked };
};
const { page, worked } = await enter();
const openings: number[] = [];
// Rounds -2 and -1 warm up and aren't kept.
for (let round = -2; round < ROUNDS; round++) {
  // Timed inside the page, so the messages between Playwright and the browser don't count.
  const time = await page.evaluate(async (id) => {
    const start = performance.now();
    history.pushState(null, '', `/factura/${id}`);
    // pushState fires no event by itself; this one tells the app that the address has changed.
    dispatchEvent(new PopStateEvent('popstate'));
    while (!document.querySelector('app-factura-detail .linked-row'))
      await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, draft.idreg);
  if (round >= 0) openings.push(time);
  // The time ends at the first line, but the round goes on until the 400th is attached, so that
  // unfinished drawing doesn't run into the next step.
  await page
    .locator('.linked-row')
    .nth(LINES - 1)
    .waitFor({ state: 'attached' });
  if (round === ROUNDS - 1) break;
  await page.waitForTimeout(600);
  await goTo(page, '/home');
  // A row left from this round would end the next round's wait at once.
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
const strokes: number[] = [];
for (let round = 0; round < 20; round++) {
  const before = await worked('TaskDuration');
  await page.keyboard.press(String(round % 10));
  // Leaves time for what the key sets off later. The waiting itself adds nothing, since the
  // counter grows with work.
  await page.waitForTimeout(60);
  strokes.push((await worked('TaskDuration')) - before);
}
report({
  name: 'A key in one of its lines, all work of the page',
  yardstick: 'one frame',
  atMost: 1,
  worked: Math.min(...strokes),
  compared: 16,
});

// All of a year at once, as if they were this month's.
const table = store.table('facturas');
const samples = table.all().filter(({ tipo }) => tipo === 2);
/**
 * The Swedish locale writes the local date as 2027-01-05, the form that the rows use.
 */
const emision = new Date().toLocaleDateString('sv-SE');
for (let count = 0; count < YEAR; count++) {
  // The copy leaves its idreg behind, so it doesn't claim the key of its sample. The samples are
  // taken in turn, and the list of them was made before the first copy.
  const { idreg: _own, ...row } = samples[count % samples.length];
  table.add({ ...row, numero: `A-${count}`, emision, vencimiento: emision });
}
const office = await enter();
await goTo(office.page, '/facturas-cobro');
const list = office.page.locator('app-facturas-list');
await list.locator('.list-row').first().waitFor();
const loaded = async () => parseInt((await list.locator('results-line').textContent()) ?? '');
// Going to the end again and again makes the list load more, until the letters have the whole year
// to work on.
while ((await loaded()) < YEAR) {
  await list.locator('.list-row').last().scrollIntoViewIfNeeded();
  await office.page.mouse.wheel(0, 100_000);
  await office.page.waitForTimeout(30);
}
const letters: number[] = [];
// The text goes t, ta, t, empty, t, ta, so both narrowing and widening are measured.
for (const key of ['t', 'a', 'Backspace', 'Backspace', 't', 'a']) {
  const before = await office.worked('ScriptDuration');
  await office.page.keyboard.press(key);
  // Read before the pause, so script that runs later, after the key is free, isn't counted.
  letters.push((await office.worked('ScriptDuration')) - before);
  await office.page.waitForTimeout(500);
}
report({
  name: `A letter typed over ${YEAR.toLocaleString('en')} invoices, script until the key is free again`,
  yardstick: 'one frame',
  atMost: 1,
  worked: median(letters),
  compared: 16,
});

await browser.close();
await close();
process.exit();
