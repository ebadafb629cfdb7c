/*
 * Opens the built client from `dist/app` in a real browser window against a sandbox server, signs
 * in, and walks through the address of every leaf route. Script sent into the page collects its
 * faults, and each address must show a page and leave that list empty. The walk never reloads the
 * document, so the session and the listeners last from one address to the next.
 */
import type { Routes } from '@angular/router';
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { it } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { addressesOf } from '../sandbox/http/files';
import { startSandbox } from '../sandbox/server';
import { openDesktop } from './main';
import type { ChromiumShell } from './shell/chromium/chromium-shell';

const root = join(import.meta.dirname, '..');

/** What "1" doesn't lead to. */
const OWN_ADDRESSES: Record<string, string> = {
  '/info-vuelos/:direccion/:vuelo/:fecha': '/info-vuelos/recogida/VY1234/2031-05-06',
  '/permissions': '/permissions?idRole=17',
};

/** Every page's address, each parameter being the first record. */
async function addresses(trip: number): Promise<string[]> {
  // Must be loaded before the routes: Angular libraries that are only partly compiled need the
  // compiler when they are imported outside a build.
  await import('@angular/compiler');
  // By a name that the compiler doesn't follow: the console's own types are checked elsewhere.
  const { appRoutes } = (await import(join(root, 'app/app.routes.ts'))) as { appRoutes: Routes };
  // The first parameter after `reservar` or `servicio` becomes the trip, before the lookup in
  // `OWN_ADDRESSES`; the parameters left over become 1. With trip 42, `/servicio/:id/:tab` would
  // give `/servicio/42/1`. Of four addresses a, b, c, d the order returned is b, d, a, c.
  const all = leaves(appRoutes)
    .map((path) => path.replace(/^\/(reservar|servicio)\/:\w+/, `/$1/${trip}`))
    .map((path) => OWN_ADDRESSES[path] ?? path.replace(/:\w+/g, '1'));
  // Neighbours may stand inside the same page, which would stay where it is.
  return [...all.filter((_, i) => i % 2), ...all.filter((_, i) => !(i % 2))];
}

const leaves = (routes: Routes, parent = ''): string[] =>
  routes
    .filter(({ redirectTo }) => redirectTo === undefined)
    .flatMap(({ path, children }) => {
      // A route with an empty path adds no segment and passes its parent's address on. One with
      // children yields only theirs.
      const address = path ? `${parent}/${path}` : parent;
      return children?.length ? leaves(children, address) : [address];
    });

/** Whoever is signed in is led home from these. */
const LEAD_HOME = ['/home', '/login', '/version-control'];

/**
 * `faults` is a global of the page, so that later calls of `evaluate` can empty and read it.
 * `console.error` still prints after noting its text.
 */
const WATCH = `
  globalThis.faults = [];
  addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) =>
    faults.push(violatedDirective + ' refuses ' + blockedURI));
  // A size that changes once more is told a frame later, which is all that the browser says here.
  addEventListener('error', ({ message }) => message.startsWith('ResizeObserver') || faults.push(message));
  const { error } = console;
  console.error = (...what) => { faults.push(what.map((one) => one?.message ?? String(one)).join(' ')); error(...what); };
`;

/** The page in front, once it shows something. */
const FRONT = `[...document.querySelectorAll('#main-content > .ion-page')]
  .filter((page) => !page.matches('.ion-page-hidden, .ion-page-invisible') && page.textContent.trim())
  .at(-1)`;

it('Every page opens in the real window', { timeout: 600_000 }, async () => {
  const appDir = join(root, 'dist/app');
  const userDataDir = await mkdtemp(join(tmpdir(), 'quendra-routes-'));
  const sandbox = await startSandbox({ port: 0, appDir });
  const desktop = await openDesktop({
    appDir,
    userDataDir,
    environment: await addressesOf(sandbox.url, appDir),
  });
  const [trip] = sandbox.sandbox.store.table('servicios').all();
  const { page } = (desktop.shell as ChromiumShell)['main'];
  // Asks up to 300 times with 100 ms between, so it gives up after at least 30 seconds and reports
  // where the page stands and the first 200 characters it shows.
  const until = async (expression: string, what: string) => {
    for (let tries = 0; tries < 300; tries++) {
      if (await page.evaluate(expression)) return;
      await pause(100);
    }
    assert.fail(
      `${what}: ${await page.evaluate(`location.href + ' ' + document.body.innerText.slice(0, 200)`)}`,
    );
  };
  const type = async (selector: string, text: string) => {
    await until(`!!document.querySelector('${selector}')`, selector);
    // The text is inserted wherever the focus is, so the field must have it first.
    await page.evaluate(`document.querySelector('${selector}').focus()`);
    await page.call('Input.insertText', { text });
  };

  try {
    await page.evaluate(WATCH);
    await type('app-login input[type=email]', 'super@quendra.test');
    await type('app-login input[type=password]', 'Clave123');
    await until(`!document.querySelector('#login-button').disabled`, 'The button to sign in');
    await page.evaluate(`document.querySelector('#login-button').click()`);
    await until(`location.pathname === '/home'`, 'Home');

    for (const [turn, address] of (await addresses(trip.idreg)).entries()) {
      // The faults are emptied before the move, so that what comes up belongs to this address.
      // `pushState` alone tells the router nothing; the `popstate` event makes it read the new
      // address.
      await page.evaluate(`{
        faults.length = 0;
        ${FRONT}.dataset.turn = ${turn};
        history.pushState(null, '', ${JSON.stringify(address)});
        dispatchEvent(new PopStateEvent('popstate'));
      }`);
      const isElsewhere = LEAD_HOME.includes(address) ? `location.pathname === '/home'` : 'false';
      // The old page carries the number of this turn, and a new one doesn't. With turn 3, waiting
      // ends once the page in front has a mark other than 3, or none.
      await until(`${isElsewhere} || (${FRONT} && ${FRONT}.dataset.turn !== '${turn}')`, address);
      // Leaves time for faults that come up shortly after the page shows.
      await pause(300);
      assert.deepEqual(await page.evaluate('faults'), [], address);
    }
  } finally {
    // The window closes first, since it uses both the server and the data folder that are taken
    // away next.
    await desktop.close();
    await sandbox.close();
    await rm(userDataDir, { recursive: true, force: true });
  }
});
