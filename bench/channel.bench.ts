/*
 * Measures the page's longest wait while the sandbox's user rows change under an open list, then
 * checks that the list caught up. changeRows writes straight into the store and keeps the expected
 * map in step, while type presses keys during the same ten seconds under one trace. Afterwards
 * compare sets what readRows finds in the page against expected. The accounts must be open before
 * expected is built, since its keys are the rows that get changed.
 */
import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { openAllAccounts } from './all-accounts';
import { report } from './measure';
import { longestWait } from './longest-wait';

/** Other consoles change a thousand users a second, while this one shows 5,000 of them and somebody types in it. */
const ROWS = 5_000;
const SECONDS = 10;
const PER_SECOND = 1_000;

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
const accounts = await openAllAccounts(page, sandbox);
// Work left over from opening the accounts should not land in the trace, so the page must come to
// rest first.
await page.evaluate(() => new Promise((rested) => requestIdleCallback(rested)));

const expected = new Map(accounts.map(({ idreg, apellidos }) => [idreg, String(apellidos)]));
await page.locator('app-usuarios-list ion-searchbar input').focus();
await browser.startTracing(page, { categories: ['toplevel'] });
await Promise.all([changeRows(), type()]);
const worst = longestWait(await browser.stopTracing());
report({
  name: `A key pressed among ${PER_SECOND} row changes a second in ${ROWS} rows, at the worst moment`,
  yardstick: 'the longest that a person takes for at once',
  atMost: 1,
  worked: worst,
  compared: 100,
});

/**
 * The last changes may still be on their way, so a loss gets up to ten more looks, half a second
 * apart. Doubled rows alone don't prolong the wait.
 */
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
  // Taken once: a removed row keeps its place here and is skipped when its turn comes again, and
  // an added row isn't changed later.
  const keys = [...expected.keys()];
  const start = performance.now();
  for (let change = 0; change < SECONDS * PER_SECOND; change++) {
    // The stride 7919 is prime, so with 5,000 keys each gets a turn before one repeats: change 1
    // takes place 2919, change 2 place 838.
    const idreg = keys[(change * 7919) % keys.length];
    const former = users.get(idreg);
    // Swaps the number at the end instead of appending, so the text doesn't grow: Puig12 becomes
    // Puig345 at change 345.
    const apellidos = `${former?.['apellidos']}`.replace(/\d*$/, String(change));
    if (change % 500 === 250) {
      users.remove(idreg);
      expected.delete(idreg);
    } else if (former) {
      const isNew = change % 500 === 499;
      const row = isNew
        ? users.add({ ...former, idreg: undefined, deleted: null, apellidos })
        : users.change(idreg, { apellidos });
      // An added row is kept under the key that the store gave it, and the row it was copied from
      // stays expected as it was.
      expected.set(row.idreg, apellidos);
    }
    // Due times count from the start, so one late timer doesn't delay the rest: change 2500 is due
    // 2,500 ms in, and a late one goes at once.
    const early = start + (change * 1_000) / PER_SECOND - performance.now();
    // Each change is a message of its own, also when several are due.
    await (early > 1 ? new Promise((go) => setTimeout(go, early)) : Promise.resolve());
  }
}

async function type(): Promise<void> {
  for (const end = Date.now() + SECONDS * 1_000; Date.now() < end;) {
    // An arrow moves the caret and leaves the search text alone, so the list stays unfiltered for
    // compare.
    await page.keyboard.press('ArrowLeft');
    await page.waitForTimeout(100);
  }
}

/** What the list shows in the end, beside what it should. */
async function compare(): Promise<{ lost: number; doubled: number }> {
  const { shown, doubled } = await page.evaluate(readRows);
  const texts = new Map(shown);
  const lost = [...expected].filter(([idreg, apellidos]) => !texts.get(idreg)?.includes(apellidos)).length;
  const gone = [...texts.keys()].filter((idreg) => !expected.has(idreg)).length;
  return { lost: lost + gone, doubled };
}

/** Runs in the page: only the rows near the screen are drawn, so it goes past all of them. */
async function readRows(): Promise<{ shown: [number, string][]; doubled: number }> {
  const content = document.querySelector<HTMLIonContentElement>('app-usuarios-list .page-content')!;
  const area = await content.getScrollElement();
  const shown = new Map<number, string>();
  let doubled = 0;
  // Half a screen at a time, so that neighbouring stops overlap. The height is read again at each
  // stop because it may change as rows are drawn.
  for (let top = 0; top < area.scrollHeight; top += area.clientHeight / 2) {
    area.scrollTop = top;
    await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    const rows = [...document.querySelectorAll('app-usuarios-list .list-row')];
    const ids = rows.map(({ id }) => Number(id.split('_')[1]));
    // The worst single stop counts, not the sum: ids 7, 8, 8 give 3 - 2 = 1.
    doubled = Math.max(doubled, ids.length - new Set(ids).size);
    rows.forEach(({ textContent }, place) => shown.set(ids[place], textContent ?? ''));
  }
  return { shown: [...shown], doubled };
}

function count(name: string, found: number): void {
  if (found) process.exitCode = 1;
  console.log(`${found ? '✗' : '✓'} ${name}: ${found}`);
}
