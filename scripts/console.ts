import { spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { parseArgs } from 'node:util';

import { ClientFiles } from '../desktop/client-files.ts';
import { findBrowser, openDesktop } from '../desktop/main.ts';
import { addressesOf } from '../sandbox/http/files.ts';
import { startSandbox } from '../sandbox/server.ts';
import { installProgram, root, Unprepared } from './prepare.mjs';

const appDir = join(root, 'dist', 'app');

/** Rebuilds on every change; the window, or the page's own tab, shows it after a reload. */
async function watchClient(): Promise<void> {
  // What is built here is not what users get: the next ordinary start builds anew.
  rmSync(join(root, 'dist', 'built'), { force: true });
  await import('./maps-library.mjs');
  const builder = spawn(
    process.execPath,
    ['node_modules/@angular/cli/bin/ng.js', 'build', '--watch', '--configuration=development'],
    { cwd: root, stdio: 'inherit' },
  );
  process.on('exit', () => builder.kill());
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.once(signal, () => process.exit(1));
  while (!existsSync(join(appDir, 'index.html'))) await delay(200);
}

function numberOf(option: string, text: string, most: number): number {
  const number = Number(text);
  if (Number.isInteger(number) && number >= 0 && number <= most) return number;
  throw new Unprepared(`--${option} takes a number up to ${most}, not "${text}".`);
}

export async function openConsole(args: string[]): Promise<void> {
  const { values } = parseArgs({
    args,
    options: {
      dev: { type: 'boolean', default: false },
      'no-window': { type: 'boolean', default: false },
      port: { type: 'string' },
      rows: { type: 'string' },
      sandbox: { type: 'boolean', default: false },
      drivers: { type: 'string' },
      trips: { type: 'string' },
      pace: { type: 'string', default: '1' },
    },
  });
  const port = numberOf('port', values.port ?? '4300', 65_535);
  const optional = (option: 'rows' | 'drivers' | 'trips', most: number) =>
    values[option] === undefined ? undefined : numberOf(option, values[option], most);
  if (values.dev) await watchClient();
  // Whatever only the sandbox understands asks for it.
  const { sandbox: wanted, port: place, rows, drivers, trips } = values;
  const asksForSandbox = wanted || values['no-window'] || place || rows || drivers || trips;
  if (!asksForSandbox && (await new ClientFiles(appDir).configuration()).api) return openWindow(values.dev);

  const sandbox = await startSandbox({
    port,
    appDir,
    strict: true,
    rows: optional('rows', 1_000_000),
    drivers: optional('drivers', 100_000),
    trips: optional('trips', 10_000),
    pace: numberOf('pace', values.pace, 1000),
  });
  const address = ` The console is at ${sandbox.url}`;
  if (values['no-window']) {
    console.log(address.trim());
    return;
  }
  await openWindow(values.dev, await addressesOf(sandbox.url, appDir), address, () => sandbox.close());
}

/** Ends the program with the window. Where none opens, it says why, and `instead` where else the console is. */
async function openWindow(
  dev: boolean,
  environment?: object,
  instead = '',
  afterwards?: () => Promise<void>,
): Promise<void> {
  const browser = findBrowser() ?? (installProgram('chromium') ? findBrowser() : undefined);
  if (!browser) {
    const chosen = process.env['QUENDRA_BROWSER'];
    const missing = chosen
      ? `There is no ${chosen}, which QUENDRA_BROWSER names`
      : 'No Chromium, Chrome or Edge was found to open the window with';
    console.log(`${missing}.${instead}`);
    return;
  }
  try {
    const window = await openDesktop({ appDir, environment, dev, browser });
    if (!window.shell) console.log('The console is open already: its window has come to the front.');
    await window.closed;
  } catch (error) {
    console.log(`The window could not be opened (${(error as Error).message}).${instead}`);
    return;
  }
  await afterwards?.();
  process.exit(0);
}
