/*
 * Checks that the users' list keeps its place: under the pointer, under the keyboard, on the way
 * back from a record and when Tab leaves and returns. openUsers turns the list into a table, signs
 * in and waits for the focus to reach the search box; colleague then changes the first group as
 * another console would. Where a row must not move, its heightOf before and after has to be the
 * same to the pixel.
 */
import type { Locator, Page } from '@playwright/test';
import { type Backend, expect, goTo, showAsTable, signIn, test } from './harness';

interface User {
  idreg: number;
  nombre: string;
  idRole: number;
}

/** One user's role. */
const FIRST_GROUP = 'Operador en prácticas';

const rows = (page: Page) => page.locator('app-usuarios-list .list-row');
const title = (page: Page, text: string) =>
  page.locator('app-usuarios-list .list-divider', { hasText: text });
/**
 * The distance from the top of the viewport to the row, not its size. boundingBox is null for an
 * element that isn't visible, and reading y then throws.
 */
const heightOf = async (row: Locator) => (await row.boundingBox())!.y;

async function openUsers(page: Page, backend: Backend) {
  // Comes before signing in, so that the console loads the changed settings.
  await showAsTable(backend, 'usuariosListSettings');
  await signIn(page);
  await goTo(page, '/usuarios');
  await expect(rows(page).first()).toBeVisible();
  // The page has come to rest.
  await expect(page.locator('app-usuarios-list ion-searchbar input')).toBeFocused();
}

/** What a colleague's console does to the first group of the list. */
async function colleague(backend: Backend) {
  const users = await backend.rows<User>('users');
  const roles = await backend.rows<{ idreg: number; name: string }>('roles');
  const role = roles.find(({ name }) => name === FIRST_GROUP)!;
  const like = users.find(({ idRole }) => idRole === role.idreg)!;
  const tell = (data: object[]) => backend.emit('rowAction', [{ action: 'update', entity: 'users', data }]);
  return {
    async add(...ids: number[]) {
      const added = ids.map((idreg) => ({ ...like, idreg, nombre: `Nueva ${idreg}` }));
      await backend.putRows('users', added);
      await tell(added);
    },
    // A removal is told with the negated id: 90001 goes out as -90001. The stored rows are left
    // alone.
    remove: (...ids: number[]) => tell(ids.map((idreg) => ({ idreg: -idreg }))),
  };
}

test('the row under the pointer stays there, whatever others do above it', async ({ page, backend }) => {
  await openUsers(page, backend);
  const { add, remove } = await colleague(backend);
  const row = rows(page).nth(8);
  const name = await row.locator('b').textContent();
  // Found by its name, because index 8 belongs to another row as soon as some are added above.
  const aimed = rows(page).filter({ hasText: name! }).first();
  await row.hover();
  const before = await heightOf(aimed);
  // The user's id follows the underscore in the row's: x_12 would give 12.
  const first = Number((await rows(page).first().getAttribute('id'))!.split('_')[1]);

  await add(90001, 90002, 90003);
  // The group had one user, so three more make 4.
  await expect(title(page, FIRST_GROUP)).toContainText('4');
  expect(await heightOf(aimed)).toBe(before);
  // More go than the list can be scrolled back by.
  await remove(90001, 90002, 90003, first);
  await expect(title(page, FIRST_GROUP)).toHaveCount(0);
  expect(await heightOf(aimed)).toBe(before);

  // With the pointer off the rows the list needn't hold its place any longer, and the first row
  // comes back to the top.
  await page.mouse.move(600, 5);
  await expect.poll(() => heightOf(rows(page).first())).toBeLessThan(230);

  // A group that is folded while its title stands at the top of the screen.
  await title(page, 'Cliente particular').hover();
  await page.mouse.wheel(0, 1200);
  const group = title(page, 'Cliente particular');
  await expect.poll(() => heightOf(group)).toBeLessThan(200);
  const stuck = await heightOf(group);
  await group.click();
  await expect(group).toHaveAttribute('aria-expanded', 'false');
  expect(await heightOf(group)).toBe(stuck);
});

test('a list is worked from the keyboard, and the way back ends at the row that was open', async ({
  page,
  backend,
}) => {
  await openUsers(page, backend);
  await page.keyboard.press('ArrowDown');
  await expect(rows(page).first()).toBeFocused();
  for (let i = 0; i < 60; i++) await page.keyboard.press('ArrowDown');
  // Looked up anew at each use, so after goBack it also proves that the row has the focus again.
  const row = page.locator('app-usuarios-list .list-row:focus');
  const name = await row.locator('b').textContent();
  const before = await heightOf(row);
  await page.keyboard.press('Enter');
  await page.waitForURL('**/usuario/*');
  await page.goBack();
  await expect(row.locator('b')).toHaveText(name!);
  await expect(row).toHaveClass(/opened/);
  expect(await heightOf(row)).toBe(before);
  await page.keyboard.press('Home');
  await expect(rows(page).first()).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('ArrowUp');
  await expect(page.locator('app-usuarios-list ion-searchbar input')).toBeFocused();
});

test('Tab leads to the row that one looks at, and back to the one that one was on', async ({
  page,
  backend,
}) => {
  await openUsers(page, backend);
  const title = page.locator('app-usuarios-list list-title[role=button]').last();
  const focused = page.locator('app-usuarios-list .list-row:focus');
  const isInSight = async () => {
    const y = await heightOf(focused);
    return y > 100 && y < 700;
  };
  await page.mouse.move(640, 500);
  await page.mouse.wheel(0, 1500);
  // Makes sure that the list has really moved, or the first row would pass as the one in sight.
  await expect.poll(() => heightOf(rows(page).first())).toBeLessThan(-1000);
  await title.focus();
  await page.keyboard.press('Tab');
  await expect(focused).toHaveCount(1);
  expect(await isInSight()).toBe(true);

  for (let i = 0; i < 3; i++) await page.keyboard.press('ArrowDown');
  const name = await focused.locator('b').textContent();
  // Three steps on, the row differs from the one that Tab chose, so coming back to it shows that
  // the place was remembered.
  await title.focus();
  await page.keyboard.press('Tab');
  await expect(focused.locator('b')).toHaveText(name!);
  // Whole screens take the hands along.
  await page.keyboard.press('PageDown');
  await expect(focused.locator('b')).not.toHaveText(name!);
  expect(await isInSight()).toBe(true);
  await page.keyboard.press('PageUp');
  await expect(focused.locator('b')).toHaveText(name!);
});
