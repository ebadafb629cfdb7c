import { createHash } from 'node:crypto';
import { accessSync, constants } from 'node:fs';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';

/** Where the running window listens for a second start with the same data folder. */
function addressFor(userDataDir: string): string {
  const name = `quendra-${createHash('sha256').update(userDataDir).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const own = process.env['XDG_RUNTIME_DIR'];
  return join(own && isWritable(own) ? own : tmpdir(), `${name}.sock`);
}

/** Whoever became another user still has the former one's folder in the environment. */
function isWritable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** A window that is closing has ended after this time. */
const CLOSED_WITHIN_MS = 10_000;

/**
 * Makes this start the one with the window: `comeToFront` runs whenever the application is started again.
 * Answers nothing when another start has the window already; that one has come to the front.
 */
export async function claimWindow(
  userDataDir: string,
  comeToFront: () => Promise<void>,
): Promise<Server | undefined> {
  const address = addressFor(userDataDir);
  const since = Date.now();
  for (let answer = await callRunningWindow(address); answer; answer = await callRunningWindow(address)) {
    if (answer === 'here') return undefined;
    if (Date.now() - since > CLOSED_WITHIN_MS) throw new Error('The former window does not end.');
    await delay(100);
  }
  // A window that ended without a goodbye leaves its address behind.
  if (process.platform !== 'win32') await rm(address, { force: true });
  const server = createServer((call) => {
    call.on('error', () => undefined);
    comeToFront().then(
      () => call.end('here'),
      () => call.end('closing'),
    );
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(address, resolve));
  return server;
}

/** "here" when the window has come to the front, "closing" when it is on its way out, nothing without one. */
function callRunningWindow(address: string): Promise<string> {
  return new Promise((resolve) => {
    const call = connect(address);
    call.on('data', (answer) => resolve(answer.toString()));
    call.on('end', () => resolve('closing'));
    call.on('error', () => resolve(''));
  });
}
