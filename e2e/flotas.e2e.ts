/*
 * Drives the fleet record of the console in a browser and checks which rules reach the back-end
 * with it. Short locator helpers find the record, a rule's screen and the save button, and
 * openFleet and place carry out the steps built on them. The first test then reads the logged PUT
 * through sent to compare ids, effects and order. The second covers the required areas, and a rule
 * that is opened by its address.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

interface Regla {
  idreg: number | 'new';
  efecto: number;
  prioridad: number;
}

const record = (page: Page) => page.locator('app-flota-detail');
const rule = (page: Page) => page.locator('app-zona-regla-detail');
const rules = (page: Page, title: 'Permisos' | 'Restriccions') =>
  record(page).locator('zonas-reglas record-section', { hasText: title });
/**
 * Keeps to the button on show: Playwright refuses a click whose locator matches several elements,
 * and stacked screens may each bring this id.
 */
const save = (page: Page) => page.locator('#saveRowButton >> visible=true');

async function openFleet(page: Page): Promise<void> {
  await goTo(page, '/flotas');
  await page.locator('app-flotas-list .list-row', { hasText: 'Taxis Palamós' }).click();
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

async function place(page: Page, end: 'Recogida' | 'Destino', zone: string): Promise<void> {
  await rule(page).locator('app-select-foreign', { hasText: end }).locator('input').click();
  await page.locator('ion-modal input').fill(zone);
  await page.locator('ion-modal .list-row', { hasText: zone }).first().click();
  await expect(page.locator('ion-modal')).toHaveCount(0);
}

/**
 * Takes the last PUT, the state that was stored in the end; with none logged, reading zonasReglas
 * throws and the test fails.
 */
const sent = async (backend: Backend) => {
  const requests = (await backend.requests('flota')).filter(({ method }) => method === 'PUT');
  return (requests.at(-1)?.body as { zonasReglas: Regla[] }).zonasReglas;
};

test("a fleet's rules are added, put in order and removed, and saved with it", async ({ page, backend }) => {
  await signIn(page);
  await openFleet(page);
  await rules(page, 'Permisos').getByRole('button', { name: 'Añadir' }).click();
  await expect(rule(page)).toContainText('Falta definir una población o zona');
  await place(page, 'Destino', 'Ponent');
  await expect(rule(page).locator('.summary')).toHaveText(
    /Permitidos\s+los\s+servicios\s+con\s+destino\s+a\s+zona\s+Ponent/,
  );
  await save(page).click();

  const permits = rules(page, 'Permisos').locator('.linked-row');
  await expect(permits).toHaveCount(3);
  // Index 2 is the new rule, which was put last; after the key it must stand at index 1.
  await permits.nth(2).locator('button').focus();
  await page.keyboard.press('Alt+ArrowUp');
  await expect(permits.nth(1)).toContainText('destino a zona Ponent');
  await rules(page, 'Restriccions').locator('.linked-row').click();
  await page.getByRole('button', { name: 'Eliminar', exact: true }).locator('visible=true').click();
  await expect(rules(page, 'Restriccions')).toContainText('( 0 )');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);

  // The ids tell what happened to a rule: 'new' was added, and 3 comes negated as -3 because it
  // was removed. The move gave the new permit priority 2 and pushed rule 2 to 3, while the
  // restriction counts from 1 on its own.
  const order = (await sent(backend)).map(({ idreg, efecto, prioridad }) => [idreg, efecto, prioridad]);
  expect(order).toEqual([
    [1, 1, 1],
    ['new', 1, 2],
    [-3, 0, 1],
    [2, 1, 3],
  ]);
  await openFleet(page);
  await expect(rules(page, 'Permisos').locator('.linked-row')).toHaveCount(3);
});

test('a fleet works somewhere, and its rules belong to it', async ({ page }) => {
  await signIn(page);
  await openFleet(page);
  const areas = record(page).locator('link-list', { hasText: 'Áreas' });
  await areas.locator('.linked-row').hover();
  await areas.locator('.remove').click();
  await page.getByRole('button', { name: 'Si', exact: true }).click();
  await expect(areas).toContainText('( 0 )');
  await expect(save(page)).toHaveClass(/button-disabled/);
  await expect(record(page)).toContainText('Falta: Áreas');
  // What was removed can be taken again.
  await areas.getByRole('button', { name: 'Añadir' }).click();
  await page.locator('ion-modal .list-row', { hasText: 'Baix Empordà' }).click();
  await expect(save(page)).not.toHaveClass(/button-disabled/);

  // A full page load, unlike goTo, so no fleet's record is open behind the rule and saving is
  // refused.
  await page.goto('/zona-regla/2?idFlota=1');
  await rule(page).locator('ion-toggle').click();
  await save(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('Abra la regla desde la ficha');
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(rule(page)).toBeVisible();
});
