import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, it } from 'node:test';
import { Updater } from './updater';

describe('Updates', () => {
  let folder: string;
  let server: Server;
  let feed: string;
  let release: object;
  let archive: Buffer;
  const updater = () => new Updater(join(folder, 'updates'), { version: '1.6.7', folder: 'installed' });

  before(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quendra-updates-'));
    await mkdir(join(folder, 'new'));
    await writeFile(join(folder, 'new/index.html'), 'new');
    execFileSync('tar', ['-czf', join(folder, 'new.tgz'), '-C', join(folder, 'new'), '.']);
    archive = await readFile(join(folder, 'new.tgz'));
    server = createServer((request, response) =>
      response.end(request.url === '/feed' ? JSON.stringify(release) : archive),
    );
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    feed = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed`;
  });
  after(async () => {
    server.close();
    server.closeAllConnections();
    await rm(folder, { recursive: true });
  });

  it('take a newer client once, and only a whole one', async () => {
    const sha256 = createHash('sha256').update(archive).digest('hex');
    assert.equal((await updater().newest()).folder, 'installed');
    for (const version of ['1.6.7', '1.6', '../../1.9']) {
      release = { version, url: 'new.tgz', sha256 };
      assert.equal(await updater().check(feed), undefined);
    }
    release = { version: '1.10', url: 'new.tgz', sha256: 'other' };
    await assert.rejects(updater().check(feed), /damaged/);
    release = { version: '1.10', url: 'new.tgz', sha256 };
    const found = await updater().check(feed);
    assert.equal(await readFile(join(found!, 'index.html'), 'utf8'), 'new');
    assert.deepEqual(await updater().newest(), { version: '1.10', folder: found });
    assert.equal(await updater().check(feed), undefined);
  });
});
