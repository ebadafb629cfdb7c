/*
 * Finds where a geographic point lies on the screen, and drags things with the mouse. findMap
 * comes first: it changes getCenter so that the next call leaves its map in a global, which
 * placeOf then reads. Points are longitude first, whereas the library takes objects with lat and
 * lng.
 */
import { expect, type Page } from '@playwright/test';

export type Point = readonly [lng: number, lat: number];

/** The map tells nobody where it is: whoever asks it for its middle leads to it. To be called once it stands. */
export async function findMap(page: Page): Promise<void> {
  await page.evaluate(() => {
    const { prototype } = google.maps.Map;
    const { getCenter } = prototype;
    // Not an arrow function, as this has to be the map that was asked.
    prototype.getCenter = function (this: google.maps.Map) {
      Object.assign(globalThis, { drawnOn: this });
      return getCenter.call(this);
    };
  });
}

/** Where a corner is on the screen, once the map stands still. */
export async function placeOf(page: Page, [lng, lat]: Point): Promise<{ x: number; y: number }> {
  await page.locator('app-zonas-map .ol-viewport').hover({ position: { x: 300, y: 300 } });
  const look = () =>
    page.evaluate(
      (at) => {
        const { drawnOn: map } = globalThis as unknown as { drawnOn: google.maps.Map };
        const world = (point: google.maps.LatLngLiteral) => map.getProjection()!.fromLatLngToPoint(point)!;
        const [place, middle] = [world(at), world(map.getCenter()!.toJSON())];
        const { left, top, width, height } = map.getDiv().getBoundingClientRect();
        // One world unit is one pixel at zoom 0 and doubles with each level: at zoom 10, a
        // distance of 0.1 is 102.4 pixels.
        const scale = 2 ** map.getZoom()!;
        return {
          x: left + width / 2 + (place.x - middle.x) * scale,
          y: top + height / 2 + (place.y - middle.y) * scale,
        };
      },
      { lat, lng },
    );
  let before = await look();
  await expect(async () => {
    const now = await look();
    const isStill = now.x === before.x && now.y === before.y;
    // Set before the check, so a failed attempt becomes the next one's comparison.
    before = now;
    expect(isStill).toBe(true);
  }).toPass();
  return before;
}

export async function drag(
  page: Page,
  from: { x: number; y: number },
  to: { x: number; y: number },
): Promise<void> {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move(to.x, to.y, { steps: 8 });
  await page.mouse.up();
}
