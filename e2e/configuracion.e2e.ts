/*
 * Tests for three settings of a fleet or its office: prices between zones, blocked bookings and
 * holidays. They change a form as a person would, then check either the request that was sent or
 * the rows that were stored. The requests matter where one save covers several rows or must leave
 * out a neighbouring setting.
 */
import type { Page } from '@playwright/test';
import { expect, goTo, signIn, test } from './harness';

const save = (page: Page) => page.locator('#saveRowButton:visible');
const picker = (page: Page) => page.locator('ion-modal');

test('a night tariff gets a price between two zones for several tariffs at once', async ({
  page,
  backend,
}) => {
  await signIn(page, 'flota');
  await goTo(page, '/precios-tarifas?idFlota=1');
  await page.getByRole('button', { name: 'Añadir nuevo precio de tarifa' }).click();
  const record = page.locator('app-precio-tarifa-detail');

  await record.locator('app-select-foreign[formcontrolname=idTarifa] input').click();
  await picker(page).locator('.list-row', { hasText: 'Nocturna' }).click();
  await picker(page).locator('.list-row', { hasText: 'Fin de semana' }).click();
  await picker(page).getByRole('button', { name: 'Aceptar' }).click();
  // The chips don't follow the order of the clicks: `Nocturna` was picked first and stands last.
  await expect(record.locator('.chip')).toHaveText(['Fin de semana y festivos', 'Nocturna']);

  for (const [end, zone] of [
    ['Origen', 'Aeropuerto'],
    ['Destino', 'Estación'],
  ]) {
    const section = record.locator('record-section', { hasText: end });
    await section.locator('app-select-foreign input').click();
    await picker(page).locator('.list-row', { hasText: zone }).first().click();
    // The picker has to be gone before the next end opens its own, since `picker` finds any modal
    // on the page.
    await expect(picker(page)).toHaveCount(0);
    await expect(section).toContainText(zone);
  }
  await record.locator('[formcontrolname=precio] input').fill('41,50');
  await save(page).click();
  await expect(record).toHaveCount(0);
  // One save gives two rows, one for each tariff.
  await expect(page.locator('app-precios-tarifas-list .list-row', { hasText: '41,50' })).toHaveCount(2);

  const [{ body, query }] = await backend.requests('precioTarifa');
  // The two tariffs travel as ids in the query, joined by a comma, while the body carries the
  // price they share. `41,50` as typed is sent as the number 41.5.
  expect(query['idTarifas']).toMatch(/^\d+,\d+$/);
  expect(body).toMatchObject({ precio: 41.5, idFlota: 1, idEmpresa: null, destinoIdUbicacion: null });
});

test('an evening is blocked, and leaving asks for what was not saved', async ({ page, backend }) => {
  await signIn(page, 'flota');
  await goTo(page, '/bloqueo-servicios/reservas?idFlota=1');
  const half = page.locator('app-bloqueo-reservas');
  // This change is left unsaved on purpose, so that following the link raises the question. `Si`
  // saves it and goes on.
  await half.locator('app-toggle ion-toggle').click();
  await page.getByRole('link', { name: 'Solicitudes' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Si' }).click();
  await expect(page.locator('app-bloqueo-solicitudes')).toBeVisible();
  const saved = (await backend.requests('bloqueoDiario')).find(({ method }) => method === 'PUT');
  expect(saved?.body).toMatchObject({ idFlota: 1, reservasActivo: 1, periodos: [] });
  // Each half sends its own switch only; otherwise saving bookings could overwrite the setting for
  // requests.
  expect(saved?.body).not.toHaveProperty('solicitudesActivo');
});

test('a holiday that is just what a new one begins with can be stored', async ({ page, backend }) => {
  await signIn(page);
  await goTo(page, '/festivos?idFlota=1');
  // The count from before lets `slice(before)` leave just the rows added by this test.
  const before = (await backend.rows('festivos')).length;
  await page.locator('app-festivos-list #createNewRowButton').click();
  const day = page.locator('app-festivo-detail [formcontrolname=dia] input');
  await expect(day).toBeFocused();
  // The day typed equals the one a new record starts with, so the value doesn't differ from the
  // start and saving must work all the same.
  await page.keyboard.type('1');
  await page.keyboard.press('Tab');
  await page.locator('app-festivo-detail #saveRowButton').click();
  await expect(page.locator('app-festivo-detail')).toHaveCount(0);
  expect((await backend.rows<{ dia: number }>('festivos')).slice(before)).toMatchObject([{ dia: 1 }]);
});
