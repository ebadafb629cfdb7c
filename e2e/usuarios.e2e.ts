/*
 * Drives the account screens of the console in a browser: the list with its searches, the record,
 * a person's own profile, the side menu, and a taxi ordered from the client's address. The helpers
 * at the top build locators, which Playwright resolves at the moment of use, so one helper serves
 * whichever record is in front. Data takes two ways: a test works the page, then reads the
 * back-end's rows or recorded requests to see what arrived. Refusals and changed rows have to be
 * arranged before the click or sign-in that is to meet them.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, signIn, test } from './harness';

/**
 * The columns of a users row that are read here. While an account is in use, deleted is null;
 * validated is expected to be 3 once the telephone has been confirmed by Pin.
 */
interface User {
  idreg: number;
  idAbstractRole: number;
  nombre: string;
  apellidos: string;
  email: string;
  telefono: string;
  validated: number;
  deleted: string | null;
}
/**
 * Ties an account to a client. idUser points at users, while servicios.idCliente points at this
 * row's own idreg, so the two numbers can't stand in for each other.
 */
interface Cliente {
  idreg: number;
  idUser: number;
  idEmpresa: number | null;
  idReferido: number | null;
}

const CLIENT = 5;
const list = (page: Page) => page.locator('app-usuarios-list');
const rows = (page: Page) => list(page).locator('.list-row');
/** The one in front: while it comes in, the page below still shows. */
const record = (page: Page) => page.locator('app-usuario-detail:not(.ion-page-hidden)').last();
/**
 * Covers two kinds of field: a form control, with its input or textarea somewhere inside, and a
 * credential-field, which bears the name itself. The name goes unquoted into the selector, so it
 * has to be a plain identifier.
 */
const field = (page: Page, name: string) =>
  record(page).locator(
    `[formcontrolname=${name}] :is(input, textarea), credential-field[name=${name}] input`,
  );
const save = (page: Page) => record(page).locator('#saveRowButton');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * Reads the rows afresh at each call, so call it only after the save has ended. It gives undefined
 * when no account has the address.
 */
const stored = async (backend: Backend, email: string) =>
  (await backend.rows<User>('users')).find((user) => user.email === email);
/** Without open trips an account can be deleted. */
async function endTrips(backend: Backend, idUser: number): Promise<void> {
  // A trip names its client and not its account, so the client rows of the account come first;
  // there may be several.
  const own = (await backend.rows<Cliente>('clientes')).filter((link) => link.idUser === idUser);
  const trips = await backend.rows<{ idreg: number; idCliente: number; estado: number }>('servicios');
  // States below 8 count as open: a trip in state 3 is set to 8, one in state 9 is left as it is.
  const open = trips.filter(
    ({ idCliente, estado }) => estado < 8 && own.some(({ idreg }) => idreg === idCliente),
  );
  await backend.putRows(
    'servicios',
    open.map(({ idreg }) => ({ idreg, estado: 8 })),
  );
}
/**
 * Takes the latest request of that method, because earlier ones of the same test are recorded too;
 * undefined when there was none.
 */
const lastBody = async (backend: Backend, method: string) =>
  (await backend.requests('user')).filter((request) => request.method === method).at(-1)?.body;

/**
 * Returns only when the form has dropped its waiting class, so that nobody types into a record
 * that is still loading. The query is appended as it stands and must bring its own question mark.
 */
async function openRecord(page: Page, id: number | string, query = ''): Promise<void> {
  await goTo(page, `/usuario/${id}${query}`);
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
}

/**
 * Pages further back can keep their menu button in the document, hence the last visible one. The
 * entry is matched in full, so 'Alta' doesn't hit a longer text that contains it.
 */
async function choose(page: Page, entry: string): Promise<void> {
  await page.locator('#menuButton:visible').last().click();
  await page.locator('side-menu .open').getByText(entry, { exact: true }).click();
}

test('an administrator finds accounts by words, by group and by what they need', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/usuarios');
  // The full count shows that the list has loaded, before anything is typed into its search.
  await expect(rows(page)).toHaveCount(100);

  // Neither accents, capitals nor the order of the words may matter: 'nunez clara' has to find
  // 'Clara Núñez Rey'.
  await list(page).locator('ion-searchbar input').fill('nunez clara');
  await page.keyboard.press('Enter');
  await expect(rows(page).first()).toContainText('Clara Núñez Rey');
  await list(page).locator('ion-searchbar input').fill('');
  await page.keyboard.press('Enter');

  await choose(page, 'Alta');
  await expect(list(page).locator('.list-divider').first()).toContainText(/^\s*[A-Z][a-z]+ 20\d\d/);
  const months = await list(page).locator('.list-divider-title').allTextContents();
  expect(months.length).toBeGreaterThan(3);
  // A heading that ends in '2024' gives '2024', and years of four digits sort as text just as they
  // do as numbers. The copy is needed because sort works in place: without it both sides would be
  // one array and the check would pass whatever the order.
  const years = months.map((month) => month.trim().slice(-4));
  expect(years).toEqual([...years].sort());

  await choose(page, 'Búsqueda avanzada');
  const search = page.locator('app-usuarios-search');
  await search.getByText('Requisitos del vehículo').click();
  await search.getByText('Adaptado a silla de ruedas').click();
  await search.locator('#searchButton').click();
  await expect(list(page)).toContainText('usando búsqueda avanzada');
  // Earlier searches may have been recorded as well, so only the latest is looked at.
  const [request] = (await backend.requests('search/users')).slice(-1);
  // Compared exactly, so no condition may be left over from the words typed before. Ticking a
  // vehicle requirement also narrows the search to idAbstractRole 6, the number that the new
  // client gets in the next test.
  expect(request.body).toEqual({
    AND: [
      ['idAbstractRole', '=', 6],
      ['requisitosVehiculo.adaptado', '=', true],
    ],
  });
  await expect(rows(page).locator('[title="Adaptado a silla de ruedas"]').first()).toBeVisible();
});

test('a new client gets a role, a password, attributes and the fleet of a code', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await goTo(page, '/usuarios');
  await page.locator('#createNewRowButton').click();
  await expect(record(page).locator('form')).not.toHaveClass(/waiting/);
  await field(page, 'nombre').fill('Júlia');
  await field(page, 'apellidos').fill('Roca Mas');
  // Typed with prefix and blanks, but expected in the row as 611223344.
  await field(page, 'telefono').fill('+34 611 22 33 44');
  await field(page, 'email').fill('julia@correo.test');
  // Six characters, two short of the minimum that the message names.
  await record(page).locator('input[type=password]').first().fill('Corta1');
  await expect(record(page)).toContainText('longitud mínima de 8');
  for (const input of await record(page).locator('input[type=password]').all()) await input.fill('Segura123');
  await field(page, 'codigoReferido').click();
  await page.locator('ion-modal .list-row', { hasText: 'PALAMOS90' }).click();
  await expect(record(page).locator('usuario-referido')).toContainText('PALAMOS90');
  await record(page).getByText('Movilidad reducida').click();
  // The role is all that is missing now, and that alone keeps the button shut. Ionic shows a
  // disabled button by this class, so the class is what is checked.
  await expect(save(page)).toHaveClass(/button-disabled/);

  await record(page).locator('[formcontrolname=idRole] input').click();
  await page.locator('ion-modal .list-row', { hasText: 'Cliente particular' }).click();
  await expect(record(page).locator('[formcontrolname=idRole]')).toContainText('Cliente particular');
  await save(page).click();
  // A successful save closes the record. Waiting for that is what makes it right to read the rows
  // next.
  await expect(record(page)).toHaveCount(0);

  const user = await stored(backend, 'julia@correo.test');
  expect(user).toMatchObject({ telefono: '611223344', idAbstractRole: 6 });
  const links = (await backend.rows<Cliente>('clientes')).filter(({ idUser }) => idUser === user!.idreg);
  // For arrays toMatchObject also compares the length: there must be exactly one client row for
  // the new account, tied to the chosen code.
  expect(links).toMatchObject([{ idReferido: 1 }]);
  // The attributes are created together with the account, so they travel with idreg 'new' instead
  // of a number.
  expect(await lastBody(backend, 'POST')).toMatchObject({
    atributosPersona: { idreg: 'new', movilidadReducida: true },
    password: 'Segura123',
  });
});

test('a ban needs its reason, a refused save keeps it, and a deleted account comes back', async ({
  page,
  backend,
}) => {
  await signIn(page);
  await openRecord(page, CLIENT);
  await record(page).locator('app-toggle', { hasText: 'Bloqueado' }).locator('ion-toggle').click();
  // Blocking without a reason can't be saved; the button opens once the reason is filled in.
  await expect(save(page)).toHaveClass(/button-disabled/);
  await field(page, 'bannedReason').fill('No se presenta');
  // Only the first PUT is refused. The second click on the same button reaches the back-end, and
  // the reason isn't typed again in between, so it has to have survived the refusal.
  await backend.answer({
    method: 'PUT',
    path: 'user',
    status: 400,
    body: { http_code: 400, api_code: 485, message: 'No puede bloquear a este usuario.' },
    times: 1,
  });
  await save(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('No puede bloquear a este usuario.');
  await button(page, 'Aceptar').click();
  await expect(field(page, 'bannedReason')).toHaveValue('No se presenta');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect(await stored(backend, 'cliente@quendra.test')).toMatchObject({ bannedReason: 'No se presenta' });

  await openRecord(page, CLIENT);
  await record(page).locator('#deleteRowButton').click();
  await button(page, 'Si').click();
  // The client still has open trips, so the deletion is turned down with their number. The pattern
  // takes singular and plural, '1 viaje pendiente.' as well as '3 viajes pendientes.'
  await expect(page.getByRole('alertdialog')).toContainText(/Tiene \d+ viajes? pendientes?\./);
  await button(page, 'Aceptar').click();
  // Ends the trips directly in the back-end while the record stays open; the same button then has
  // to work without a reload.
  await endTrips(backend, CLIENT);
  await record(page).locator('#deleteRowButton').click();
  await button(page, 'Si').click();
  await expect(record(page)).toHaveCount(0);
  // A deleted account still opens by its address, but offers no save button until it has been
  // recovered.
  await openRecord(page, CLIENT);
  await expect(save(page)).toHaveCount(0);
  await record(page).locator('#recuperarButton').click();
  await expect(save(page)).toBeVisible();
  expect((await stored(backend, 'cliente@quendra.test'))?.deleted).toBeNull();
});

test('people edit their own account, and nobody else by its address', async ({ page, backend }) => {
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil/detail/5?miPerfil=true');
  await expect(record(page)).toContainText('Cuenta del usuario');
  await field(page, 'nombre').fill('Clàudia');
  await field(page, 'telefono').fill('622334455');
  await save(page).click();
  // A changed telephone isn't saved straight away. The dialog asks for its validation, and the
  // record stays open with what was typed.
  await expect(page.getByRole('alertdialog')).toContainText('Se requiere la validación del teléfono.');
  await button(page, 'Aceptar').click();

  await record(page).locator('#telefonoBadge ion-button').click();
  const modal = page.locator('app-validation');
  await modal.getByRole('button', { name: 'Enviar Pin' }).click();
  await modal.locator('input').fill('123456');
  await modal.getByRole('button', { name: 'CONFIRMAR' }).click();
  await expect(modal).toHaveCount(0);
  // The Pin has to go to the number in the field, which hasn't been saved yet.
  expect((await backend.requests('sendPin'))[0].body).toMatchObject({ telefono: '622334455' });
  await record(page).locator('app-select', { hasText: 'Idioma' }).click();
  await page.getByRole('radio', { name: 'Català' }).click();
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  expect(await stored(backend, 'cliente@quendra.test')).toMatchObject({
    nombre: 'Clàudia',
    telefono: '622334455',
    validated: 3,
  });
  // The interface follows the language just saved, without a new sign-in.
  await expect(page.locator('#logout')).toContainText('Tancar la sessió');
});

test('a confirmed number is stored, also where the back-end leaves that to the save', async ({
  page,
  backend,
}) => {
  await signIn(page, 'cliente');
  await goTo(page, '/mi-perfil/detail/5?miPerfil=true');
  await expect(record(page)).toContainText('Cuenta del usuario');
  await field(page, 'telefono').fill('622334455');
  // Replaces one answer of validate with a bare 1. The number and its validated state then have to
  // travel with the PUT, which is what the last check reads.
  await backend.answer({ method: 'POST', path: 'validate', body: 1, times: 1 });
  await record(page).locator('#telefonoBadge ion-button').click();
  const modal = page.locator('app-validation');
  await modal.getByRole('button', { name: 'Enviar Pin' }).click();
  await modal.locator('input').fill('123456');
  await modal.getByRole('button', { name: 'CONFIRMAR' }).click();
  await expect(modal).toHaveCount(0);
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  const [saved] = (await backend.requests('user')).filter(({ method }) => method === 'PUT');
  expect(saved.body).toMatchObject({ telefono: '622334455', validated: 3 });
});

/** Gives an address on the map that stands open. */
async function pickPlace(page: Page, words: string): Promise<void> {
  const picker = page.locator('app-pick-map');
  await picker.locator('ion-searchbar input').fill(words);
  // Without this wait the keys below could act on an empty list, or on the hits of earlier words.
  await expect(picker.locator('place-list button').first()).toContainText(words);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await picker.locator('#aceptarButton').click();
  await expect(picker).toHaveCount(0);
}

test('a taxi at one touch comes to where its client has just moved', async ({ page, backend }) => {
  const permissions = { granted: ['servicios.solicitudesSinDestino'], denied: [] };
  // Written before the sign-in, so that the session starts with the permission. The trip further
  // down is ordered without a destination being entered.
  await backend.putRows('users', { idreg: CLIENT, permissions });
  await signIn(page, 'cliente');
  const taxi = page.locator('#solicitar');
  await expect(taxi).toContainText('Carrer del Mercat');

  await goTo(page, `/mi-perfil/detail/${CLIENT}?miPerfil=true`);
  await record(page).locator('[formcontrolname=idDireccion] input').click();
  await pickPlace(page, 'Carrer Major');
  await save(page).click();
  await expect(record(page)).toHaveCount(0);
  await goTo(page, '/home');
  await expect(taxi).toContainText('Carrer Major');

  // The first move chose another address in the profile; this one changes the address record
  // itself. The button on the home page has to follow both.
  await goTo(page, '/mi-perfil/mis-direcciones');
  await page.locator('app-mis-direcciones-list .list-row', { hasText: 'Carrer Major' }).click();
  const address = page.locator('app-mi-direccion-detail');
  await address.locator('.foreign-layer').click();
  await pickPlace(page, 'Carrer Nou');
  await address.locator('#saveRowButton').click();
  await expect(address).toHaveCount(0);
  await goTo(page, '/home');
  await expect(taxi).toContainText('Carrer Nou');
  await taxi.click();
  // The click returns before the request is recorded, hence the poll. A length of one also means
  // that one touch ordered one taxi.
  await expect.poll(() => backend.requests('servicio')).toHaveLength(1);
  // As text the whole body can be searched, whichever field holds the address or the token.
  const [trip] = (await backend.requests('servicio')).map(({ body }) => JSON.stringify(body));
  expect(trip).toContain('Carrer Nou');
  // It names its client, and leaves the session at home.
  expect(trip).not.toContain('apiToken');
});

test('own-profile rules hold for no other account', async ({ page, backend }) => {
  await endTrips(backend, CLIENT);
  await signIn(page, 'flota');
  // Another person's record with the mark of the own profile in its address: the title, the shut
  // Pin button and the deletion must go by the account that is signed in.
  await openRecord(page, CLIENT, '?miPerfil=true');
  await expect(record(page)).toContainText('Ficha Usuario');
  await expect(record(page).locator('#telefonoBadge ion-button')).toHaveClass(/button-disabled/);
  await record(page).locator('#deleteRowButton').click();
  await button(page, 'Si').click();
  await expect(record(page)).toHaveCount(0);
  // The deleted account was someone else's, so whoever deleted it stays signed in.
  await expect(page).not.toHaveURL(/login/);
});

test('the side menu acts on the account on screen alone', async ({ page, backend }) => {
  const clientes = await backend.rows<Cliente>('clientes');
  // Picks a client with a code and without a company, whose account number above 9 rules out
  // CLIENT. The test relies on there being one.
  const [other] = clientes.filter((link) => link.idUser > 9 && !link.idEmpresa && link.idReferido);
  await signIn(page);
  // Two records are opened one after the other, so that a menu still bound to the first would show
  // up as a wrong idreg in the request.
  await openRecord(page, CLIENT);
  await openRecord(page, other.idUser);
  const { email } = (await backend.rows<User>('users')).find(({ idreg }) => idreg === other.idUser)!;
  await expect(field(page, 'email')).toHaveValue(email);
  await choose(page, 'Desvincular código referido');
  await button(page, 'Si').click();
  await expect(record(page).locator('#unlinkReferidoButton')).toHaveCount(0);
  const unlinked = await backend.requests('users.desvincularCodigoReferido');
  expect(unlinked.map(({ body }) => body)).toEqual([{ idreg: other.idUser, idCliente: other.idreg }]);

  await choose(page, 'Permisos');
  // The ampersand closes the number: 12 wouldn't match an address with 123. The question mark is
  // escaped twice, once for the string and once for the pattern.
  await expect(page).toHaveURL(new RegExp(`permissions\\?idUser=${other.idUser}&`));
});

test('a side menu closes also for those who choose before it has opened', async ({ page }) => {
  await signIn(page);
  await goTo(page, '/usuarios');
  await expect(rows(page)).toHaveCount(100);
  await page.locator('#menuButton:visible').last().click();
  const menu = page.locator('side-menu .open');
  // dispatchEvent skips Playwright's wait for the element to stand still, so the choice falls
  // while the menu may still be coming in. An ordinary click would wait for the movement to end.
  await menu.getByText('Alta', { exact: true }).dispatchEvent('click');
  await expect(menu).toHaveCount(0);
  // By keys one begins with its first entry, and is back where one was.
  const button = page.locator('#menuButton:visible').last();
  // This is the locator declared just above, which hides the helper of the same name within this
  // test.
  await button.locator('button').focus();
  await page.keyboard.press('Enter');
  await expect(menu.locator('ion-item').first()).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(menu).toHaveCount(0);
  await expect(button).toBeFocused();
});

test('what an option is called is text, whatever it looks like', async ({ page, backend }) => {
  // Were the name inserted as markup, the image would fail to load and its handler would give the
  // body the id 'ran'. The last check looks for that id.
  const name = '<img src=x onerror="document.body.id=`ran`">';
  await backend.putRows('lang', { idreg: 1, nativeName: name });
  await signIn(page);
  await openRecord(page, CLIENT);
  const language = record(page).locator('[formcontrolname=idLang] ion-select');
  await expect(language).toContainText(name);
  await language.click();
  // The name is shown in two places, the closed field and the list of options, and each could
  // treat it differently.
  await expect(page.locator('ion-alert').getByRole('radio').first()).toContainText(name);
  await expect(page.locator('body')).not.toHaveId('ran');
});
