/*
 * Loads a sandbox with 10,000 rows and judges the opening of the accounts, the reopening of 1,000
 * areas and typing over all loaded accounts. The first two go through openList(), which gives both
 * the time until the rows are painted and the duration of the request, so that one can be compared
 * with the other or taken off it. Typing is measured on a second console by the computing time of
 * the page, not by the clock.
 */
import { chromium, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { Backend, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { openAllAccounts } from './all-accounts';
import { median, report } from './measure';

/** The console itself on 10,000 accounts: the first screen of the day that is long. */
const ACCOUNTS = 10_000;
const ROUNDS = 12;
/** How long a back-end takes on an ordinary day, in milliseconds; the sandbox alone needs less than ten. */
const ANSWER_AFTER_MS = 150;
/** The search bar waits for the end of the word, and the rows for their turn. */
const SETTLED_AFTER_MS = 900;

buildClient();
const sandbox = await startSandbox({
  port: 0,
  rows: ACCOUNTS,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: ['--no-sandbox'],
});

async function openConsole(): Promise<Page> {
  const context = await browser.newContext({
    baseURL: sandbox.url,
    viewport: { width: 1280, height: 800 },
    reducedMotion: 'reduce',
  });
  const page = await context.newPage();
  await signIn(page);
  await page.waitForLoadState('networkidle');
  return page;
}

/** From the tap to the painted rows, and how much of it was the back-end's. */
async function openList(
  page: Page,
  [path, entity] = ['usuarios', 'users'],
): Promise<{ shown: number; answered: number }> {
  await page.waitForURL('**/home');
  const times = await page.evaluate(
    async ([path, entity]) => {
      // The search below takes the first entry that fits, so entries of earlier visits have to go.
      performance.clearResourceTimings();
      const start = performance.now();
      history.pushState(null, '', `/${path}`);
      // pushState() alone fires no event; this one tells the router of the new address without
      // loading the page again.
      dispatchEvent(new PopStateEvent('popstate'));
      while (!document.querySelector(`app-${path}-list .list-row`)) await new Promise(requestAnimationFrame);
      // The rows are in the document but may not be drawn yet, so one more frame is counted.
      await new Promise(requestAnimationFrame);
      const shown = performance.now() - start;
      const requests = performance.getEntriesByType('resource');
      const asked = requests.find(({ name }) => name.includes(`/api/${entity}?`));
      // Counts on a request in each visit: if the list showed rows without asking, this would
      // throw.
      return { shown, answered: asked!.duration };
    },
    [path, entity],
  );
  await page.goBack();
  // If the old list were still there, the next visit would find its rows at once and measure
  // nothing.
  await page.waitForSelector(`app-${path}-list`, { state: 'detached' });
  await page.waitForTimeout(300);
  return times;
}

const backend = new Backend(sandbox.url);
const page = await openConsole();
// Two warm-up visits and twelve that count need 14 delayed answers.
await backend.answer({ method: 'GET', path: 'users', delay: ANSWER_AFTER_MS, times: ROUNDS + 2 });
const visits: { shown: number; answered: number }[] = [];
for (let round = -2; round < ROUNDS; round++) {
  const visit = await openList(page);
  if (round >= 0) visits.push(visit);
}
report({
  name: `The first page of ${ACCOUNTS.toLocaleString('en')} accounts`,
  yardstick: "the back-end's answer",
  atMost: 2,
  worked: median(visits.map(({ shown }) => shown)),
  compared: median(visits.map(({ answered }) => answered)),
});

const areas = Array.from({ length: 1000 }, (_, i) => ({
  idreg: 1001 + i,
  nombre: `Comarca ${i + 1}`,
  precioCerrado: 0,
}));
await backend.putRows('areas', areas);
const reopened: number[] = [];
for (let round = -3; round < ROUNDS; round++) {
  const { shown, answered } = await openList(page, ['areas', 'areas']);
  // Leaves what the page adds to the back-end's answer: rows after 230 ms with an answer of 180 ms
  // count as 50.
  if (round >= 0) reopened.push(shown - answered);
}
report({
  name: '1,000 areas opened again, beside the answer of the back-end',
  yardstick: 'a tenth of a second',
  atMost: 1,
  // The best, which a busy machine stretches least.
  worked: Math.min(...reopened),
  compared: 100,
});

const full = await openConsole();
await openAllAccounts(full, sandbox.sandbox);
const session = await full.context().newCDPSession(full);
// The time that the page itself computes, however busy the machine is.
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
/**
 * TaskDuration is a running total in seconds, so a caller takes the difference of two readings,
 * here in milliseconds.
 */
const computed = async () => {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
};
const strokes: number[] = [];
await full.locator('ion-searchbar input').click();
// Types "mart pu" and goes back to "mart", so the search both narrows and widens.
for (const key of ['m', 'a', 'r', 't', 'Space', 'p', 'u', 'Backspace', 'Backspace', 'Backspace']) {
  const before = await computed();
  await full.keyboard.press(key);
  // This wait lies between the two readings, so delayed filtering and painting count for the key
  // that caused them.
  await full.waitForTimeout(SETTLED_AFTER_MS);
  strokes.push((await computed()) - before);
}
report({
  name: `A letter typed over ${ACCOUNTS.toLocaleString('en')} loaded accounts, all work of the page`,
  yardstick: 'a tenth of a second',
  atMost: 1,
  worked: median(strokes),
  compared: 100,
});
await browser.close();
await sandbox.close();
process.exit();
