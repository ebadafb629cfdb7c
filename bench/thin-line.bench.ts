import { chromium } from '@playwright/test';
import { subscribe } from 'node:diagnostics_channel';
import type { Socket } from 'node:net';
import { join } from 'node:path';
import { findBrowser } from '../desktop/browser';
import { goTo, signIn } from '../e2e/harness';
import { startSandbox } from '../sandbox/server';
import { buildClient } from '../scripts/prepare.mjs';
import { median } from './measure';

/** The operator console on a thin line and an old computer, each figure beside the same on good ones. */

const BYTES_PER_S = 1_500_000 / 8;
const DESKS = {
  good: { latency: 0, throughput: -1, timesSlower: 1 },
  thin: { latency: 150, throughput: BYTES_PER_S, timesSlower: 4 },
};
type Desk = keyof typeof DESKS;

const ROUNDS = 3;
const IDLE_S = 45;
const HOUR_S = 3_600;
/** Milliseconds without a new page's code: all of it is there. */
const ALL_THERE_MS = 4_000;

const lines = new Set<Socket>();
subscribe('net.server.socket', (opened) => lines.add((opened as { socket: Socket }).socket));
/** Bytes that the sandbox has put on the line, as they went there. */
const sent = () => [...lines].reduce((sum, { bytesWritten }) => sum + bytesWritten, 0);

buildClient();
const { url, close } = await startSandbox({
  port: 0,
  pace: 1,
  appDir: join(import.meta.dirname, '../dist/app'),
});
const browser = await chromium.launch({
  executablePath: findBrowser(),
  args: ['--no-sandbox', '--disable-gpu'],
});
const page = await browser.newPage({ baseURL: url, viewport: { width: 1920, height: 1080 } });
const session = await page.context().newCDPSession(page);
await session.send('Network.enable');

async function sitAt(desk: Desk): Promise<void> {
  const { latency, throughput, timesSlower } = DESKS[desk];
  await session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency,
    downloadThroughput: throughput,
    uploadThroughput: throughput,
  });
  await session.send('Emulation.setCPUThrottlingRate', { rate: timesSlower });
}

/** Seconds from the address to the first row of each panel, on a page that was opened anew. */
async function openConsole(desk: Desk): Promise<number> {
  await sitAt('good');
  await page.goto('/home');
  await page.locator('app-home .line button').first().waitFor();
  await page.waitForTimeout(1_000);
  await sitAt(desk);
  const start = performance.now();
  await goTo(page, '/call-center');
  const lists = ['app-call-center-sessions', 'app-call-center-servicios', 'app-situacion-flota-list'];
  await Promise.all(lists.map((list) => page.locator(`${list} .list-row`).first().waitFor()));
  return (performance.now() - start) / 1_000;
}

/** Megabytes that come in an hour while nobody touches anything. */
async function idle(desk: Desk): Promise<number> {
  await sitAt(desk);
  const before = sent();
  await page.waitForTimeout(IDLE_S * 1_000);
  return ((sent() - before) * HOUR_S) / IDLE_S / 1e6;
}

function tell(name: string, { good, thin }: Record<Desk, number>, unit: string, atMost: number): void {
  const isBroken = !(thin <= atMost);
  if (isBroken) process.exitCode = 1;
  console.log(
    `${isBroken ? '✗' : '✓'} ${name}: ${thin.toFixed(1)} ${unit} (at most ${atMost}) beside ${good.toFixed(1)} on a good line`,
  );
}

// A desk that has worked with the console before has its code.
let lastCode = performance.now();
page.on('request', (request) => {
  if (request.url().endsWith('.js')) lastCode = performance.now();
});
await signIn(page, 'operador');
await openConsole('good');
while (performance.now() - lastCode < ALL_THERE_MS) await page.waitForTimeout(500);
// What comes once, such as the last code and the first call's sound, is no part of an hour.
await idle('good');
tell('An idle desk in an hour', { good: await idle('good'), thin: await idle('thin') }, 'MB', 3);

const opened: Record<Desk, number[]> = { good: [], thin: [] };
for (let round = 0; round < ROUNDS; round++)
  for (const desk of ['good', 'thin'] as const) opened[desk].push(await openConsole(desk));
tell('First rows of the console', { good: median(opened.good), thin: median(opened.thin) }, 's', 4);

await browser.close();
await close();
process.exit();
