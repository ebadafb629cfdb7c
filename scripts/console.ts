import { spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { parseArgs } from 'node:util';

import { findBrowser, openDesktop } from '../desktop/main.ts';
import { environmentOf } from '../sandbox/http/files.ts';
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
      port: { type: 'string', default: '4300' },
      rows: { type: 'string' },
      drivers: { type: 'string' },
      trips: { type: 'string' },
      pace: { type: 'string', default: '1' },
    },
  });
  const port = numberOf('port', values.port, 65_535);
  const optional = (option: 'rows' | 'drivers' | 'trips', most: number) =>
    values[option] === undefined ? undefined : numberOf(option, values[option], most);
  if (values.dev) await watchClient();
  const sandbox = await startSandbox({
    port,
    appDir,
    rows: optional('rows', 1_000_000),
    drivers: optional('drivers', 100_000),
    trips: optional('trips', 10_000),
    pace: numberOf('pace', values.pace, 1000),
  });
  if (values['no-window']) {
    console.log(`The console is at ${sandbox.url}`);
    return;
  }
  const browser = findBrowser() ?? (installProgram('chromium') ? findBrowser() : undefined);
  if (!browser) {
    const chosen = process.env['QUENDRA_BROWSER'];
    const missing = chosen
      ? `There is no ${chosen}, which QUENDRA_BROWSER names`
      : 'No Chromium, Chrome or Edge was found to open the window with';
    console.log(`${missing}. The console is at ${sandbox.url}`);
    return;
  }
  try {
    const window = await openDesktop({
      appDir,
      environment: await environmentOf(sandbox.url, appDir),
      dev: values.dev,
      browser,
    });
    if (!window.shell) console.log('The console is open already: its window has come to the front.');
    await window.closed;
  } catch (error) {
    console.log(
      `The window could not be opened (${(error as Error).message}). The console is at ${sandbox.url}`,
    );
    return;
  }
  await sandbox.close();
  process.exit(0);
}
