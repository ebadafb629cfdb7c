/*
 * Tries the preparation script in a throwaway folder that plays the project, with a small package
 * packed on the spot in place of real ones. Each check starts a fresh Node process there and
 * judges it by its output, its exit status and what lies on disk. The folder is shared, so the
 * packages one step installs are the starting point of the next.
 */
import assert from 'node:assert/strict';
import { execFileSync, spawnSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, it } from 'node:test';

describe('What a start needs', () => {
  let folder: string;
  before(() => {
    folder = mkdtempSync(join(tmpdir(), 'quendra-start-'));
    mkdirSync(join(folder, 'scripts'));
    // The script takes its root from its own location, so this copy installs into the temporary
    // folder and leaves the real project alone.
    cpSync(join(import.meta.dirname, 'prepare.mjs'), join(folder, 'scripts/prepare.mjs'));
    write('package.json', { name: 'desk', version: '1.0.0', engines: { node: '>=20.19' } });
  });
  after(() => rmSync(folder, { recursive: true }));

  const write = (file: string, record: object) => writeFileSync(join(folder, file), JSON.stringify(record));
  /** Runs a line that uses what `prepare.mjs` exports, on the machine that `pretend` describes. */
  function start(line: string, pretend = '', node = process.execPath) {
    // What is pretended has to come before the import, because the script reads the platform once,
    // while it loads. A static import would run ahead of it.
    const code = `${pretend}; const prepare = await import('./scripts/prepare.mjs'); ${line}`;
    // No registry answers there.
    const env = { ...process.env, npm_config_registry: 'http://127.0.0.1:1/', npm_config_fetch_retries: '0' };
    const { stdout, stderr, status } = spawnSync(node, ['--input-type=module', '-e', code], {
      cwd: folder,
      env,
    });
    return { said: `${stdout}${stderr}`, status };
  }

  /** Declares a package, packed in a file of its own, as the one that the console wants. */
  function want(version: string) {
    const archive = join(folder, `part-${version}.tgz`);
    mkdirSync(join(folder, 'package'), { recursive: true });
    write('package/package.json', { name: 'part', version });
    execFileSync('tar', ['-czf', archive, 'package'], { cwd: folder });
    const resolved = `file:${archive}`;
    const dependencies = { part: resolved };
    write('package.json', { name: 'desk', version: '1.0.0', engines: { node: '>=20.19' }, dependencies });
    // The lock file has to agree with `package.json`, since `npm ci` refuses to install when the
    // two differ.
    const packages = {
      '': { name: 'desk', version: '1.0.0', dependencies },
      'node_modules/part': { version, resolved },
    };
    write('package-lock.json', {
      name: 'desk',
      version: '1.0.0',
      lockfileVersion: 3,
      requires: true,
      packages,
    });
  }
  const installed = () =>
    (JSON.parse(readFileSync(join(folder, 'node_modules/part/package.json'), 'utf8')) as { version: string })
      .version;

  it('is installed once, replaced by newer packages, and kept when those do not come', () => {
    want('1.0.0');
    assert.match(start('prepare.installPackages()').said, /Installing/);
    // A copy or a checkout makes the list of packages look newer than it is.
    want('1.0.0');
    // Silence proves that nothing was installed: the files were written anew, but version 1.0.0 is
    // still the one wanted.
    assert.equal(start('prepare.installPackages()').said, '');
    want('2.0.0');
    start('prepare.installPackages()');
    assert.equal(installed(), '2.0.0');

    want('3.0.0');
    // The lock file now points to an archive that is gone, so the install fails while 2.0.0 is
    // still in place. That calls for a warning, not an error, hence status 0.
    rmSync(join(folder, 'part-3.0.0.tgz'));
    const { said, status } = start('prepare.installPackages()');
    assert.match(said, /goes on with those that are here/);
    assert.deepEqual([installed(), status, existsSync(join(folder, 'dist/packages'))], ['2.0.0', 0, false]);
  });

  it('is run where the way to Node has a blank in it, on Windows too', () => {
    const programs = join(folder, 'Program Files');
    mkdirSync(programs);
    symlinkSync(process.execPath, join(programs, 'node'));
    const windows = `Object.defineProperty(process, 'platform', { value: 'win32' })`;
    // `argv0` keeps the path as it was called, blank included. Through a shell it would break off
    // after `Program`, and `here` would never be printed.
    const line = `process.exitCode = prepare.run(process.argv0, ['-e', 'console.log("here")']) ? 0 : 1`;
    assert.deepEqual(start(line, windows, join(programs, 'node')), { said: 'here\n', status: 0 });
  });

  it('is a Node that is new enough, and says so in one sentence', () => {
    // The version is compared by numbers, major first: 18 is below 20, so the check throws before
    // it looks at any package.
    const old = `Object.defineProperty(process.versions, 'node', { value: '18.20.4' })`;
    const line = `try { prepare.installPackages() } catch (error) { console.log(error.message) }`;
    assert.equal(start(line, old).said, 'The console needs Node 20.19 or later, and this is 18.20.4.\n');
  });
});
