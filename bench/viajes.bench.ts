/*
 * Fills the sandbox's table with trips, opens the list on it and measures painting, typing, a rush
 * of live changes, the opening of one trip and a change to the open trip. All of it shares one
 * page and one session, so the order matters: the search bar opened for typing stays open in the
 * rush, and the last part needs the trip that opened() has just left on screen. The live changes
 * go straight into the sandbox's channel, and the helpers at the end read the page's own counters.
 */
import { chromium, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import type { Row } from '../sandbox/engine/entity';
import { startSandbox } from '../sandbox/server';
import { wholeTrip } from '../sandbox/trips/live';
import { buildClient } from '../scripts/prepare.mjs';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

/** The trips list of a dispatch room as it is, and one trip's screen over it. */
const TRIPS = 5000;
const ROUNDS = 12;
const FRAME_MS = 16;
const CHANGES = 300;
const SECONDS = 10;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  rows: 4500,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const { store } = sandbox;
const table = store.table('servicios');
/**
 * The Swedish format reads like 2026-05-01 10:00:00, in local time; 16 characters keep it up to
 * the minute.
 */
const text = (time: Date) => time.toLocaleString('sv-SE').slice(0, 16);

/** From today on, a trip every three minutes. */
const trips = table
  .all()
  .filter((trip) => !trip['deleted'])
  .slice(0, TRIPS);
const kept = new Set(trips.map(({ idreg }) => idreg));
// Goes through a copy, because rows are removed on the way.
for (const { idreg } of [...table.all()]) if (!kept.has(idreg)) table.remove(idreg);
for (const [place, { idreg }] of trips.entries()) {
  // Every fifth trip gets estado 3. Place 20, for example, is picked up in an hour and has 3,
  // while place 21 has 1.
  const estado = place % 5 ? 1 : 3;
  table.change(idreg, { recogida: text(new Date(Date.now() + place * 180_000)), estado });
}

const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
const context = await browser.newContext({
  baseURL: url,
  viewport: { width: 1600, height: 1000 },
  reducedMotion: 'reduce',
});
const page = await context.newPage();
await signIn(page);
await goTo(page, '/servicios');
await page.locator('app-servicios-list .list-row').first().waitFor({ timeout: 120_000 });
await page.waitForTimeout(3000);
const session = await context.newCDPSession(page);
// The time that the page itself computes, however busy the machine is.
await session.send('Performance.enable', { timeDomain: 'threadTicks' });
const computed = async () => {
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
};
/**
 * The counter only grows, so the work is the difference of two readings. Whatever else the page
 * computes in between is counted too.
 */
const workOf = async (work: () => Promise<unknown>) => {
  const before = await computed();
  await work();
  return (await computed()) - before;
};

/** All rows once more, as the list makes them from its cache, and as many elements that know nothing. */
const painted = async (kind: 'list' | 'plain') =>
  workOf(() =>
    page.evaluate(async (what) => {
      const list = document.querySelector('app-servicios-list')!;
      if (what === 'list') {
        // Folded to nothing and back: what a change of kind does.
        const kind = list.querySelector<HTMLElement>('.list-tools .list-tool[aria-pressed=true]')!;
        kind.click();
        // A frame's callback runs before that frame is drawn, so only the second one proves that
        // the folded list has been painted.
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
        kind.click();
      } else {
        // Copies the markup of a real row, so the browser lays out the same elements and styles
        // without the list's code behind them.
        const row = list.querySelector('.list-row')!.outerHTML;
        const box = document.createElement('div');
        box.className = 'list-rows';
        box.innerHTML = row.repeat(5000);
        list.querySelector('list-rows')!.append(box);
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
        box.remove();
      }
      // Both kinds end with two frames, so the last painting falls within the measured work.
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
    }, kind),
  );
const paints = { list: [] as number[], plain: [] as number[] };
for (let round = 0; round < 4; round++) {
  for (const kind of ['plain', 'list'] as const) paints[kind].push(await painted(kind));
}
report({
  name: `${TRIPS.toLocaleString('en')} cached trips ordered, grouped and painted`,
  yardstick: 'their plain elements',
  atMost: 3,
  worked: median(paints.list),
  compared: median(paints.plain),
});

await page.locator('app-servicios-list #toggleSearchbar').click();
const keys = ['p', 'a', 'l', 'Backspace', 'Backspace', 'Backspace'];
/** The best time of each key, which a busy machine stretches least. */
const strokes = keys.map(() => Infinity);
/** What the page does meanwhile, whether somebody types or not. */
let quiet = Infinity;
for (let round = 0; round < 5; round++) {
  for (const [place, key] of keys.entries()) {
    // Each key keeps its own best of five rounds, since the same key at another place in the word
    // has other work to do.
    strokes[place] = Math.min(strokes[place], await scriptOf(() => page.keyboard.press(key)));
  }
  // The same wait without a key. Taken off below, it leaves the key's share: a median of 20 ms
  // with 6 ms of quiet counts as 14.
  quiet = Math.min(quiet, await scriptOf(async () => undefined));
}
report({
  name: `A letter typed over ${TRIPS.toLocaleString('en')} trips, script until the key is free again`,
  yardstick: 'one frame',
  atMost: 1,
  worked: median(strokes) - quiet,
  compared: FRAME_MS,
});

/** A whole night's changes as the channel brings them, with somebody typing. */
const changed = trips.filter((_trip, place) => place % 17 === 0).map((trip) => wholeTrip(store, trip));
async function rush(seconds: number): Promise<number> {
  const row = page.locator('app-servicios-list .list-row').nth(8);
  await row.hover();
  const top = async () => (await row.boundingBox())?.y ?? 0;
  const id = await row.getAttribute('id');
  // Follows the row by its id, because the ninth place may belong to another trip once the changes
  // come in.
  const pointed = page.locator(`#${id}`);
  const before = await top();
  let moved = 0;
  const start = Date.now();
  for (let change = 0; change < seconds * CHANGES;) {
    // Counts what is due by the clock, so a slow turn is made up for in the next: 30 ms call for 9
    // changes, 100 ms for 30.
    const due = ((Date.now() - start) / 1000) * CHANGES;
    for (; change < due; change++) {
      // Steps of seven spread neighbouring changes over the list. With 5,000 trips there are 295
      // to choose from, and all have their turn before one comes again.
      const trip = changed[(change * 7) % changed.length] as Row;
      const data = { ...trip, estado: 1 + (change % 7) };
      sandbox.channel.emit('rowAction', [{ action: 'modified', entity: 'servicios', data }]);
    }
    // A row that has no box at the moment counts as unmoved.
    moved = Math.max(moved, Math.abs(((await pointed.boundingBox())?.y ?? before) - before));
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  return moved;
}
// Two seconds of the same traffic before the trace starts, so that first-time work stays out of
// it.
await rush(2);
await browser.startTracing(page, { categories: ['toplevel'] });
const moved = await rush(SECONDS);
report({
  name: `A key pressed among ${CHANGES} live changes a second, at the worst moment`,
  yardstick: 'the twentieth of a second',
  atMost: 1,
  worked: longestWait(await browser.stopTracing()),
  compared: 50,
});
count('Pixels that the row under the pointer moved meanwhile', Math.round(moved), 0);

// One trip

const openings: number[] = [];
// Two openings warm up. Each round waits until the trip's screen is gone, or the next would find
// the old vehicles and end at once.
for (let round = -2; round < ROUNDS; round++) {
  const time = await opened(page);
  if (round >= 0) openings.push(time);
  await page.goBack();
  await page.waitForSelector('app-servicio-detail', { state: 'detached' });
  await page.waitForTimeout(300);
}
report({
  name: 'A trip opened from the list, until its vehicles show',
  yardstick: 'three tenths of a second',
  atMost: 1,
  // The best, which a busy machine stretches least.
  worked: Math.min(...openings),
  compared: 300,
});

await opened(page);
await page.waitForTimeout(1500);
/**
 * The number of the open trip is the last part of the address, and the changes below have to carry
 * it to reach this screen.
 */
const shown = wholeTrip(store, table.get(Number(new URL(page.url()).pathname.split('/').at(-1))) as Row);
const taken: number[] = [];
for (let round = 0; round < ROUNDS; round++) {
  // The text differs in each round, so waiting for it can't be satisfied by the change before.
  const data = { ...shown, estado: 1 + (round % 2), recogidaObservaciones: `Puerta ${round}` };
  taken.push(
    await workOf(async () => {
      sandbox.channel.emit('rowAction', [{ action: 'modified', entity: 'servicios', data }]);
      await page.getByText(`Puerta ${round}`).waitFor();
    }),
  );
}
report({
  name: 'What somebody else changes of the open trip, all work of the page',
  yardstick: 'one frame',
  atMost: 1,
  worked: Math.min(...taken),
  compared: FRAME_MS,
});

await browser.close();
await close();
process.exit();

/** Milliseconds from the click on a row until the trip's vehicles are painted. */
function opened(within: Page): Promise<number> {
  // The click and the clock both run within the page, so the time to and from the test process
  // isn't counted.
  return within.evaluate(async () => {
    const rows = document.querySelectorAll<HTMLElement>('app-servicios-list .list-row');
    const start = performance.now();
    rows[5].click();
    while (!document.querySelector('app-servicio-detail trip-vehicle'))
      await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
}

/** Milliseconds of script that a piece of work takes before the page is free again. */
async function scriptOf(work: () => Promise<unknown>): Promise<number> {
  // Unlike TaskDuration, this total leaves out layout and painting.
  const scripted = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000;
  };
  const before = await scripted();
  await work();
  // Lies within the measured span, so script that starts only after a delay is counted.
  await page.waitForTimeout(900);
  return (await scripted()) - before;
}

/**
 * Holds the number itself against the limit, not a ratio, so a limit of 0 can be asked for.
 */
function count(name: string, found: number, atMost: number) {
  if (found > atMost) process.exitCode = 1;
  console.log(`${found > atMost ? '✗' : '✓'} ${name}: ${found} (at most ${atMost})`);
}
