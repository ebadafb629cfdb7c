/*
 * Measures how much the page computes to open the date panel of the test form by keyboard. Each
 * round focuses the field, reads the page's work counter, presses Enter, and reads it again once a
 * day button has the focus; the median of the rounds is reported.
 */
import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { median, report } from './measure';

/** Whoever picks dates hundreds of times a day doesn't wait for the calendar. */
const OPENINGS = 20;

buildClient();
const { url, close } = await startSandbox({ port: 0, appDir: join(import.meta.dirname, '../dist/app') });
const browser = await chromium.launch({ executablePath: findBrowser() });
const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
await page.goto(`${url}/test-form`);
const field = page.getByRole('button', { name: /^Llegada/ });
const session = await page.context().newCDPSession(page);
// The time that the page itself computes, however busy the machine is.
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
/**
 * The protocol gives the total in seconds since it was enabled, so callers subtract two readings,
 * here in milliseconds.
 */
const computed = async () => {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
};

const openings: number[] = [];
// Round -1 warms the page up and isn't kept, which leaves 20 figures.
for (let opening = -1; opening < OPENINGS; opening++) {
  await field.focus();
  const before = await computed();
  await page.keyboard.press('Enter');
  await page.locator('.picker-days button:focus').waitFor();
  if (opening >= 0) openings.push((await computed()) - before);
  // Pressed after the second reading, so closing the panel isn't counted as part of opening it.
  await page.keyboard.press('Escape');
}
report({
  name: 'The panel of a date and time, from the key to the chosen day, all work of the page',
  yardstick: 'a tenth of a second',
  atMost: 1,
  worked: median(openings),
  compared: 100,
});
await browser.close();
await close();
// Without an argument, Node exits with process.exitCode if something has set it.
process.exit();
