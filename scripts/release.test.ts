import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { it } from 'node:test';
import { Updater } from '../desktop/updater.ts';

const root = join(import.meta.dirname, '..');

it('The key that signs releases never lies in the folder that goes to the desks', () => {
  for (const key of ['release-key.pem', 'docs/old.pem']) {
    const run = () =>
      execFileSync(process.execPath, ['scripts/release.mjs', key], { cwd: root, stdio: 'pipe' });
    // With stderr piped, the child's message becomes part of the thrown error, where this pattern
    // finds it.
    assert.throws(run, /goes to every desk/);
    assert.ok(!existsSync(join(root, key)));
  }
});

it('What the release command makes is taken by a desk, without a configuration of its own', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quendra-release-'));
  const key = join(folder, 'key.pem');
  const release = () =>
    execFileSync(process.execPath, ['scripts/release.mjs', key], { cwd: root, encoding: 'utf8' });
  const [, updateKey] = /"updateKey": "(.+)"/.exec(release())!;
  // No rights for group or others: 0o600 & 0o077 is 0, while 0o644 would leave 0o044.
  assert.equal(statSync(key).mode & 0o077, 0);
  // The next release has the same key.
  assert.ok(release().includes(updateKey));

  // Only the last part of the address counts: .../console/feed.json is read from
  // dist/release/feed.json, without a network.
  const feed = async (address: string) =>
    new Response(readFileSync(join(root, 'dist/release', basename(address))));
  const desk = new Updater(
    join(folder, 'updates'),
    { version: '0', folder: 'installed' },
    feed as typeof fetch,
  );
  const taken = await desk.check({ updateFeed: 'https://updates.test/console/feed.json', updateKey });
  assert.ok(existsSync(join(taken!, 'index.html')));
  assert.ok(!existsSync(join(taken!, 'assets/environment.json')));
  rmSync(folder, { recursive: true });
});
