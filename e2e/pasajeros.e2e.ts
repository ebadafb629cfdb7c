/*
 * Drives the passenger screens in a browser and checks the outcome on the screen and in the rows
 * that the back-end holds. Each test signs in and then opens a client's list, a new record or a
 * booking by its address. The telephone number ties much of it together: a repeated one is refused
 * or leads to the person who has it, and it tells a stored row from the others. The last two tests
 * come to the record through a booking, where what was typed must survive a failed save and a slow
 * server.
 */
import { expect, goTo, signIn, test } from './harness';

interface Persona {
  idreg: number;
  idCliente: number | null;
  nombre: string;
  telefono: string;
}

test('a client adds a passenger, whose number must be new', async ({ page, backend }) => {
  const [known] = (await backend.rows<Persona>('personas')).filter(({ idCliente }) => idCliente === 1);
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil/personas?idCliente=1');
  await expect(page.getByText(known.telefono)).toBeVisible();
  await page.locator('#createNewRowButton').click();
  const record = page.locator('app-persona-detail');
  await record.getByLabel('Nombre').fill('Júlia');
  await record.getByLabel('Apellidos').fill('Sala Prat');
  const telefono = record.getByLabel('Teléfono');
  // The prefix is typed in front of a number that is already stored, and the two must still count
  // as one.
  await telefono.fill(`+34 ${known.telefono}`);
  const save = record.getByRole('button', { name: 'Guardar' });
  await expect(page.locator('ion-alert')).toContainText(known.nombre);
  await page.locator('#AlertButtonAceptar').click();
  await telefono.blur();
  await expect(record.getByText('Teléfono repetido')).toBeVisible();
  await expect(save).toBeDisabled();

  // The answer about the first number comes after that about the second, and says nothing any more.
  await backend.answer({ method: 'GET', path: 'findPasajeroCliente', body: known, delay: 5000, times: 1 });
  // Waiting starts before the number is typed, or the request could be gone before anybody
  // listens.
  const asked = page.waitForRequest(/findPasajeroCliente/);
  await telefono.fill('+34 699-000.11');
  // The response itself is not awaited here: it takes five seconds, during which the second number
  // is typed.
  const late = (await asked).response();
  // The last digit makes +34 699-000.111, a different number, which is stored as 699000111.
  await telefono.pressSequentially('1');
  await telefono.blur();
  await expect(save).toBeEnabled();
  // Only now has the stale answer come. Saving earlier would let the test end before it could do
  // any harm.
  await late;
  await save.click();
  await expect(page.locator('app-personas-list').getByText('Júlia Sala Prat')).toBeVisible();
  await expect(page.locator('ion-alert')).toHaveCount(0);
  const saved = (await backend.rows<Persona>('personas')).find(({ telefono }) => telefono === '699000111');
  expect(saved).toMatchObject({ idCliente: 1, nombre: 'Júlia' });
});

test('whoever makes a passenger for a trip may take the one who has the number', async ({
  page,
  backend,
}) => {
  // Read beforehand, so that the same length at the end shows that no second person was stored.
  const people = await backend.rows<Persona>('personas');
  const known = people.find(({ idCliente }) => idCliente === 1)!;
  await signIn(page, 'super');
  await goTo(page, '/administracion/personas');
  await goTo(
    page,
    '/mi-perfil/persona/new?idCliente=1&pickRowNotify=true&pickRowTimestamp=1&usaTarifas=true',
  );
  const record = page.locator('app-persona-detail');
  await expect(record.getByRole('switch')).not.toBeChecked();
  await record.getByLabel('Teléfono').fill(known.telefono);
  await expect(page.locator('ion-alert')).toContainText('¿Desea seleccionarlo?');
  await page.locator('#AlertButtonYes').click();
  await expect(record).toHaveCount(0);
  expect(await backend.rows('personas')).toHaveLength(people.length);
});

test('the list that is still open for one client shows those of the next', async ({ page, backend }) => {
  // People without a client drop out, so that the other one is sure to have a list that can be
  // opened.
  const people = (await backend.rows<Persona>('personas')).filter(({ idCliente }) => idCliente);
  const [known, other] = [
    people.find((one) => one.idCliente === 1)!,
    people.find((one) => one.idCliente !== 1)!,
  ];
  await signIn(page);
  const list = page.locator('app-personas-list');
  // The way back to the first client matters: a list that keeps the second client's rows fails
  // after the loop.
  for (const { idCliente, telefono } of [known, other, known]) {
    await goTo(page, `/mi-perfil/personas?idCliente=${idCliente}`);
    await expect(list.getByText(telefono)).toBeVisible();
  }
  await expect(list.getByText(other.telefono)).toHaveCount(0);

  // A company's people have passengers of their own: the staff read whose these are.
  type Link = { idreg: number; idUser: number | null; idEmpresa: number | null };
  // Both must be set: the banner is then expected to name the user, even though there is a
  // company.
  const link = (await backend.rows<Link>('clientes')).find(({ idUser, idEmpresa }) => idUser && idEmpresa)!;
  const users = await backend.rows<{ idreg: number; nombre: string }>('users');
  await goTo(page, `/mi-perfil/personas?idCliente=${link.idreg}`);
  await expect(list.locator('cliente-banner span')).toContainText(
    users.find(({ idreg }) => idreg === link.idUser)!.nombre,
  );
});

test('a passenger who could not be stored is not dropped on the way back to the booking', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  // What was changed by then stays, without a question.
  await page.locator('app-reservar ion-checkbox', { hasText: 'Silla infantil' }).click();
  await page.locator('#expand_pasajero_1').click();
  await page.locator('#PASAJERO_PERSONA_1').click();
  await page.locator('app-personas-list #createNewRowButton').click();
  const record = page.locator('app-persona-detail');
  const field = (name: string) => record.locator(`[formcontrolname=${name}] input`);
  await field('nombre').fill('Júlia');
  await field('apellidos').fill('Sala');
  await field('telefono').fill('699000333');
  // Up to 99 tries are dropped, so repeating the request does not help the console to store the
  // passenger.
  await backend.answer({ method: 'POST', path: 'persona', drop: true, times: 99 });
  await record.locator('#saveRowButton').click();
  await page.locator('ion-alert').getByRole('button', { name: 'Aceptar' }).click();
  await record.locator('ion-back-button').click();
  // Cancelar answers the question about leaving, so the record stays open with what was typed.
  await page.locator('ion-alert').getByRole('button', { name: 'Cancelar' }).click();
  await expect(field('telefono')).toHaveValue('699000333');
});

test('a passenger is made on the way through a booking by whoever types on, before and after', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  // What was changed by then stays, without a question.
  await page.locator('app-reservar ion-checkbox', { hasText: 'Silla infantil' }).click();
  await page.locator('#expand_pasajero_1').click();
  await page.locator('#PASAJERO_PERSONA_1').click();
  // Set only after the booking has loaded. From here each API call waits half a second, longer
  // than any of the words below takes at 40 ms a key.
  await page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    await route.fallback();
  });
  await page.locator('app-personas-list #createNewRowButton').click();
  // No field is clicked: the keys go wherever the focus is, so the record must put it on the first
  // field itself.
  for (const text of ['Marta', 'Puig', '699000444']) {
    await page.keyboard.type(text, { delay: 40 });
    if (text !== '699000444') await page.keyboard.press('Tab');
  }
  await page.locator('app-persona-detail #saveRowButton').click();
  // Nothing is awaited after the save button. Enter and the letters go to whatever has the focus,
  // and a letter lost on the way would show in the address field.
  await page.keyboard.press('Enter');
  await page.keyboard.type('farmacia', { delay: 40 });
  await expect(page.locator('app-reservar app-search-address input')).toHaveValue('farmacia');
  // Read once, without polling: the row has to be there by the time the address is typed.
  const made = (await backend.rows<Persona>('personas')).find(({ telefono }) => telefono === '699000444');
  expect(made).toMatchObject({ nombre: 'Marta', apellidos: 'Puig' });
});
