/*
 * Drives the role list, the permission tree and the role form in a browser, then reads the
 * backend's rows to see that screen and data agree. The tests sign in and open the list themselves
 * and share the small locator helpers. Clicks in the permission tree stay unsaved marks until the
 * save button is pressed or the question on leaving is answered with yes, so the tests check both
 * the marks and what was stored.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Role {
  idreg: number;
  idParent: number;
  name: string;
  /**
   * Null as long as nothing has been stored for the role. A saved value lists the changed branches
   * and those that fall with them, not the whole tree.
   */
  permissions: { denied: string[]; granted: string[] } | null;
}

const OPERATOR = 13;
const tree = (page: Page) => page.locator('app-permissions');
/**
 * Permission names contain dots, which a #id selector would read as class names, hence the
 * attribute selector.
 */
const node = (page: Page, name: string) => tree(page).locator(`[id="permission_${name}"]`);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * Reads the rows again at each call, so the result is the stored state of that moment, or
 * undefined if no row has the number.
 */
const role = async (backend: Backend, idreg: number) =>
  (await backend.rows<Role>('roles')).find((row) => row.idreg === idreg);

async function openPermissions(page: Page): Promise<void> {
  await goTo(page, '/roles');
  await page.locator('app-roles-list .list-row', { hasText: 'Operador telefónico' }).first().click();
  await expect(node(page, 'servicios')).toBeVisible();
}

test('permissions are withheld and given, branch by branch', async ({ page, backend }) => {
  await signIn(page);
  await openPermissions(page);
  await expect(tree(page)).toContainText('Operador telefónico');
  await node(page, 'servicios.solicitudesRapidas').locator('.check').click();
  await node(page, 'servicios.cancelar').locator('.check').click();
  // This branch was not clicked. It is closed because servicios.cancelar was withheld, and it
  // turns up among the denied ones below.
  await expect(node(page, 'servicios.cancelarSolicitudes')).toHaveAttribute('aria-disabled', 'true');

  // The first tap on a closed branch opens it, the second one selects.
  await node(page, 'app.administracion').locator('.label').click();
  await node(page, 'app.administracion.turnos').locator('.check').click();
  await expect(node(page, 'app.administracion')).toHaveAttribute('aria-checked', 'mixed');
  await tree(page).locator('#saveButton').click();
  // The rows are read once and without retry below, so the test first waits for the button to show
  // that nothing is left to save.
  await expect(tree(page).locator('#saveButton')).toHaveClass(/button-disabled/);
  expect((await role(backend, OPERATOR))?.permissions).toEqual({
    denied: ['app.administracion.turnos', 'servicios.cancelar', 'servicios.cancelarSolicitudes'],
    granted: ['servicios.solicitudesRapidas'],
  });
});

test('changes that could not be saved stay, and nobody leaves them by accident', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await openPermissions(page);
  await node(page, 'servicios.confirmar').locator('.check').click();
  const body = { http_code: 500, api_code: 4000, message: 'No disponible' };
  // Has to be in place before the page is left, because answering yes sends the POST. With times:
  // 1 a later save would get through.
  await backend.answer({ method: 'POST', path: 'permissions', status: 500, body, times: 1 });
  await page.goBack();
  await button(page, 'Si').click();
  await expect(page.getByRole('alertdialog')).toContainText('No disponible');
  await button(page, 'Aceptar').click();
  await expect(page).toHaveURL(/permissions/);
  await expect(node(page, 'servicios.confirmar')).toHaveAttribute('aria-checked', 'false');

  // Once undone, nothing is unsaved, and going back raises no question.
  await tree(page).locator('#undoButton').click();
  await expect(node(page, 'servicios.confirmar')).toHaveAttribute('aria-checked', 'true');
  await page.goBack();
  await expect(page).toHaveURL(/roles$/);
  expect((await role(backend, OPERATOR))?.permissions).toBeNull();
});

test('a role is created below another one, renamed and deleted', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/roles');
  const row = (name: string) => page.locator('app-roles-list .list-row', { hasText: name });
  const option = async (name: string, label: string) => {
    // getByRole passes over hidden buttons, and the lookup spans the whole page, so the hover
    // settles which row's button is found.
    await row(name).first().hover();
    await page.getByRole('button', { name: label }).click();
  };
  const record = page.locator('app-role-detail');

  await option('Operador telefónico', 'Añadir un rol por debajo');
  await record.locator('input').fill('Operador de fin de semana');
  await record.locator('#saveRowButton').click();
  await expect(row('Operador de fin de semana')).toContainText('Operador → Operador telefónico');
  // The number of the new role is not known beforehand, so the last row is taken for it.
  const created = (await backend.rows<Role>('roles')).at(-1)!;
  expect(created).toMatchObject({ idParent: OPERATOR, abstract: 0 });

  await option('Operador de fin de semana', 'Modificar el rol');
  await record.locator('input').fill('Operador de festivos');
  await record.locator('#saveRowButton').click();
  await option('Operador de festivos', 'Modificar el rol');
  await record.locator('#deleteRowButton').click();
  await button(page, 'Si').click();
  await expect(row('Operador de festivos')).toHaveCount(0);
});
