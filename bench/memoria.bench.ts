import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { wholeTrip } from '../sandbox/trips/live';
import { buildClient } from '../scripts/prepare.mjs';
import { report } from './measure';

/** The trips list stays open for a shift: it keeps the trips of the day, little of each, and nothing else. */
const HOURS = 8;
/** Milliseconds in which no other page has come: after signing in they all do, one by one. */
const QUIET_FOR_MS = 5000;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
const context = await browser.newContext({ baseURL: url, viewport: { width: 1600, height: 1000 } });
const page = await context.newPage();
let scripts = 0;
page.on('request', (request) => (scripts += Number(request.url().endsWith('.js'))));
await signIn(page);
await goTo(page, '/servicios');
await page.locator('app-servicios-list .list-row').first().waitFor({ timeout: 120_000 });
const session = await context.newCDPSession(page);

/** Lives through an hour; answers the megabytes that are in use then. */
async function hour(): Promise<number> {
  for (let minute = 0; minute < 60; minute++) {
    sandbox.clock.step(60);
    await page.waitForTimeout(60);
  }
  await page.waitForTimeout(1500);
  // What has become free by the first collection may hold something else.
  for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6;
}

for (let seen = -1; seen !== scripts;) {
  seen = scripts;
  await page.waitForTimeout(QUIET_FOR_MS);
}
const trips = () => sandbox.store.table('servicios').all();

const first = await hour();
const known = new Set(trips().map(({ idreg }) => idreg));
let last = first;
for (let passed = 1; passed < HOURS; passed++) last = await hour();
report({
  name: `Memory of the trips list after ${HOURS} hours of traffic`,
  yardstick: 'the first hour',
  atMost: 1.4,
  worked: last,
  compared: first,
  unit: 'MB',
});
const came = trips().filter(({ idreg }) => !known.has(idreg));
const told = came.map((trip) => JSON.stringify(wholeTrip(sandbox.store, trip)).length / 1000);
report({
  name: 'What each of them leaves there until midnight',
  yardstick: 'a trip as the channel tells it',
  atMost: 2,
  worked: ((last - first) * 1000) / came.length,
  compared: told.reduce((sum, size) => sum + size, 0) / came.length,
  unit: 'kB',
});
await browser.close();
await close();
