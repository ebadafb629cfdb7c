/*
 * Runs `ClientFiles` over a temporary tree and compares status, bare media type and body as one
 * string. The tree is built once and shared: `app` is the client being served, `installed` the
 * desk's folder, and `secret.txt` and `app-secret` lie beside them as targets that no path may
 * reach. The table of paths only reads the tree; the last test writes to it step by step, so its
 * order matters.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, before, describe, it } from 'node:test';
import { ClientFiles } from './client-files';
import { readConfiguration } from './configuration';

describe('Client files', () => {
  let folder: string;
  const serve = async (path: string, environment?: object) => {
    const desk = { folder: join(folder, 'installed'), environment };
    const { status, type, body } = await new ClientFiles(join(folder, 'app'), desk).serve(
      `https://client${path}`,
    );
    // The charset is cut off, so `text/html; charset=utf-8` compares as `text/html`.
    return `${status} ${type.split(';')[0]} ${body}`;
  };

  before(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quendra-files-'));
    await mkdir(join(folder, 'app/assets'), { recursive: true });
    // Its name begins like `app`, so a check of the prefix without the separator would take it for
    // a part of the client.
    await mkdir(join(folder, 'app-secret'));
    await writeFile(join(folder, 'secret.txt'), 'secret');
    await writeFile(join(folder, 'app-secret/index.html'), 'secret');
    await writeFile(join(folder, 'app/index.html'), 'entry');
    await writeFile(join(folder, 'app/main.js'), 'code');
    await writeFile(join(folder, 'app/año 1.txt'), 'year');
  });
  after(() => rm(folder, { recursive: true }));

  // An unserved path gets 404 only if its raw, still encoded text ends in a known extension.
  // `/main.js%00` ends in `.js%00` and so gets the entry page, while `/..%2fsecret.txt` ends in
  // `.txt` and gets 404.
  for (const [path, answer] of [
    ['/', '200 text/html entry'],
    ['/main.js?v=2', '200 text/javascript code'],
    ['/a%C3%B1o%201.txt', '200 text/plain year'],
    ['/servicios/detail/new', '200 text/html entry'],
    ['/assets', '200 text/html entry'],
    ['/gone.js', '404 text/plain Not found'],
    ['/..%2fsecret.txt', '404 text/plain Not found'],
    ['/%2e%2e%2fsecret.txt', '404 text/plain Not found'],
    ['/assets/..%2f..%2fapp-secret%2findex.html', '404 text/plain Not found'],
    ['/%2fetc%2fpasswd', '200 text/html entry'],
    ['/main.js%00', '200 text/html entry'],
    ['/%E0%A4%A', '200 text/html entry'],
  ]) {
    it(`answers ${path} with ${answer}`, async () => assert.equal(await serve(path), answer));
  }

  it("serves the installed client's configuration whatever client runs, and names the fault of a broken one", async () => {
    const file = join(folder, 'installed/assets/environment.json');
    const configuration = (environment = {}) => serve('/assets/environment.json', environment);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(join(folder, 'app/assets/environment.json'), '{"api":""}');
    // With the mark that some editors write.
    await writeFile(file, '\uFEFF{"api":"a","ws":{"url":"b","path":"c"}}');
    // The overlay replaces `ws.url` alone; `path` stays, since the objects are merged in depth.
    // The client's own copy, with its empty `api`, plays no part.
    assert.equal(
      await configuration({ ws: { url: 'x' } }),
      '200 application/json {"api":"a","ws":{"url":"x","path":"c"}}',
    );
    await writeFile(file, '{"api":');
    // Without a readable record there is nothing to merge, so the desk's file goes out as it is
    // and `api: 'x'` is not laid over it.
    assert.equal(await configuration({ api: 'x' }), '200 application/json {"api":');
    await assert.rejects(
      readConfiguration(join(folder, 'installed')),
      /^Error: assets\/environment\.json can't be read: Unexpected end of JSON input$/,
    );
    await rm(file);
    // The copy in `app` still exists, but it doesn't stand in for the desk's.
    assert.match(await configuration({ api: 'x' }), /^404/);
  });
});
