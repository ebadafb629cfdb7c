/*
 * Plays conversations, calls and messaging accounts from the console's side while the sandbox
 * back-end acts the customer and the servers. openPage and openChat bring a test to its screen; it
 * then scripts an answer or an event through backend and reads the outcome on the page or in the
 * stored rows. Two clocks matter: backend.live moves the sandbox's time, and page.clock, where it
 * is installed, the page's timers. A customer's reply or a finished pairing needs the first, a
 * send that times out the second.
 */
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import type { Page } from '@playwright/test';

interface Session {
  idreg: number;
  idFlota: number;
  providerType: number;
  closed: string | null;
}

/** Somebody who has written to the first fleet by WhatsApp and waits for an answer. */
async function waiting(backend: Backend): Promise<Session> {
  const sessions = await backend.rows<Session>('interactionSessions');
  // closed is null while a conversation is open. With no such row the ! hides an undefined, which
  // surfaces where the caller takes idreg from it.
  return sessions.find((row) => !row.closed && row.idFlota === 1 && row.providerType === 1 && row.idreg > 1)!;
}

/** Home has to stand before one goes elsewhere by the address. */
async function openPage(page: Page, path: string, who?: string): Promise<void> {
  await signIn(page, who);
  await page.locator('app-home:not(.ion-page-invisible)').waitFor();
  await goTo(page, path);
}

async function openChat(page: Page, { idreg }: Session, who = 'operador'): Promise<void> {
  await openPage(page, '/interactions', who);
  await page.locator(`#interactionSession_${idreg}`).click();
  await expect(page.locator('chat-bubbles .msg').last()).toBeVisible();
}

const box = (page: Page) => page.getByRole('textbox', { name: 'Escriba un mensaje' });
const send = (page: Page) => page.getByRole('button', { name: 'Enviar' });
/**
 * Finds bubbles of both sides; a string matches as a part and without regard to case.
 */
const said = (page: Page, text: string | RegExp) => page.locator('.msg-bubble', { hasText: text });

test('two operators see one conversation: written, read, answered and closed', async ({
  page,
  browser,
  backend,
}) => {
  const session = await waiting(backend);
  await openChat(page, session);
  const colleague = await otherConsole(browser);
  await openChat(colleague, session, 'supervisor');

  // fill sets the value without key presses, so the line break can't act as Enter.
  await box(page).fill('Bona tarda!\nEn 6 min us recullen <b>al port</b>');
  await send(page).click();
  await expect(box(page)).toHaveValue('');
  // hasText looks at the text content: had the tags been parsed, they would be missing from it and
  // the count would be 0.
  for (const console of [page, colleague]) {
    // What somebody writes is never markup.
    await expect(said(console, 'us recullen <b>al port</b>')).toHaveCount(1);
    await expect(said(console, 'al port').getByRole('img', { name: 'Enviat' })).toBeVisible();
  }
  // The customer reads and replies in sandbox time, which stands still until it is moved.
  await backend.live(40);
  await expect(said(colleague, 'al port').getByRole('img', { name: 'Llegit' })).toBeVisible();
  await expect(page.locator('.msg').last()).toHaveClass(/msg-cliente/);

  // The colleague now watches the list while the first operator stays in the chat, so one change
  // is checked in both places: the row goes, and the text box locks.
  await goTo(colleague, '/interactions');
  await expect(colleague.locator(`#interactionSession_${session.idreg}`)).toBeVisible();
  await backend.putRows('interactionSessions', { idreg: session.idreg, closed: '2030-01-01 10:00' });
  await expect(colleague.locator(`#interactionSession_${session.idreg}`)).toHaveCount(0);
  await expect(page.getByPlaceholder('La conversación está cerrada')).toBeVisible();
});

test('a text that gets no answer is never sent twice, and what was missed comes with the channel', async ({
  page,
  backend,
}) => {
  const session = await waiting(backend);
  // Installed before the console loads, so that its timers are made on the clock which fastForward
  // moves.
  await page.clock.install();
  await openChat(page, session);

  // It arrives, and nobody says so.
  await backend.answer({ method: 'CHANNEL', path: 'sendChatMessage', lose: true });
  await box(page).fill('Quants sou?');
  await send(page).click();
  await expect(send(page)).toBeDisabled();
  // Jumps past the wait for an answer. The box empties and a single bubble stands, as the text did
  // arrive.
  await page.clock.fastForward(21_000);
  await expect(box(page)).toHaveValue('');
  await expect(said(page, 'Quants sou?')).toHaveCount(1);

  // It doesn't arrive: it stays where it was written.
  await backend.answer({ method: 'CHANNEL', path: 'sendChatMessage', drop: true });
  await box(page).fill('A quin nom?');
  await send(page).click();
  await page.clock.fastForward(21_000);
  await expect(page.getByRole('alertdialog')).toContainText('El servidor no ha respondido a tiempo.');
  await page.getByRole('button', { name: 'Aceptar' }).click();
  await expect(box(page)).toHaveValue('A quin nom?');
  await expect(said(page, 'A quin nom?')).toHaveCount(0);

  await backend.channel(false);
  await expect(page.getByRole('button', { name: 'Enviar' })).toBeDisabled();
  // The customer's reply falls in these 60 seconds, with the channel down, so it can't be pushed
  // to the page and has to be caught up with later.
  await backend.live(60);
  await backend.channel(true);
  await page.clock.fastForward(30_000);
  // Who was asked how many they are has answered meanwhile.
  await expect(page.locator('.msg').last()).toHaveClass(/msg-cliente/);
  await expect(box(page)).toHaveValue('A quin nom?');
});

test('two texts sent in a hurry go out as two, in their order', async ({ page, backend }) => {
  const session = await waiting(backend);
  // Holds back the answer for 1.5 s, so that the second text is typed while the first is still
  // under way.
  await backend.answer({ method: 'CHANNEL', path: 'sendChatMessage', delay: 1_500 });
  await openPage(page, '/call-center', 'operador');
  await page.locator(`#interactionSession_${session.idreg}`).click();
  // keyboard.type goes to whatever has the focus; without this wait the first letters could be
  // lost.
  await expect(box(page)).toBeFocused();
  await page.keyboard.type('Hola');
  await page.keyboard.press('Enter');
  await page.keyboard.type('segundo');
  await page.keyboard.press('Enter');
  await expect(box(page)).toHaveValue('');
  await expect(page.locator('.msg-waits')).toHaveCount(0);
  await expect(page.locator('.msg-proveedor .msg-text').last()).toHaveText('segundo');
  await expect(page.locator('.msg-proveedor .msg-text').nth(-2)).toHaveText('Hola');
});

test('who looks at another conversation and comes back finds what waits to be sent, and only that', async ({
  page,
  backend,
}) => {
  const session = await waiting(backend);
  const row = page.locator(`#interactionSession_${session.idreg}`);
  // Ionic may leave the former screen in the DOM, hidden; without :visible the locator could match
  // both.
  const chat = page.locator('app-interaction-messages:visible');
  const comeBack = async () => {
    // A handle stays with this very element, whereas the locator finds whichever chat is visible
    // next. That lets the helper wait until the former one is hidden.
    const former = await chat.elementHandle();
    await chat.getByText('Atrás').click();
    await row.click();
    await former?.waitForElementState('hidden');
    await expect(chat).toHaveCount(1);
  };
  await openPage(page, '/call-center', 'operador');
  await row.click();
  await box(page).fill('Arriba en');
  await comeBack();
  await expect(box(page)).toHaveValue('Arriba en');
  // The window may not close over it for an update, either.
  const leaves = page.evaluate(() => globalThis.mayLeave?.());
  // mayLeave waits for this answer, so its promise was left unawaited above; awaiting it first
  // would hang the test.
  await page.getByRole('alertdialog').getByRole('button', { name: 'No' }).click();
  expect(await leaves).toBe(false);

  // It is there, and nobody says so.
  await backend.answer({ method: 'CHANNEL', path: 'sendChatMessage', lose: true });
  await box(page).fill('Arriba en 6 min');
  await send(page).click();
  // Leaves right after the click, before anything confirms the text; on return the bubble must not
  // stand twice, nor the text in the box.
  await comeBack();
  await expect(said(page, 'Arriba en 6 min')).toHaveCount(1);
  await expect(box(page)).toHaveValue('');

  // Nobody knows yet whether it is.
  await backend.answer({ method: 'CHANNEL', path: 'sendChatMessage', drop: true });
  await box(page).fill('A quin nom?');
  await send(page).click();
  await comeBack();
  await expect(page.locator('.msg-waits')).toContainText('A quin nom?');
  await expect(box(page)).toHaveValue('');

  // A colleague ends the conversation: the text comes back, and one reads why it stays.
  await backend.putRows('interactionSessions', { idreg: session.idreg, closed: '2030-01-01 10:00' });
  await expect(box(page)).toHaveValue('A quin nom?');
  await expect(page.locator('chat-composer').getByText('La conversación está cerrada')).toBeVisible();
});

test('a call tells its story while it rings, and leaves the list when it is over', async ({
  page,
  backend,
}) => {
  await openPage(page, '/interactions', 'operador');
  const row = page.locator('app-interaction-sessions .tone-ringing');
  let call: { id: string } | undefined;
  // ring gives undefined when the call isn't taken, and the poll tries again. ??= keeps the first
  // call that came through, so a further round doesn't ring twice.
  await expect.poll(async () => (call ??= await backend.ring({ idUser: 3, from: '655018427' }))).toBeTruthy();
  await expect(row).toContainText(/Trucada oferta a Olga-Prat.* · cua Taxis Palamós/);
  await expect(row.locator('[track=time]')).toHaveText(/^00:\d\d$/);
  await row.click();
  await expect(said(page, 'Llamada ofrecida a Olga Prat')).toBeVisible();
  await backend.hangUp(call!.id);
  await expect(said(page, /Llamada abandonada después de \d+ s/)).toBeVisible();
  await page.goBack();
  // Rows have to be there first, or a list that is still empty would pass the next check.
  await expect(page.locator('app-interaction-sessions .list-row').first()).toBeVisible();
  await expect(row).toHaveCount(0);
});

test('a fleet links its telephone, and another one hears nothing of it', async ({ page, backend }) => {
  await openPage(page, '/whatsApp/3');
  await page.getByRole('switch', { name: 'WhatsApp Business' }).click();
  // While the telephone is being linked there is nothing for an assistant to do.
  await expect(page.getByRole('switch', { name: 'Asistente Virtual' })).toHaveCount(0);
  await backend.live(2);
  await expect(page.locator('.canal-qr')).toHaveJSProperty('complete', true);
  // Carries 1 where the open page is for 3. emit returns once a console has heard it, and the
  // linking must still end in .canal-ready.
  await backend.emit('chatProviderEvent', [1, 2, 'closed', {}]);
  await backend.live(30);
  await expect(page.locator('.canal-ready')).toBeVisible();

  // What can't be stored isn't on.
  await backend.answer({
    method: 'PUT',
    path: 'flota',
    status: 500,
    body: { message: 'No se puede guardar' },
  });
  await page.getByRole('switch', { name: 'WhatsApp Business' }).click();
  await page.getByRole('button', { name: 'Aceptar' }).click();
  await expect(page.getByRole('switch', { name: 'WhatsApp Business' })).toBeChecked();
  await expect(page.locator('.canal-failed')).toContainText('No se puede guardar');
});

test('Telegram asks for credentials once; the password is kept nowhere', async ({ page, backend }) => {
  await backend.putRows('flotas', { idreg: 1, telegram: null });
  await backend.putRows(
    'chatAccounts',
    (await backend.rows<Session>('chatAccounts')).map((row) => ({ ...row, isLinked: 0 })),
  );
  await openPage(page, '/telegram/1', 'flota');
  const channel = page.getByRole('switch', { name: 'Telegram Business' });
  await channel.click();
  await page.getByRole('button', { name: 'Cancelar' }).click();
  await expect(channel).not.toBeChecked();
  // Turns the channel on from off and fills in the form; it needs a state in which the page asks
  // for credentials.
  const connect = async () => {
    await channel.click();
    await page.getByPlaceholder('App api_id').fill('12345');
    await page.getByPlaceholder('App api_hash').fill('0123456789abcdef0123456789abcdef');
    await page.getByPlaceholder('(optional) 2FA password').fill('Clave123');
    await page.getByRole('button', { name: 'Aceptar' }).click();
  };
  const stored = async () => (await backend.rows<{ telegram: string }>('flotas'))[0].telegram;
  const isStored = async () => {
    await expect(page.getByText('isReady: true')).toBeVisible();
    // Polled, as the row may be written after the page shows isReady. Once the hash is there, the
    // missing password proves something: before that, nothing need have been stored at all.
    await expect.poll(stored).toContain('"apiHash":"0123456789abcdef0123456789abcdef"');
    expect(await stored()).not.toContain('Clave123');
  };
  await connect();
  await expect(page.getByText('isPairing: true')).toBeVisible();
  await backend.live(40);
  await isStored();

  // An account that is linked already never says that it has become ready.
  await backend.putRows('flotas', { idreg: 1, telegram: null });
  // The accounts stay linked from the first round, so no backend.live is needed before isStored
  // this time.
  await page.reload();
  await connect();
  await isStored();

  // Stored ones that are refused are asked for anew, and those that work take their place.
  await backend.putRows('flotas', {
    idreg: 1,
    telegram: '{"enabled":0,"auth":{"apiId":"1","apiHash":"old"}}',
  });
  await backend.putRows(
    'chatAccounts',
    (await backend.rows<Session>('chatAccounts')).map((row) => ({
      ...row,
      isLinked: 0,
      status: 'disconnected',
    })),
  );
  await openPage(page, '/telegram/1', 'flota');
  await channel.click();
  await expect(page.locator('.canal-failed')).toBeVisible();
  // The failed attempt is switched off first: connect begins with a click that has to turn the
  // channel on.
  await channel.click();
  await expect(channel).not.toBeChecked();
  await connect();
  await expect(page.getByText('isPairing: true')).toBeVisible();
  await backend.live(40);
  await isStored();
});

test("a fleet's accounts open to nobody who doesn't look after it", async ({ page }) => {
  await signIn(page, 'conductor');
  for (const path of ['/telegram/1', '/whatsApp/1']) {
    await page.goto(path);
    await page.waitForURL('**/home');
  }
});

test('a conversation that is no longer there says so', async ({ page }) => {
  await openPage(page, '/interaction-messages/9999');
  await expect(page.getByRole('alertdialog')).toContainText('No se ha encontrado');
});
