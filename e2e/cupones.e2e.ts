import { expect, goTo, signIn, test } from './harness';

test('a client sees their coupons, adds one by its code and is told of a wrong one', async ({
  page,
  backend,
}) => {
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil/cupones');
  const list = page.locator('app-cupones-usuario-list');
  await expect(list.getByText('Descuento usado en el servicio:')).toBeVisible();
  await page.locator('#createNewRowButton').click();
  await expect(page.getByRole('alertdialog').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('NADA');
  await page.keyboard.press('Enter');
  await expect(page.getByText('No existe ningun cupon con el código: NADA')).toBeVisible();
  await page.locator('#AlertButtonAceptar').click();
  await page.locator('#createNewRowButton').click();
  await expect(page.getByRole('alertdialog').getByRole('textbox')).toBeFocused();
  await page.keyboard.type('fiesta');
  await page.keyboard.press('Enter');
  await expect(list.getByText('Fiesta mayor')).toBeVisible();
  const sent = (await backend.requests('cuponesUsers')).filter(({ method }) => method === 'POST');
  expect(sent.map(({ body }) => body)).toEqual([
    { codigo: 'NADA', idServicio: null },
    { codigo: 'fiesta', idServicio: null },
  ]);
});

test('the value of a coupon keeps its figure as percentage and as amount', async ({ page, backend }) => {
  await signIn(page, 'dev');
  await goTo(page, '/cupon/2');
  const record = page.locator('app-cupon-detail');
  const valor = record.getByLabel('Valor', { exact: true });
  await expect(valor).toHaveValue(/^5\s%$/);
  await record.locator('app-select[formcontrolname=tipoValor]').click();
  await page.getByRole('radio', { name: 'Importe' }).click();
  await expect(valor).toHaveValue(/^5\s€$/);
  await page.locator('#saveRowButton').click();
  await expect(record).toHaveCount(0);
  const [saved] = (await backend.rows<{ idreg: number }>('cupones')).filter(({ idreg }) => idreg === 2);
  expect(saved).toMatchObject({ tipoValor: 2, valor: 5, validoTipo: 1, validoDesde: null });
});
