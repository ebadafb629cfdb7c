/*
 * Serves two builds from two sandboxes, the client and an empty page, and compares how long each
 * takes to paint in a new browser context. opened() times both in the same way. One more opening
 * of the sign-in screen then collects the scripts it asks for, whose compressed sizes are summed
 * and held against a fixed limit.
 */
import { chromium, type Page } from '@playwright/test';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { findBrowser } from '../desktop/browser';
import { buildClient } from '../scripts/prepare.mjs';
import { startSandbox } from '../sandbox/server';
import { buildPage } from './build';
import { median, report } from './measure';

/** The sign-in screen beside an empty page as the same screen kit makes it, both opened for the first time. */

const MOST_SCRIPT = 300;
const dist = (name: string) => join(import.meta.dirname, '../dist', name);

buildClient();
buildPage('empty');
const login = await startSandbox({ port: 0, appDir: dist('app') });
const empty = await startSandbox({ port: 0, appDir: dist('empty') });
const browser = await chromium.launch({ executablePath: findBrowser() });

/** Milliseconds from asking for the page until the element is painted. */
async function opened(url: string, selector: string, watch?: (page: Page) => void): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 1000, height: 800 } });
  const page = await context.newPage();
  // Called before the navigation, so a listener set here hears the very first request.
  watch?.(page);
  await page.goto(url, { waitUntil: 'commit' });
  // Tries again on every animation frame until the element exists and is visible; the value is
  // then the page's own clock, which counts from the start of its navigation.
  const painted = await page.waitForFunction(
    (wanted) =>
      document.querySelector(wanted)?.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
      performance.now(),
    selector,
    { polling: 'raf' },
  );
  const time = (await painted.jsonValue()) as number;
  await context.close();
  return time;
}
const openLogin = (watch?: (page: Page) => void) =>
  opened(`${login.url}/login`, 'app-login input[type=password]', watch);

const worked: number[] = [];
const compared: number[] = [];
// Rounds -2 and -1 warm up the browser and both servers; the twelve after them count.
for (let round = -2; round < 12; round++) {
  const times = [await opened(empty.url, 'ion-content h1'), await openLogin()];
  if (round < 0) continue;
  compared.push(times[0]);
  worked.push(times[1]);
}
report({
  name: 'Sign-in screen ready to type in',
  yardstick: 'an empty page',
  atMost: 1.8,
  worked: median(worked),
  compared: median(compared),
});

const scripts = new Set<string>();
await openLogin((page) =>
  page.on('request', (request) => {
    if (request.url().endsWith('.js')) scripts.add(new URL(request.url()).pathname);
  }),
);
/**
 * Compresses the built files from disk, so the figure doesn't depend on how the sandbox sends
 * them.
 */
const sizes = [...scripts].map((file) => brotliCompressSync(readFileSync(join(dist('app'), file))).length);
const kilobytes = sizes.reduce((sum, size) => sum + size, 0) / 1000;
const tooMuch = kilobytes > MOST_SCRIPT;
if (tooMuch) process.exitCode = 1;
console.log(
  `${tooMuch ? '✗' : '✓'} Script before the sign-in screen: ${kilobytes.toFixed(0)} kB compressed (at most ${MOST_SCRIPT})`,
);

await browser.close();
await login.close();
await empty.close();
