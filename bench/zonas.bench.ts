/*
 * Measures how long a frame takes while a corner is dragged on a crowded map, and how long a typed
 * letter waits. It builds the client, starts a sandbox and a browser, and lets openZones bring a
 * page to editing one zone. The page with 300 zones serves all three measurements in turn, so the
 * zoom set for the second still holds in the third. Each result goes to report beside a yardstick
 * taken in the same run.
 */
import { chromium, expect, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { Backend, goTo, signIn } from '../e2e/harness';
import { findMap, placeOf } from '../e2e/map';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

/** A fleet that has drawn all its town: zones of 80 corners that meet everywhere, without a graphics card. */

const FRAME_MS = 1_000 / 60;
/** Corners on each side of a zone. */
const SIDE = 20;
/**
 * In degrees: zone 0 reaches from 3.06 to 3.066 east and from 41.82 to 41.824 north.
 */
const [WEST, SOUTH, WIDE, HIGH] = [3.06, 41.82, 0.006, 0.004];

buildClient();
/**
 * Port 0 asks the system for a free port, so the address is known only from the returned url.
 */
const { url, close } = await startSandbox({ port: 0, appDir: join(import.meta.dirname, '../dist/app') });
const backend = new Backend(url);
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: ['--no-sandbox', '--disable-gpu'],
});

/** A square of a grid, whose sides are those of its neighbours. */
function zoneAt(index: number) {
  // Twenty zones to a row: index 23 is column 3 of row 1, so it starts at 3.078, 41.824.
  const [west, south] = [WEST + (index % 20) * WIDE, SOUTH + Math.floor(index / 20) * HIGH];
  const side = (from: readonly [number, number], to: readonly [number, number]) =>
    Array.from({ length: SIDE }, (_, step) => {
      // The share stops at 19/20. The end of a side is left to the next one, which starts there,
      // so four sides give 80 different corners.
      const share = step / SIDE;
      // Neighbours reach a shared corner by different sums, walking the side in opposite
      // directions. Rounding to seven decimals makes their numbers equal again.
      return [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share].map(
        (value) => Math.round(value * 1e7) / 1e7,
      );
    });
  const corners = [
    [west, south],
    [west + WIDE, south],
    [west + WIDE, south + HIGH],
    [west, south + HIGH],
  ] as const;
  // The remainder leads the fourth side back to the first corner. The polygon text then repeats
  // the first point, since WKT wants closed rings.
  const ring = corners.flatMap((corner, at) => side(corner, corners[(at + 1) % 4]));
  return {
    idreg: 1_000 + index,
    idFlota: 1,
    tipo: 10,
    descripcion: `Zona ${index}`,
    activa: 1,
    zIndex: 1,
    polygon: `POLYGON((${[...ring, ring[0]].map((point) => point.join(' ')).join()}))`,
    labelPoint: `POINT(${west + WIDE / 2} ${south + HIGH / 2})`,
    color: ['#2471A3', '#7D3C98', '#16A085', '#B9770E'][index % 4],
  };
}

async function openZones(count: number): Promise<Page> {
  const body = Array.from({ length: count }, (_, index) => zoneAt(index));
  // Set before signing in, so that it is ready when the page asks for its zones. It is dropped at
  // the end, before another page is opened with another count.
  await backend.answer({ method: 'POST', path: 'search/zonas', body, times: 9 });
  const context = await browser.newContext({ baseURL: url, viewport: { width: 1920, height: 1080 } });
  // page.evaluate sends its function as source text, so a __name call inside it needs a global in
  // the page. This one returns its argument unchanged.
  await context.addInitScript('globalThis.__name = (named) => named');
  const page = await context.newPage();
  await signIn(page, 'flota');
  await goTo(page, '/zonas?idFlota=1');
  await page.locator('app-zonas-list .list-row').first().waitFor();
  // The search also lets through Zona 30 to 39 when there are that many, hence the anchored
  // pattern below.
  await page.locator('app-zonas-list ion-searchbar input').fill('Zona 3');
  await page
    .locator('app-zonas-list .list-row')
    .filter({ has: page.locator('.title', { hasText: /^Zona 3$/ }) })
    .click();
  await page.locator('#editZonesButton').click();
  await findMap(page);
  await backend.forgetAnswers();
  return page;
}

/** Milliseconds for a frame while `move` is at work. */
async function frames(page: Page, move: (step: number) => Promise<unknown>): Promise<number> {
  // Not awaited yet: the page counts its frames while the loop below moves the pointer.
  const counted = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const begin = performance.now();
        let count = 0;
        const next = () => {
          const passed = performance.now() - begin;
          if (passed > 1_500) return resolve(passed / count);
          count++;
          requestAnimationFrame(next);
        };
        requestAnimationFrame(next);
      }),
  );
  let isOn = true;
  void counted.then(() => (isOn = false));
  for (let step = 0; isOn; step++) await move(step);
  return counted;
}

/** Where four of them meet. */
const CORNER = [WEST + 4 * WIDE, SOUTH + HIGH] as const;

/** A frame while the corner is dragged about, beside one while the pointer only moves over the map. */
async function watchDrag(page: Page, rounds: number) {
  const times = { dragged: [] as number[], moved: [] as number[] };
  // Round -1 warms up and is thrown away; it still undoes its drag.
  for (let round = -1; round < rounds; round++) {
    const { x, y } = await placeOf(page, CORNER);
    // Step 0 is exactly x, y, so the drag starts without a jump. The circle has a radius of 60
    // pixels and closes after about 57 steps.
    const circle = (step: number) =>
      page.mouse.move(x + 60 * Math.sin(step / 9), y + 60 * (1 - Math.cos(step / 9)));
    const moved = await frames(page, circle);
    await page.mouse.move(x, y);
    await page.mouse.down();
    const dragged = await frames(page, circle);
    await page.mouse.up();
    // A corner that nobody held would cost nothing. Let go anywhere, it may have left its zone in ruins.
    await page.locator('#undoButton:not(:disabled)').waitFor({ timeout: 3_000 });
    await page.waitForTimeout(300);
    const told = page.locator('ion-alert button');
    if (await told.count()) await told.click();
    await expect(page.locator('ion-alert')).toHaveCount(0);
    // Puts the corner back, so that the next round finds it at CORNER again.
    await page.keyboard.press('Control+z');
    if (round < 0) continue;
    times.moved.push(moved);
    times.dragged.push(dragged);
  }
  return { worked: median(times.dragged), compared: Math.max(FRAME_MS, median(times.moved)) };
}

const many = await openZones(300);
report({
  name: 'A frame while a corner is dragged among 300 zones of 80 corners, with the magnet on',
  yardstick: 'the same while the pointer only moves',
  atMost: 1.1,
  ...(await watchDrag(many, 5)),
});
// From far away, where half the town is in reach of the magnet.
await many.locator('app-zonas-map .ol-viewport').focus();
// The map takes keys only while it has the focus.
for (let step = 0; step < 3; step++) await many.keyboard.press('-');
report({
  name: 'The same with all of them in sight',
  yardstick: 'the same while the pointer only moves',
  atMost: 1.5,
  ...(await watchDrag(many, 5)),
});

/** The longest that a letter has to wait while a zone gets another name. */
async function typeName(page: Page): Promise<number> {
  await page.locator('app-zonas-list input.name').click();
  const waits: number[] = [];
  for (const letter of 'platjagran') {
    // One trace for each letter, so the median is taken over ten separate waits.
    await browser.startTracing(page, { categories: ['toplevel', '__metadata'] });
    await page.keyboard.press(letter);
    await page.waitForTimeout(300);
    waits.push(longestWait(await browser.stopTracing()));
  }
  return median(waits);
}
/**
 * Five zones are numbered 0 to 4, so Zona 3 is there to be edited too.
 */
const few = await openZones(5);
// The yardstick is at least 2 ms, so a tiny wait among five zones doesn't make the limit
// unreasonably tight.
report({
  name: 'A letter in the name of one of 300 zones',
  yardstick: 'one of five',
  atMost: 1.5,
  worked: await typeName(many),
  compared: Math.max(2, await typeName(few)),
});

await browser.close();
await close();
process.exit();
