/*
 * Writes credentials through one `CredentialVault` and reads them through another on the same two
 * files, which stands for a restart. Both tests share the folder, so the second damages the file
 * that the first has left.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, it } from 'node:test';
import { CredentialVault } from './bridge/credential-vault';
import { systemKeyKeeper } from './bridge/key-keeper';

describe('Protected credentials', () => {
  let folder: string;
  // A system without protected storage.
  const open = () =>
    new CredentialVault(join(folder, 'texts'), systemKeyKeeper(join(folder, 'key'), 'freebsd'));
  before(async () => (folder = await mkdtemp(join(tmpdir(), 'quendra-vault-'))));
  after(() => rm(folder, { recursive: true }));

  it('survive a restart, unreadable in the file and to others', async () => {
    const vault = open();
    // The three writes start without waiting for one another, and none may overwrite what another
    // has stored.
    await Promise.all([vault.write('a', 'Clave123'), vault.write('b', 'two'), vault.write('c', 'three')]);
    await vault.erase('b');
    const later = open();
    assert.deepEqual(await Promise.all(['a', 'b', 'c'].map((name) => later.read(name))), [
      'Clave123',
      undefined,
      'three',
    ]);
    assert.ok(!(await readFile(join(folder, 'texts'))).includes('Clave123'));
    // The mask keeps the bits of group and others: 0o600 gives 0, while 0o644 would give 0o044 and
    // fail.
    for (const file of ['texts', 'key']) assert.equal((await stat(join(folder, file))).mode & 0o077, 0);
  });

  it('are gone with a damaged file, which takes new ones', async () => {
    await writeFile(join(folder, 'texts'), 'damaged beyond any repair, but long enough');
    assert.equal(await open().read('a'), undefined);
    await open().write('a', 'again');
    // Another new vault reads here, so the text must have reached the file.
    assert.equal(await open().read('a'), 'again');
  });
});
