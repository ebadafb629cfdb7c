/*
 * Measures the operator console in Chromium against a sandbox server of its own: how long it takes
 * to open, how long frames last while a boundary is dragged, the longest wait after a key, and the
 * memory held after hours of work. Everything runs at the top level on one signed-in page, and the
 * order counts: the opening rounds leave the console open for the parts after them. The memory
 * part comes last and moves the sandbox's clock on by two and a half hours.
 */
import { chromium, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

/** The operator console on a busy evening: 400 drivers, 300 trips an hour, and somebody always on the telephone. */

const OPERATOR = 3;
const HOUR_S = 3_600;
/** Of the frames of a screen standing still, one in five may be missing. */
const SHARE = 1 / 0.8;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  drivers: 400,
  trips: 300,
  pace: 1,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: [
    ...['--no-sandbox', '--disable-gpu'],
    ...['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  ],
});
const context = await browser.newContext({ baseURL: url, viewport: { width: 1920, height: 1080 } });
// What runs TypeScript here marks functions with a helper that the page doesn't know.
await context.addInitScript('globalThis.__name = (named) => named');
const page = await context.newPage();
await signIn(page, 'operador');

/** From the address to the first row of each panel. */
const open = () =>
  page.evaluate(async () => {
    const start = performance.now();
    // `pushState` alone raises no event; the router learns of the new address from the `popstate`
    // dispatched next.
    history.pushState(null, '', '/call-center');
    dispatchEvent(new PopStateEvent('popstate'));
    const lists = ['app-call-center-sessions', 'app-call-center-servicios', 'app-situacion-flota-list'];
    const isThere = () => lists.every((list) => document.querySelector(`${list} .list-row`));
    while (!isThere()) await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
const times: number[] = [];
// Round -1 warms up and isn't counted, so rounds 0 to 6 give seven times. The last one breaks off
// before going home, as the parts below need the console open.
for (let round = -1; round < 7; round++) {
  const time = await open();
  if (round >= 0) times.push(time);
  await page.waitForTimeout(1_000);
  if (round === 6) break;
  await goTo(page, '/home');
  await page.waitForTimeout(700);
}
report({
  name: 'The console opens',
  yardstick: 'half a second',
  atMost: 1,
  worked: median(times),
  compared: 500,
});

// Dragging a boundary
const frameTime = (watched: Page) =>
  watched.evaluate(async () => {
    const start = performance.now();
    let frames = 0;
    while (performance.now() - start < 1_500) {
      await new Promise(requestAnimationFrame);
      frames++;
    }
    return (performance.now() - start) / frames;
  });
const grip = (await page
  .locator('app-call-center > .page-child > panel-grid > .panels > .resizer')
  .first()
  .boundingBox())!;
const [dragged, still]: number[][] = [[], []];
for (let round = 0; round < 5; round++) {
  still.push(await frameTime(page));
  const [x, y] = [grip.x + grip.width / 2, grip.y + grip.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Not awaited here, or the mouse would move only after the counting was over.
  const counting = frameTime(page);
  for (let step = 0; step < 70; step++) {
    // 70 steps take the sine to 69 / 6 = 11.5 radians, not quite two full swings of 150 px to
    // either side.
    await page.mouse.move(x + 150 * Math.sin(step / 6), y);
    await new Promise((resolve) => setTimeout(resolve, 16));
  }
  dragged.push(await counting);
  // Back to where it was taken hold of: `grip` is measured once, and the next round presses at the
  // same spot.
  await page.mouse.move(x, y);
  await page.mouse.up();
}
report({
  name: 'A frame while a boundary is dragged',
  yardstick: 'the same screen standing still',
  atMost: SHARE,
  worked: median(dragged),
  compared: median(still),
});

// Somebody types
const waits: number[] = [];
await page.locator('app-situacion-flota-list input').first().click();
for (const key of ['m', 'a', 'r', 'i', 'a', 'Backspace', 'Backspace', 'Backspace']) {
  // A trace for each key, so that every one of them yields a longest wait of its own.
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] });
  await page.keyboard.press(key);
  await page.waitForTimeout(900);
  waits.push(longestWait(await browser.stopTracing()));
}
report({
  name: 'A letter typed in the console, the longest wait',
  yardstick: 'what nobody notices',
  atMost: 1,
  worked: median(waits),
  compared: 50,
});

// Hours of calls and trips
const session = await context.newCDPSession(page);
const memory = async () => {
  await page.waitForTimeout(2_000);
  // Garbage goes first, so that `usedSize` tells what is still held.
  for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6;
};
const call = async () => {
  const ringing = sandbox.exchange.ring(`100${OPERATOR}`, {
    from: `6${Math.random().toString().slice(2, 10)}`,
  });
  if (!ringing) return;
  await page.keyboard.press('F8');
  await page.waitForTimeout(150);
  ringing.hangUp();
};
/**
 * Simulated time runs in steps of 5 s with a real pause of 5 ms: an hour is 720 steps, and a call
 * every 100 s makes 36.
 */
const live = async (seconds: number) => {
  for (let passed = 0; passed < seconds; passed += 5) {
    sandbox.clock.step(5);
    await new Promise((resolve) => setTimeout(resolve, 5));
    if (passed % 100 === 0) await call();
  }
};
// Half an hour goes by first, so that what fills up only once is already in `before`.
await live(HOUR_S / 2);
const before = await memory();
await live(2 * HOUR_S);
const after = await memory();
// The trips of the day stay in their list, some 8 kB each; calls leave nothing behind.
const isKept = after < before * 1.25;
if (!isKept) process.exitCode = 1;
console.log(
  `${isKept ? '✓' : '✗'} Memory after two hours of calls and trips: ${after.toFixed(1)} MB beside ${before.toFixed(1)} MB before them (at most 1.25 ×)`,
);

await browser.close();
await close();
// Without an argument it ends with `process.exitCode`, so a 1 set above is kept.
process.exit();
