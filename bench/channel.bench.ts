import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { report } from './measure';

/** Other consoles change a thousand users a second, while this one shows 5,000 of them and somebody types in it. */
const ROWS = 5_000;
const SECONDS = 10;
const PER_SECOND = 1_000;
/** Microseconds of work that delay nobody. */
const NOTHING = 2_000;

buildClient();
const { url, sandbox, close } = await startSandbox({
  port: 0,
  rows: ROWS,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const users = sandbox.store.table('users');
const browser = await chromium.launch({
  executablePath: findBrowser(),
});
const page = await browser.newPage({ baseURL: url, viewport: { width: 1280, height: 800 } });
page.on('pageerror', (error) => console.error(error));
await signIn(page);
// All of them on the first page.
await page.route('**/api/users?*', (route) =>
  route.continue({
    url: route
      .request()
      .url()
      .replace(/limit=\d+/, `limit=${ROWS}`),
  }),
);
await goTo(page, '/usuarios');
await page.waitForFunction((count) => document.querySelectorAll('.list-row').length >= count, ROWS);
await page.evaluate(() => new Promise((rested) => requestIdleCallback(rested)));

const expected = new Map(users.all().map(({ idreg, apellidos }) => [idreg, String(apellidos)]));
await page.locator('app-usuarios-list ion-searchbar input').focus();
await browser.startTracing(page, { categories: ['toplevel'] });
await Promise.all([changeRows(), type()]);
const worst = longestWait(JSON.parse((await browser.stopTracing()).toString()) as Trace);
report({
  name: `A key pressed among ${PER_SECOND} row changes a second in ${ROWS} rows, at the worst moment`,
  yardstick: 'the longest that a person takes for at once',
  atMost: 1,
  worked: worst,
  compared: 100,
});

let found = await compare();
for (let tries = 0; tries < 10 && found.lost; tries++) {
  await page.waitForTimeout(500);
  found = await compare();
}
count('Changes lost', found.lost);
count('Rows doubled', found.doubled);
await browser.close();
await close();

/** Changes, adds and deletes rows at an even pace, and keeps what must show in the end. */
async function changeRows(): Promise<void> {
  const keys = [...expected.keys()];
  const start = performance.now();
  for (let change = 0; change < SECONDS * PER_SECOND; change++) {
    const idreg = keys[(change * 7919) % keys.length];
    const former = users.get(idreg);
    const apellidos = `${former?.['apellidos']}`.replace(/\d*$/, String(change));
    if (change % 500 === 250) {
      users.remove(idreg);
      expected.delete(idreg);
    } else if (former) {
      const isNew = change % 500 === 499;
      const row = isNew
        ? users.add({ ...former, idreg: undefined, deleted: null, apellidos })
        : users.change(idreg, { apellidos });
      expected.set(row.idreg, apellidos);
    }
    const early = start + (change * 1_000) / PER_SECOND - performance.now();
    // Each change is a message of its own, also when several are due.
    await (early > 1 ? new Promise((go) => setTimeout(go, early)) : Promise.resolve());
  }
}

async function type(): Promise<void> {
  for (const end = Date.now() + SECONDS * 1_000; Date.now() < end;) {
    await page.keyboard.press('ArrowLeft');
    await page.waitForTimeout(100);
  }
}

/** What the list shows in the end, beside what it should. */
async function compare(): Promise<{ lost: number; doubled: number }> {
  const shown = await page
    .locator('app-usuarios-list .list-row')
    .evaluateAll((rows) =>
      rows.map(({ id, textContent }) => [Number(id.split('_')[1]), textContent] as const),
    );
  const texts = new Map(shown);
  const lost = [...expected].filter(([idreg, apellidos]) => !texts.get(idreg)?.includes(apellidos)).length;
  const gone = [...texts.keys()].filter((idreg) => !expected.has(idreg)).length;
  return { lost: lost + gone, doubled: shown.length - texts.size };
}

interface Trace {
  traceEvents: {
    ts: number;
    name: string;
    pid: number;
    tid: number;
    ph: string;
    tdur?: number;
    args: { name?: string };
  }[];
}

/**
 * The longest that a key has to wait, in milliseconds of processor time, which a busy machine doesn't stretch: for
 * the work that is under way, and for that of the next frame.
 */
function longestWait({ traceEvents }: Trace): number {
  const main = traceEvents.filter(({ ph, args }) => ph === 'M' && args.name === 'CrRendererMain');
  const tasks = traceEvents
    .filter(
      ({ name, pid, tid, tdur = 0 }) =>
        name === 'ThreadControllerImpl::RunTask' &&
        tdur > NOTHING &&
        main.some((thread) => thread.pid === pid && thread.tid === tid),
    )
    .sort((a, b) => a.ts - b.ts)
    .map(({ tdur = 0 }) => tdur / 1_000);
  return Math.max(...tasks.map((time, index) => time + (tasks[index + 1] ?? 0)));
}

function count(name: string, found: number): void {
  if (found) process.exitCode = 1;
  console.log(`${found ? '✗' : '✓'} ${name}: ${found}`);
}
