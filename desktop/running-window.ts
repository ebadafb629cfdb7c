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

/** Asks a window that runs already to come to the front; answers whether there was one. */
export function callRunningWindow(userDataDir: string): Promise<boolean> {
  return new Promise((resolve) => {
    const call = connect(addressFor(userDataDir));
    call.on('data', () => call.end());
    call.on('end', () => resolve(true));
    call.on('error', () => resolve(false));
  });
}

/** Comes to the front whenever the application is started again. */
export async function answerSecondStart(
  userDataDir: string,
  comeToFront: () => Promise<void>,
): Promise<Server> {
  const address = addressFor(userDataDir);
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
