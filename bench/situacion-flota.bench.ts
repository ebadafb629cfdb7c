/*
 * Runs the fleet page against a sandbox and judges frame times, the longest waits and memory. The
 * map and list parts queue a made-up fleet with fleetOf(), open the page with openFleet() and then
 * send positions through the sandbox's channel with drive(). Each of them closes its context and
 * drops the leftover answers before the next begins. The memory part comes last, when no made-up
 * answer is left, and moves the sandbox's own clock instead.
 */
import { chromium, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { Backend, goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

/** The live fleet in the console itself, drawn without a graphics card. */

/** Milliseconds in which the frames are counted. */
const WATCHED_MS = 3_000;
const SMOOTH = 1_000 / 30;
/** Of the frames of a map standing still, one in five may be missing. */
const SHARE = 1 / 0.8;
const HOUR_S = 3_600;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  drivers: 300,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const backend = new Backend(url);
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: ['--no-sandbox', '--disable-gpu'],
});

/**
 * Each call signs in within a context of its own, so closing that context ends all that the page
 * had. A made-up fleet has to be queued before this, because the page asks for its vehicles while
 * it opens.
 */
async function openFleet(view: 'map' | 'list'): Promise<Page> {
  const context = await browser.newContext({ baseURL: url, viewport: { width: 1920, height: 1080 } });
  // What runs TypeScript here marks functions with a helper that the page doesn't know.
  await context.addInitScript('globalThis.__name = (named) => named');
  // Comes after the init script, so that the first document already has the helper.
  const page = await context.newPage();
  await signIn(page);
  await goTo(page, `/situacion-flota/${view}`);
  // A row in the list is a vehicle, but the map's viewport can be there before any vehicle is
  // drawn; the pause below gives the drawing its time.
  await page.waitForSelector(view === 'list' ? '.list-row' : '.ol-viewport');
  await page.waitForTimeout(3_000);
  return page;
}

const anywhere = () => ({ lat: 41.83 + Math.random() * 0.06, lng: 3.05 + Math.random() * 0.1 });
/**
 * For id 9 this gives fueraTurno 1 and disponible 1; for id 4 it gives 0 and 2.
 */
const stateOf = (id: number) =>
  ({ fueraServicio: 0, fueraTurno: id % 9 ? 0 : 1, disponible: (id % 3) + 1 }) as const;

/** Answers the next that asks with a fleet of this size. */
async function fleetOf(count: number) {
  const body = Array.from({ length: count }, (_, index) => ({
    idreg: index + 1,
    idUser: index + 1,
    alias: `Marina ${index}`,
    ...stateOf(index),
    user: { nombre: 'Marta', apellidos: `Vidal ${index}`, idRole: 4, idAbstractRole: 4 },
    vehiculo: { matricula: `${1000 + index} KYB`, countDispositivos: index % 2 },
    empresa: { idFlota: 1, flota: { idreg: 1, nombre: 'Taxis Palamós' } },
    trackingCurrent: { ...anywhere(), occurredAt: new Date().toISOString() },
    zonas: [{ idZona: 30 + (index % 20), horaEntrada: '2026-05-01 10:00:00' }],
  }));
  await backend.answer({ method: 'POST', path: 'search/situacionFlota', body, times: 9 });
}

/** Every vehicle tells a position each second, and now and then that it does something else. */
function drive(count: number): () => void {
  // These are new places, not those that fleetOf() answered with, so the first sample of a vehicle
  // makes it jump.
  const places = Array.from({ length: count }, anywhere);
  let [next, told] = [0, 0];
  const start = performance.now();
  const timer = setInterval(() => {
    // Sends what the elapsed time demands rather than a fixed number per tick, so a late timer
    // catches up. With 1,000 vehicles a tick after 10 ms sends 10 samples, and one that comes
    // after 50 ms sends 50.
    for (const due = ((performance.now() - start) / 1_000) * count; told < due; told++) {
      // Goes round all vehicles in turn. As next stays between 0 and count - 1, idProveedor runs
      // from 1 to count, the same numbers that fleetOf() gives.
      const place = places[(next = (next + 1) % count)];
      place.lat += (Math.random() - 0.5) * 2e-4;
      // The location is copied because place itself moves on in later rounds.
      const sample = { idProveedor: next + 1, location: { ...place }, occurredAt: new Date().toISOString() };
      // One sample in a hundred carries a state: about ten a second with 1,000 vehicles.
      const state = Math.random() < 0.01 ? { estado: stateOf(told) } : {};
      sandbox.channel.emitTo('tracking:all', 'trackingNotified', { ...sample, ...state });
    }
  }, 10);
  return () => clearInterval(timer);
}

const frameTime = (page: Page) =>
  page.evaluate(
    (watched) =>
      new Promise<number>((resolve) => {
        const start = performance.now();
        let frames = 0;
        // Runs within the page, once per animation frame. 180 frames in 3,000 ms give about 16.7
        // ms each; if the first frame comes only after the time is over, the answer is Infinity.
        const count = () => {
          const passed = performance.now() - start;
          if (passed >= watched) return resolve(passed / frames);
          frames++;
          requestAnimationFrame(count);
        };
        requestAnimationFrame(count);
      }),
    WATCHED_MS,
  );

/** A frame while all drive, beside one while all stand. */
async function watchMap(count: number, rounds: number) {
  await fleetOf(count);
  const page = await openFleet('map');
  const [moving, standing]: number[][] = [[], []];
  // Round -1 warms the page up and is thrown away. Each round measures standing before moving, and
  // the half seconds let the traffic get going and die down, so that neither figure holds part of
  // the other.
  for (let round = -1; round < rounds; round++) {
    const still = await frameTime(page);
    const stop = drive(count);
    await page.waitForTimeout(500);
    const driven = await frameTime(page);
    stop();
    await page.waitForTimeout(500);
    if (round < 0) continue;
    standing.push(still);
    moving.push(driven);
  }
  await page.context().close();
  await backend.forgetAnswers();
  // Named as report() takes them, so a caller can spread the result into it.
  return { worked: median(moving), compared: median(standing) };
}

// So few have names, which make room for each other and for those of the ground.
await fleetOf(150);
const named = await openFleet('map');
const stopNamed = drive(150);
const pauses: number[] = [];
// Each round has a trace of its own, so the median is taken over five longest waits and a single
// hiccup doesn't decide.
for (let round = 0; round < 5; round++) {
  await browser.startTracing(named, { categories: ['toplevel', '__metadata'] });
  await named.waitForTimeout(WATCHED_MS);
  pauses.push(longestWait(await browser.stopTracing()));
}
stopNamed();
report({
  name: 'The longest wait on the map while 150 vehicles with their names tell where they are each second',
  yardstick: 'what nobody notices',
  atMost: 1,
  worked: median(pauses),
  compared: 50,
});
await named.context().close();
await backend.forgetAnswers();

const thousand = await watchMap(1_000, 5);
// The limit is the looser of two. If a standing frame takes 16.7 ms, SMOOTH allows twice that,
// 33.3 ms; if it takes 30 ms, SMOOTH would allow only 1.11 times as much, so SHARE's 1.25 holds.
report({
  name: 'A frame of the map while 1,000 vehicles tell where they are each second',
  yardstick: 'the same map standing still',
  atMost: Math.max(SHARE, SMOOTH / thousand.compared),
  ...thousand,
});
// On eight cores that were busy with other work a frame took 170 ms, nearly all of it painting 10,000 pictures.
report({
  name: 'The same with 10,000 vehicles',
  yardstick: 'four frames a second',
  atMost: 1,
  worked: (await watchMap(10_000, 3)).worked,
  compared: 250,
});

await fleetOf(1_000);
const list = await openFleet('list');
const stop = drive(1_000);
const waits: number[] = [];
await list.locator('app-situacion-flota-list ion-searchbar input').click();
// The letters match the surnames of the made-up fleet, so rows remain while typing; the three last
// keys widen the search again, down to "vi".
for (const key of ['v', 'i', 'd', 'a', 'l', 'Backspace', 'Backspace', 'Backspace']) {
  await browser.startTracing(list, { categories: ['toplevel', '__metadata'] });
  await list.keyboard.press(key);
  await list.waitForTimeout(900);
  waits.push(longestWait(await browser.stopTracing()));
}
stop();
report({
  name: 'A letter typed in the list of 1,000 moving vehicles, the longest wait',
  yardstick: 'what nobody notices',
  atMost: 1,
  worked: median(waits),
  compared: 50,
});
await list.context().close();
await backend.forgetAnswers();

// An hour of the sample fleet's own life, with the page on.
const page = await openFleet('map');
const session = await page.context().newCDPSession(page);
const memory = async () => {
  await page.waitForTimeout(2_000);
  for (let round = 0; round < 3; round++) await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1e6;
};
/**
 * Each turn moves the sandbox 5 seconds on and then yields, so that events can go out. An hour is
 * 720 turns.
 */
const live = async (seconds: number) => {
  for (let passed = 0; passed < seconds; passed += 5) {
    sandbox.clock.step(5);
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
};
// A quarter of an hour passes before the first figure, so what fills up once at the start isn't
// taken for growth.
await live(HOUR_S / 4);
const before = await memory();
await live(HOUR_S);
const after = await memory();
/**
 * From 40 MB before, anything below 44 MB passes.
 */
const isKept = after < before * 1.1;
if (!isKept) process.exitCode = 1;
console.log(
  `${isKept ? '✓' : '✗'} Memory after an hour of a fleet's events: ${after.toFixed(1)} MB beside ${before.toFixed(1)} MB before it (at most 1.1 ×)`,
);

await browser.close();
await close();
// Without an argument it keeps the exit code set above, and it ends the process even if something
// still holds it open.
process.exit();
