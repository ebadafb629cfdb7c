/*
 * Drives the operator's console in a real browser against a sandbox back-end, with calls, chats,
 * bookings, the fleet and the arrangement of its panels. A test usually reads or changes back-end
 * rows first, opens the console, makes calls ring, and works by keys or mouse. It then compares
 * both what the screen shows and what the back-end has stored or says of the call. Many checks are
 * about where the focus is, because the next key goes there.
 */
import type { Page } from '@playwright/test';
import { findHeadlessBrowser } from '../desktop/browser';
import type { Row } from '../sandbox/engine/entity';
import { type Backend, expect, goTo, signIn, test } from './harness';
import { Keyboard } from './keyboard';
import { twoVehicles } from './trips';

/**
 * Calls are rung to this user, while the console is opened as 'operador'. The two have to be the
 * same person, or no card would show up.
 */
const OPERATOR = 3;
/**
 * The keyboard test for three calls and five chats needs this number to belong to nobody: it
 * expects a booking without a client and a new person who carries it.
 */
const STRANGER = '699000001';
const [WIDE, DESK, SMALL] = [
  { width: 1920, height: 1080 },
  { width: 1280, height: 800 },
  { width: 1366, height: 768 },
];

// The two switches give Chromium an invented microphone and accept the request to use it, so that
// answering a call doesn't stop at a permission prompt.
test.use({
  isFarAway: true,
  launchOptions: {
    executablePath: findHeadlessBrowser(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
  viewport: WIDE,
});

/**
 * Locators look for their element anew at each use. One object from here therefore stays good
 * after a reload, another window size, or a panel that goes and comes back.
 */
const consoleOf = (page: Page) => {
  const screen = page.locator('app-call-center');
  return {
    screen,
    calls: screen.locator('app-call-center-sessions'),
    trips: screen.locator('app-call-center-servicios'),
    fleet: screen.locator('app-call-center-situacion-flota'),
    menu: screen.locator('app-call-center-menu'),
    options: screen.locator('> page-header #menuButton'),
  };
};

/**
 * Waits for a row in the trips and one in the calls, so that no test presses keys into lists that
 * are still empty. It needs a window in which both panels show.
 */
async function open(page: Page) {
  await signIn(page, 'operador');
  await page.locator('#call-center').click();
  const desk = consoleOf(page);
  await expect(desk.trips.locator('.list-row').first()).toBeVisible();
  await expect(desk.calls.locator('.list-row').first()).toBeVisible();
  return desk;
}

/**
 * Rings again and again until the back-end returns an id, since the console's telephone may not be
 * ready when its lists are. The first id ends the polling, and is what callState and hangUp ask
 * for later.
 */
async function ring(backend: Backend, from: string, name?: string): Promise<string> {
  let id = '';
  const call = async () => (id = (await backend.ring({ idUser: OPERATOR, from, name }))?.id ?? '');
  await expect.poll(call, 'no telephone').toBeTruthy();
  return id;
}

/**
 * Holds each API request back for a second and a half, then lets it go on its usual way. It counts
 * from the moment it is called, so tests open the console first and slow the line afterwards.
 */
const slowLine = (page: Page) =>
  page.route('**/api/**', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.fallback();
  });

const clara = async (backend: Backend) =>
  (await backend.rows<Row>('users')).find(({ email }) => String(email).startsWith('cliente@'))!;

test('a call becomes a taxi with a few keys, and its driver is chosen while the map shows who is near', async ({
  page,
  backend,
}) => {
  // The trips that exist beforehand. The new booking is later the one whose id is not among them,
  // which needs no guess about the id it gets.
  const known = new Set((await backend.rows<Row>('servicios')).map(({ idreg }) => idreg));
  const caller = await clara(backend);
  const desk = await open(page);
  const keyboard = new Keyboard(page);
  const call = await ring(backend, String(caller['telefono']));
  const card = desk.calls.locator('voice-ip-call');
  await expect(card).toContainText(String(caller['nombre']));
  await keyboard.at(card.locator('.accept'), 'Enter');
  await keyboard.at(card.locator('.book button').first(), 'Tab');
  await keyboard.at(card.locator('.book button').nth(1), 'Enter');

  const form = desk.trips.locator('app-reservar');
  // Where this console stands is looked up first: it may be the pickup.
  await expect(form.locator('#recogida')).toBeFocused();
  // A focused field is not enough: the loading overlay has to be gone too before the next keys are
  // pressed.
  await expect(desk.trips.locator('ion-loading')).toHaveCount(0);
  await keyboard.at(form.locator('#recogida'), 'Tab');
  await keyboard.at(form.locator('#UBICACION_MI_DIRECCION'), 'Enter');
  const addresses = desk.trips.locator('ion-modal .list-row');
  await expect(addresses.first()).toBeVisible();
  await keyboard.at(desk.trips.locator('ion-modal input'), 'ArrowDown');
  await keyboard.at(addresses.first(), 'Enter');
  await keyboard.find(form.locator('#destino'), 'farmacia', form.locator('place-list button'));
  await keyboard.at(form.locator('#nextSlideToConfirmar'), 'Enter');
  await keyboard.at(form.locator('#saveRowButton'), 'Enter');
  await expect(form).toHaveCount(0);
  // Covers everything from answering to saving the booking. The clicks further down don't pass
  // through the keyboard helper and don't count.
  expect(keyboard.count).toBeLessThan(20);

  const trip = (await backend.rows<Row>('servicios')).find(({ idreg }) => !known.has(idreg))!;
  // The caller is a user but a trip names a client, so the expected id is found through the client
  // row that points to this user.
  expect(trip['idCliente']).toBe(
    (await backend.rows<Row>('clientes')).find(({ idUser }) => idUser === caller.idreg)!.idreg,
  );
  await desk.trips.locator('.list-row', { hasText: String(trip.idreg) }).click();
  const record = desk.trips.locator('app-servicio-detail');
  await record.getByText('Confirmar').click();
  await record.getByText('Asignar').click();
  const drivers = desk.trips.locator('ion-modal .list-row');
  await expect(drivers.first()).toBeVisible();
  // Whoever is looked for on the map is found there while the question stands open beside it.
  await desk.fleet.locator('app-situacion-flota-list .list-row').first().click();
  await expect(desk.fleet.locator('driver-window button')).toBeVisible();
  await drivers.first().click();
  // The click returns before the assignment is stored, so the rows are read again until one of
  // this trip has a provider.
  await expect
    .poll(async () => {
      const vehicles = await backend.rows<Row>('prestaciones');
      return vehicles.some(({ idServicio, idProveedor }) => idServicio === trip.idreg && !!idProveedor);
    })
    .toBe(true);

  // The conversation has lasted through the whole booking and ends here. The card has to go and
  // the back-end has to agree, and the address shows that nothing led away from the console.
  await card.locator('.end').click();
  await expect(card).toHaveCount(0);
  await expect.poll(async () => (await backend.callState<{ state: string }>(call)).state).toBe('ended');
  expect(new URL(page.url()).pathname).toBe('/call-center');
});

test('with three callers, keys and focus mean the one who is spoken with', async ({ page, backend }) => {
  const people = await backend.rows<Row>('personas');
  const passenger = people.find((row) => !row['deleted'] && row['telefono'] && row['idCliente'])!;
  const desk = await open(page);
  const cards = desk.calls.locator('voice-ip-call');
  // Puts the state of the calls in one line, in the order in which they rang: 'waits answered
  // ringing' means that the first is on hold, the second is spoken with and the third still rings.
  // Hold counts only for an answered call, so an ended one reads 'ended'. The calls are declared
  // below, which works because this runs only after that.
  const states = async () =>
    (await Promise.all(calls.map((id) => backend.callState<{ state: string; onHold: boolean }>(id))))
      .map(({ state, onHold }) => (onHold && state === 'answered' ? 'waits' : state))
      .join(' ');
  const calls = [await ring(backend, String((await clara(backend))['telefono']))];
  await expect(cards).toHaveCount(1);
  calls.push(await ring(backend, String(passenger['telefono'])));
  await expect(cards).toHaveCount(2);
  // The newest is on top.
  await expect(cards.last().locator('.accept')).toBeFocused();
  await page.keyboard.press('Enter');
  const book = cards.last().locator('.book button').first();
  await expect(book).toBeFocused();
  // A third call arrives while the focus is on the first caller's booking button. It has to stay
  // there, or an Enter meant for the booking would answer somebody else.
  calls.push(await ring(backend, '699000001'));
  await expect(cards).toHaveCount(3);
  // Longer than hands rest.
  await page.waitForTimeout(2_000);
  await expect(book).toBeFocused();

  // F8 takes the one who has waited longest, not the newest: the first call goes on hold, the
  // second is answered and the third rings on. The focus moves along to the second card.
  await page.keyboard.press('F8');
  await expect.poll(states).toBe('waits answered ringing');
  await expect(cards.nth(1).locator('.book button').first()).toBeFocused();
  // Enter now books for the second caller, which the name in the form proves.
  await page.keyboard.press('Enter');
  const form = desk.trips.locator('app-reservar');
  await expect(form).toContainText(`${passenger['nombre']} ${passenger['apellidos']}`);

  // Puts the current call on hold without taking up another: two wait and one rings. The same key
  // later brings back the second call, not the first.
  await page.keyboard.press('F9');
  await expect.poll(states).toBe('waits waits ringing');
  // At once it would be the second half of a double press.
  await page.waitForTimeout(500);
  await page.keyboard.press('F9');
  await expect.poll(states).toBe('waits answered ringing');
  // Two quick presses end one call. Were the second press taken as a new command, the first
  // caller, who waits, would be cut off as well.
  await page.keyboard.press('Shift+F8');
  await page.keyboard.press('Shift+F8');
  await expect.poll(states).toBe('waits ended ringing');
  // The second call has ended, so this time F9 goes back to the first one, who is still on hold.
  await page.keyboard.press('F9');
  await expect.poll(states).toBe('answered ended ringing');
});

test('whoever calls is who they are, whatever the exchange calls them, and their list has all that comes for them', async ({
  page,
  backend,
}) => {
  const users = await backend.rows<Row>('users');
  const cases = await backend.rows<{ name: string; users: number[]; servicios: number[] }>('cases');
  // Finds a prepared case by its name and adds the user row of the first person in it, who is the
  // one that calls.
  const known = (name: string) => {
    const found = cases.find((one) => one.name === name)!;
    return { ...found, caller: users.find(({ idreg }) => idreg === found.users[0])! };
  };
  const { caller, servicios } = known('twoClients');
  const desk = await open(page);
  const card = desk.calls.locator('voice-ip-call');
  // The first lookup of the caller fails. The card must still come to show the person's name,
  // though the exchange announces them as 'Hoteles'.
  await backend.answer({ method: 'GET', path: 'resolveWhoIsCalling', status: 500, times: 1 });
  const call = await ring(backend, String(caller['telefono']), 'Hoteles');
  await expect(card).toContainText(String(caller['nombre']));

  // Nobody is heard yet, and one presses again.
  const { x, y } = (await card.locator('.accept').boundingBox())!;
  // Clicks a point on the screen, not the button, because after answering something else may lie
  // there. The same point is pressed again 700 ms later, and the call must be neither ended nor
  // put on hold by it.
  await page.mouse.click(x + 40, y + 20);
  await expect(card.locator('.mute')).toBeVisible();
  await page.waitForTimeout(700);
  await page.mouse.click(x + 40, y + 20);
  const state = await backend.callState<{ state: string; onHold: boolean }>(call);
  expect([state.state, state.onHold]).toEqual(['answered', false]);
  await expect(card.locator('.on')).toHaveCount(0);

  const trips = card.locator('.book button').last();
  const list = desk.trips.locator('app-servicios-list');
  await trips.click();
  // Two lists are there now: the general one and, last, that of the caller. The checks that follow
  // read the last one.
  await expect(list).toHaveCount(2);
  for (const coming of servicios.slice(0, 2)) await expect(list.last()).toContainText(String(coming));
  await expect(list.last()).toContainText(`de ${caller['nombre']}`);
  await card.locator('.end').click();
  await expect(card).toHaveCount(0);

  // Somebody else of the house works for the company that has the same number.
  const { caller: neighbour } = known('household');
  const company = (await backend.rows<Row>('empresas')).find((row) => row['razonSocial'])!;
  // Gives a company the neighbour's number, so that it fits both. The person's name has to win,
  // and the company's must not appear on the card.
  await backend.putRows('empresas', { idreg: company.idreg, telefono: neighbour['telefono'] });
  const other = await ring(backend, String(neighbour['telefono']));
  await expect(card).toContainText(String(neighbour['nombre']));
  await expect(card).not.toContainText(String(company['razonSocial']));
  await card.locator('.accept').click();
  await trips.click();
  for (const coming of known('household').servicios) await expect(list.last()).toContainText(String(coming));
  // With the focus on a row and not in the search field, typed letters still have to arrive there,
  // the first one included.
  await list.last().locator('.list-row').first().focus();
  await page.keyboard.type('Neus');
  await expect(list.last().locator('input')).toHaveValue('Neus');
  await page.keyboard.press('Enter');
  await expect(list.last().locator('.list-row')).toHaveCount(1);
  // This time the other side hangs up, and the card has to go without the operator doing anything.
  await backend.hangUp(other);
  await expect(card).toHaveCount(0);

  // The next caller's list takes the place of hers, and says whose it is whatever is searched there.
  await ring(backend, STRANGER, 'Hoteles');
  await card.locator('.accept').click();
  await trips.click();
  await expect(list.last()).toContainText(`de ${STRANGER}`);
  // Still two lists: the stranger's has replaced the neighbour's instead of lying over it. One
  // step back therefore leaves the general list.
  await expect(list).toHaveCount(2);
  await list.last().getByText('Atrás').click();
  await expect(list).toHaveCount(1);
});

test('trips that are looked up for one caller never come over those of the next', async ({
  page,
  backend,
}) => {
  // The filter keeps the order of the rows, not that of the names in the array. It doesn't matter
  // which case comes first, as the test needs just two different callers.
  const [first, next] = (await backend.rows<{ name: string; users: number[] }>('cases'))
    .filter(({ name }) => ['twoClients', 'household'].includes(name))
    .map(({ users: [id] }) => id);
  const users = await backend.rows<Row>('users');
  const [slow, quick] = [first, next].map((id) => users.find(({ idreg }) => idreg === id)!);
  const desk = await open(page);
  const card = (text: unknown) => desk.calls.locator('voice-ip-call', { hasText: String(text) });
  // Delays one lookup only. The first caller's answer comes after six seconds, when the second
  // caller has long been recognised and their trips are open.
  await backend.answer({ method: 'GET', path: 'resolveWhoIsCalling', delay: 6_000, times: 1 });
  await ring(backend, String(slow['telefono']), 'Hoteles');
  // While the lookup is under way the card has only the exchange's name, so it is found by that.
  // Further down it is found by the person's name, once the answer is in.
  await card('Hoteles').locator('.accept').click();
  await card('Hoteles').locator('.book button').last().click();
  await ring(backend, String(quick['telefono']), 'Taxis');
  await card(quick['nombre']).locator('.accept').click();
  await card(quick['nombre']).locator('.book button').last().click();
  const list = desk.trips.locator('app-servicios-list').last();
  await expect(list).toContainText(`de ${quick['nombre']}`);
  await expect(card(slow['nombre'])).toBeVisible();
  // The enabled button shows that the late lookup is over. Without this wait the last check could
  // pass before the first caller's trips had had a chance to cover the others.
  await expect(card(slow['nombre']).locator('.book button').last()).toBeEnabled();
  await expect(list).toContainText(`de ${quick['nombre']}`);
});

test('a first-time writer becomes a passenger with the number they write from', async ({ page, backend }) => {
  const chats = await backend.rows<Row>('interactionSessions');
  const chat = chats.find((row) => !row['closed'] && row['providerType'] === 1)!;
  // Cuts an open chat off from its user, person and company, so that its writer is somebody the
  // console has not met.
  const unknown = { idUser: null, idPersona: null, idEmpresa: null, data: '{}' };
  const externalId = `34${STRANGER}@s.whatsapp.net`;
  // The row changes before the console is opened, so it is read in this state from the start. The
  // form must later show the number without the leading 34 and without what follows the @.
  await backend.putRows('interactionSessions', { idreg: chat.idreg, ...unknown, externalId });
  const desk = await open(page);
  await desk.calls.locator(`#interactionSession_${chat.idreg}`).click();
  await desk.calls.locator('#addPersonaButton').click();
  await page.locator('ion-modal').getByText('Añadir').first().click();
  await expect(page.locator('input[type=tel]').last()).toHaveValue(STRANGER);
});

// Runs the same test twice: without a call the name is typed with no pause at all, in a call with
// 80 ms between the keys.
for (const isInCall of [false, true]) {
  const where = isInCall ? 'in a call' : 'without a call';
  test(`a name that is typed right after "book" stands in the search for passengers, ${where}`, async ({
    page,
    backend,
  }) => {
    const desk = await open(page);
    if (isInCall) {
      await ring(backend, STRANGER);
      await expect(desk.calls.locator('.accept')).toBeFocused();
      await page.keyboard.press('F8');
      await expect(desk.calls.locator('.book button').first()).toBeFocused();
    }
    await page.keyboard.press('Control+r');
    // Nothing waits for the search to open, so the first letters can come before its field exists.
    // None may be lost, and none may act on the form beneath: the space in the name could tick a
    // box there.
    await page.keyboard.type('anna puig', { delay: isInCall ? 80 : 0 });
    await expect(desk.trips.locator('ion-modal input[type=search]')).toHaveValue('anna puig');
    await expect(desk.trips.locator('app-reservar .checkbox-checked')).toHaveCount(0);
  });
}

test('another call and another booking take nothing away from somebody who types', async ({
  page,
  backend,
}) => {
  const desk = await open(page);
  await page.keyboard.press('Control+r');
  const form = desk.trips.locator('app-reservar');
  await expect(form).toBeVisible();
  // For nobody in particular one is asked who travels.
  await desk.trips.locator('ion-modal #dismissModalButton').click();
  const seats = form.locator('input[type=number], input[inputmode]').first();
  // A click reaches only what nothing lies over.
  await seats.click();
  await seats.fill('5');

  await ring(backend, '699000001');
  const card = desk.calls.locator('voice-ip-call');
  await expect(card).toBeVisible();
  // Puts the caret behind the 5, so that a typed 1 makes 51. Had the ringing call taken the focus,
  // the field would still say 5.
  await seats.press('End');
  await page.keyboard.type('1');
  await expect(seats).toHaveValue('51');

  // Asking for another one asks first; the question lies over the trips alone.
  await page.keyboard.press('Control+r');
  const question = desk.trips.locator('ion-alert');
  await expect(question).toBeVisible();
  await card.locator('.accept').click();
  await expect(card.locator('.mute')).toBeVisible();
  // Answering "No" keeps the booking with its 51 seats, although a call was answered while the
  // question stood open.
  await question.getByText('No', { exact: true }).click();
  await expect(seats).toHaveValue('51');

  await page.locator('app-call-center').press('Control+r');
  // After "Si" the new booking takes the place of the old: there is one form, and it asks again
  // who travels.
  await question.getByText('Si', { exact: true }).click();
  await expect(desk.trips.locator('ion-modal')).toBeVisible();
  await expect(form).toHaveCount(1);
  await card.locator('.end').click();

  // A question about the booking that goes, goes with it.
  await desk.trips.locator('ion-modal #dismissModalButton').click();
  await form.locator('[title=Cerrar]').first().click();
  await expect(question).toBeVisible();
  // Asked for while the question about closing is still open. That question must vanish with its
  // booking, and the focus must be in the new search for passengers.
  await page.keyboard.press('Control+r');
  await expect(question).toHaveCount(0);
  await expect(desk.trips.locator('ion-modal input[type=search]')).toBeFocused();
});

test('a booking brings back the trips that were put away, and another call leaves it the keyboard', async ({
  page,
  backend,
}) => {
  const desk = await open(page);
  const keyboard = new Keyboard(page);
  // After a conversation one stands where one was in the list.
  const chat = desk.calls.locator('.list-row').nth(1);
  await chat.click();
  await desk.calls.locator('app-interaction-messages').getByText('Atrás').click();
  await expect(chat).toBeFocused();

  // Puts the trips away. The booking started from the call below has to bring them back, which the
  // focused pickup field shows.
  await page.keyboard.press('Control+2');
  await expect(desk.trips).toBeHidden();
  await ring(backend, String((await clara(backend))['telefono']));
  const cards = desk.calls.locator('voice-ip-call');
  await keyboard.at(cards.locator('.accept'), 'Enter');
  await keyboard.at(cards.locator('.book button').first(), 'Tab', 'Enter');
  const pickup = desk.trips.locator('#recogida');
  await expect(pickup).toBeFocused();

  const end = cards.last().locator('.end');
  // Measured before the second call rings and compared after it. If the button moved, a press
  // aimed at it could land on another caller's card.
  const place = await end.boundingBox();
  await ring(backend, '699000001');
  await expect(cards).toHaveCount(2);
  // Longer than hands rest.
  await page.waitForTimeout(2000);
  expect(await end.boundingBox()).toEqual(place);
  // Typed after the second call has rung: the letters must go on into the address search of the
  // booking.
  await page.keyboard.type('farm');
  await expect(desk.trips.locator('app-search-address input')).toHaveValue('farm');
});

test('of two taxis that are asked for while somebody chooses for whom, the second one is booked', async ({
  page,
  backend,
}) => {
  const sessions = await backend.rows<Row>('interactionSessions');
  const chat = sessions.find((row) => !row['closed'] && row['idUser'])!;
  // Another fleet's client: for whom this one books has to be said.
  const links = (await backend.rows<Row>('clientes')).filter((row) => row['idUser'] === chat['idUser']);
  await backend.putRows(
    'clientes',
    links.map(({ idreg }) => ({ idreg, idReferido: null })),
  );
  const desk = await open(page);
  await desk.calls.locator(`#interactionSession_${chat.idreg}`).click();
  const choice = desk.trips.locator('ion-modal app-clientes-selector');
  await desk.calls.locator('#reservarButton').click();
  await expect(choice).toBeVisible();
  await desk.calls.locator('#taxiYaButton').click();
  // The second request has not stacked another question on the first. One choice answers it, and
  // then a booking is open and no question is left over.
  await expect(choice).toHaveCount(1);
  await choice.getByText('Cliente anónimo').click();
  await expect(desk.trips.locator('app-reservar')).toBeVisible();
  await expect(choice).toHaveCount(0);
});

test('a trip gets its driver and the list its hands again, all in one panel and without a mouse', async ({
  page,
  backend,
}) => {
  // Makes a trip with two vehicles, neither of which has a driver yet. In the list they are
  // separate rows, the second of them found by its ending -2.
  const id = await twoVehicles(backend, 1, { idProveedor: null, idVehiculo: null });
  const { trips } = await open(page);
  const keyboard = new Keyboard(page);
  await keyboard.at(page.locator('app-call-center'), 'ArrowDown');
  await expect(trips.locator('.list-row:focus')).toBeVisible();
  const row = trips.locator('.list-row', { hasText: `${id}-2` });
  await row.focus();
  await keyboard.at(row, 'Enter');
  // The second vehicle gets its driver first. The focus then has to move to the first one, which
  // still lacks its own.
  await keyboard.at(trips.locator('trip-vehicle').last().locator('.to-do'), 'Enter');
  const drivers = trips.locator('app-conductores-list');
  await expect(drivers.locator('.list-row').first()).toBeVisible();
  await keyboard.at(drivers.locator('input'), 'ArrowDown');
  await keyboard.at(drivers.locator('.list-row').first(), 'Enter');
  // The first vehicle waits for its own.
  await expect(trips.locator('trip-vehicle').first().locator('.to-do')).toBeFocused();
  // In a browser this usually goes back a page. Here it has to go back inside the panel, to the
  // very row one came from, with the console still in the address.
  await page.keyboard.press('Alt+ArrowLeft');
  await expect(row).toBeFocused();
  await expect(page).toHaveURL(/call-center/);
});

test('the console comes back as it was arranged, also on another screen, and an alarm opens there', async ({
  page,
  backend,
}) => {
  const desk = await open(page);
  // Measures anew at each call, so the same helper serves before and after a drag or a reload.
  const box = async (part: keyof typeof desk) => (await desk[part].boundingBox())!;
  expect(Math.abs((await box('trips')).width - (await box('fleet')).width)).toBeLessThan(3);

  // Goes down by direct children, because the panels contain grids with boundaries of their own.
  // The last one at this level lies between the trips and the fleet.
  const grip = (await desk.screen
    .locator('> .page-child > panel-grid > .panels > .resizer')
    .last()
    .boundingBox())!;
  await page.mouse.move(grip.x + grip.width / 2, 500);
  await page.mouse.down();
  await page.mouse.move(1500, 500, { steps: 12 });
  await page.mouse.up();
  // Dividing by ten before rounding leaves room for a few pixels: a left edge from 1495 to just
  // under 1505 gives 150.
  await expect.poll(async () => Math.round((await box('fleet')).x / 10)).toBe(150);

  // The operators take what they need, and their boundary is dragged from there.
  const pair = desk.screen.locator('app-call-center-interactions');
  const operators = pair.locator('app-call-center-operadores');
  const height = async () => Math.round((await operators.boundingBox())!.height);
  const before = await height();
  expect(before).toBeLessThan((await box('calls')).height * 0.8);
  const boundary = (await pair.locator('.resizer').first().boundingBox())!;
  const [x, y] = [boundary.x + 40, boundary.y + boundary.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y + 60, { steps: 6 });
  await page.mouse.up();
  // The boundary was dragged 60 pixels down, so the operators must be about that much higher than
  // before. The reload further down must bring back the same height.
  await expect.poll(async () => Math.abs((await height()) - before - 60)).toBeLessThan(5);

  await page.reload();
  await expect(desk.trips.locator('.list-row').first()).toBeVisible();
  expect(Math.round((await box('fleet')).x / 10)).toBe(150);
  expect(Math.abs((await height()) - before - 60)).toBeLessThan(5);

  await page.keyboard.press('Control+2');
  await expect(desk.trips).toBeHidden();
  await desk.options.click();
  await expect(desk.menu.locator('input').nth(1)).not.toBeChecked();
  await page.keyboard.press('Escape');
  // The trips are away already, so closing the fleet leaves the calls alone, and the key that
  // would put them away too has no effect.
  await page.keyboard.press('Control+3');
  await page.keyboard.press('Control+1');
  // The last one stays.
  await expect(desk.fleet).toBeHidden();
  await expect(desk.calls).toBeVisible();
  await page.keyboard.press('Control+2');
  await expect(desk.trips).toBeVisible();

  // The fleet was put away above and remains so after a reload in the smaller window. Its key
  // brings it back across nearly the whole 1280 pixels, below the calls.
  await page.setViewportSize(DESK);
  await page.reload();
  await expect(desk.trips.locator('.list-row').first()).toBeVisible();
  await expect(desk.fleet).toBeHidden();
  await page.keyboard.press('Control+3');
  // Two above one.
  await expect.poll(async () => (await box('fleet')).width).toBeGreaterThan(1200);
  expect((await box('calls')).y).toBeLessThan((await box('fleet')).y);
  await goTo(page, '/home');
  const [{ idreg }] = await backend.rows<Row>('trackings');
  // The driver's red button is pressed while the operator is on another screen. Clicking the
  // notice has to lead to the console and open that driver's window with its alarm.
  await backend.driver(idreg, { redButton: true });
  await page.locator('ion-toast.toast-red-button .toast-header').click();
  await page.waitForURL('**/call-center');
  await expect(desk.fleet.locator('driver-window .alarm')).toBeVisible();
});

test('on a slow line, keys that are pressed after asking for a taxi reach its booking and no trip', async ({
  page,
  backend,
}) => {
  // Collects requests that would change an existing trip. It listens from before the console
  // opens, and has to be empty at the end.
  const changes: string[] = [];
  page.on('request', (request) => {
    if (request.method() === 'PUT' && request.url().includes('/servicios.')) changes.push(request.url());
  });
  const caller = await clara(backend);
  const desk = await open(page);
  await ring(backend, String(caller['telefono']));
  const card = desk.calls.locator('voice-ip-call');
  await expect(card).toContainText(String(caller['nombre']));
  const keyboard = new Keyboard(page);
  await keyboard.at(card.locator('.accept'), 'Enter');
  const book = card.locator('.book button').first();
  await expect(book).toBeFocused();
  // Slowed only now, when the call is answered and the focus is on the booking button. What the
  // first Enter asks for then takes long enough for the other keys to fall into the wait.
  await slowLine(page);
  // One Enter is enough to start the booking. The other two and the letter after them are the keys
  // that could have opened or changed a trip in the list.
  for (let times = 0; times < 3; times++) await page.keyboard.press('Enter', { delay: 200 });
  await expect(book).toBeVisible();
  await expect(book).toBeDisabled();
  await page.keyboard.press('s');
  const form = desk.trips.locator('app-reservar');
  await expect(form).toContainText(String(caller['nombre']));
  // Being shown is not enough: the focus has to be inside the form for the next keys to reach it.
  await expect.poll(() => form.evaluate((one) => one.contains(document.activeElement))).toBe(true);
  await expect(desk.trips.locator('app-servicio-detail')).toHaveCount(0);
  // The button works again once the booking has opened. Checking the requests earlier could miss a
  // change that was still to come.
  await expect(book).toBeEnabled();
  expect(changes).toEqual([]);
});

test('on a slow line the next caller gets a taxi while that of the one before is still being booked', async ({
  page,
  backend,
}) => {
  const people = (await backend.rows<Row>('personas')).filter((row) => !row['deleted'] && row['telefono']);
  // Keeps one person for each client, since a later row replaces an earlier one with the same key.
  // Those without a client are dropped, so the two callers have different clients and their
  // bookings can be told apart.
  const byClient = new Map(people.map((row) => [row['idCliente'], row]));
  byClient.delete(null);
  const callers = [...byClient.values()].slice(0, 2);
  const before = new Set((await backend.rows<Row>('servicios')).map(({ idreg }) => idreg));
  const desk = await open(page);
  const cards = desk.calls.locator('voice-ip-call');
  for (const [index, caller] of callers.entries()) {
    await ring(backend, String(caller['telefono']));
    await expect(cards).toHaveCount(index + 1);
  }
  await slowLine(page);
  for (const [index] of callers.entries()) {
    const word = (text: string) => [...text, 'ArrowDown', 'Enter'];
    // The whole booking as one run of 17 keys: answer, go to the second button and press it, find
    // 'farm', find 'port', continue and save. At 100 ms each that takes 1.7 seconds, hardly longer
    // than a single slowed request, so keys arrive before the screens they are meant for.
    const keys = ['F8', 'Tab', 'Enter', ...word('farm'), ...word('port'), 'Enter', 'Enter'];
    for (const key of keys) await page.keyboard.press(key, { delay: 100 });
    // All that was typed ahead has arrived.
    await expect(desk.trips.locator('app-reservar').last().locator('#saveRowButton')).toBeDisabled();
    // Hangs up while the booking is still being saved. The next round then starts with the first
    // form possibly still there, which is why the last form is the one looked at.
    await page.keyboard.press('Shift+F8');
    await expect(cards).toHaveCount(1 - index);
    // Longer than a second press means the same call.
    await page.waitForTimeout(1_500);
  }
  const booked = async () =>
    (await backend.rows<Row>('servicios'))
      .filter(({ idreg }) => !before.has(idreg))
      .map(({ idCliente }) => idCliente);
  // Compares the clients in the order of the rows, so a booking that is lost, doubled or made for
  // the wrong caller fails.
  await expect.poll(booked).toEqual(callers.map((caller) => caller['idCliente']));
  await expect(desk.trips.locator('app-reservar')).toHaveCount(0);
});

test('one person with the keyboard alone serves three calls and five chats, and each gets their own taxi', async ({
  page,
  backend,
}) => {
  await page.setViewportSize(SMALL);
  const people = (await backend.rows<Row>('personas')).filter((row) => !row['deleted']);
  const clients = await backend.rows<Row>('clientes');
  const withPhone = people.filter((row) => row['telefono'] && row['idCliente']);
  // One person for each client again, and two of them, so that no two bookings are expected for
  // the same client.
  const known = [...new Map(withPhone.map((row) => [row['idCliente'], row])).values()].slice(0, 2);
  // Nobody knows the third one: the number is all there is to find them by.
  const callers = [...known, { idCliente: null, apellidos: STRANGER, telefono: STRANGER }];
  const chats = (await backend.rows<Row>('interactionSessions')).filter((row) => !row['closed']);
  // Tells for which client a chat's taxi has to be booked. A linked person decides it, even when
  // they have no client; otherwise the user's client does, if there is exactly one. With none or
  // several the result is undefined.
  const clientOf = ({ idUser, idPersona }: Row) => {
    if (idPersona) return people.find(({ idreg }) => idreg === idPersona)!['idCliente'];
    const own = clients.filter((row) => row['idUser'] === idUser);
    return own.length === 1 ? own[0].idreg : undefined;
  };
  // Keyed by the id that the chat's row has on the page, so a focused row leads straight to its
  // writer. Chats without a definite client are left out, null being definite and undefined not.
  const writers = new Map(
    chats.flatMap((row) => (clientOf(row) === undefined ? [] : [[`interactionSession_${row.idreg}`, row]])),
  );
  const before = new Set((await backend.rows<Row>('servicios')).map(({ idreg }) => idreg));
  const booked = async () =>
    (await backend.rows<Row>('servicios'))
      .filter(({ idreg }) => !before.has(idreg))
      .map(({ idCliente }) => idCliente);

  const desk = await open(page);
  const form = desk.trips.locator('app-reservar');
  const places = form.locator('place-list button');
  // Fills in and saves an open booking with the keyboard it is given, so the keys count towards
  // that caller's total. It returns when the form is gone, and the next step never meets a
  // leftover one.
  const book = async (keyboard: Keyboard) => {
    await keyboard.find(form.locator('#recogida'), 'farm', places);
    await keyboard.find(form.locator('#destino'), 'port', places);
    await keyboard.at(form.locator('#nextSlideToConfirmar'), 'Enter');
    await keyboard.at(form.locator('#saveRowButton'), 'Enter');
    await expect(form).toHaveCount(0);
  };

  const cards = desk.calls.locator('voice-ip-call');
  // Only the first call rings ahead of the loop. Each of the others rings while the booking of the
  // one before is open, so the keys have to survive the interruption.
  await ring(backend, String(callers[0]['telefono']));
  for (const [index, caller] of callers.entries()) {
    // Found by surname, not by position, as cards come and go. The stranger has their number in
    // that place, because their card has no name to show.
    const card = cards.filter({ hasText: String(caller['apellidos']) });
    const keyboard = new Keyboard(page);
    await keyboard.at(card.locator('.accept'), 'Enter');
    await keyboard.at(card.locator('.book button').first(), 'Tab', 'Enter');
    if (callers[index + 1]) await ring(backend, String(callers[index + 1]['telefono']));
    await book(keyboard);
    expect(keyboard.count).toBeLessThan(20);
    // After saving, the focus is back with the caller just served, although another may be
    // ringing. Shift+F8 then ends the right call.
    await expect(card.locator('.book button').first()).toBeFocused();
    await page.keyboard.press('Shift+F8');
    await expect(card).toHaveCount(0);
  }
  expect(await booked()).toEqual(callers.map((caller) => caller['idCliente']));
  // The stranger was booked last, so the last passenger and the last person are theirs. The
  // passenger has to point to a person newly made with that number.
  const [passenger] = (await backend.rows<Row>('pasajeros')).slice(-1);
  const [stranger] = (await backend.rows<Row>('personas')).slice(-1);
  expect([stranger['telefono'], stranger.idreg]).toEqual([STRANGER, passenger['idPersona']]);

  const row = desk.calls.locator('.list-row:focus');
  // Steps back through the page until a row of the calls panel has the focus, as somebody without
  // a mouse would.
  while (!(await row.count())) await page.keyboard.press('Shift+Tab');
  const served: Row[] = [];
  // Walks along the rows and serves each writer met on the way. A key that leaves the focus on the
  // same row means the end of the list, and the walk turns upwards. It stops at five served, so
  // the sandbox has to have at least that many writers.
  for (let key = 'ArrowDown'; served.length < 5;) {
    const id = (await row.getAttribute('id'))!;
    const writer = writers.get(id);
    if (writer) {
      // Taken out once served, because the way back up passes the same rows again.
      writers.delete(id);
      served.push(writer);
      const keyboard = new Keyboard(page);
      await keyboard.at(row, 'Enter');
      // The one before may still be on its way out.
      const chat = desk.calls.locator('app-interaction-messages').last();
      const text = chat.locator('textarea');
      await keyboard.at(text, 'ara ve', 'Enter', 'Tab', 'Tab', 'Tab');
      await keyboard.at(chat.locator('#taxiYaButton'), 'Enter');
      await book(keyboard);
      // The booking gives the keyboard back to the message being written. From there one step back
      // has to end on the row of this same chat, or the walk would go on from the wrong place.
      await expect(text).toBeFocused();
      await page.keyboard.press('Alt+ArrowLeft');
      await expect(desk.calls.locator(`#${id}`)).toBeFocused();
    }
    await page.keyboard.press(key);
    if ((await row.getAttribute('id')) === id) key = 'ArrowUp';
  }
  // The chats come after the three calls, in the order in which they were served and not as the
  // list shows them.
  expect(await booked()).toEqual([...callers.map((caller) => caller['idCliente']), ...served.map(clientOf)]);
});

test('on a telephone one panel shows at a time, and a call rings over each of them', async ({
  page,
  backend,
}) => {
  const desk = await open(page);
  // Made small only after opening, because open waits for trips and calls together and here one
  // panel shows at a time.
  await page.setViewportSize({ width: 390, height: 844 });
  const tabs = desk.screen.locator('.tabs button');
  await expect(desk.trips).toBeHidden();
  await tabs.nth(2).click();
  await expect(desk.fleet).toBeVisible();
  await expect(desk.calls).toBeHidden();
  await ring(backend, String((await clara(backend))['telefono']));
  // The calls panel is hidden behind the fleet, so the card is looked for in the bar that lies
  // over the panels. Once the first tab is chosen, the same call is found in the panel itself.
  const card = page.locator('calls-bar voice-ip-call');
  await card.locator('.accept').click();
  // The taxi is booked where bookings open.
  await card.locator('.book button').first().click();
  await expect(desk.trips.locator('app-reservar')).toBeVisible();
  // Booking has switched to the trips by itself: the second tab is the pressed one, though nobody
  // touched it.
  await expect(tabs.nth(1)).toHaveAttribute('aria-pressed', 'true');
  await tabs.first().click();
  await desk.calls.locator('voice-ip-call .end').click();
  await expect(desk.calls.locator('voice-ip-call')).toHaveCount(0);
  // A larger window has them all again.
  await page.setViewportSize(DESK);
  for (const panel of [desk.calls, desk.trips, desk.fleet]) await expect(panel).toBeVisible();
  await expect(tabs).toHaveCount(0);
});

test('trips that the back-end has failed to read are never none, and come when they are asked for again', async ({
  page,
  backend,
}) => {
  // Done step by step instead of with open, which waits for trips that can't come here. The
  // failure also has to be in place before the console asks for them.
  await signIn(page, 'operador');
  const body = { http_code: 500, api_code: 500, message: 'No se ha podido leer' };
  // Good for nine requests, so the list would go on failing if it asked again by itself. The
  // remaining ones are dropped just before the retry button is pressed.
  await backend.answer({ method: 'POST', path: 'search/pasajeros', status: 500, body, times: 9 });
  await page.locator('#call-center').click();
  const { trips } = consoleOf(page);
  await expect(trips.locator('list-failure')).toContainText('No se ha podido leer');
  // No count of results may stand beside the failure, or an unread list would pass for an empty
  // one.
  await expect(trips.locator('results-line')).toHaveCount(0);
  await backend.forgetAnswers();
  await trips.locator('#retryButton').click();
  await expect(trips.locator('.list-row').first()).toBeVisible();
  await expect(trips.locator('list-failure')).toHaveCount(0);
});

test('whoever puts a panel away by its key goes on in the first one left', async ({ page }) => {
  const { trips, calls, menu, options } = await open(page);
  // The focus has to be inside the panel that is about to go. When the trips vanish, it must land
  // in the calls and not be lost to the page.
  await trips.locator('.list-row').first().focus();
  await page.keyboard.press('Control+2');
  await expect(trips).toBeHidden();
  await expect(calls.locator(':focus')).toHaveCount(1);
  await options.click();
  // Found by the shortcut in its label, so the check doesn't depend on the order of the menu.
  await expect(menu.locator('label', { hasText: 'Ctrl+2' }).locator('input')).not.toBeChecked();
});

test('hands that have gone to a panel stay there, and its way back closes what lies on top', async ({
  page,
}) => {
  const desk = await open(page);
  const driver = desk.fleet.locator('.list-row').first();
  await driver.focus();
  // The map takes longer to appear than the list beside it. Half a second after it is drawn, it
  // must not have pulled the focus from the row.
  await expect(desk.fleet.locator('app-map canvas').first()).toBeVisible();
  await page.waitForTimeout(500);
  await expect(driver).toBeFocused();

  await desk.trips.locator('.list-row').first().click();
  const trip = desk.trips.locator('app-servicio-detail');
  await trip.locator('#menuButton').click();
  await expect(trip.locator('side-menu .open')).toBeVisible();
  // The first step back closes the menu and leaves the trip standing; the second closes the trip.
  // If one press did both, the operator would lose the trip by closing its menu.
  await page.keyboard.press('Alt+ArrowLeft');
  await expect(trip.locator('side-menu .open')).toHaveCount(0);
  await expect(trip).toBeVisible();
  await page.keyboard.press('Alt+ArrowLeft');
  await expect(trip).toHaveCount(0);
});
