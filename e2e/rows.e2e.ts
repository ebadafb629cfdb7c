/*
 * Checks that long lists stay complete and current while rows are deleted, added or changed behind
 * them. The first test fills the backend before signing in, removes and adds a role, and then
 * scrolls through the rest. The second opens a search and a filtered list of users and changes
 * rows in the backend, which the open page has to follow without a reload.
 */
import type { Page } from '@playwright/test';
import { expect, goTo, signIn, test } from './harness';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('a long list misses nobody after some have left it, and shows a new row at once', async ({
  page,
  backend,
}) => {
  // 150 rows exceed the 100 that the list shows at first, so a second load is needed to see the
  // end.
  const roles = Array.from({ length: 150 }, (_, i) => ({ idreg: 1000 + i, name: `Papel ${i}`, idParent: 9 }));
  await backend.putRows('roles', roles);
  await signIn(page);
  await goTo(page, '/roles');
  const list = page.locator('app-roles-list');
  // The lookahead refuses a digit after the name, so "Papel 5" does not also find "Papel 50".
  const row = (name: string) => list.locator('.list-row', { hasText: new RegExp(`${name}(?!\\d)`) });
  await expect(list.locator('.list-row')).toHaveCount(100);

  const option = async (name: string, label: string) => {
    await row(name).hover();
    await button(page, label).click();
  };
  await option('Papel 5', 'Modificar el rol');
  await button(page, 'Eliminar').click();
  await button(page, 'Si').click();
  await expect(row('Papel 5')).toHaveCount(0);
  // With one row gone, the first one not yet loaded moves from offset 100 to 99. Asking for the
  // rest from 100 would skip it, and the last check would name it.
  await expect(list.locator('.list-row')).toHaveCount(99);

  await option('Papel 6', 'Añadir un rol por debajo');
  await page.locator('app-role-detail input').fill('Papel nuevo');
  await page.locator('#saveRowButton').click();
  await expect(row('Papel nuevo')).toHaveCount(1);

  await list.locator('.list-row').last().scrollIntoViewIfNeeded();
  // The wheel acts on what lies under the pointer, so the pointer has to be over the list first.
  await page.mouse.move(640, 500);
  await expect(async () => {
    await page.mouse.wheel(0, 5000);
    await expect(row('Papel 149')).toHaveCount(1, { timeout: 500 });
  }).toPass();
  // Names the seeded roles without a row on the screen. "Papel nuevo" is not among the seeded ones
  // and so plays no part.
  const missing = async () => {
    const names = await list.locator('.list-row').allTextContents();
    const isMissing = (name: string) => !names.some((text) => new RegExp(`${name}(?!\\d)`).test(text));
    return roles.map(({ name }) => name).filter(isMissing);
  };
  // What is not on the screen is drawn a moment later.
  await expect.poll(missing).toEqual(['Papel 5']);
});

test('a search shows what matches, whatever others change, and a slow one holds up nobody', async ({
  page,
  backend,
}) => {
  interface User {
    idreg: number;
    banned: string | null;
    deleted: string | null;
  }
  await signIn(page);
  await goTo(page, '/usuarios');
  const list = page.locator('app-usuarios-list');
  const rows = list.locator('.list-row');
  await expect(rows).toHaveCount(100);

  // Ten minutes outlast the waits below, so the test passes only if the list does not wait for a
  // delayed answer.
  await backend.answer({ method: 'POST', path: 'search/users', delay: 600_000 });
  const words = list.locator('ion-searchbar input');
  await words.fill('zzz');
  await page.keyboard.press('Enter');
  await words.fill('clara');
  await page.keyboard.press('Enter');
  await expect(rows.first()).toContainText('Clara');
  await words.fill('');

  await page.locator('#menuButton:visible').last().click();
  await page.locator('side-menu .open').getByText('Usuarios bloqueados', { exact: true }).click();
  await expect(list).toContainText('bloqueados');
  const users = await backend.rows<User>('users');
  const blocked = users.filter(({ banned, deleted }) => banned && !deleted);
  await expect(rows).toHaveCount(blocked.length);
  const free = users.find(({ banned, idreg }) => !banned && idreg > 100)!;
  const shown = (idreg: number) => list.locator(`#usuario_${idreg}`);

  // One user changes only in name and must stay out, the next becomes blocked and must come in,
  // and a blocked one is freed and must go.
  await backend.putRows('users', { idreg: free.idreg, nombre: 'Iris' });
  await backend.putRows('users', { idreg: free.idreg + 1, banned: '2030-01-01' });
  await backend.putRows('users', { idreg: blocked[0].idreg, banned: null });
  await expect(shown(free.idreg + 1)).toHaveCount(1);
  await expect(shown(blocked[0].idreg)).toHaveCount(0);
  // Checked last, since an absence would also hold before the changes had arrived.
  await expect(shown(free.idreg)).toHaveCount(0);
});
