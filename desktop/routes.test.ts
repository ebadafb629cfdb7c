import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { it } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { environmentOf } from '../sandbox/http/files';
import { startSandbox } from '../sandbox/server';
import { openDesktop } from './main';
import type { ChromiumShell } from './shell/chromium/chromium-shell';

const root = join(import.meta.dirname, '..');

/** How the tables begin a route; those inside another one are reached through it. */
const ROUTE = /^ {2}(?:\{ path: |\{\n {4}path: |page\(\s*)'([^']+)'/gm;

/** Every address of the route tables, each parameter being the first record. */
function addresses(): string[] {
  const tables = readdirSync(join(root, 'app'), { recursive: true, encoding: 'utf8' });
  return tables
    .filter((file) => file.endsWith('.routes.ts') && file !== 'app.routes.ts')
    .flatMap((file) => [...readFileSync(join(root, 'app', file), 'utf8').matchAll(ROUTE)])
    .map(([, path]) => `/${path.replace(/:\w+/g, '1')}`)
    .map((path) => (path === '/permissions' ? `${path}?idRole=17` : path));
}

/** Whoever is signed in doesn't stay on these. */
const LEAD_HOME = ['/login', '/version-control'];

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
    environment: await environmentOf(sandbox.url, appDir),
  });
  const { page } = (desktop.shell as ChromiumShell)['main'];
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

    for (const address of addresses()) {
      await page.evaluate(`{
        faults.length = 0;
        ${FRONT}.dataset.former = 'yes';
        history.pushState(null, '', ${JSON.stringify(address)});
        dispatchEvent(new PopStateEvent('popstate'));
      }`);
      const isElsewhere = LEAD_HOME.includes(address) ? `location.pathname === '/home'` : 'false';
      await until(`${isElsewhere} || (${FRONT} && !${FRONT}.dataset.former)`, address);
      await pause(300);
      assert.deepEqual(await page.evaluate('faults'), [], address);
    }
  } finally {
    await desktop.close();
    await sandbox.close();
    await rm(userDataDir, { recursive: true, force: true });
  }
});
