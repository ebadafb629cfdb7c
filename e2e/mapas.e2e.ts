/*
 * Drives the app's maps through the browser: picking an address, loading the map library and
 * editing shapes drawn with it. The first two tests go through the picker, the second with
 * prepared geocoding answers. The third changes the library's address in the configuration and
 * records what the app uses of it, and the last works on a bare page with the library alone. The
 * short locators at the top look up the page afresh at each use, so they can be asked before and
 * after the picker opens.
 */
import type { Page } from '@playwright/test';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { APP, type Backend, expect, goTo, signIn, test } from './harness';

const picker = (page: Page) => page.locator('app-pick-map');
const record = (page: Page) => page.locator('app-mi-direccion-detail');
const ground = (page: Page) => picker(page).locator('.gm-style');
const result = (page: Page, text: string) => picker(page).locator('place-list button', { hasText: text });
const texts = (page: Page) => picker(page).locator('textarea');
const accept = (page: Page) => picker(page).locator('#aceptarButton');

/** The map of a new address, as a client's addresses offer it. */
async function openPicker(page: Page): Promise<void> {
  await signIn(page);
  await goTo(page, '/mi-perfil/mis-direcciones?idCliente=1');
  await page.locator('#createNewRowButton').click();
}

/**
 * Takes shares of the map's size, not pixels: 0.4 on a map 1000 wide is 400.
 */
async function clickMap(page: Page, x: number, y: number): Promise<void> {
  const { width, height } = (await ground(page).boundingBox())!;
  await ground(page).click({ position: { x: width * x, y: height * y } });
}

/**
 * The positions that the back-end was asked about. Looking up one's own position counts too, not
 * just clicks.
 */
const clicks = async (backend: Backend) =>
  (await backend.requests('maps.geocodeCoordinates')).map(
    ({ body }) => (body as { location: object }).location,
  );

test('an address is found by typing, by a click and by where one is, and kept', async ({
  page,
  context,
  backend,
}) => {
  await openPicker(page);
  await expect(picker(page).locator('ion-searchbar input')).toBeFocused();
  await page.keyboard.type('aeropuerto');
  await expect(result(page, 'Aeropuerto').first()).toBeVisible();
  // Leaves the search box for the results; typing on from there must still end up in the box.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type(' gi');
  await expect(picker(page).locator('ion-searchbar input')).toHaveValue('aeropuerto gi');
  await expect(result(page, 'Aeropuerto').first()).toBeVisible();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  // An airport has several doors.
  const doors = page.locator('ion-action-sheet button:not(.action-sheet-cancel)');
  await expect(doors).not.toHaveCount(1);
  await doors.first().click();
  await expect(texts(page).first()).toHaveValue(/Aeropuerto/);

  await context.grantPermissions(['geolocation']);
  await context.setGeolocation({ latitude: 41.8485, longitude: 3.13 });
  await picker(page).locator('#geoLocalizameButton').click();
  await expect.poll(() => clicks(backend)).toEqual([{ lat: 41.8485, lng: 3.13 }]);
  await expect(page.locator('ion-alert')).toHaveCount(0);

  await clickMap(page, 0.4, 0.4);
  await expect.poll(async () => (await clicks(backend)).length).toBe(2);
  await expect(accept(page)).toBeEnabled();
  await texts(page).first().fill('Casa de la abuela');
  // The second field holds the address that was found, and the record has to show it although the
  // first was rewritten.
  const found = await texts(page).nth(1).inputValue();
  await accept(page).click();

  await expect(picker(page)).toHaveCount(0);
  await expect(record(page)).toContainText(found);
  await page.locator('#saveRowButton').click();
  await expect
    .poll(() => backend.rows<{ descripcion: string }>('direcciones'))
    .toContainEqual(expect.objectContaining({ descripcion: 'Casa de la abuela', idCliente: 1 }));
});

test('a late answer, a hostile one, a failed one and Escape leave nothing behind', async ({
  page,
  backend,
}) => {
  await openPicker(page);
  await expect(ground(page)).toBeVisible();
  const answer = (direccion: string, more: object) =>
    backend.answer({
      method: 'POST',
      path: 'maps.geocodeCoordinates',
      body: {
        length: 1,
        google: [{ direccion, idUbicacion: 'new', ubicacion: { direccion, lat: 41.85, lng: 3.13 } }],
      },
      times: 1,
      ...more,
    });
  await answer('La primera', { delay: 1500 });
  await clickMap(page, 0.3, 0.3);
  // The first request has to have reached the back-end before the next answer is set, or that
  // answer could go to the first click.
  await expect.poll(async () => (await clicks(backend)).length).toBe(1);
  // Put into the page as markup, the broken image would set hurt; the end of the test looks for
  // it.
  const hostile = '<img src=x onerror="globalThis.hurt = 1">';
  await answer(hostile, {});
  await clickMap(page, 0.6, 0.4);
  await expect(texts(page).nth(1)).toHaveValue(hostile);
  // Longer than the delay of 1500, so the first answer is in by now and must not replace the
  // second.
  await page.waitForTimeout(1600);
  await expect(texts(page).nth(1)).toHaveValue(hostile);

  await backend.answer({ method: 'POST', path: 'maps.geocodeCoordinates', status: 500, times: 1 });
  await clickMap(page, 0.9, 0.5);
  await page.locator('ion-alert button').click();
  await expect(texts(page).nth(1)).toHaveValue(hostile);

  await accept(page).click();
  await expect(record(page)).toContainText(hostile);
  // Opened again and left without an answer, the record keeps what it had.
  await record(page).locator('.foreign-layer').click();
  await expect(ground(page)).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(picker(page)).toHaveCount(0);
  await expect(record(page)).toContainText(hostile);
  expect(await page.evaluate(() => 'hurt' in globalThis)).toBe(false);
});

/** Runs in the page, behind the library: writes down whatever the console asks of it. */
function watchLibrary(): void {
  // Names that were read from the library through a proxy. The two maps below lead from a real
  // object to its proxy and back, weakly, so they keep nothing alive.
  const asked = new Set<string>();
  const shown = new WeakMap<object, object>();
  const meant = new WeakMap<object, object>();
  const isPlain = (value: object) =>
    [Object.prototype, Array.prototype].includes(Object.getPrototypeOf(value));
  /** The library gets its own objects back, not those that listen here. */
  const unveil = (value: unknown): unknown => {
    if (typeof value !== 'object' || !value) return value;
    if (meant.has(value)) return meant.get(value);
    if (Array.isArray(value)) return value.map(unveil);
    if (!isPlain(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, unveil(part)]));
  };
  const veil = (value: unknown): unknown => {
    if ((typeof value !== 'object' && typeof value !== 'function') || !value) return value;
    if (value instanceof Node || value instanceof Promise || Array.isArray(value)) return value;
    // Plain data pass as they are. The library's own namespace is a plain object too, and is told
    // apart by its Map.
    if (typeof value === 'object' && isPlain(value) && !('Map' in value)) return value;
    // One object keeps one proxy, so comparing two references to it still works.
    const known = shown.get(value);
    if (known) return known;
    const veiled = new Proxy(value, {
      get(target, name, self) {
        const part = Reflect.get(target, name, target) as unknown;
        // The prototype has to stay the real one: a proxy may not report another value for a
        // class's fixed prototype, and instanceof relies on it.
        if (typeof name === 'symbol' || name === 'prototype') return part;
        // What isn't there was only looked for.
        if (self === veiled && name in target) asked.add(name);
        if (typeof part !== 'function') return part;
        // A capital letter marks a class, which must stay usable with new; any other function is
        // wrapped so that it runs on the real object with real arguments.
        if (/^[A-Z]/.test(name)) return veil(part);
        return (...args: unknown[]) =>
          veil((part as (...args: unknown[]) => unknown).apply(target, args.map(unveil)));
      },
      construct: (target, args) =>
        veil(Reflect.construct(target as new () => object, args.map(unveil))) as object,
    });
    shown.set(value, veiled);
    meant.set(veiled, value);
    return veiled;
  };
  const { maps } = google;
  const namespaces = { event: maps.event, geometry: maps.geometry };
  Object.assign(globalThis, { asked, google: { maps: veil({ ...maps, ...namespaces }) } });
}

test('whichever library the configuration names is asked for properly, and again after a failure', async ({
  page,
  baseURL,
}) => {
  const address = `${baseURL}/elsewhere/js?v=weekly`;
  await page.route('**/assets/environment.json', async (route) => {
    const response = await route.fetch();
    const record = (await response.json()) as { google: { maps: object } };
    Object.assign(record.google.maps, { url: address, key: 'a key&more' });
    await route.fulfill({ json: record });
  });
  const requests: URL[] = [];
  await page.route('**/elsewhere/js*', async (route) => {
    requests.push(new URL(route.request().url()));
    // The first request fails on purpose; the picker then offers the button that is pressed below.
    if (requests.length === 1) return route.abort();
    const library = readFileSync(join(APP, 'maps/library.js'), 'utf8');
    const helper = 'globalThis.__name ??= (named) => named;';
    // One script, run in order: the library, then the helper, then the watcher as source text.
    // That source may call __name, which the page doesn't have, so it is made to return its
    // argument.
    return route.fulfill({ contentType: 'text/javascript', body: `${library};${helper}(${watchLibrary})()` });
  });

  await openPicker(page);
  await picker(page).getByRole('alert').getByRole('button').click();
  await expect(ground(page)).toBeVisible();
  await clickMap(page, 0.4, 0.4);
  await expect(accept(page)).toBeEnabled();
  await goTo(page, '/route-map');
  await expect(page.locator('app-route-map .gm-style')).toBeVisible();

  expect(requests).toHaveLength(2);
  // v comes from the address itself, and the & that survives inside the key shows that it was
  // encoded.
  expect(Object.fromEntries(requests[1].searchParams)).toEqual({
    v: 'weekly',
    language: 'es',
    key: 'a key&more',
    libraries: 'geometry',
    callback: 'quendraMapsReady',
  });
  const declared = readFileSync(join(import.meta.dirname, '../core/util/maps-library.d.ts'), 'utf8');
  // Any word of the declarations counts, so a name passes wherever it stands in them.
  const names = new Set(declared.match(/\w+/g));
  const asked = await page.evaluate(() => [...(globalThis as unknown as { asked: Set<string> }).asked]);
  // Makes sure that the watcher saw something: an empty list would pass the next check.
  expect(asked).toContain('Marker');
  expect(asked.filter((name) => !names.has(name))).toEqual([]);
});

test('what is drawn on a map can be corrected with the pointer', async ({ page, baseURL }) => {
  await page.goto(`${baseURL}/assets/environment.json`);
  await page.setContent('<div id="ground" style="position: fixed; inset: 0"></div>');
  await page.addScriptTag({ url: `${baseURL}/maps/library.js` });
  // A square around the middle of 1280 by 800; a marker inside it; a window at the very edge.
  await page.addScriptTag({
    content: `
      const { maps } = google;
      const map = new maps.Map(document.getElementById('ground'), { center: { lat: 41.85, lng: 3.12 }, zoom: 14 });
      const heard = new Set();
      const at = (x, y) => {
        const middle = map.getProjection().fromLatLngToPoint(map.getCenter());
        const scale = 2 ** map.getZoom();
        return map.getProjection().fromPointToLatLng(
          new maps.Point(middle.x + (x - 640) / scale, middle.y + (y - 400) / scale));
      };
      maps.event.addListenerOnce(map, 'tilesloaded', () => {
        const square = [at(440, 200), at(840, 200), at(840, 600), at(440, 600)];
        const zone = new maps.Polygon({ map, paths: square, editable: true });
        for (const name of ['set_at', 'insert_at'])
          zone.getPath().addListener(name, (index) => heard.add(name + ' ' + index));
        zone.addListener('click', ({ vertex, edge }) => heard.add('click ' + vertex + ' ' + edge));
        const marker = new maps.Marker({ map, position: at(640, 400), draggable: true });
        marker.addListener('dragend', () => heard.add('dragend'));
        Object.assign(globalThis, { map, heard, zone, marker, at });
      });`,
  });
  await page.waitForFunction('globalThis.zone');
  const drag = async (x: number, y: number, toX: number, toY: number) => {
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move((x + toX) / 2, (y + toY) / 2, { steps: 3 });
    await page.mouse.move(toX, toY, { steps: 3 });
    await page.mouse.up();
  };
  const isInside = (x: number, y: number) =>
    page.evaluate(`google.maps.geometry.poly.containsLocation(at(${x}, ${y}), zone)`);

  // The square runs from 440, 200 to 840, 600: the first point is 20 pixels inside a corner, the
  // second 40 to the right of an edge.
  expect([await isInside(460, 220), await isInside(880, 400)]).toEqual([true, false]);
  await drag(440, 200, 540, 300);
  await drag(840, 400, 940, 400);
  await drag(640, 390, 700, 450);
  // This corner was number 2, and is 3 since the drag of the right edge put a new one before it.
  await page.mouse.click(840, 600);
  // A set keeps the first occurrence, so repeated set_at calls during a drag count once. Dragging
  // the edge's middle inserts a corner at 2 and then moves it.
  const heard = ['set_at 0', 'insert_at 2', 'set_at 2', 'dragend', 'click 3 undefined'];
  expect(await page.evaluate('[...heard]')).toEqual(heard);
  // The first corner moved inwards past the one point, the edge outwards past the other, so both
  // answers turn round.
  expect([await isInside(460, 220), await isInside(880, 400)]).toEqual([false, true]);

  await page.evaluate(
    `new google.maps.InfoWindow({ content: 'Taxi 12', position: at(1275, 5) }).open({ map })`,
  );
  // Opened 5 pixels from two edges, the window has to be brought fully into sight.
  await expect(page.getByText('Taxi 12')).toBeInViewport({ ratio: 1 });
});
