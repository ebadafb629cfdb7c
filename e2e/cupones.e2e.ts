/*
 * Tests for coupons as three kinds of account meet them: a client adds and spends them, a
 * developer's account edits one and a fleet may only read it. Forms are worked by keyboard where
 * the focus should move by itself, which the tests wait for before they type. What was sent or
 * stored is then read from the backend, above all that spending one coupon leaves the earlier ones
 * with their trips.
 */
import { expect, goTo, signIn, test } from './harness';

test('a client sees their coupons, adds one by its code and is told of a wrong one', async ({
  page,
  backend,
}) => {
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil/cupones');
  const list = page.locator('app-cupones-usuario-lidt');
  await expect(list.getByText('Descuento usado en el servicio:')).toBeVisible();
  await page.locator('#createNewRowButton').click();
  // The keys go to whatever has the focus, so the dialog must have taken it before the code is
  // typed.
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
  // Both tries were sent, in this order and with the code as typed, small letters included. No
  // trip is involved, so `idServicio` is null.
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
  // `\s` also takes the no-break space that may stand before the sign.
  await expect(valor).toHaveValue(/^5\s%$/);
  await record.locator('app-select[formcontrolname=tipoValor]').click();
  await page.getByRole('radio', { name: 'Importe' }).click();
  // The figure isn't converted: 5 % turns into 5 €, and 5 is what gets stored.
  await expect(valor).toHaveValue(/^5\s€$/);
  await page.locator('#saveRowButton').click();
  await expect(record).toHaveCount(0);
  const [saved] = (await backend.rows<{ idreg: number }>('cupones')).filter(({ idreg }) => idreg === 2);
  expect(saved).toMatchObject({ tipoValor: 2, valor: 5, validoTipo: 1, validoDesde: null });
});

test('a fleet reads what a coupon is worth, and is offered no change that would be refused', async ({
  page,
}) => {
  await signIn(page, 'flota');
  await goTo(page, '/cupon/2');
  const record = page.locator('app-cupon-detail');
  // `.all()` below doesn't wait, so the switches are gathered only once the form is no longer
  // waiting.
  await expect(record.locator('form')).not.toHaveClass(/waiting/);
  for (const toggle of await record.getByRole('switch').all()) await expect(toggle).toBeDisabled();
  await expect(record.locator('input:enabled:not([readonly]):visible')).toHaveCount(0);
});

test('a client books with a coupon, and those spent on other trips stay there', async ({ page, backend }) => {
  type Held = { idreg: number; idUser: number; idServicio: number | null };
  // The trips of this client's coupons, with null for a coupon not yet spent; `filter(Boolean)`
  // later drops those.
  const held = async () =>
    (await backend.rows<Held>('cuponesUsers')).flatMap((one) => (one.idUser === 5 ? [one.idServicio] : []));
  const before = (await held()).filter(Boolean);
  // At least one coupon must already be spent, or the last check would have nothing to protect.
  expect(before).not.toEqual([]);
  await signIn(page, 'cliente');
  await goTo(page, '/reservar/new?tipo=1');
  const form = page.locator('app-reservar');
  await form.locator('#nextSlideToRecorrido').click();
  for (const [id, place] of [
    ['recogida', 'hotel mirador palamos'],
    ['destino', 'farmacia palamos'],
  ]) {
    // Choosing a place must move the focus on to the next field by itself; nothing here clicks on
    // `destino`.
    await expect(form.locator(`#${id}`)).toBeFocused();
    await page.keyboard.type(place);
    await form.locator('place-list button').first().click();
  }
  await form.locator('#nextSlideToConfirmar').click();
  await expect(form.locator('#fechaRecogida button').first()).toBeFocused();
  const tomorrow = new Date(Date.now() + 86_400_000);
  // Day, month and time in one go, without a year: on 31 December this types `1/1 1830`, meant as
  // 18:30.
  await page.keyboard.type(`${tomorrow.getDate()}/${tomorrow.getMonth() + 1} 1830`);
  await page.keyboard.press('Enter');
  await form.getByText('Tiene cupones disponibles').click();
  const coupons = page.locator('ion-modal app-cupones-usuario-lidt');
  await coupons.locator('.list-row').first().click();
  await coupons.locator('#usarCuponesButton').click();
  await expect(form).toContainText('(1)');
  // Saved for a dearer ride, and used after all.
  await form.locator('#asignarCuponButton').click();
  await coupons.locator('.list-row').first().click();
  await coupons.locator('#usarCuponesButton').click();
  await form.getByText('Tiene cupones disponibles').click();
  // Giving the coupon up for later took it out of this booking, so nothing is chosen and the
  // button stays shut until a row is clicked again.
  await expect(coupons.locator('#usarCuponesButton')).toHaveClass(/button-disabled/);
  await coupons.locator('.list-row').first().click();
  await coupons.locator('#usarCuponesButton').click();
  await expect(form).toContainText('(1)');
  await form.locator('#saveRowButton').click();
  await page.locator('#AlertButtonNo').click();
  const now = (await held()).filter(Boolean);
  // Exactly one more coupon is spent, and the earlier trips are all still among them, in whatever
  // order the rows come.
  expect(now).toHaveLength(before.length + 1);
  expect(now).toEqual(expect.arrayContaining(before));
});
