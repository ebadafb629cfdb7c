import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { report } from './measure';

/** The trips list stays open for a shift: what it keeps of each trip has to be little. */
const HOURS = 8;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
const context = await browser.newContext({ baseURL: url, viewport: { width: 1600, height: 1000 } });
const page = await context.newPage();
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

const first = await hour();
let last = first;
for (let passed = 1; passed < HOURS; passed++) last = await hour();
const figure = { yardstick: 'the first hour', atMost: 1.4, worked: last, compared: first, unit: 'MB' };
report({ name: `memory of the trips list after ${HOURS} hours of traffic`, ...figure });
await browser.close();
await close();
