/*
 * Browser tests for drivers' records, with their state, rules and shifts. A test signs in, opens a
 * page by its route and works it through the locator helpers below; most then read the backend's
 * rows, so that what was stored is checked besides what is shown. After a save the tests wait for
 * the record to leave the page before they read those rows, since the click itself returns
 * earlier. Two tests also open a second console under another account, to see how one person's
 * change meets what another has on screen.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import { twoVehicles } from './trips';

// Set at the top level, so the option holds for every test in this file.
test.use({ isOtherHand: true });

/**
 * The columns of a `proveedores` row that the tests need. `idUser` leads to the `users` row with
 * that `idreg`. The flags are numbers, so a stored no is 0 and must not be compared with `false`.
 */
interface Driver {
  idreg: number;
  idUser: number;
  idEmpresa: number;
  /**
   * Null once the person no longer drives: a change to an operator's role clears it.
   */
  idVehiculo: number | null;
  alias: string;
  esConductor: number;
  fueraServicio: number;
  disponible: number;
  deleted: string | null;
}
interface User {
  idreg: number;
  idRole: number;
  idAbstractRole: number;
  email: string;
  telefono: string;
  telefono2: string | null;
  /**
   * Null while the account is open. A ban stores its moment as text such as `2026-03-14 09:05`, so
   * a plain truth check tells the two apart.
   */
  banned: string | null;
  bannedReason: string | null;
}

/** The one in front: while it comes in, the page below still shows. */
const record = (page: Page, selector = 'app-conductor-detail') =>
  page.locator(`${selector}:not(.ion-page-hidden)`).last();
/**
 * A field is either a form control, with an input or a textarea inside, or a `credential-field`
 * known by its `name`. The selector covers both, so callers needn't know which. `name` goes in
 * unquoted and must therefore be a plain identifier.
 */
const field = (page: Page, name: string) =>
  record(page).locator(
    `[formcontrolname=${name}] :is(input, textarea), credential-field[name=${name}] input`,
  );
/**
 * Left out, `selector` reaches `record` as undefined and the default there applies: `save(page)`
 * is the driver's button, `save(page, 'app-turno-detail')` that of a shift opened from it.
 */
const save = (page: Page, selector?: string) => record(page, selector).locator('#saveRowButton');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * `hasText` matches part of a row and ignores case, so several rows may fit; the first one is
 * taken.
 */
const picked = (page: Page, text: string) => page.locator('ion-modal .list-row', { hasText: text }).first();

/**
 * Returns only when the form has dropped its `waiting` class, so that callers don't start to fill
 * it before.
 */
async function openRecord(page: Page, id: number): Promise<void> {
  await goTo(page, `/conductor/${id}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

/** Somebody who drives, with their account. */
async function someDriver(backend: Backend): Promise<{ driver: Driver; user: User }> {
  const users = await backend.rows<User>('users');
  const isFree = ({ idUser }: Driver) => !users.find(({ idreg }) => idreg === idUser)!.banned;
  // `isFree` stands last, so accounts are looked up only for rows that passed the other
  // conditions. The data must hold at least one driver with a vehicle and an account without a
  // ban, as the `!` takes the find for granted.
  const driver = (await backend.rows<Driver>('proveedores')).find(
    (one) => one.esConductor && one.idVehiculo && !one.deleted && one.idreg > 9 && isFree(one),
  )!;
  return { driver, user: users.find(({ idreg }) => idreg === driver.idUser)! };
}
/**
 * Reads both rows anew by their ids. The pair from `someDriver` is a snapshot taken before the
 * test changed anything.
 */
const stored = async (backend: Backend, { driver, user }: { driver: Driver; user: User }) => ({
  driver: (await backend.rows<Driver>('proveedores')).find(({ idreg }) => idreg === driver.idreg)!,
  user: (await backend.rows<User>('users')).find(({ idreg }) => idreg === user.idreg)!,
});

test("a driver's state changes in the list while somebody types in its search", async ({ page, backend }) => {
  // The driver must start in service with `disponible` 1, or the event with 3 further down would
  // not be a change one can see.
  const [driver] = (await backend.rows<Driver>('proveedores')).filter(
    (one) => one.esConductor && !one.fueraServicio && one.disponible === 1,
  );
  await signIn(page, 'super');
  await goTo(page, '/conductores');
  const row = page.locator(`#conductor_${driver.idreg}`);
  // Typed key by key, as a person does, where `fill` would set the whole text at once.
  await page.locator('app-conductores-list ion-searchbar input').pressSequentially(driver.alias);
  await expect(row.getByRole('img', { name: /disponible/ })).toBeVisible();
  // The search must have narrowed the list before the event goes out, because the point is an
  // event that meets a filtered list.
  await expect.poll(() => page.locator('app-conductores-list .list-row').count()).toBeLessThan(40);
  const estado = { fueraServicio: false, fueraTurno: false, disponible: 3 };
  // `disponible` goes from 1 to 3 without a reload, and the picture's name must follow from
  // `disponible` to `ocupado`.
  await backend.emit('trackingNotified', [{ idProveedor: driver.idreg, estado }]);
  await expect(row.getByRole('img', { name: /ocupado/ })).toBeVisible();
  // The change may redraw the row but must not wipe what was typed.
  await expect(page.locator('app-conductores-list ion-searchbar input')).toHaveValue(driver.alias);
});

test('a new driver gets an account, a taxi and a company in one go, and rules once stored', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/conductores');
  await page.locator('#createNewRowButton').click();
  // The keyboard types into whatever has the focus, so the first key has to wait for this.
  await expect(field(page, 'nombre')).toBeFocused();
  await page.keyboard.type('Júlia');
  for (const [name, value] of [
    ['apellidos', 'Roca Mas'],
    ['telefono', '+34 611 22-33.44'],
    ['email', 'julia@quendra.test'],
    ['alias', 'Júlia 7'],
  ])
    await field(page, name).fill(value);
  // However many password inputs the record has, they get the same value and so agree with each
  // other.
  for (const input of await record(page).locator('input[type=password]').all()) await input.fill('Segura123');
  await record(page).locator('[formcontrolname=idRole] input').click();
  await picked(page, 'Conductor asalariado').click();
  await record(page).locator('[formcontrolname=idVehiculo] input').click();
  await picked(page, 'Toyota').click();
  // With a role and a taxi chosen, the company is still open, so saving stays shut. The record
  // calls it `Proveedor`, which here means the field `idEmpresa` and not the table `proveedores`.
  await expect(save(page)).toHaveClass(/button-disabled/);
  await expect(record(page)).toContainText('Falta: Proveedor');
  await record(page).locator('[formcontrolname=idEmpresa] input').click();
  await picked(page, 'Taxis Palamós').click();
  await record(page).locator('estado-row input').click();
  await page.locator('app-estado-conductor').getByText('En turno, disponible').click();
  await expect(record(page)).toContainText('En turno, disponible');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);

  // One save wrote two rows: the account is found by the email typed above, the driver by that
  // account's id.
  const user = (await backend.rows<User>('users')).find(({ email }) => email === 'julia@quendra.test')!;
  const driver = (await backend.rows<Driver>('proveedores')).find(({ idUser }) => idUser === user.idreg)!;
  // The phone is stored without prefix, spaces, hyphen or dot: `+34 611 22-33.44` becomes
  // `611223344`.
  expect(user).toMatchObject({ telefono: '611223344', telefono2: null, idAbstractRole: 7 });
  expect(driver).toMatchObject({ alias: 'Júlia 7', idEmpresa: 1, fueraServicio: 0, disponible: 1 });
  expect(driver.idVehiculo).toBeGreaterThan(0);

  await page.locator(`#conductor_${driver.idreg}`).click();
  await record(page).locator('zonas-reglas').getByRole('button', { name: 'Añadir' }).first().click();
  const rule = record(page, 'app-zona-regla-detail');
  await rule.locator('app-select-foreign input').first().click();
  // Other fleets have drawn zones of the same name.
  await page.keyboard.type('Hospital');
  // An array asks for exactly these two rows in this order. That makes `.last()` below the zone
  // itself and not the rank whose name contains it.
  await expect(page.locator('ion-modal .list-row')).toHaveText([/Parada Hospital/, /Hospital/]);
  await page.locator('ion-modal .list-row').last().click();
  // The rule's record is saved first and the driver's record then lists the rule. The driver's own
  // save follows, and only after both is the table read.
  await save(page, 'app-zona-regla-detail').click();
  await expect(record(page).locator('zonas-reglas')).toContainText('con recogida en zona Hospital');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  const rules = await backend.rows<{ idProveedor: number; efecto: number }>('zonasReglas');
  expect(rules.filter(({ idProveedor }) => idProveedor === driver.idreg)).toMatchObject([{ efecto: 1 }]);

  // The role in the address decides what a new record shows: 4 is an operator, so the driver's
  // part is left out.
  await goTo(page, '/conductor/new?idAbstractRole=4');
  await expect(record(page)).toContainText('Operador');
  await expect(record(page)).not.toContainText('Datos del conductor');
});

test('a refused save keeps a ban and a new role, while another console changes the same driver', async ({
  page,
  browser,
  backend,
}) => {
  const someone = await someDriver(backend);
  await signIn(page);
  await openRecord(page, someone.driver.idreg);
  // `someDriver` picks an account without a ban, so this click sets one and doesn't lift it.
  // Saving stays shut until a reason is given.
  await record(page).locator('app-toggle', { hasText: 'Bloqueado' }).locator('ion-toggle').click();
  await expect(save(page)).toHaveClass(/button-disabled/);
  await field(page, 'bannedReason').fill('No se presenta');
  await record(page).locator('[formcontrolname=idRole] input').click();
  await picked(page, 'Operador telefónico').click();
  await expect(record(page)).not.toContainText('Datos del conductor');

  // The second console opens the same driver while the first holds a ban and a role not yet saved.
  const other = await otherConsole(browser);
  await signIn(other, 'flota');
  await openRecord(other, someone.driver.idreg);
  await field(other, 'telefono2').fill('972000111');
  await save(other).click();
  await expect(record(other)).toHaveCount(0);
  // The other console's phone number arrives in the open form, yet the unsaved role stays. Both
  // must hold, or one console's save would undo the other's.
  await expect(field(page, 'telefono2')).toHaveValue('972000111');
  await expect(record(page).locator('[formcontrolname=idRole]')).toContainText('Operador telefónico');

  const message = 'No puede bloquear a este usuario.';
  const refusal = { http_code: 400, api_code: 485, message };
  // `times: 1` refuses just the first save. The second click reaches the usual answer and shows
  // that nothing had to be entered again.
  await backend.answer({ method: 'PUT', path: 'proveedor', status: 400, body: refusal, times: 1 });
  await save(page).click();
  await expect(page.getByRole('alertdialog')).toContainText(message);
  await button(page, 'Aceptar').click();
  await expect(field(page, 'bannedReason')).toHaveValue('No se presenta');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);

  const { driver, user } = await stored(backend, someone);
  // The row joins both consoles: role and reason from the first, the second phone from the other.
  expect(user).toMatchObject({ idAbstractRole: 4, bannedReason: 'No se presenta', telefono2: '972000111' });
  expect(user.banned).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d$/);
  expect(driver).toMatchObject({ esConductor: 0, idVehiculo: null });
});

test("a driver's shifts are set by week and by date", async ({ page, backend }) => {
  const { driver } = await someDriver(backend);
  const shift = 'app-turno-detail';
  // The driver's last shift, as an array of one, or an empty one if there is none. `slice(-1)`
  // counts on new rows standing at the end of the table.
  const shifts = async () =>
    (await backend.rows<{ idProveedor: number }>('turnos'))
      .filter(({ idProveedor }) => idProveedor === driver.idreg)
      .slice(-1);
  await signIn(page);
  await openRecord(page, driver.idreg);
  await page.locator('#menuButton:visible').last().click();
  await page.locator('side-menu .open').getByText('Turnos horarios', { exact: true }).click();
  const list = page.locator('app-turnos-list');
  await list.locator('#createNewRowButton').click();
  await record(page, shift).getByLabel('Descripción').fill('Fin de semana');
  await expect(record(page, shift)).toContainText('Falta: Días de la semana');
  for (const day of ['Sábado', 'Domingo']) await record(page, shift).getByText(day).click();
  await record(page, shift).getByRole('button', { name: 'Hora inicio' }).focus();
  await page.keyboard.type('0735');
  // The caret is still in the hour: one press takes it and saves.
  await save(page, shift).click({ force: true });
  await expect(record(page, shift)).toHaveCount(0);
  // Only the chosen days are set, and a weekly shift has no date, so `inicio` is null.
  const weekly = { horario: 0, horaInicio: '07:35', inicio: null, lunes: 0, domingo: 1 };
  expect(await shifts()).toMatchObject([weekly]);

  // No end was entered, and the list shows it as 00:00.
  await list.locator('.list-row', { hasText: '07:35 → 00:00' }).click();
  await record(page, shift).getByText('Todo el día').click();
  await save(page, shift).click();
  await expect(record(page, shift)).toHaveCount(0);
  // With the whole day chosen the hour is cleared, and `inicio` now holds a text where the weekly
  // shift had null.
  expect(await shifts()).toMatchObject([{ horario: 1, horaInicio: null, inicio: expect.any(String) }]);
});

test("a fleet's new administrator can only belong to that fleet", async ({ page, backend }) => {
  const companies = await backend.rows<{ idreg: number; idFlota: number | null; razonSocial: string }>(
    'empresas',
  );
  const own = companies.filter(({ idFlota }) => idFlota === 2).map(({ razonSocial }) => razonSocial);
  await signIn(page);
  await goTo(page, '/conductor/new?idAbstractRole=5&idFlota=2');
  await record(page).locator('[formcontrolname=idEmpresa] input').click();
  const offered = page.locator('ion-modal .list-row');
  // `allInnerTexts` doesn't wait. Without a first visible row the loop could run over an empty
  // list and prove nothing.
  await expect(offered.first()).toBeVisible();
  for (const text of await offered.allInnerTexts()) {
    // A row may show more than the company's name, hence `includes`. The text goes along as the
    // message, so a failure names the row that doesn't belong.
    expect(
      own.some((name) => text.includes(name)),
      text,
    ).toBe(true);
  }
});

test('a fleet’s administrator only reads the record of somebody above them', async ({ page }) => {
  await signIn(page, 'flota');
  await goTo(page, '/conductor/1');
  const record = page.locator('app-conductor-detail');
  // The name must have come in first: on a page still empty, the missing buttons below would be
  // found missing for the wrong reason.
  await expect(record.locator('[formcontrolname=nombre] input')).toHaveValue('Sílvia');
  await expect(record.locator('[formcontrolname=nombre] input')).not.toBeEditable();
  await expect(record.getByRole('button', { name: /Guardar|Eliminar/ })).toHaveCount(0);
});

test('a driver who goes home with an accepted trip is asked, and the office sees who is gone', async ({
  page,
  browser,
  backend,
}) => {
  const user = (await backend.rows<User>('users')).find(({ email }) => email === 'conductor@quendra.test')!;
  const own = (await backend.rows<Driver>('proveedores')).find(({ idUser }) => idUser === user.idreg)!;
  // A known start: in service, on shift and available, whatever the row held before.
  await backend.putRows('proveedores', { idreg: own.idreg, fueraServicio: 0, fueraTurno: 0, disponible: 1 });
  const ACCEPTED = 3;
  const idServicio = await twoVehicles(backend, ACCEPTED, {
    idProveedor: own.idreg,
    idVehiculo: own.idVehiculo,
  });
  await signIn(page, 'conductor');
  const office = await otherConsole(browser);
  await signIn(office, 'flota');
  await goTo(office, '/servicios');
  const goOut = async (answer: string) => {
    await page.locator('#selectUserEstadoConductor:visible').first().click();
    await page.getByText('Fuera de servicio').click();
    const question = page.getByRole('alertdialog');
    // The question must name a time and a word after it. `\p{L}` needs the `u` flag and takes
    // accented letters too.
    await expect(question).toContainText(/\d\d:\d\d \p{L}+/u);
    await question.getByRole('button', { name: answer }).click();
  };
  // Answering no comes first and must change nothing for the office; the same row is then watched
  // while the answer is yes.
  await goOut('No');
  const row = office
    .locator('.list-row, [role=row], [role=listitem]', { hasText: `${idServicio}-1` })
    .first();
  // Seen first, because a row that isn't there would also have no `.driver-out`.
  await expect(row).toBeVisible();
  await expect(row.locator('.driver-out')).toHaveCount(0);
  await goOut('Si');
  await expect(row.locator('.driver-out')).toBeVisible();
});
