/*
 * Checks on the area record that changes are neither doubled nor lost when answers go missing,
 * when two consoles change the same record, or when it is deleted elsewhere. Each test opens the
 * record through enter, arranges the trouble in the back-end, saves, and compares the stored area
 * and its fleet links with what was read beforehand. Switching off the channel keeps one console
 * from hearing of the other, so the save itself has to notice.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';

interface Area {
  idreg: number;
  nombre: string;
  precioCerrado: number;
}
interface AreaFlota {
  idArea: number;
  idFlota: number;
}

const AREA = 1;
const record = (page: Page) => page.locator('app-area-detail');
const name = (page: Page) => record(page).locator('app-input input');
const fleets = (page: Page) => record(page).locator('link-list', { hasText: 'Flotas' });
const linked = (page: Page) => fleets(page).locator('.linked-row');
/**
 * Not limited to the record: should two such buttons be on the page, Playwright's strictness makes
 * the click fail.
 */
const save = (page: Page) => page.locator('#saveRowButton').click();
const accept = (page: Page) => page.getByRole('button', { name: 'Aceptar', exact: true }).click();

async function open(page: Page, id: number | 'new'): Promise<void> {
  await goTo(page, `/area/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}
async function enter(page: Page, id: number | 'new'): Promise<void> {
  await signIn(page, 'dev');
  await open(page, id);
}
/** Links the first fleet that the record doesn't have. */
async function linkFleet(page: Page): Promise<void> {
  // The area may have fleets already, so the new link is recognised by the count and not by a
  // fixed number.
  const count = await linked(page).count();
  await fleets(page).getByRole('button', { name: 'Añadir' }).click();
  await page.locator('ion-modal .list-row').first().click();
  await expect(linked(page)).toHaveCount(count + 1);
}
const area = async (backend: Backend) =>
  (await backend.rows<Area>('areas')).find(({ idreg }) => idreg === AREA);
/** The fleets of the area, each as often as it is linked. */
const fleetsOf = async (backend: Backend) =>
  (await backend.rows<AreaFlota>('areasFlotas'))
    .filter(({ idArea }) => idArea === AREA)
    .map(({ idFlota }) => idFlota);

/** Without it the console knows no way to say that it repeats a change. */
const forgetKeys = (page: Page) =>
  page.route('**/assets/environment.json', async (route) => {
    // Takes the real settings and empties only requests. The route has to stand before the page
    // first loads, which is why prepare runs ahead of enter.
    const answer = await route.fetch();
    await route.fulfill({ json: { ...(await answer.json()), requests: {} } });
  });

for (const [back, prepare] of [
  ['a back-end that knows repeated changes', () => undefined],
  ['any other back-end', forgetKeys],
] as const) {
  test(`a save whose answer got lost is saved once by ${back}`, async ({ page, backend }) => {
    await prepare(page);
    await enter(page, 'new');
    await name(page).fill('Costa');
    // The area gets stored but the console isn't told, and the searches that could tell it are
    // answered with 503 as well.
    await backend.answer([
      { method: 'POST', path: 'area', lose: true, times: 3 },
      { method: 'POST', path: 'search/areas', status: 503, times: 9 },
    ]);
    await save(page);
    await accept(page);
    await backend.forgetAnswers();
    // The second save carries another name, so it has to change the stored area: a leftover
    // 'Costa' would show that a second one was created.
    await name(page).fill('Costa Brava');
    await save(page);
    await expect(record(page)).toHaveCount(0);
    const created = (await backend.rows<Area>('areas')).map(({ nombre }) => nombre);
    expect(created.filter((nombre) => nombre.startsWith('Costa'))).toEqual(['Costa Brava']);

    const before = await fleetsOf(backend);
    await open(page, AREA);
    await linkFleet(page);
    await backend.answer({ method: 'PUT', path: 'area', lose: true, times: 3 });
    await save(page);
    await accept(page);
    // The record has looked by itself: there is nothing left to save.
    await expect(page.locator('#saveRowButton')).toHaveAttribute('aria-disabled', 'true');
    const after = await fleetsOf(backend);
    // Length and distinct fleets are both compared. Going from 2 links to 3 gives [3, 3], whereas
    // a link stored twice would give [4, 3].
    expect([after.length, new Set(after).size]).toEqual([before.length + 1, before.length + 1]);
  });
}

test('two people who change one record both keep their change, also without the channel', async ({
  page,
  browser,
  backend,
}) => {
  const other = await otherConsole(browser);
  const [before, links] = [await area(backend), await fleetsOf(backend)];
  await enter(page, AREA);
  await enter(other, AREA);
  // Switched off only when both have the record open, so the later save starts from outdated data.
  await backend.channel(false);
  await name(page).fill('Costa y Vallès');
  await linkFleet(page);
  await record(other).locator('ion-toggle').click();
  await save(other);
  await expect(record(other)).toHaveCount(0);
  await save(page);
  await expect(record(page)).toHaveCount(0);
  // precioCerrado is 0 or 1, so subtracting from 1 gives the state after the other person's
  // toggle.
  const after = { nombre: 'Costa y Vallès', precioCerrado: 1 - before!.precioCerrado };
  expect(await area(backend)).toMatchObject(after);
  expect(await fleetsOf(backend)).toHaveLength(links.length + 1);
});

test('a record deleted elsewhere says so, and nobody saves into the void', async ({
  page,
  browser,
  backend,
}) => {
  const other = await otherConsole(browser);
  const taxis = await backend.rows<{ idreg: number }>('vehiculos');
  // Moves all vehicles to area 2, so that none belongs to the area about to be deleted.
  await backend.putRows(
    'vehiculos',
    taxis.map(({ idreg }) => ({ idreg, idArea: AREA + 1 })),
  );
  await enter(page, AREA);
  await enter(other, AREA);
  await backend.channel(false);
  await name(page).fill('Costa y Vallès');
  await other.getByRole('button', { name: 'Eliminar', exact: true }).click();
  await other.getByRole('button', { name: 'Si', exact: true }).click();
  await expect(record(other)).toHaveCount(0);
  await save(page);
  await expect(page.getByRole('alertdialog')).toContainText('Este registro ha sido eliminado');
  await accept(page);
  await expect(record(page)).toContainText('Este registro ha sido eliminado');
  // What was typed stays in the field although the save was turned down, and no area is created
  // anew from it.
  await expect(name(page)).toHaveValue('Costa y Vallès');
  expect(await area(backend)).toBeUndefined();
});
