/*
 * Measures the interactions screen in two parts: letters typed in the search while 50 calls keep
 * changing, then a conversation opened from the list. The calls are queued through tellCallStep,
 * and a timer in this process goes on telling steps of them while the letters are traced. The
 * timer stops before the openings, so that these are timed without the stream of events.
 */
import { chromium } from '@playwright/test';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { type CallPlace, tellCallStep } from '../sandbox/conversations/calls';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { longestWait } from './longest-wait';
import { median, report } from './measure';

/** Calls that go on in the list, each with its own clock, and what the exchanges tell of them in a second. */
const CALLS = 50;
const STEPS = 20;
const ROUNDS = 8;

buildClient();
const { sandbox, url, close } = await startSandbox({
  port: 0,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({ executablePath: findBrowser(), args: ['--no-sandbox'] });
const context = await browser.newContext({ baseURL: url, viewport: { width: 1600, height: 1000 } });
const page = await context.newPage();
await signIn(page, 'operador');
await goTo(page, '/interactions');
const rows = page.locator('app-interaction-sessions .list-row');
await rows.first().waitFor();

/**
 * Calls differ in linkedId and callerNumber and share the rest: call 7 is bench-7 from 655000007.
 */
const callOf = (index: number): CallPlace => ({
  gatewayKey: 'pasarela',
  clusterId: 'costa',
  serverId: 'centralita-1',
  linkedId: `bench-${index}`,
  idFlota: 1,
  idCallCenter: 1,
  callerNumber: String(655_000_000 + index),
});
const calls = Array.from({ length: CALLS }, (_, index) => callOf(index));
const queue = { number: '5001', name: 'Centre' };
for (const call of calls) tellCallStep(sandbox, call, { type: 'callQueued', queue });
await page.waitForTimeout(1500);

let told = 0;
const talk = setInterval(() => {
  // Steps of 7 over 50 calls go 0, 7, 14 and so on, and reach all of them in 50 events, two and a
  // half seconds.
  const call = calls[(told * 7) % CALLS];
  const member = { memberKey: 'm1', memberName: 'Anna-Puig', waitSeconds: told };
  // An even number tells agentConnected and an odd one agentOfferStarted. It goes up here, after
  // the call and its waitSeconds have used the old value.
  tellCallStep(sandbox, call, {
    type: told++ % 2 ? 'agentOfferStarted' : 'agentConnected',
    queue,
    ...member,
  });
}, 1000 / STEPS);
await page.locator('app-interaction-sessions ion-searchbar input').click();
const waits: number[] = [];
// Types pala and takes it away again, so the search is empty when the openings begin.
for (const key of ['p', 'a', 'l', 'a', 'Backspace', 'Backspace', 'Backspace', 'Backspace']) {
  // A trace for each key gives a longest wait for each, and one slow moment can't decide the
  // median.
  await browser.startTracing(page, { categories: ['toplevel', '__metadata'] });
  await page.keyboard.press(key);
  // About 18 events arrive in this time, so the trace shows the key among live changes.
  await page.waitForTimeout(900);
  waits.push(longestWait(await browser.stopTracing()));
}
clearInterval(talk);
report({
  name: `A letter typed beside ${CALLS} live calls with ${STEPS} events a second, the longest wait`,
  yardstick: 'two frames',
  atMost: 1,
  worked: median(waits),
  compared: 30,
});

const openings: number[] = [];
// Round -1 warms up and isn't kept.
for (let round = -1; round < ROUNDS; round++) {
  const time = await page.evaluate(async () => {
    const start = performance.now();
    document.querySelector<HTMLElement>('app-interaction-sessions .list-row')!.click();
    while (!document.querySelector('app-interaction-messages .msg')) await new Promise(requestAnimationFrame);
    await new Promise(requestAnimationFrame);
    return performance.now() - start;
  });
  if (round >= 0) openings.push(time);
  await page.goBack();
  // Old messages still in the page would satisfy the next round's wait before its own conversation
  // is there.
  await page.waitForSelector('app-interaction-messages', { state: 'detached' });
  await page.waitForTimeout(300);
}
report({
  name: 'A conversation opened from the list, until its words show',
  yardstick: 'what feels immediate',
  atMost: 1,
  // The best, which a busy machine stretches least.
  worked: Math.min(...openings),
  compared: 150,
});

await browser.close();
await close();
process.exit();
