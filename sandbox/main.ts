/*
 * Starts the sandbox from the command line: options are read as text, turned into numbers or a
 * span of delay, and passed to `startSandbox`, whose address is then printed.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { spanOf, USUAL_DELAY } from './http/delay.ts';
import { TOWN } from './sandbox.ts';
import { startSandbox } from './server.ts';

// The sample fleet's town, wherever this machine is.
process.env['TZ'] ??= 'Europe/Madrid';

/**
 * An option that isn't listed here makes `parseArgs` throw, so a mistyped name stops the start.
 */
const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '4300' },
    rows: { type: 'string', default: String(TOWN.rows) },
    drivers: { type: 'string', default: String(TOWN.drivers) },
    trips: { type: 'string' },
    pace: { type: 'string', default: '1' },
    delay: { type: 'string', default: USUAL_DELAY.join('-') },
    'other-hand': { type: 'boolean', default: false },
    host: { type: 'string', default: '127.0.0.1' },
    app: { type: 'string' },
  },
});

/**
 * Looked for from this file's folder, so the working directory doesn't matter. `--app` goes before
 * it, and without either `appDir` stays undefined.
 */
const built = join(import.meta.dirname, '../dist/app');
const appDir = values.app ?? (existsSync(built) ? built : undefined);
const { url } = await startSandbox({
  port: Number(values.port),
  rows: Number(values.rows),
  drivers: Number(values.drivers),
  ...(values.trips && { trips: Number(values.trips) }),
  pace: Number(values.pace),
  delay: spanOf(values.delay),
  otherHand: values['other-hand'],
  host: values.host,
  strict: true,
  appDir,
});
console.log(`Sandbox: ${url} (API ${url}/api${appDir ? ', with the built client' : ''})`);
