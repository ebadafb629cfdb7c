/*
 * Measures a Google map in a headless browser against a local sandbox: how long it takes to stand,
 * and how long a frame takes while it is dragged with all its vehicles moving. The frames are
 * measured once with the map's markers and once with plain images placed by hand, each time in a
 * new page. After a round for warming up, five rounds go into the two reports, which set the exit
 * code when a bound is broken.
 */
import { chromium, type Page } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { median, report } from './measure';

/** A fleet's map, drawn without a graphics card: 200 zones, 1,000 vehicles that all move in every frame. */

const UNNOTICED_MS = 500;
/**
 * The longest that a frame may take at thirty a second, about 33.3 ms.
 */
const SMOOTH = 1000 / 30;

// Has to come before the sandbox starts, which is given the built client to serve.
buildClient();
const sandbox = await startSandbox({ port: 0, appDir: join(import.meta.dirname, '../dist/app') });
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--disable-gpu'] });

/** An empty map, and how long it took to stand with its ground. */
async function openMap(): Promise<{ page: Page; time: number }> {
  const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
  // What runs TypeScript here marks functions with a helper that the page doesn't know.
  await page.addInitScript('globalThis.__name = (named) => named');
  // Any small file of the sandbox will do: it gives the page that origin, and its content is
  // replaced in the next step.
  await page.goto(`${sandbox.url}/assets/environment.json`);
  await page.setContent(`<div id="ground" style="position: fixed; inset: 0"></div>`);
  await page.addScriptTag({ url: `${sandbox.url}/maps/library.js` });
  // The library has been loaded by now, so the time covers only the making of the map and its
  // tiles.
  const time = await page.evaluate(async () => {
    const begin = performance.now();
    const map = new google.maps.Map(document.getElementById('ground')!, {
      center: { lat: 41.8485, lng: 3.11 },
      zoom: 14,
    });
    Object.assign(globalThis, { map });
    await new Promise<void>((resolve) => google.maps.event.addListenerOnce(map, 'tilesloaded', resolve));
    return performance.now() - begin;
  });
  return { page, time };
}

type Way = 'markers' | 'elements';

/** Milliseconds for a frame while somebody drags the map about. */
async function pan(way: Way): Promise<number> {
  const { page } = await openMap();
  // Playwright sends the function as source text, so fill can use its argument and the page's
  // globals, but nothing from this module.
  await page.evaluate(fill, way);
  await page.mouse.move(900, 500);
  await page.mouse.down();
  // Not awaited here, because the frames have to be counted while the mouse moves below.
  const frames = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const begin = performance.now();
        let count = 0;
        const next = () => {
          const { moveVehicles } = globalThis as unknown as { moveVehicles(): void };
          moveVehicles();
          count++;
          const passed = performance.now() - begin;
          // The time is shared out among the frames: 75 of them in 1500 ms make 20 ms each.
          if (passed < 1500) requestAnimationFrame(next);
          else resolve(passed / count);
        };
        requestAnimationFrame(next);
      }),
  );
  let going = true;
  // Ends the loop below, whose awaits give this callback its chance to run.
  void frames.then(() => (going = false));
  for (let step = 0; going; step++) {
    // Two sines of different pace draw a winding path that stays between 400 and 1400 across and
    // 200 and 800 down, within the window.
    await page.mouse.move(900 + 500 * Math.sin(step / 30), 500 + 300 * Math.sin(step / 17));
  }
  const time = await frames;
  await page.close();
  return time;
}

/** Runs in the page. */
function fill(way: Way): void {
  const { map } = globalThis as unknown as { map: google.maps.Map };
  let seed = 1;
  // A seeded generator in place of Math.random, so that both ways get the same zones, vehicles and
  // movements.
  const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
  const anywhere = () => ({ lat: 41.8 + random() * 0.12, lng: 3.05 + random() * 0.16 });
  for (let zone = 0; zone < 200; zone++) {
    const { lat, lng } = anywhere();
    // The turn is in radians: 0 to 5 gives six corners most of the way round an ellipse, and the
    // polygon closes itself.
    const corner = (turn: number) => ({
      lat: lat + 0.004 * Math.sin(turn),
      lng: lng + 0.006 * Math.cos(turn),
    });
    const look = { fillColor: '#4a6fa5', fillOpacity: 0.12, strokeColor: '#4a6fa5', strokeWeight: 2 };
    new google.maps.Polygon({ ...look, map, clickable: false, paths: [0, 1, 2, 3, 4, 5].map(corner) });
  }
  // The colours are names because a # inside a data URL would begin its fragment.
  const circle = (color: string) =>
    `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20"><circle cx="10" cy="10" r="9" fill="${color}" stroke="black"/></svg>`;
  const icons = ['green', 'red', 'orange', 'blue'].map(circle);
  const places = Array.from({ length: 1000 }, anywhere);
  const size = new google.maps.Size(20, 20);
  // Each vehicle becomes a function that moves it to a place, so moveVehicles needn't know which
  // way is being measured.
  const vehicles = places.map((position, index) => {
    const url = icons[index % icons.length];
    if (way === 'markers') {
      const marker = new google.maps.Marker({ map, position, icon: { url, scaledSize: size } });
      return (at: google.maps.LatLngLiteral) => marker.setPosition(at);
    }
    const image = Object.assign(new Image(20, 20), { src: url });
    image.style.cssText = 'position: absolute; left: 0; top: 0';
    map.getDiv().append(image);
    return (at: google.maps.LatLngLiteral) => {
      const projection = map.getProjection()!;
      const [point, center] = [at, map.getCenter()!].map((one) => projection.fromLatLngToPoint(one)!);
      const scale = 2 ** map.getZoom()!;
      // World coordinates times two to the power of the zoom are pixels. The middle of the window
      // is 960, 540, and 10 less centres the 20-pixel image: a vehicle at the map's centre gets
      // 950, 530. Another window size needs other numbers.
      image.style.transform = `translate(${(point.x - center.x) * scale + 950}px, ${(point.y - center.y) * scale + 530}px)`;
    };
  });
  const moveVehicles = () =>
    places.forEach((place, index) => {
      // Changes the place itself, by at most 0.00001 degrees each way, so the vehicles wander on
      // from frame to frame.
      place.lat += (random() - 0.5) * 2e-5;
      vehicles[index](place);
    });
  Object.assign(globalThis, { moveVehicles });
}

const opened: number[] = [];
const drawn: Record<Way, number[]> = { markers: [], elements: [] };
// Round -1 does all the work but is thrown away, as first runs are slower.
for (let round = -1; round < 5; round++) {
  const { page, time } = await openMap();
  await page.close();
  const [elements, markers] = [await pan('elements'), await pan('markers')];
  if (round < 0) continue;
  opened.push(time);
  drawn.elements.push(elements);
  drawn.markers.push(markers);
}
report({
  name: 'A map with its ground',
  yardstick: 'the time that nobody notices',
  atMost: 1,
  // Beside a fixed time, only the run that the machine disturbed least means something.
  worked: Math.min(...opened),
  compared: UNNOTICED_MS,
});
const [worked, compared] = [median(drawn.markers), median(drawn.elements)];
// The bound depends on the yardstick: with elements at 20 ms a frame, markers may take 33.3 / 20 =
// 1.67 times as long; with elements at 100 ms, the floor of 0.5 applies.
report({
  name: 'A frame of a fleet’s map while it is moved',
  yardstick: 'the vehicles as plain elements',
  // Thirty frames a second are enough, however fast the elements are.
  atMost: Math.max(0.5, SMOOTH / compared),
  worked,
  compared,
});

// Still reached after a broken bound, since report only sets the exit code and doesn't end the
// process.
await browser.close();
await sandbox.close();
