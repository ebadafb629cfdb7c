import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Where the running window listens for a second start with the same data folder. */
function addressFor(userDataDir: string): string {
  const name = `quendra-${createHash('sha256').update(userDataDir).digest('hex').slice(0, 16)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return join(process.env['XDG_RUNTIME_DIR'] ?? tmpdir(), `${name}.sock`);
}

/**
 * Makes this start the one with the window: `comeToFront` runs whenever the application is started again.
 * Answers nothing when another start has the window already; that one has come to the front.
 */
export async function claimWindow(
  userDataDir: string,
  comeToFront: () => Promise<void>,
): Promise<Server | undefined> {
  const address = addressFor(userDataDir);
  if (await callRunningWindow(address)) return undefined;
  // A window that ended without a goodbye leaves its address behind.
  if (process.platform !== 'win32') await rm(address, { force: true });
  const server = createServer((call) => {
    call.on('error', () => undefined);
    comeToFront()
      .catch((error: unknown) => console.error(error))
      .finally(() => call.end('here'));
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(address, resolve));
  return server;
}

function callRunningWindow(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const call = connect(address);
    call.on('data', () => call.end());
    call.on('end', () => resolve(true));
    call.on('error', () => resolve(false));
  });
}
