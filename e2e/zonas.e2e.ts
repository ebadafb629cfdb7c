/*
 * Works the zone editor, a list beside an OpenLayers map, as one person or as two at once. Corners
 * on the map aren't elements that a locator could find, so the tests read coordinates from the
 * polygon text, have placeOf turn them into places on the screen, and drag from there. What was
 * drawn is judged by the body of the POST to zonas and by the stored rows. The state of the save
 * button tells whether there is unsaved work, so many steps wait for its disabled attribute before
 * reading on.
 */
import type { Browser, Locator, Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { drag, findMap, placeOf, type Point } from './map';

/**
 * The polygon is text with pairs of longitude and latitude. A higher zIndex puts a zone further up
 * in the list. idFlota can be null, so a name alone doesn't settle which zone is meant.
 */
interface Zona {
  idreg: number;
  idFlota: number | null;
  tipo: number;
  descripcion: string;
  polygon: string;
  color: string;
  zIndex: number;
}

const screen = (page: Page) => page.locator('app-zonas-page');
/** Of a zone that isn't the one that is worked on, whose name is in a field. */
const row = (page: Page, name: string): Locator =>
  screen(page)
    .locator('app-zonas-list .list-row')
    .filter({ has: page.locator('.title').filter({ hasText: new RegExp(`^${name}$`) }) });
/**
 * Present only for the zone that is being worked on; its value is that zone's name, saved or not.
 */
const nameField = (page: Page) => screen(page).locator('app-zonas-list input.name');
const save = (page: Page) => screen(page).locator('app-zonas-list #saveZonesButton');
const tool = (page: Page, name: string) => screen(page).locator(`app-zonas-map #${name}Button`);
const question = (page: Page) => page.locator('ion-alert');

/**
 * The pattern picks out pairs of numbers parted by one blank and skips the rest: '3.1 41.8, 3.2
 * 41.9' gives [3.1, 41.8] and [3.2, 41.9], longitude first.
 */
const cornersOf = ({ polygon }: Pick<Zona, 'polygon'>): Point[] =>
  [...polygon.matchAll(/([\d.-]+) ([\d.-]+)/g)].map(([, lng, lat]) => [Number(lng), Number(lat)] as const);
/**
 * The plain mean of the corners: (0, 0), (4, 0), (4, 2) and (0, 2) give (2, 1). A corner written
 * twice counts twice, and in a strongly bent zone the result may lie outside.
 */
const middleOf = (one: Zona): Point => {
  const corners = cornersOf(one);
  const mean = (axis: 0 | 1) => corners.reduce((sum, corner) => sum + corner[axis], 0) / corners.length;
  return [mean(0), mean(1)];
};
const zonas = (backend: Backend) => backend.rows<Zona>('zonas');
/**
 * The exclamation mark hides that this is undefined when no zone of fleet 1 has the name. A poll
 * that waits for a new name has to read it with a question mark, as the one for 'Nucli Vell' does.
 */
const zona = async (backend: Backend, name: string) =>
  (await zonas(backend)).find(({ descripcion, idFlota }) => descripcion === name && idFlota === 1)!;

/**
 * The list comes first, then the viewport of the map, and only then findMap, which needs a map
 * that is there. Calls of placeOf come after this.
 */
async function open(page: Page, who = 'flota'): Promise<void> {
  await signIn(page, who);
  await goTo(page, '/zonas?idFlota=1');
  await expect(row(page, 'Nucli Antic')).toBeVisible();
  await page.waitForSelector('app-zonas-map .ol-viewport');
  await findMap(page);
}

const savedZones = async (backend: Backend) =>
  (await backend.requests('zonas')).filter(({ method }) => method === 'POST');
/** The button is shut from the click on, and first the zones are read once more. */
const nextSave = async (backend: Backend) => {
  // Counts all saves recorded so far, so it fits the first save of a test, or the first one after
  // forgetRequests. With an earlier save on record the count would be 2 and the poll would fail.
  await expect.poll(async () => (await savedZones(backend)).length).toBe(1);
  return savedZones(backend);
};

test('a new zone is drawn, named, coloured, joined to its neighbours without a gap, and saved in one request', async ({
  page,
  backend,
}) => {
  await open(page);
  // Read before anything is drawn, as the corner to meet and the number of zones to compare with.
  const [port, before] = [await zona(backend, 'Port'), await zonas(backend)];
  await row(page, 'Port').click();
  const corners = cornersOf(port);
  await screen(page).locator('#newZoneButton').click();
  // The name is typed by keyboard without a click on the field, so the focus has to be there
  // already.
  await expect(nameField(page)).toBeFocused();
  // A zone without a name can't be saved.
  await expect(save(page)).toHaveAttribute('disabled');
  await page.keyboard.type('Moll Nou');
  await expect(save(page)).not.toHaveAttribute('disabled');

  await tool(page, 'zoneColor').click();
  await page.locator('app-color-picker .presets button').nth(3).click();
  await expect(page.locator('app-color-picker')).toBeHidden();

  // It is made to be moved; its corners are caught once that is over.
  await page.keyboard.press('Escape');
  await expect(tool(page, 'moveZones')).toHaveAttribute('aria-pressed', 'false');
  const view = await page.locator('app-zonas-map .map-ground').boundingBox();
  // Where the north-east corner of a new zone lies, with y growing downwards: on a ground of 1000
  // by 500 that starts at (0, 0), this is (800, 100).
  const northEast = { x: view!.x + view!.width * 0.8, y: view!.y + view!.height * 0.2 };
  const target = await placeOf(page, corners[0]);
  // Let go 12 pixels to the left of and below the neighbour's corner, close by but not on it. The
  // magnet has to do the rest, since the saved corner must equal the neighbour's exactly.
  await drag(page, northEast, { x: target.x - 12, y: target.y + 12 });
  await backend.forgetRequests();
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  const requests = await nextSave(backend);
  expect(requests.map(({ query }) => query)).toEqual([{ idFlota: '1' }]);
  // Just the new zone is sent, still without idreg. Port isn't among them, as lending a corner
  // doesn't change it.
  const [sent, ...others] = requests[0].body as Zona[];
  expect([others, sent.idreg, sent.descripcion]).toEqual([[], undefined, 'Moll Nou']);
  expect(cornersOf(sent)).toContainEqual(corners[0]);

  // It has its number, is still the one that is chosen, and undoing begins anew.
  const after = await zonas(backend);
  expect(after).toHaveLength(before.length + 1);
  await expect(nameField(page)).toHaveValue('Moll Nou');
  await expect(tool(page, 'undo')).toBeDisabled();
});

test('the name typed after "Nueva zona" reaches the new zone, whatever hides it', async ({ page }) => {
  await open(page);
  const list = screen(page).locator('app-zonas-list');
  // A word in the search that the new zone doesn't have, and its group folded.
  await list.getByRole('button', { name: /Mis zonas/ }).click();
  await expect(row(page, 'Nucli Antic')).toHaveCount(0);
  // No name of the new zone matches this word, so the search would hide its row if it stayed as it
  // is.
  await list.locator('ion-searchbar input').fill('parada');
  await expect(row(page, 'Parada Begur')).toBeVisible();
  await list.locator('#newZoneButton').click();
  await page.keyboard.type('Moll Vell 2');
  await expect(nameField(page)).toHaveValue('Moll Vell 2');
  await nameField(page).press('Enter');

  // The map was put away: it comes back, and what is typed meanwhile waits for it.
  await page.locator('#menuButton:visible').last().click();
  await page.getByRole('checkbox', { name: 'Mapa' }).click();
  await page.keyboard.press('Escape');
  await expect(page.locator('app-zonas-map')).toBeHidden();
  await list.locator('#newZoneButton').click();
  await page.keyboard.type('Moll Vell 3');
  await expect(nameField(page)).toHaveValue('Moll Vell 3');
  await expect(page.locator('app-zonas-map')).toBeVisible();
  // The earlier zone is no longer the one worked on, so its name now stands in an ordinary row.
  await expect(row(page, 'Moll Vell 2')).toHaveCount(1);
});

test('a shared corner takes all zones along that meet there, and comes back with them', async ({
  page,
  backend,
}) => {
  await open(page);
  const names = ['Nucli Antic', 'Port', 'Eixample', 'Hospital'];
  const before = await Promise.all(names.map((name) => zona(backend, name)));
  // Turned into text like '3.1,41.8', because a Set compares arrays by identity and would take two
  // equal pairs for different ones.
  const [first, ...others] = before.map((one) => new Set(cornersOf(one).map(String)));
  // The one point that the first zone shares with all three others; the test relies on such a
  // corner being in the data.
  const shared = [...first].find((corner) => others.every((other) => other.has(corner)))!;
  const corner = shared.split(',').map(Number) as unknown as Point;

  await row(page, 'Nucli Antic').click();
  await tool(page, 'editZones').click();
  const at = await placeOf(page, corner);
  await drag(page, at, { x: at.x + 20, y: at.y + 70 });
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  const [request] = await nextSave(backend);
  const moved = (request.body as Zona[]).map((one) => new Set(cornersOf(one).map(String)));
  // Only 'Nucli Antic' was chosen, yet all four zones have to be sent. Both sides are sorted,
  // since their order in the request doesn't matter.
  expect((request.body as Zona[]).map(({ descripcion }) => descripcion).sort()).toEqual([...names].sort());
  const common = [...moved[0]].filter((one) => moved.every((other) => other.has(one)));
  // Exactly one common corner, and not the old one: had a zone stayed behind, there would be none.
  expect(common).toHaveLength(1);
  expect(common[0]).not.toBe(shared);

  // Once more, given up half-way, and then taken back as a whole.
  const place = await placeOf(page, common[0].split(',').map(Number) as unknown as Point);
  // Done by single mouse steps instead of drag, because Escape has to fall between pressing and
  // letting go.
  await page.mouse.move(place.x, place.y);
  await page.mouse.down();
  await page.mouse.move(place.x + 90, place.y, { steps: 5 });
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await expect(save(page)).toHaveAttribute('disabled');
  await drag(page, place, { x: place.x + 10, y: place.y - 70 });
  await expect(save(page)).not.toHaveAttribute('disabled');
  // In the search it undoes what is typed there.
  const search = screen(page).locator('app-zonas-list ion-searchbar input');
  // Typed key by key, so that the field has something of its own to undo. The moved corner must
  // outlast that, hence the check that saving is still possible.
  await search.pressSequentially('nuc');
  await page.keyboard.press('Control+z');
  await expect(search).not.toHaveValue('nuc');
  await expect(save(page)).not.toHaveAttribute('disabled');
  await search.fill('');
  // While the search has the focus, Control+z belongs to it. Leaving it hands the key back to the
  // drawing.
  await search.blur();
  await page.keyboard.press('Control+z');
  await expect(save(page)).toHaveAttribute('disabled');

  // Drawn across itself it is told at once, and nobody can save it.
  const far = await placeOf(
    page,
    cornersOf(before[0]).find((one) => String(one) !== shared)!,
  );
  // Switched off so that the corner stays where it is dropped, instead of being drawn to a
  // neighbour.
  await tool(page, 'magnet').click();
  await drag(page, place, { x: far.x - 120, y: far.y + 40 });
  await expect(question(page)).toContainText('La zona següent ha quedat malmesa: «Nucli Antic»');
  await question(page).getByRole('button').click();
  // Clears the good save from before, so that the empty list below proves that the damaged zone
  // wasn't sent.
  await backend.forgetRequests();
  await save(page).click();
  await expect(question(page)).toContainText('«Nucli Antic»');
  await question(page).getByRole('button').click();
  await expect(question(page)).toHaveCount(0);
  expect(await savedZones(backend)).toEqual([]);
  await page.keyboard.press('Control+z');
  await expect(save(page)).toHaveAttribute('disabled');
});

async function colleague(browser: Browser, backend: Backend): Promise<Page> {
  // Browser contexts share neither cookies nor storage, so the second console has a session of its
  // own, although both sign in as 'flota'.
  const context = await browser.newContext({ baseURL: backend.url, locale: 'es-ES' });
  const page = await context.newPage();
  await open(page, 'flota');
  return page;
}

test('two people draw at once: nobody’s work is replaced, and both hear of it', async ({
  browser,
  page,
  backend,
}) => {
  await open(page);
  const other = await colleague(browser, backend);
  await row(page, 'Port').click();
  await nameField(page).fill('Port Vell');
  await row(other, 'Port').click();
  await nameField(other).fill('Port Nou');
  // A second change that clashes with nothing: it has to appear on the first screen, while the
  // rename of Port must not replace the name typed there.
  await row(other, 'Hospital').click();
  await nameField(other).fill('Hospital Nou');
  await save(other).click();

  await expect(row(page, 'Hospital Nou')).toBeVisible();
  // The toast uses the name that this person has typed, not 'Port Nou', which the other one saved.
  await expect(page.locator('ion-toast')).toContainText('Otro usuario ha modificado Port Vell');
  await expect(nameField(page)).toHaveValue('Port Vell');
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  // Of two names for one zone the later save stands, and the other console takes it over by
  // itself.
  await expect(row(other, 'Port Vell')).toBeVisible();
  await expect(save(other)).toHaveAttribute('disabled');
  expect((await zona(backend, 'Port Vell')).idFlota).toBe(1);

  // Nor while nobody hears of anything.
  await backend.channel(false);
  const { idreg } = await zona(backend, 'Port Vell');
  // Changes the colour behind the console's back while the channel is off. The save below brings
  // only a new name, so finding both in the row shows that it didn't write the old colour back.
  await backend.putRows('zonas', { idreg, color: '#123456' });
  await nameField(page).fill('Port');
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  expect(await zona(backend, 'Port')).toMatchObject({ idreg, color: '#123456' });
  await backend.channel(true);
});

test('a save whose answer was lost is not done twice, and a refused one keeps what was drawn', async ({
  page,
  backend,
}) => {
  // As with a back-end that doesn't know repeated changes.
  await page.route('**/assets/environment.json', async (route) => {
    const environment = await route.fetch();
    await route.fulfill({ json: { ...(await environment.json()), requests: {} } });
  });
  await open(page);
  const { length } = await zonas(backend);
  await screen(page).locator('#newZoneButton').click();
  await page.keyboard.type('Platja Gran');
  await backend.answer({
    method: 'POST',
    path: 'zonas',
    status: 400,
    times: 1,
    body: { http_code: 400, api_code: 483, message: 'No tiene permisos para guardar zonas.' },
  });
  await save(page).click();
  await expect(question(page)).toContainText('No tiene permisos para guardar zonas.');
  await question(page).getByRole('button').click();
  await expect(nameField(page)).toHaveValue('Platja Gran');

  // Now the zone is stored but its answer is lost. One row more than at the start shows that
  // trying again didn't create a second zone.
  await backend.answer({ method: 'POST', path: 'zonas', lose: true, times: 1 });
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  await expect(nameField(page)).toHaveValue('Platja Gran');
  await expect(tool(page, 'undo')).toBeDisabled();
  expect(await zonas(backend)).toHaveLength(length + 1);

  // What is stored is deleted at once, and that is said before.
  await screen(page).locator('app-zonas-list #deleteZoneButton').click();
  await expect(question(page)).toContainText('Voleu eliminar la zona «Platja Gran»?');
  await expect(question(page)).toContainText('No se podrá deshacer.');
  await question(page).getByRole('button', { name: 'Si' }).click();
  await expect(row(page, 'Platja Gran')).toHaveCount(0);
  expect(await zonas(backend)).toHaveLength(length);
});

test('a save waits for no reading that gets no answer', async ({ page, backend }) => {
  await open(page);
  await row(page, 'Nucli Antic').click();
  await nameField(page).fill('Nucli Vell');
  // Cuts off the reading that comes before a save; the POST goes to another path and isn't
  // touched.
  await page.route(/\/search\/zonas/, (route) => route.abort());
  // Set up before the click and awaited after it, since the failure could otherwise pass before
  // anyone listens.
  const unanswered = page.waitForEvent('requestfailed');
  await save(page).click();
  await unanswered;
  await expect.poll(async () => (await zona(backend, 'Nucli Vell'))?.idFlota).toBe(1);
});

test('zones are moved and coloured together, corners are taken off with a rubber band, and each step leads back', async ({
  page,
  backend,
}) => {
  await open(page);
  const [port, nucli] = [await zona(backend, 'Port'), await zona(backend, 'Nucli Antic')];
  await row(page, 'Nucli Antic').click();
  // Shift adds Port to the choice, so that the steps below act on both zones.
  await row(page, 'Port').click({ modifiers: ['Shift'] });
  await tool(page, 'editZones').click();
  await tool(page, 'moveZones').click();
  // Grabbed in the middle of Port, away from its corners; 'Nucli Antic' has to go along by the
  // same way.
  const inside = await placeOf(page, middleOf(port));
  await drag(page, inside, { x: inside.x + 40, y: inside.y + 30 });
  await tool(page, 'zoneColor').click();
  await page.locator('app-color-picker .presets button').first().click();
  await expect(page.locator('app-color-picker')).toBeHidden();

  await tool(page, 'selectVertices').click();
  // Worked out from the coordinates read before the move, so the 40 and 30 pixels of the drag are
  // added by hand below.
  const corner = await placeOf(page, cornersOf(port)[1]);
  // It has been moved along.
  const [x, y] = [corner.x + 40, corner.y + 30];
  // A band of 28 by 28 pixels around that corner, small so as to catch no other one.
  await drag(page, { x: x - 14, y: y - 14 }, { x: x + 14, y: y + 14 });
  await page.keyboard.press('Delete');
  await save(page).click();
  await expect(save(page)).toHaveAttribute('disabled');
  const [request] = await nextSave(backend);
  const sent = request.body as Zona[];
  expect(sent.map(({ descripcion }) => descripcion).sort()).toEqual(['Nucli Antic', 'Port']);
  // A set of size 1 means that both zones got the same colour.
  expect(new Set(sent.map(({ color }) => color)).size).toBe(1);
  const [movedPort, movedNucli] = ['Port', 'Nucli Antic'].map((name) =>
    cornersOf(sent.find(({ descripcion }) => descripcion === name)!),
  );
  expect(movedPort).toHaveLength(cornersOf(port).length - 1);
  // How far the first corner went on each axis: from 3.10 to 3.15 gives '0.050000000'. Nine
  // decimals hide the rounding of floating-point numbers. Corner 0 can still be compared, because
  // the one taken off was corner 1.
  const wayOf = (after: readonly Point[], before: Zona) =>
    [0, 1].map((axis) => (after[0][axis] - cornersOf(before)[0][axis]).toFixed(9));
  expect(wayOf(movedPort, port)).toEqual(wayOf(movedNucli, nucli));

  // Names are written, moved and taken back like all else.
  await tool(page, 'selectVertices').click();
  await nameField(page).fill('Moll');
  // Escape gives up the name and leaves no step to undo, while Enter below makes it a step that
  // Control+z takes back.
  await page.keyboard.press('Escape');
  await expect(nameField(page)).not.toHaveValue('Moll');
  await expect(tool(page, 'undo')).toBeDisabled();
  await nameField(page).fill('Moll');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+z');
  await expect(save(page)).toHaveAttribute('disabled');
});

test('the order by hand comes back when the back-end refuses it', async ({ page, backend }) => {
  await open(page);
  // A function, so that each call and each round of a poll reads the rows as they stand then.
  const order = () => screen(page).locator('app-zonas-list .list-row.movable .title').allTextContents();
  await screen(page).locator('#orderButton').click();
  await expect(row(page, 'Calonge')).toHaveClass(/movable/);
  const before = await order();
  await backend.answer({
    method: 'POST',
    path: 'zonas.reorder',
    status: 400,
    times: 1,
    body: { http_code: 400, api_code: 483, message: 'No tiene permisos para ordenar.' },
  });
  // Found by name and not by position, so after a move it is still the same zone.
  const second = row(page, before[1]);
  await second.focus();
  await page.keyboard.press('Alt+ArrowUp');
  await expect(question(page)).toContainText('No tiene permisos para ordenar.');
  await question(page).getByRole('button').click();
  expect(await order()).toEqual(before);
  await second.focus();
  await page.keyboard.press('Alt+ArrowUp');
  // The second zone moved up by one: A, B, C becomes B, A, C.
  const swapped = [before[1], before[0], ...before.slice(2)];
  await expect.poll(order).toEqual(swapped);
  // Only the zones of fleet 1 are compared. Sorted by falling zIndex, their names have to give the
  // order shown on screen.
  const heights = async () => (await zonas(backend)).filter(({ idFlota }) => idFlota === 1);
  await expect
    .poll(async () => (await heights()).sort((a, b) => b.zIndex - a.zIndex).map((one) => one.descripcion))
    .toEqual(swapped);
});
