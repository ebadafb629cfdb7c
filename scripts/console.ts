import { spawn } from 'node:child_process';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { parseArgs } from 'node:util';

import { defaultUserDataDir } from '../desktop/browser.ts';
import { readConfiguration } from '../desktop/configuration.ts';
import { findBrowser, openDesktop } from '../desktop/main.ts';
import { addressesOf } from '../sandbox/http/files.ts';
import { spanOf, USUAL_DELAY } from '../sandbox/http/delay.ts';
import { TOWN } from '../sandbox/sandbox.ts';
import { startSandbox } from '../sandbox/server.ts';
import { installProgram, root, Unprepared } from './prepare.mjs';

// The sample fleet's town, wherever this machine is.
process.env['TZ'] ??= 'Europe/Madrid';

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

/** The sandbox in a process of its own, which begins anew, with its sample data, whenever its code changes. */
function watchSandbox(
  port: number,
  options: Record<string, number | string | boolean | undefined>,
): Promise<string> {
  const given = Object.entries(options).flatMap(([name, value]) =>
    value === undefined || value === false
      ? []
      : value === true
        ? [`--${name}`]
        : [`--${name}`, String(value)],
  );
  const watch = ['watch', '--clear-screen=false', '--include', 'sandbox/**/*.ts', 'sandbox/main.ts'];
  const program = ['node_modules/tsx/dist/cli.mjs', ...watch, '--port', String(port), ...given];
  const sandbox = spawn(process.execPath, program, { cwd: root, stdio: ['inherit', 'pipe', 'inherit'] });
  process.on('exit', () => sandbox.kill());
  return new Promise((resolve) =>
    sandbox.stdout.on('data', (said: Buffer) => {
      process.stdout.write(said);
      // A port that is taken is another one.
      const [url] = /http:[^ ]+/.exec(String(said)) ?? [];
      if (url) resolve(url);
    }),
  );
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
      delay: { type: 'string', default: USUAL_DELAY.join('-') },
      'other-hand': { type: 'boolean', default: false },
    },
  });
  const port = numberOf('port', values.port ?? '4300', 65_535);
  const optional = (option: 'rows' | 'drivers' | 'trips', most: number) =>
    values[option] === undefined ? undefined : numberOf(option, values[option], most);
  if (values.dev) await watchClient();
  // Whatever only the sandbox understands asks for it.
  const { sandbox: wanted, port: place, rows, drivers, trips, 'other-hand': otherHand } = values;
  const asksForSandbox = wanted || values['no-window'] || place || rows || drivers || trips || otherHand;
  let backend: string | undefined;
  try {
    backend = (await readConfiguration(appDir)).api;
  } catch (error) {
    const { message } = error as Error;
    if (asksForSandbox) throw new Unprepared(message);
    console.error(message);
    // Whoever sees no terminal reads it in the window.
    return openWindow(values.dev);
  }
  if (!asksForSandbox && backend) return openWindow(values.dev);
  if (backend) console.log(`On sample data, not on ${backend}`);

  const delay = spanOf(values.delay);
  if (!delay) throw new Unprepared(`--delay takes milliseconds, as 200 or 20-150, not "${values.delay}".`);
  const options = {
    rows: optional('rows', 1_000_000) ?? TOWN.rows,
    drivers: optional('drivers', 100_000) ?? TOWN.drivers,
    trips: optional('trips', 10_000),
    pace: numberOf('pace', values.pace, 1000),
  };
  const url = values.dev
    ? await watchSandbox(port, { ...options, delay: delay.join('-'), 'other-hand': otherHand })
    : (await startSandbox({ port, appDir, strict: true, delay, otherHand, ...options })).url;
  const address = ` The console is at ${url}`;
  if (values['no-window']) {
    console.log(address.trim());
    return;
  }
  const environment = await addressesOf(url, appDir);
  await openWindow(values.dev, { environment, instead: address });
}

/** A window that doesn't work on the back-end that is configured. */
interface SampleWindow {
  environment: object;
  /** Where else the console is. */
  instead: string;
}

/** Ends the program with the window. Where none opens, it says why. */
async function openWindow(dev: boolean, sample?: SampleWindow): Promise<void> {
  const { environment, instead = '' } = sample ?? {};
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
    // With a profile of their own, sample data leave the session on the back-end as it is.
    const userDataDir = sample && `${defaultUserDataDir(browser)}-sample`;
    const window = await openDesktop({ appDir, environment, dev, browser, userDataDir });
    if (!window.shell) console.log('The console is open already: its window has come to the front.');
    await window.closed;
  } catch (error) {
    console.log(`The window could not be opened (${(error as Error).message}).${instead}`);
    return;
  }
  process.exit(0);
}
