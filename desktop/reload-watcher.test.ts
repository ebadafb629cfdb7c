/*
 * Drives the watcher with real files and a quiet time of 400 ms, counting the calls of `reload`.
 * The checks depend on the pauses being shorter or longer than that time.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { it } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { setupReloadWatcher } from './reload-watcher';

it('A burst of changes reloads once when it is over; hidden files never do', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quendra-reload-'));
  await mkdir(join(folder, '.cache'));
  let reloads = 0;
  const stop = setupReloadWatcher(folder, () => reloads++, 400);
  await pause(100);
  for (let change = 0; change < 5; change++) {
    await writeFile(join(folder, `chunk-${change}.js`), 'code');
    await pause(50);
  }
  // The writes come about 50 ms apart and each starts the 400 ms again, so nothing has fired yet;
  // the 800 ms that follow are enough for one reload.
  assert.equal(reloads, 0);
  await pause(800);
  assert.equal(reloads, 1);
  await writeFile(join(folder, '.cache/state'), 'hidden');
  await pause(800);
  assert.equal(reloads, 1);
  stop();
  await rm(folder, { recursive: true });
});
