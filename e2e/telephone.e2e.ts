/*
 * Plays telephone calls between a simulated exchange and the console in the browser, and in one
 * test between two consoles through a real exchange. `ring` places a call as soon as the console
 * can take it and returns a handle on the caller's side; the page shows the other side. Whether a
 * voice gets through is measured on both ends, by `hears` for the caller and by `loudness` for the
 * console. `loudness` needs `watchVoices`, which has to be set up before the page loads.
 */
import type { Page } from '@playwright/test';
import { findHeadlessBrowser } from '../desktop/browser';
import { extensionOf, telephonePassword } from '../sandbox/telephone/directory';
import type { Row } from '../sandbox/engine/entity';
import { startExchange } from './exchange';
import { type Backend, codeOf, expect, goTo, otherConsole, PASSWORD, signIn, test } from './harness';
import { twoVehicles, vehicle } from './trips';

/**
 * Numbers of users as they stand in `users`. Whoever is rung must be the one who is signed in:
 * `OPERATOR` goes with the name "operador", `SUPER` with "super".
 */
const [SUPER, OPERATOR] = [1, 3];
/** Milliseconds until the page is drawn, and until a call is heard. */
const [FRAME_MS, FIRST_RING_MS] = [20, 300];

// The browser's fake microphone gives off a sound of its own, so there is something to measure,
// and the question for permission is answered without a dialog.
test.use({
  launchOptions: {
    executablePath: findHeadlessBrowser(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});

/**
 * The call as the caller's side knows it, to be compared with what the page shows. Being on hold
 * is not a `state`: such a call is still "answered", with `onHold` set.
 */
interface CallState {
  state: string;
  why: string;
  onHold: boolean;
  /** 0 is loud, 127 silence. */
  heard: { packets: number; loudest: number };
}

/** Rings as soon as the console's telephone is registered. */
async function ring(backend: Backend, idUser: number, caller: { from: string }) {
  let id = '';
  // Without a telephone to ring there is no id, and the empty text keeps the poll going. The first
  // real id ends it, so just one call is placed however many attempts it took.
  const call = async () => (id = (await backend.ring({ idUser, ...caller }))?.id ?? '');
  await expect.poll(call, 'no telephone').toBeTruthy();
  const state = () => backend.callState<CallState>(id);
  return {
    state,
    hangUp: () => backend.hangUp(id),
    /** Whether the caller hears somebody now. */
    hears: async () => {
      // The answer comes from the second reading, 400 ms after the first. The scale runs
      // downwards, so 30 would count as heard and 127 as silence.
      await state();
      await new Promise((resolve) => setTimeout(resolve, 400));
      return (await state()).heard.loudest < 60;
    },
  };
}

const isRinging = (page: Page) =>
  page.evaluate(() => [...document.querySelectorAll('audio')].some((one) => !one.paused));

/** The button comes with a telephone that is ready. */
async function callColleague(page: Page, text: string) {
  const button = page.locator('.list-options button');
  // Every attempt moves the pointer away first, because hovering where it already rests would not
  // enter the row again. The short limit of 500 ms leaves time for many attempts while the
  // telephone registers.
  await expect(async () => {
    await page.mouse.move(0, 0);
    await page.locator('app-conductores-list .list-row', { hasText: text }).last().hover();
    await expect(button).toBeVisible({ timeout: 500 });
  }).toPass();
  // Once: a second click is a second call.
  await button.click();
}

/** Keeps hold of the connections that carry the voices. */
const watchVoices = (page: Page) =>
  page.addInitScript(() => {
    // An init script runs before the page's own scripts, and again on every load, which starts a
    // new list. Calling this after the page has made its connection would miss that connection.
    const lines: RTCPeerConnection[] = [];
    Object.assign(window, { lines });
    // The class after `extends` is evaluated before the assignment, so this extends the browser's
    // own class and not itself. The page notices no difference except that each connection is
    // noted in `lines`.
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(...args: ConstructorParameters<typeof RTCPeerConnection>) {
        super(...args);
        lines.push(this);
      }
    };
  });

/** How loud the other side is in this console: 0 is silence. */
const loudness = (page: Page) =>
  page.evaluate(async () => {
    // The newest connection is measured. After a second call, or after a connection was replaced,
    // that is no longer the one from the beginning. Without any connection the result is silence.
    const line = (window as unknown as { lines: RTCPeerConnection[] }).lines.at(-1);
    if (!line) return 0;
    const read = async () => {
      for (const report of (await line.getStats()).values()) {
        // Both values are totals since the stream began, so a single reading says nothing about
        // now. As long as no voice comes in, the zeros below stand in for them.
        if (report.type === 'inbound-rtp') return [report.totalAudioEnergy, report.totalSamplesDuration];
      }
      return [0, 0];
    };
    const [energy, duration] = await read();
    await new Promise((resolve) => setTimeout(resolve, 500));
    const [more, later] = await read();
    // The energy gained, divided by the time gained, is the mean square of the level, and its root
    // the level itself: 0.005 more in 0.5 seconds gives the root of 0.01, which is 0.1. If the
    // time did not grow there is nothing to divide by, and the result is 0.
    return later > duration ? Math.sqrt((more - energy) / (later - duration)) : 0;
  });

test('a client rings while somebody types in a window, is answered with keys, and gets a taxi', async ({
  page,
  backend,
}) => {
  const users = await backend.rows<{ telefono: string; nombre: string; idAbstractRole: number }>('users');
  // The client needs a number, since the call is made from it and the card has to find the name
  // that belongs to it.
  const client = users.find(({ idAbstractRole, telefono }) => idAbstractRole === 6 && telefono)!;
  await watchVoices(page);
  await signIn(page, 'operador');
  await goTo(page, '/mi-perfil');
  await goTo(page, '/clientes');
  const search = page.locator('.searchbar-input, input[type=search]').last();
  await search.click();
  await search.pressSequentially('Mar');

  const stranger = await ring(backend, OPERATOR, { from: '972000000' });
  const card = page.locator('calls-bar voice-ip-call');
  await expect(card).toContainText('972000000');
  await expect.poll(() => isRinging(page)).toBe(true);
  // Typed without clicking the field again. "Mar" becomes "Marta" only if the card that has just
  // appeared took neither the focus nor the caret.
  await page.keyboard.type('ta');
  await expect(search).toHaveValue('Marta');
  await stranger.hangUp();
  await expect(card).toHaveCount(0);

  const call = await ring(backend, OPERATOR, { from: client.telefono });
  await expect(card).toContainText(client.nombre);
  await page.keyboard.press('F8');
  await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
  expect(await call.hears()).toBe(true);
  // F2 takes the operator's voice from the caller, and the same key gives it back.
  await page.keyboard.press('F2');
  await expect.poll(call.hears).toBe(false);
  await page.keyboard.press('F2');
  await expect.poll(call.hears).toBe(true);
  // A double press must count as one. Taken as two it would put the call on hold and release it at
  // once.
  await card.locator('.hold').dblclick();
  await expect.poll(async () => (await call.state()).onHold).toBe(true);
  expect((await call.state()).state).toBe('answered');
  // Any sooner it would be one more half of the double press.
  await page.waitForTimeout(400);
  await page.keyboard.press('F9');
  await expect.poll(async () => (await call.state()).onHold).toBe(false);

  await card.locator('.book button').first().click();
  await expect(page.locator('app-reservar')).toContainText(client.nombre);
  // The list of calls folds away for the booking although the call goes on, which is why it can
  // still be ended by key below.
  await expect(page.locator('calls-bar section')).not.toHaveClass(/open/);
  await page.keyboard.press('Shift+F8');
  await expect.poll(async () => (await call.state()).why).toBe('hung up');
});

test('a call shows and sounds at once on a console on which nothing else happens', async ({
  page,
  backend,
}) => {
  let rung = 0;
  // Counts the replies "180 Ringing" that the console sends, adding 1 for a frame that starts that
  // way and 0 for another. The listener has to be there before the sign-in opens the connection.
  page.on('websocket', (line) =>
    line.on('framesent', ({ payload }) => (rung += Number(String(payload).startsWith('SIP/2.0 180')))),
  );
  // Installed before the page loads, so that its timers run on this clock. Time still passes by
  // itself until the clock is paused further down.
  await page.clock.install();
  await signIn(page, 'operador');
  const first = await ring(backend, OPERATOR, { from: '972000000' });
  const card = page.locator('calls-bar voice-ip-call');
  await expect(card).toHaveCount(1);
  await first.hangUp();
  await expect(card).toHaveCount(0);

  // Without clock and channel nothing draws the page but what the telephone hears.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1_000));
  await backend.channel(false);
  const call = await ring(backend, OPERATOR, { from: '972111222' });
  // One reply for each of the two calls. It has to be awaited before the clock moves: 20 ms that
  // passed before the call arrived would draw nothing.
  await expect.poll(() => rung).toBe(2);
  await page.clock.runFor(FRAME_MS);
  await expect(card).toContainText('972111222');
  await page.clock.runFor(FIRST_RING_MS);
  await expect.poll(() => isRinging(page)).toBe(true);
  await call.hangUp();
  // No reply tells when the hang-up has arrived, so each attempt moves the clock a little further
  // and looks again.
  await expect(async () => {
    await page.clock.runFor(FRAME_MS);
    await expect(card).toHaveCount(0, { timeout: 500 });
  }).toPass();
  expect(await isRinging(page)).toBe(false);
});

test('whoever calls during a booking is booked for next, once the first one may go', async ({
  page,
  backend,
}) => {
  await signIn(page, 'operador');
  await goTo(page, '/reservar/new/4?tipo=1');
  // Ionic keeps pages that were left in the document and hides them, so the hidden ones are
  // excluded.
  const booking = page.locator('app-reservar:not(.ion-page-hidden)').last();
  const childSeat = booking.locator('ion-checkbox', { hasText: 'Silla infantil' });
  // A changed field gives the form something to lose, and with it a reason for the question. It
  // also shows below whether the booking survived the "No".
  await childSeat.click();
  await ring(backend, OPERATOR, { from: '972000000' });
  await page.locator('calls-bar .accept').click();
  const book = page.locator('calls-bar .book button').first();
  const question = page.locator('ion-alert', { hasText: '¿Está seguro que quiere cancelar la reserva?' });

  await book.click();
  await question.getByRole('button', { name: 'No' }).click();
  await expect(childSeat).toHaveJSProperty('checked', true);
  await expect(childSeat).toBeFocused();
  // The calls are brought back into view before the second attempt, which is then confirmed and
  // carries the caller's number into the new booking.
  await booking.getByRole('button', { name: 'Mostrar las llamadas' }).click();
  await book.click();
  await question.getByRole('button', { name: 'Si' }).click();
  await page.waitForURL('**/reservar/new?*telefono=972000000*');
});

test('a call outlives the exchange that it came through; the next one takes the other', async ({
  page,
  backend,
}) => {
  await watchVoices(page);
  await signIn(page, 'operador');
  const call = await ring(backend, OPERATOR, { from: '972000000' });
  const card = page.locator('calls-bar voice-ip-call');
  await card.locator('.accept').click();
  await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
  await backend.exchange(false, 'centralita-1');
  // The browser's usual sign that the network is back, sent by hand to make the console look after
  // its connections.
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
  // The loudness above covers one direction only. The caller has to hear the console again too.
  expect(await call.hears()).toBe(true);

  // Somebody of the house is called through the exchange that is left.
  await goTo(page, '/conductores');
  await callColleague(page, 'Daniel Viñas');
  await expect(card).toHaveCount(2);
  // The first caller may be put on hold or merely hear nobody; either will do, as long as they do
  // not listen in on the second call.
  await expect.poll(async () => (await call.state()).onHold || !(await call.hears())).toBe(true);
  // On a busy machine the call reaches them a little later.
  const answered = async () => (await backend.live(3), loudness(page));
  // Each round waits for `backend.live(3)`, drops its result and then measures. The comma makes
  // the loudness the value that is compared.
  await expect.poll(answered).toBeGreaterThan(0.01);

  const question = page.locator('ion-alert', { hasText: '¿Quiere colgar y salir?' });
  await page.locator('#logout').click();
  // "No" has to leave both calls as they are. Only "Si" ends them and leads to the login.
  await question.getByRole('button', { name: 'No' }).click();
  await expect(card).toHaveCount(2);
  await page.locator('#logout').click();
  await question.getByRole('button', { name: 'Si' }).click();
  await page.waitForURL('**/login');
  await expect(card).toHaveCount(0);
});

test('a lost line offers no answer that can not leave, and costs nobody the call they are in', async ({
  page,
  backend,
}) => {
  // The first thing to get lost is the telephone's own program.
  await page.route(codeOf('register_expires'), (route) => route.abort(), { times: 1 });
  await watchVoices(page);
  await signIn(page, 'operador');
  const card = page.locator('calls-bar voice-ip-call');
  // `ring` goes on until a telephone is registered, so getting past this line proves that the
  // console fetched the program again after the one failed load.
  await ring(backend, OPERATOR, { from: '972000000' });
  await expect(card).toHaveCount(1);
  // Now no exchange is left. A call that only rings loses its card, since it could not be
  // answered; the one answered below keeps its card, with the hold button disabled until the line
  // is back.
  await backend.exchange(false);
  await expect(card).toHaveCount(0);

  await backend.exchange(true);
  const call = await ring(backend, OPERATOR, { from: '972000000' });
  await card.locator('.accept').click();
  await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
  await backend.exchange(false);
  await expect(card.locator('.hold')).toBeDisabled();
  await backend.exchange(true);
  await expect(card.locator('.hold')).toBeEnabled();
  // Both have found a new way to each other, and so does the goodbye.
  await page.waitForTimeout(2_000);
  await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
  await expect.poll(call.hears).toBe(true);
  // The caller hangs up after the outage. The card disappears only if this message, too, finds the
  // way over the new line.
  await call.hangUp();
  await expect(card).toHaveCount(0);
});

test('a second window reads why it has no telephone, and takes over when the first is closed', async ({
  page,
  browser,
  backend,
}) => {
  await backend.oneLine(true);
  const first = await otherConsole(browser);
  await signIn(first, 'operador');
  await ring(backend, OPERATOR, { from: '972000000' });
  await expect(first.locator('calls-bar voice-ip-call')).toHaveCount(1);

  // Listening starts before the sign-in, because the refusal may come while that is still going
  // on.
  const refused = page.waitForEvent('console', (message) => message.text().includes('registration refused'));
  // Only the second window gets a clock that can be moved. The first one lives in real time and
  // keeps its telephone meanwhile.
  await page.clock.install();
  await signIn(page, 'operador');
  await refused;
  await goTo(page, '/call-center');
  await page.locator('app-call-center-sessions .list-row').first().click();
  await expect(page.locator('app-interaction-messages')).toBeVisible();
  const notice = page.locator('app-call-center-sessions .no-telephone');
  await expect(notice).toHaveCount(0);
  // There is no notice at first; it must have come after a minute of the page's time. That minute
  // is skipped, not waited for.
  await page.clock.runFor(60_000);
  await expect(notice).toContainText('otra ventana');
  await first.close();
  // Five minutes of the page's time, within which the window has to try again by itself and get
  // the telephone that the first one gave up.
  await page.clock.runFor(300_000);
  await expect(notice).toHaveCount(0);
  await ring(backend, OPERATOR, { from: '972111222' });
  await expect(page.locator('voice-ip-call', { hasText: '972111222' })).toBeVisible();
});

test('a session that ends while somebody rings says so once, and whoever signs in again is called', async ({
  page,
  backend,
}) => {
  await signIn(page, 'operador');
  await goTo(page, '/conductores');
  const call = await ring(backend, OPERATOR, { from: '972000000' });
  const card = page.locator('calls-bar voice-ip-call');
  await expect(card).toHaveCount(1);
  const expired = { http_code: 401, api_code: 490, message: 'La sesión ha caducado.' };
  // From here on each request to the API is told that the session is over. The page learns of it
  // with its next one, which the click on a row sets off.
  await page.route('**/api/**', (route) => route.fulfill({ status: 401, json: expired }));
  await page.locator('app-conductores-list .list-row').first().click();
  await expect(page.locator('app-login').getByRole('alert')).toContainText('La sesión ha terminado');
  // For whoever else is free.
  await expect.poll(async () => (await call.state()).state).toBe('ended');
  // Has to come before the sign-in, which would otherwise be turned away with the same answer.
  await page.unroute('**/api/**');
  await page.locator('app-login input[type=email]').fill('operador@quendra.test');
  await page.locator('app-login input[type=password]').fill(PASSWORD);
  // The login page has already said it, so no dialog may repeat it. `fill` left the focus in the
  // password, so Enter sends the form.
  await expect(page.locator('ion-alert')).toHaveCount(0);
  await page.keyboard.press('Enter');
  await ring(backend, OPERATOR, { from: '972111222' });
  await expect(card).toContainText('972111222');
});

test('without a microphone one reads why, and the caller goes on ringing', async ({ page, backend }) => {
  // Rejects as a browser does that finds no device, and thereby overrides the fake microphone that
  // the launch options provide.
  await page.addInitScript(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotFoundError'));
  });
  await signIn(page, 'operador');
  const call = await ring(backend, OPERATOR, { from: '972000000' });
  await page.locator('calls-bar .accept').click();
  await expect(page.locator('ion-alert')).toContainText('micrófono');
  // The call must not be accepted before there is a microphone, or the caller would be connected
  // to somebody they can not hear.
  expect((await call.state()).state).toBe('ringing');
});

test('a client who travels in person is called at home, or on the console', async ({ page, backend }) => {
  const id = await twoVehicles(backend, 2, { tipoPasajero: 0 });
  await signIn(page, 'flota');
  await goTo(page, `/servicio/${id}`);
  const passenger = vehicle(page, 1).getByRole('button', { name: 'Clara Núñez Rey' });
  await passenger.click();
  // Pressing the number does not call yet: it opens a sheet in which the way to call is chosen.
  await vehicle(page, 1).getByRole('button', { name: 'Llamar 600112234' }).click();
  await expect(page.locator('ion-action-sheet')).toContainText('Llamar por App');
});

/** Settles once the exchange has taken the console's telephone in: whoever is called before that isn't there. */
const telephoneOf = (page: Page, port: number) =>
  new Promise<void>((taken) =>
    page.on('websocket', (line) =>
      line.on('framereceived', ({ payload }) => {
        // The port tells the exchange from the page's other sockets, and the CSeq line tells the
        // reply to REGISTER from a 200 to something else. `[^]*` also runs across line breaks.
        // Later registrations change nothing, as a promise settles once.
        if (
          line.url().includes(`:${port}`) &&
          /^SIP\/2\.0 200 [^]*\nCSeq: \d+ REGISTER/.test(String(payload))
        )
          taken();
      }),
    ),
  );

test('two consoles hear each other through a real exchange', async ({ page, browser, backend }, {
  workerIndex,
}) => {
  const users = await backend.rows<Row>('users');
  const [boss, operator] = [SUPER, OPERATOR].map((id) => users.find(({ idreg }) => idreg === id)!);
  // Each parallel worker gets a port of its own, so that two exchanges never ask for the same one:
  // worker 2 takes 45002.
  const port = 45_000 + workerIndex;
  // Maps extension to password. Both are derived from the user's row, so the exchange is started
  // with the accounts of exactly these two users.
  const accounts = Object.fromEntries(
    [boss, operator].map((user) => [extensionOf(user.idreg), telephonePassword(user)]),
  );
  const stop = await startExchange(port, accounts);
  test.skip(!stop, 'The exchange comes as a Debian package.');
  // From here on the exchange is running, and the `finally` stops it even when a check in between
  // fails.
  try {
    const other = await otherConsole(browser);
    for (const [one, name, { idreg }] of [
      [other, 'operador', operator],
      [page, 'super', boss],
    ] as const) {
      // Created before the sign-in, so that the listener is there when the socket opens, but
      // awaited only after the console has been told of the exchange.
      const telephone = telephoneOf(one, port);
      await watchVoices(one);
      await signIn(one, name);
      const provider = {
        status: 'ready',
        host: '127.0.0.1',
        port,
        userExtension: extensionOf(idreg),
        queues: [],
      };
      const gateway = {
        cluster: { clusterId: 'real' },
        providers: { real: { ...provider, serverId: 'real' } },
      };
      // Two messages for this user alone: the first reports the gateway "pasarela" as lost, the
      // second the one called "real" as connected, with the port of the exchange started above.
      await backend.emit(
        'voiceIpGatewaySnapshot',
        [{ gatewayKey: 'pasarela', status: 'lost', ...gateway }],
        idreg,
      );
      await backend.emit(
        'voiceIpGatewaySnapshot',
        [{ gatewayKey: 'real', status: 'connected', ...gateway }],
        idreg,
      );
      await telephone;
    }
    await goTo(page, '/conductores');
    const card = (one: Page) => one.locator('calls-bar voice-ip-call');
    await callColleague(page, String(operator['nombre']));
    await expect(card(other)).toHaveCount(1);
    await card(other).locator('.accept').click();
    await expect.poll(() => loudness(page)).toBeGreaterThan(0.01);
    await expect.poll(() => loudness(other)).toBeGreaterThan(0.01);
    // Hanging up on one console has to take the card off the other one, which hears of it only
    // through the exchange.
    await card(page).locator('.end').click();
    await expect(card(other)).toHaveCount(0);
  } finally {
    stop?.();
  }
});
