/*
 * Checks that consoles hear of changes as they happen, and catch up on those they missed. Changes
 * come from another console or are written straight into the back-end, and the tests watch lists,
 * open records, the number in the page title and the alarms. Shutting backend.channel cuts the
 * live connection, and dropping the auditoria requests as well keeps the consoles from asking for
 * the news. After such an outage the answers are restored first and the channel is opened last.
 */
import type { Page } from '@playwright/test';
import { type Backend, expect, goTo, otherConsole, signIn, test } from './harness';
import type { Row } from './trips';

const SUPER = 1;
/**
 * A value of idAbstractRole, whereas SUPER above is the key of a user.
 */
const CLIENT = 5;
/** A new driver. */
const TYPE = 47;

interface User {
  idreg: number;
  idAbstractRole: number;
  nombre: string;
}

/** The server tells the user of a new driver; the key follows from the name. */
async function notify(backend: Backend, nombre: string, idUser = SUPER): Promise<void> {
  // For Uno that is 9000 + 85 + 110 + 111 = 9306. Names with the same letters in another order get
  // the same key, so names within a test must differ in their sum.
  const idreg = 9_000 + [...nombre].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  const data = JSON.stringify({ idProveedor: 1, nombre });
  // One key serves all three rows, which also point at each other by it: idNotified and
  // idNotification hold the same number.
  await backend.putRows('notifications', { idreg, idNotificationType: TYPE, data });
  await backend.putRows('notifiedUsers', { idreg, idUser, idNotified: idreg });
  await backend.putRows('notified', { idreg, idNotification: idreg, needToSolve: 2 });
}

/** Notifications come when the device has been asked for its permissions. */
async function enter(page: Page): Promise<void> {
  await signIn(page);
  // Waits until the title counts the three notifications that are there from the start. Later
  // counts build on it: one more makes (4).
  await expect(page).toHaveTitle(/^\(3\)/);
}

async function openList(page: Page): Promise<void> {
  await enter(page);
  await goTo(page, '/notificaciones');
  await expect(page.locator('app-notificaciones-list .list-row')).toHaveCount(3);
}

const row = (page: Page, text: string) =>
  page.locator('app-notificaciones-list .list-row', { hasText: text });

test('a user changed in one console changes in the others, beside what was typed there', async ({
  page,
  browser,
  backend,
}) => {
  // Four consoles on one user: a list, the same list opened for picking, a record with unsaved
  // typing, and below the editor who makes the changes.
  const [list, picker, record] = [page, await otherConsole(browser), await otherConsole(browser)];
  const editor = await otherConsole(browser);
  // One of those whom the list shows without scrolling.
  const [{ idreg, nombre }] = (await backend.rows<User>('users'))
    .filter(({ idAbstractRole }) => idAbstractRole === CLIENT)
    .sort((one, other) => one.nombre.localeCompare(other.nombre));
  const field = (one: Page, name: string) =>
    one.locator(`app-usuario-detail [formcontrolname=${name}] input`);
  const shown = (one: Page) => one.locator(`app-usuarios-list #usuario_${idreg}`);
  for (const one of [list, picker, record, editor]) await signIn(one);
  await goTo(list, '/usuarios');
  await goTo(picker, '/usuarios?pickRowNotify=true');
  for (const one of [record, editor]) {
    await goTo(one, `/usuario/${idreg}`);
    // The record must be loaded before anything is typed, or the loading could overwrite it.
    await expect(field(one, 'nombre')).toHaveValue(nombre);
  }
  for (const one of [list, picker]) await expect(shown(one)).toContainText(nombre);
  await field(record, 'apellidos').fill('Sin guardar');

  await field(editor, 'nombre').fill('Renombrada');
  await editor.locator('app-usuario-detail #saveRowButton').click();
  for (const one of [list, picker]) await expect(shown(one)).toContainText('Renombrada');
  // The changed name shows that the news has arrived; only after that does the surname still
  // standing there prove anything.
  await expect(field(record, 'nombre')).toHaveValue('Renombrada');
  await expect(field(record, 'apellidos')).toHaveValue('Sin guardar');

  await backend.channel(false);
  // With the channel shut and these requests dropped, the other consoles cannot learn of the
  // deletion until both are restored.
  await backend.answer({ method: 'POST', path: 'auditoria', drop: true, times: 100 });
  await goTo(editor, `/usuario/${idreg}`);
  // An earlier visit to this record may remain in the document as a hidden page, which Ionic marks
  // with ion-page-hidden.
  await editor.locator('app-usuario-detail:not(.ion-page-hidden) #deleteRowButton').click();
  await editor.locator('#AlertButtonYes').click();
  await backend.forgetAnswers();
  await backend.channel(true);
  for (const one of [list, picker]) await expect(shown(one)).toHaveCount(0);
});

test('what one console attends to, the other sees done', async ({ page, browser, backend }) => {
  const other = await otherConsole(browser);
  // Collected from before the sign-in, since sockets opened earlier are not reported to a new
  // listener.
  const addresses: string[] = [];
  // Telephones have lines of their own.
  page.on('websocket', (socket) => socket.url().includes('socket.io') && addresses.push(socket.url()));
  await openList(page);
  await openList(other);

  // The tags belong to the name and have to be read as written, not turned into bold type.
  await notify(backend, 'Núria <b>Puig</b>');
  for (const one of [page, other]) {
    await expect(row(one, 'Núria <b>Puig</b>')).toBeVisible();
    await expect(one).toHaveTitle(/^\(4\)/);
  }
  // What is typed in the search must survive the row's disappearance from the list.
  await other.locator('ion-searchbar input').fill('nuria');
  await row(page, 'Núria').click();
  await expect(row(other, 'Núria')).toHaveCount(0);
  await expect(other.locator('ion-searchbar input')).toHaveValue('nuria');
  for (const one of [page, other]) await expect(one).toHaveTitle(/^\(3\)/);

  // One line serves the whole visit, and no session token may stand in its address.
  expect(addresses).toHaveLength(1);
  for (const { token } of await backend.rows<{ token: string }>('sessions')) {
    expect(addresses.join()).not.toContain(token);
  }
});

test('an outage of the channel loses nothing', async ({ page, backend }) => {
  await openList(page);
  // Emptied so that the requests counted below belong to the outage.
  await backend.forgetRequests();
  await backend.channel(false);
  await backend.answer({ method: 'POST', path: 'auditoria', drop: true, times: 100 });
  await notify(backend, 'Missed');
  // The console has asked at least once and got no answer. Without this wait the missing row would
  // only show that little time has passed.
  await expect.poll(async () => (await backend.requests('auditoria')).length).toBeGreaterThan(0);
  await expect(row(page, 'Missed')).toHaveCount(0);

  await backend.forgetAnswers();
  // Emptied before the channel opens, so that the single request expected at the end is the one
  // that catches up.
  await backend.forgetRequests();
  await backend.channel(true);
  await expect(row(page, 'Missed')).toHaveCount(1);
  expect(await backend.requests('auditoria')).toHaveLength(1);
});

test('a console whose channel opens late shows what happened while it loaded, a driver in danger above all', async ({
  page,
  backend,
}) => {
  await signIn(page, 'supervisor');
  // Replaced by the line below: a promise runs its executor at once, so open already resolves
  // opened when the socket waits for it.
  let open = () => {};
  const opened = new Promise<void>((resolve) => (open = resolve));
  await page.routeWebSocket(/socket\.io/, async (line) => {
    await opened;
    line.connectToServer();
  });
  // A full load, so that the page opens its socket anew and meets the route set above.
  await page.goto('/servicios');
  const rows = page.locator('app-servicios-list .list-row');
  await expect(rows.first()).toBeVisible();
  // The id reads like prestacion_12, of which the number is kept.
  const shown = Number((await rows.first().getAttribute('id'))!.split('_')[1]);
  const ofTrip = (await backend.rows<Row>('prestaciones')).find(({ idreg }) => idreg === shown);
  const idServicio = Number(ofTrip!['idServicio']);
  const { recogida } = (await backend.rows<Row>('servicios')).find(({ idreg }) => idreg === idServicio)!;
  // Fourteen characters reach up to the minutes: 2031-05-01 09:00:00 becomes 2031-05-01 09:58.
  await backend.putRows('servicios', { idreg: idServicio, recogida: `${String(recogida).slice(0, 14)}58` });
  const moved = page.locator(`#prestacion_${shown}`, { hasText: ':58' });
  const [{ idreg }] = await backend.rows<{ idreg: number }>('trackings');
  await backend.driver(idreg, { redButton: true });
  // Still absent: the list was loaded before the change, and the channel is being held.
  await expect(moved).toHaveCount(0);
  open();
  await expect(page.locator('ion-toast.toast-red-button')).toHaveCount(1);
  await expect(moved).toHaveCount(1);

  // Whoever comes a little later is told, too.
  await page.reload();
  // The route outlives the reload, but opened is resolved by now, so the new socket connects
  // without waiting.
  await expect(page.locator('ion-toast.toast-red-button')).toHaveCount(1);
});

test('one person leaves, and the next one finds nothing of theirs', async ({ page, backend }) => {
  await enter(page);
  await page.locator('#logout').click();
  await page.waitForURL('**/login');
  await expect(page).toHaveTitle('Quendra');
  // Written for the user who has just left: neither a toast nor a number in the title may tell of
  // it.
  await notify(backend, 'Later');
  await expect(page.locator('ion-toast')).toHaveCount(0);
  await expect(page).toHaveTitle('Quendra');
});

test('notifications wait in the corner for whoever types; a driver in danger is shown, and found, at once', async ({
  page,
  backend,
}) => {
  await enter(page);
  await goTo(page, '/reservar/new/4?tipo=1');
  await expect(page.locator('#nextSlideToRecorrido')).toBeFocused();
  await page.keyboard.press('Enter');
  // Half a word before the news and half after it: farmacia comes out whole only if no key went
  // elsewhere.
  await page.keyboard.type('farm');
  await notify(backend, 'Uno');
  await notify(backend, 'Dos');
  const card = page.locator('notifications-card section');
  await expect(card).toContainText('Notificaciones recibidas 5');
  const inDanger = (await backend.rows<{ idreg: number }>('trackings')).slice(0, 2);
  for (const { idreg } of inDanger) await backend.driver(idreg, { redButton: true });
  const alarm = page.locator('ion-toast.toast-red-button [part=wrapper]');
  await expect(alarm).toHaveText([/botón rojo/, /botón rojo/]);
  const [one, other] = await Promise.all([alarm.first().boundingBox(), alarm.last().boundingBox()]);
  // The tops have to lie at least one height apart: with a height of 60, tops at 700 and 620 pass,
  // 700 and 650 do not.
  expect(Math.abs(one!.y - other!.y), 'neither hides the other').toBeGreaterThanOrEqual(one!.height);
  await page.keyboard.type('acia');
  const search = page.locator('app-search-address input');
  await expect(search).toBeFocused();
  await expect(search).toHaveValue('farmacia');
  // F4 takes the keyboard to the card, and Escape gives it back to the field.
  await page.keyboard.press('F4');
  await expect(card.locator('#NotificationAttendButtonYes')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(search).toBeFocused();

  await alarm.first().locator('.toast-header').click();
  await expect(page).toHaveURL(/situacion-flota.map/);
  await expect(page.locator('driver-window')).toContainText(/\w/);
  await card.locator('#NotificationAttendButtonYes').click();
  await expect(page).toHaveURL(/notificaciones/);
  await expect(card).toHaveCount(0);
});
