/*
 * Checks two parts of the profile: what a client finds there, with a stored card renamed, and the
 * choice of a dark look. The first looks at the request that was sent, the second reloads the page
 * to see what lasts.
 */
import { expect, goTo, signIn, test } from './harness';

test('a client finds in the profile what is theirs, and renames a stored card', async ({ page, backend }) => {
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil');
  const hub = page.locator('app-mi-perfil');
  // The entries must appear in this order; others may stand between them.
  await expect(hub.getByRole('button')).toContainText([
    'Clara Núñez Rey',
    'Direcciones',
    'Pasajeros',
    'Datos de Facturación',
    'Presupuestos',
    'Métodos de pago',
    'Cupones',
    'Opciones de visualización',
  ]);
  await hub.getByRole('button', { name: 'Métodos de pago' }).click();
  const cards = page.locator('app-payments-clientes-list');
  await expect(cards.locator('.list-row').first()).toContainText('Tarjeta de casa');
  await cards.getByText('Visa de la empresa').click();
  const record = page.locator('app-payment-cliente-detail');
  await record.getByLabel('Descripción').fill('Visa nueva');
  await record.locator('#saveRowButton').click();
  await expect(cards.getByText('Visa nueva')).toBeVisible();
  const [saved] = (await backend.requests('paymentCliente')).filter(({ method }) => method === 'PUT');
  // Exactly these fields may be sent. A body with the whole card in it fails, even if the new name
  // is right.
  expect(Object.keys(saved.body as object).sort()).toEqual(['descripcion', 'favorito', 'idreg']);
});

test('the console changes its look at once, and keeps it', async ({ page }) => {
  await signIn(page, 'conductor');
  await goTo(page, '/mi-perfil/visualizacion');
  await page.getByText('Oscuro').click();
  await expect(page.locator('html')).toHaveClass(/palette-dark/);
  // Reloading drops what the page held in memory, so the look must come from what was kept.
  await page.reload();
  await expect(page.locator('html')).toHaveClass(/palette-dark/);
});
