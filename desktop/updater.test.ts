/*
 * Runs the updater against a made-up feed, with real archives, signatures and a temporary folder
 * on the disk. A release is packed and signed, then offered to a fresh updater, and the tests look
 * at which client is the newest and what remains in the folder. The tests share that folder and
 * build on each other in order: the 1.10 taken by the first one is tried, given up and fetched
 * again by later ones.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, it } from 'node:test';
import { Updater } from './updater';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
const updateKey = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
const updateFeed = 'https://updates.test/feed';

describe('Updates', () => {
  let folder: string;
  let release: object;
  let archive: Buffer;
  // Reads `release` and `archive` when it is called, so the latest `publish` decides what the next
  // check gets. Whatever address isn't the feed's gets the archive.
  const feed = async (address: unknown) =>
    new Response(address === updateFeed ? JSON.stringify(release) : new Uint8Array(archive));
  // Each call stands for a new run of the program: what is on the disk stays, while the count of
  // blank windows kept in memory starts from nothing.
  const updater = () => new Updater(join(folder, 'updates'), { version: '1.6.7', folder: 'installed' }, feed);

  /** Packs the folder "new" and signs it as the platform does, for `version` unless told otherwise. */
  const publish = async (version: string, { signedFor = version, sha256 = '' } = {}) => {
    execFileSync('tar', ['-czf', join(folder, 'new.tgz'), '-C', join(folder, 'new'), '.']);
    archive = await readFile(join(folder, 'new.tgz'));
    // A `sha256` that was passed in stays and is signed as it is, so the signature holds and only
    // the comparison with the archive fails.
    sha256 ||= createHash('sha256').update(archive).digest('hex');
    const signature = sign(null, Buffer.from(`${signedFor} ${sha256}`), privateKey).toString('base64');
    release = { version, url: 'new.tgz', sha256, signature };
  };
  const check = (source = {}) => updater().check({ updateFeed, updateKey, ...source });

  before(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quendra-updates-'));
    await mkdir(join(folder, 'new'));
    await writeFile(join(folder, 'new/index.html'), 'new');
  });
  after(() => rm(folder, { recursive: true }));

  it('take a newer client once', async () => {
    assert.equal((await updater().newest()).folder, 'installed');
    // The installed version itself, an older one, and a text that fails the version pattern before
    // it could become part of a path.
    for (const version of ['1.6.7', '1.6', '../../1.9']) {
      await publish(version);
      assert.equal(await check(), undefined);
    }
    // Newer than 1.6.7 only if the parts are compared as numbers: as text, "1.10" would come
    // first.
    await publish('1.10');
    const found = await check();
    assert.equal(await readFile(join(found!, 'index.html'), 'utf8'), 'new');
    assert.deepEqual(await updater().newest(), { version: '1.10', folder: found });
    assert.equal(await check(), undefined);
  });

  it('refuse whatever is not whole, signed for its version, over https, and free of links', async () => {
    await publish('2', { sha256: 'other' });
    await assert.rejects(check(), /damaged/);
    await publish('2', { signedFor: '1.10' });
    await assert.rejects(check(), /not signed/);
    await publish('2');
    await assert.rejects(check({ updateKey: undefined }), /not signed/);
    await assert.rejects(check({ updateFeed: 'http://updates.test/feed' }), /no https/);
    await symlink('/etc', join(folder, 'new/assets'));
    await publish('2');
    await assert.rejects(check(), /links/);
    await rm(join(folder, 'new/assets'));
    assert.equal((await updater().newest()).version, '1.10');
    // A disk that filled up over it has its room back.
    assert.deepEqual(await readdir(join(folder, 'updates')), ['1.10']);
  });

  it('keep the newest whole client of all that former windows left, and the one before', async () => {
    // 2.0 has no `index.html` and 3.partial is no version, so neither counts as a client. Of the
    // whole ones, 1.10 and 1.9 are the newest two, and 1.8 goes.
    for (const left of ['1.8', '1.9', '2.0', '3.partial']) await mkdir(join(folder, 'updates', left));
    for (const whole of ['1.8', '1.9']) await writeFile(join(folder, `updates/${whole}/index.html`), whole);
    await updater().tidy();
    assert.deepEqual(await readdir(join(folder, 'updates')), ['1.10', '1.9']);
  });

  it('are on trial until they have shown a screen: two windows without one, and the client before is back', async () => {
    const taken = async () => (await updater().newest()).version;
    // A window of a former release left such a mark with every start.
    await writeFile(join(folder, 'updates/1.10.tried'), '');
    // The empty mark counts as one try, below the limit of two; the blank window that follows
    // makes it two.
    assert.equal(await taken(), '1.10');
    const newest = await updater().newest();
    assert.equal(await updater().showedNothing(newest), true);
    assert.equal(await taken(), '1.9');
    await publish('1.10');
    assert.equal(await check(), undefined);

    // Where the back-end wants no other one, it is fetched again, once in each run.
    const run = updater();
    // With `again`, the mark of a former run is passed over, as this run has no blank window of
    // 1.10 yet. Taking it also removes the mark, so the count starts anew: the next blank window
    // is the first, the one after it the second.
    assert.ok(await run.check({ updateFeed, updateKey }, true));
    assert.equal(await run.showedNothing(newest), false);
    assert.equal(await run.showedNothing(newest), true);
    // Now this run itself has seen 1.10 fail, so its mark counts in spite of `again`. A new
    // updater in the next line may fetch it once more.
    assert.equal(await run.check({ updateFeed, updateKey }, true), undefined);
    assert.ok(await updater().check({ updateFeed, updateKey }, true));
    await updater().hasBegun(newest);
    assert.equal(await taken(), '1.10');
  });

  it('that have worked are given up for one run at most', async () => {
    const run = updater();
    const newest = await run.newest();
    // 1.10 has its `.works` mark from the test before, so blank windows are counted in memory only
    // and no `.tried` mark is written.
    await run.showedNothing(newest);
    assert.equal(await run.showedNothing(newest), true);
    assert.equal((await run.newest()).version, '1.9');
    await run.tidy();
    // `tidy` has spared 1.10, although it was given up in that run, so a new run finds it again.
    assert.deepEqual(await updater().newest(), newest);
    // Its files may be what is wrong: they are fetched anew, and it has still worked.
    assert.ok(await run.check({ updateFeed, updateKey }));
    for (let window = 0; window < 2; window++) await run.showedNothing(newest);
    assert.deepEqual(await updater().newest(), newest);
  });

  it('tell a certificate that nobody knows from a feed that is away', async () => {
    const failing = (code: string) => {
      // Fails in the form of Node's `fetch`: a `TypeError` with the code of the network error in
      // its `cause`.
      const get = () => Promise.reject(new TypeError('fetch failed', { cause: { code } }));
      return new Updater(folder, { version: '1', folder }, get).check({ updateFeed, updateKey });
    };
    await assert.rejects(failing('DEPTH_ZERO_SELF_SIGNED_CERT'), { fault: 'stranger' });
    await assert.rejects(failing('ECONNREFUSED'), TypeError);
  });
});
