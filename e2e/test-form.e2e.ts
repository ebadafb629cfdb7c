/*
 * Works through the fields of the test form with keyboard and pointer and compares three things:
 * what a field displays, what the form holds, and where the focus ends up. The form prints its
 * values on the page as JSON, and `model` reads them from there, so the tests need no access to
 * the code behind it. Displayed and held values often differ, as with "21,5 %" and 0.215.
 */
import type { Page } from '@playwright/test';
import { expect, goTo, signIn, test } from './harness';

/** What the form holds of a field, as the page prints it. */
async function model(page: Page, field: string): Promise<unknown> {
  // Picks the line of the field and drops the comma at its end: `"plazas": 7,` gives the number 7.
  // The value has to stand on one line. A field that is not printed gives undefined, an empty one
  // null, and the tests rely on the difference.
  const text = await page.locator('.model').innerText();
  const [, value] = new RegExp(`"${field}": (.*?),?$`, 'm').exec(text) ?? [];
  return value && JSON.parse(value);
}
/**
 * Polls because the printed text follows the input a moment later. The field's name becomes the
 * message, so a failure says which one was wrong.
 */
const expectModel = (page: Page, field: string, value: unknown) =>
  expect.poll(() => model(page, field), { message: field }).toEqual(value);

const control = (page: Page, name: string) => page.locator(`[formcontrolname="${name}"]`).first();

test.beforeEach(async ({ page }) => {
  // Each test starts from a fresh form. Waiting for the prefilled name makes sure that the values
  // have arrived before anything is typed over them.
  await page.goto('/test-form');
  await expect(page.getByLabel('Razon social')).toHaveValue(/Transports/);
});

test('texts and numbers keep the caret and take what one types', async ({ page }) => {
  const { keyboard } = page;
  const company = page.getByLabel('Razon social');
  // The click has to select the old name, since the typing below replaces it completely. After
  // Home the caret must stay where it is while "El " is put in front.
  await company.click();
  await keyboard.type('Taxi Vallès');
  await keyboard.press('Home');
  await keyboard.type('El ');
  await expect(company).toHaveValue('El Taxi Vallès');
  await expectModel(page, 'razonSocial', 'El Taxi Vallès');

  const mail = page.getByLabel('Correo electrónico');
  await mail.click();
  await keyboard.type('ana@');
  await expect(mail).toHaveAccessibleDescription('El correo electrónico no tiene un formato reconocible');
  await expect(mail).toHaveAttribute('aria-invalid', 'true');
  await keyboard.type('taxi.es');
  await expect(mail).toHaveAccessibleDescription('');

  const distance = page.getByLabel('Distancia').first();
  await expect(distance).toHaveValue('12.345,68 km');
  // In the field the number sheds its grouping and its unit for editing. Both return when the
  // focus leaves.
  await distance.click();
  await expect(distance).toHaveValue('12345,68');
  await keyboard.type('12.5');
  await expect(distance).toHaveValue('12,5');
  // Moves the caret from the end of "12,5" to before the 5. The 3 goes in there and gives "12,35";
  // the point after it is dropped, because there is a decimal comma already.
  await keyboard.press('ArrowLeft');
  await keyboard.type('3.');
  await expect(distance).toHaveValue('12,35');
  await expectModel(page, 'distancia', 12.35);
  await keyboard.press('ControlOrMeta+a');
  // Arrives in one piece and without key presses, like a paste. Here the point has to be read as
  // grouping, whereas a typed one becomes the decimal comma.
  await keyboard.insertText('1.234,56');
  await expectModel(page, 'distancia', 1234.56);
  await keyboard.press('Tab');
  await expect(distance).toHaveValue('1.234,56 km');
  await distance.click();
  // An emptied number is held as null, not as 0.
  await keyboard.press('Delete');
  await keyboard.press('Tab');
  await expectModel(page, 'distancia', null);

  const rate = control(page, 'tipoIva').locator('input');
  await rate.click();
  await keyboard.type('21,5');
  await keyboard.press('Tab');
  // A percentage is shown times a hundred and held as a fraction. `\s` also accepts a space that
  // does not break.
  await expect(rate).toHaveValue(/^21,5\s%$/);
  await expectModel(page, 'tipoIva', 0.215);
});

test('choices, switches and attributes work from the keyboard alone', async ({ page }) => {
  const { keyboard } = page;
  // The keys are pressed only once an option has the focus; sent any sooner they would miss the
  // list. At the end the list must have closed by itself.
  const choose = async (...keys: string[]) => {
    await keyboard.press('Enter');
    await expect(page.locator('ion-alert [role=radio]:focus')).toBeVisible();
    for (const key of keys) await keyboard.press(key);
    await expect(page.locator('ion-alert')).toHaveCount(0);
  };
  await page.getByRole('button', { name: 'Set idLang = NULL' }).click();
  await keyboard.press('Tab');
  await choose('End', 'Enter');
  await expectModel(page, 'idLang', 3);
  // Typed letters jump to the matching option, here the one with the value 2. ArrowUp then goes
  // from there to 1.
  await choose('c', 'a', 'Enter');
  await expectModel(page, 'idLang', 2);
  await choose('ArrowUp', 'Enter');
  await expectModel(page, 'idLang', 1);
  // Pressed on the closed field, Delete takes the choice away.
  await keyboard.press('Delete');
  await expectModel(page, 'idLang', null);

  // Switch and checkbox share one field, so the second turns back what the first did. It is held
  // as 0 and 1, whereas `mascota` below is a real boolean.
  await page.getByRole('switch', { name: 'Es abonado' }).first().focus();
  await keyboard.press('Space');
  await expectModel(page, 'esAbonado', 0);
  await page.getByRole('checkbox', { name: 'Abonado' }).first().focus();
  await keyboard.press('Space');
  await expectModel(page, 'esAbonado', 1);

  await page.getByRole('slider', { name: 'Velocidad' }).focus();
  await keyboard.press('ArrowRight');
  await expectModel(page, 'velocidad', 85);

  await page.getByRole('checkbox', { name: 'Mascotas' }).focus();
  await keyboard.press('Space');
  await page.getByLabel('Plazas').fill('7 u 8');
  await keyboard.press('Tab');
  await expect(page.getByLabel('Plazas')).toHaveAccessibleDescription(/No es un número/);
  await page.getByLabel('Plazas').fill('7');
  await expectModel(page, 'mascota', true);
  await expectModel(page, 'plazas', 7);
  await expectModel(page, 'idreg', 7);
});

test('dates and times are picked, stepped and given up', async ({ page }) => {
  const accept = page.locator('#AppDatetimeAceptarButton');
  await page
    .getByRole('button', { name: /^Fecha/ })
    .first()
    .click();
  const day = page.getByRole('dialog').getByRole('button', { name: /20 de marzo/ });
  await expect(day).toBeInViewport({ ratio: 1 });
  await day.click();
  await accept.click();
  await expectModel(page, 'fecha', '2026-03-20');
  await expect(page.getByRole('button', { name: 'Fecha 20 de marzo de 2026' })).toBeFocused();

  await page.getByRole('button', { name: /^Llegada/ }).click();
  await page.getByRole('button', { name: 'Unos minutos después' }).click();
  await accept.click();
  await expectModel(page, 'llegada', '2026-03-14 10:37');

  // No decades to scroll for a birth date.
  await page.getByRole('button', { name: /^Llegada/ }).click();
  for (const step of ['2026', '1975', 'agosto']) {
    await page.getByRole('dialog').getByRole('button', { name: step, exact: true }).click();
  }
  // The pattern fits the 17th and the 27th of August as well, and `first` takes the 7th. The time
  // chosen before, 10:37, must survive the change of date.
  await page
    .getByRole('button', { name: /7 de agosto de 1975/ })
    .first()
    .click();
  await accept.click();
  await expectModel(page, 'llegada', '1975-08-07 10:37');

  await page.getByRole('button', { name: /^Hora/ }).first().click();
  // The step is shown in the picker only. Cancelling has to drop it, so the form still holds
  // 09:05.
  await page.getByRole('button', { name: 'Una hora antes' }).click();
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await expect(accept).toHaveCount(0);
  await expectModel(page, 'hora', '09:05');
});

test('a related record is picked from its list and shows its name', async ({ page, backend }) => {
  // The record is added before the list is opened, with a number that can be recognised in the
  // form afterwards.
  await backend.putRows('roles', [{ idreg: 900, idParent: 1, abstract: 0, name: 'Servidor de pruebas' }]);
  await signIn(page);
  await goTo(page, '/test-form');
  const role = page.locator('app-select-foreign').nth(1);
  const layer = role.getByRole('button');
  await layer.focus();
  await page.keyboard.press('Enter');
  await page.getByText('Servidor de pruebas').click();
  await expect(role).toContainText('Servidor de pruebas');
  await expectModel(page, 'idRole2', 900);
  await expect(layer).toBeFocused();

  // Space has to open the list just as Enter did, and Escape has to close it without touching the
  // choice.
  await page.keyboard.press('Space');
  await expect(page.locator('ion-modal')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('ion-modal')).toHaveCount(0);
  await expectModel(page, 'idRole2', 900);
});
