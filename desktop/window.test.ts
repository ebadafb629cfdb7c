/*
 * Drives the desktop program with a real browser: a small client in a temporary folder is opened
 * in it, and a local server plays the outside world. Tests act through scripts evaluated in the
 * page or through DevTools calls, then check what the page, the server or the disk shows. They
 * share one desktop, which some of them close and open again, and one data folder. Their order
 * matters, since later tests need the client, the window or the files that earlier ones left.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, describe, it } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import packageRecord from '../package.json' with { type: 'json' };
import { type Desktop, findBrowser, openDesktop } from './main';
import { ORIGIN } from './policy';
import { type ChromiumShell, firstPlace } from './shell/chromium/chromium-shell';

/** Opens a session for whoever reads it. */
const TOKEN = 'eyJhbGciOiJIUzI1NiJ9-of-somebody';
/**
 * Gives the entry page a child frame of its own origin, so that tests can tell the rights of the
 * main frame from those of a frame inside it.
 */
const FRAME = `<iframe src="/inner.html"></iframe>`;

/** Waits for something that another process brings about; a page on its way to another one can't be asked. */
async function until<T>(ask: () => T | Promise<T>): Promise<T> {
  let cause: unknown;
  // 600 tries with 50 ms between them make at least 30 seconds. An `ask` that throws counts as
  // "not yet"; its last error becomes the `cause` if time runs out.
  for (let tries = 0; tries < 600; tries++) {
    try {
      const answer = await ask();
      if (answer) return answer;
    } catch (error) {
      cause = error;
    }
    await pause(50);
  }
  throw new Error(`Waited in vain for ${ask}`, { cause });
}

describe('The desktop window', { timeout: 300_000 }, () => {
  let folder: string;
  let outside: Server;
  let outsideAddress: string;
  const visits: string[] = [];
  let desktop: Desktop;

  // Starts in the same folders each time, so a later start finds the data of the one before.
  // `environment` is merged over the address of the test's server, while `options` come last and
  // replace whole entries.
  const open = (environment = {}, options = {}) =>
    openDesktop({
      appDir: join(folder, 'app'),
      userDataDir: join(folder, 'data'),
      browser: join(folder, 'browser'),
      environment: { api: `${outsideAddress}/api`, ...environment },
      ...options,
    });
  const shell = () => desktop.shell as ChromiumShell;
  // Looks up the main window at each call, so it goes on working after a restart or when another
  // window has become the main one. The brackets reach members that TypeScript would refuse after
  // a dot.
  const inPage = <T>(expression: string) => shell()['main'].page.evaluate<T>(expression);
  const boundsOf = (targetId: string) =>
    shell()['pipe'].browser.call<{ windowId: number; bounds: { width: number; height: number } }>(
      'Browser.getWindowForTarget',
      { targetId },
    );
  const pages = async () => {
    const { targetInfos } = await shell()['pipe'].browser.call<{
      targetInfos: { type: string; url: string }[];
    }>('Target.getTargets');
    return targetInfos.filter(({ type }) => type === 'page');
  };
  const plugin = <T>(call: string) => inPage<T>(`desktopPlatform.plugins.OrvalenDesktopShell.${call}`);

  before(async () => {
    folder = await mkdtemp(join(tmpdir(), 'quendra-window-'));
    await mkdir(join(folder, 'app/assets'), { recursive: true });
    await writeFile(join(folder, 'app/index.html'), `<title>Quendra</title><h1>Entry</h1>${FRAME}`);
    await writeFile(join(folder, 'app/inner.html'), '<h1>Inner</h1>');
    // The `api` here must give way to the one passed to `open`, while `env` has to come through;
    // the first test checks both.
    await writeFile(join(folder, 'app/assets/environment.json'), '{"api":"https://real/api","env":"pro"}');
    // Test machines have neither microphone nor camera.
    const browser = `#!/bin/sh\nHOME='${folder}' exec "${findBrowser()}" --use-fake-device-for-media-stream "$@"\n`;
    await writeFile(join(folder, 'browser'), browser, { mode: 0o755 });
    outside = createServer((request, response) => {
      // Notes each path that is asked for, so that a test can show that a request never left the
      // client.
      visits.push(request.url ?? '');
      response.setHeader('Access-Control-Allow-Origin', ORIGIN);
      // Without this, a script of another origin could not read the policy header from the answer.
      response.setHeader('Access-Control-Expose-Headers', '*');
      response.setHeader('Content-Type', 'text/html');
      response.end('<title>Outside</title>');
    });
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve));
    outsideAddress = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
    desktop = await open();
  });

  after(async () => {
    // `desktop` is still undefined when `before` failed on its way; the rest must be cleared away
    // even then.
    await desktop?.close();
    // Connections that the browser keeps alive would hold the server open after `close`.
    outside.closeAllConnections();
    outside.close();
    await rm(folder, { recursive: true, force: true });
  });

  it('serves the client under its own secure origin, routes included', async () => {
    assert.equal(await inPage('location.origin'), ORIGIN);
    assert.equal(await inPage('isSecureContext && history.length === 1'), true);
    // A path without a file of its own gets the entry page, as the client's routes need; a missing
    // script gets a 404 instead of HTML.
    assert.match(await inPage('fetch("/flotas/detail/7").then((r) => r.text())'), /Entry/);
    assert.equal(await inPage('fetch("/missing.js").then((r) => r.status)'), 404);
    assert.deepEqual(await inPage('fetch("/assets/environment.json").then((r) => r.json())'), {
      api: `${outsideAddress}/api`,
      env: 'pro',
      app: { version: packageRecord.version },
    });
  });

  it('puts the policy on every response, whoever gives it', async () => {
    // The second address belongs to the test's server, which sends no policy itself, so a header
    // found there was added on the way.
    for (const address of ['/', `${outsideAddress}/api/login`]) {
      const policy = await inPage<string>(
        `fetch(${JSON.stringify(address)}).then((r) => r.headers.get('content-security-policy'))`,
      );
      assert.match(policy, /^default-src https:\/\/console\.quendra\.invalid 'unsafe-inline'/);
    }
  });

  it('grants the microphone to the main frame, and nothing else to anyone', async () => {
    const states = await inPage(`Promise.all(
      ['microphone', 'camera', 'geolocation', 'notifications', 'clipboard-read'].map((name) =>
        navigator.permissions.query({ name }).then(({ state }) => state)))`);
    assert.deepEqual(states, ['granted', 'denied', 'denied', 'denied', 'denied']);
    const ask = (frame: string, media: object) =>
      inPage(`${frame}.navigator.mediaDevices.getUserMedia(${JSON.stringify(media)}).then(
        () => 'open', ({ name }) => name)`);
    assert.equal(await ask('window', { audio: true }), 'open');
    // One request for both devices is refused as a whole, although the microphone alone was
    // granted a line above.
    assert.equal(await ask('window', { audio: true, video: true }), 'NotAllowedError');
    // This frame has the same origin as the page, so it is refused for being a frame and not for
    // where it comes from.
    assert.equal(await ask('frames[0]', { audio: true }), 'NotAllowedError');
  });

  it('answers the listed methods, and only the main frame', async () => {
    const given = 'Object.keys(desktopPlatform.plugins.OrvalenDesktopShell).sort().join()';
    assert.equal(await inPage('desktopPlatform.name'), 'desktop');
    assert.equal(
      await inPage(given),
      'closeWindow,exitApp,getTextClipboard,getUrl,openWindow,setBadge,showNotification',
    );
    assert.equal(await inPage('typeof frames[0].desktopPlatform'), 'undefined');
    await assert.rejects(plugin('openWindow({ url: "file:///etc/passwd" })'), /Only web pages/);
  });

  it('stays in the client: no foreign page, no foreign window, no mail or telephone program', async () => {
    const foreign = JSON.stringify(`${outsideAddress}/foreign`);
    for (const address of [foreign, '"mailto:a@b.test"', '"tel:112"', '"about:blank"']) {
      // `void` keeps the assigned address from being the result of the script.
      await inPage(`void (location.href = ${address})`);
    }
    assert.equal(await inPage(`open(${foreign})`), null);
    await inPage(`(() => {
      const link = Object.assign(document.createElement('a'), { href: ${foreign}, target: '_blank' });
      document.body.append(link);
      link.click();
      link.remove();
    })()`);
    // Nothing reports a navigation that didn't happen, so one that was wrongly let through gets
    // time to show itself in the address or in `visits`.
    await pause(300);
    assert.equal(await inPage('location.href'), `${ORIGIN}/`);
    assert.ok(!visits.includes('/foreign'));
  });

  it('hands the link of a number to the system, which calls or writes', async () => {
    // Answers true when the click led to a navigation that nobody had prevented, false when one
    // was prevented, and a text when none began within 500 ms. `heard` reads `defaultPrevented`
    // before it prevents the navigation itself; the other way round the answer would always be
    // false.
    const isHandedOver = (address: string) =>
      inPage(`new Promise((resolve) => {
        const done = (answer) => {
          navigation.removeEventListener('navigate', heard);
          resolve(answer);
        };
        const heard = (event) => {
          done(!event.defaultPrevented);
          // The system's own question would take the focus from the tests after this one.
          event.preventDefault();
        };
        navigation.addEventListener('navigate', heard);
        const link = Object.assign(document.createElement('a'), { href: '${address}' });
        document.body.append(link);
        link.click();
        link.remove();
        setTimeout(() => done('not even tried'), 500);
      })`);
    assert.equal(await isHandedOver('tel:600111222'), true);
    assert.equal(await isHandedOver('sms:600111222'), true);
    assert.equal(await isHandedOver('mailto:a@b.test'), 'not even tried');
    assert.equal(await inPage('location.href'), `${ORIGIN}/`);
  });

  it('opens an outside page in a second window and tells where it is', async () => {
    assert.deepEqual(await plugin('getUrl()'), { url: '', isClosed: true });
    const pay = `${outsideAddress}/pay?token=${TOKEN}`;
    const asked = `openWindow({ url: '${pay}', optionsWindow: { width: 700, height: 500 } })`;
    // The comma starts `openWindow` without waiting for it and asks `getUrl` in the same script:
    // the window has to count as open while it is still being made.
    assert.equal(
      await inPage(
        `(${`desktopPlatform.plugins.OrvalenDesktopShell.${asked}`}, desktopPlatform.plugins.OrvalenDesktopShell.getUrl().then((w) => w.isClosed))`,
      ),
      false,
    );
    await until(async () => (await plugin<{ url: string }>('getUrl()')).url === pay);
    // The keys of this map are target ids, which is what `boundsOf` takes.
    const [id] = shell()['outside'].keys();
    // The console's, and this one: the one that it was opened from has gone.
    await until(async () => (await pages()).length === 2);
    const { bounds } = await boundsOf(id);
    // Above the page stands a line with its address.
    assert.ok(bounds.width === 700 && bounds.height >= 500 && bounds.height < 560);
    await plugin('closeWindow()');
    assert.deepEqual(await plugin('getUrl()'), { url: '', isClosed: true });
  });

  it('reads the clipboard and shows the badge', async () => {
    await shell().focus();
    // Only a page that has the focus may copy, and a busy machine gives it late.
    await until(() =>
      inPage(`(() => {
        const field = document.body.appendChild(document.createElement('textarea'));
        field.value = 'C/ Major, 1';
        field.select();
        const isCopied = document.hasFocus() && document.execCommand('copy');
        field.remove();
        return isCopied;
      })()`),
    );
    await until(async () => (await plugin('getTextClipboard()')) === 'C/ Major, 1');
    // The page's title shows the count as a prefix, and 0 must bring back the bare title.
    await plugin('setBadge({ value: 3 })');
    assert.equal(await inPage('document.title'), '(3) Quendra');
    await plugin('setBadge({ value: 0 })');
    assert.equal(await inPage('document.title'), 'Quendra');
  });

  it('saves every document, also several in a row', async () => {
    const names = ['a.pdf', 'b.pdf', 'c.pdf'];
    // The three clicks come from one script with no pause between them, as a browser may hold back
    // downloads that follow each other without a gesture of the user.
    await inPage(`${JSON.stringify(names)}.forEach((download) => {
      const href = URL.createObjectURL(new Blob(['text']));
      Object.assign(document.createElement('a'), { href, download }).click();
    })`);
    // The folder appears only with the first download, so until then the list is empty. A file
    // that still has a temporary name keeps the comparison below from matching.
    const saved = () => readdir(join(folder, 'Downloads')).catch(() => []);
    await until(async () => names.join() === (await saved()).sort().join());
  });

  it('comes to the front on a second start, and remembers its place for the next one', async () => {
    // Asks for the current main window each time, so after the restart it describes the new one.
    const window = () => boundsOf(shell()['main'].id);
    const { windowId, bounds } = await window();
    const room = await inPage<{ width: number; height: number }>(
      '({ width: screen.availWidth, height: screen.availHeight })',
    );
    const { width, height } = firstPlace(room);
    assert.deepEqual([bounds.width, bounds.height], [width, height]);
    // On a screen with 1366 x 728 to spare, the width of 1000 fits and the height of 800 is cut to
    // 728. The rest is halved: (1366 - 1000) / 2 = 183 to the left, and 0 above.
    assert.deepEqual(firstPlace({ width: 1366, height: 728 }), {
      width: 1000,
      height: 728,
      left: 183,
      top: 0,
    });
    // Differs from the first place in all four values, so finding it after the restart shows that
    // it was remembered.
    const place = { left: 30, top: 20, width: 900, height: 640 };
    await shell()['pipe'].browser.call('Browser.setWindowBounds', { windowId, bounds: place });

    // The data folder is in use by the first one, so this start gets no shell of its own and its
    // `closed` settles at once or soon after.
    const second = await open();
    assert.equal(second.shell, undefined);
    await second.closed;

    // Started again while it is still closing, it must not take the old window for an open one.
    await plugin('exitApp()').catch(() => undefined);
    desktop = await open();
    assert.deepEqual((await window()).bounds, { ...place, windowState: 'normal' });
  });

  it('leads its own cross through the question of the client, and stays when the user does', async () => {
    // The listener for `beforeunload` objects to leaving. `mayLeave` adds one to `asked` and
    // negates the sum, so it answers false each time and the count tells how often the question
    // was put: once for the cross, once more for the reload.
    await inPage(`{
      globalThis.asked = 0;
      addEventListener('beforeunload', (event) => event.preventDefault());
      globalThis.mayLeave = async () => !(globalThis.asked += 1);
    }`);
    // As the cross of the window does: the page's wishes are heard.
    await shell()
      ['main'].page.call('Page.close')
      .catch(() => undefined);
    await until(() => inPage('globalThis.asked === 1'));
    await shell()['main'].page.call('Page.reload');
    await until(() => inPage('globalThis.asked === 2'));
    assert.equal(await shell().mayLeave(), false);
  });

  it('goes on in its second window when the first one is closed', async () => {
    // An address of the client's own origin may open a window, unlike the foreign ones above, and
    // it counts as a further client.
    await inPage('void open("/second")');
    await until(() => shell()['clients'].size === 2);
    await shell()['pipe'].browser.call('Target.closeTarget', { targetId: shell()['main'].id });
    await until(() => shell()['clients'].size === 1);
    // `inPage` speaks to the main window, so this holds only when the second window has taken that
    // role and has its bridge.
    await until(() => inPage('location.pathname === "/second" && !!globalThis.desktopPlatform'));
  });

  it('brings a newer client with its restart, and never under an open page', async ({ mock }) => {
    const { publicKey, privateKey } = generateKeyPairSync('ed25519');
    const updateKey = publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
    const updateFeed = 'https://updates.test/feed';
    await mkdir(join(folder, 'new'));
    // Its language is known with its first screen.
    const begin = `document.documentElement.lang = 'en'; desktopPlatform.plugins.ClientStart.begun()`;
    const begins = `<script>setTimeout(() => { ${begin} }, 200)</script>`;
    await writeFile(join(folder, 'new/index.html'), `<html lang="es">${begins}<h1>Newer</h1>`);
    const archive = execFileSync('tar', ['-cf', '-', '-C', join(folder, 'new'), '.']);
    const sha256 = createHash('sha256').update(archive).digest('hex');
    const signature = sign(null, Buffer.from(`99 ${sha256}`), privateKey).toString('base64');
    const release = JSON.stringify({ version: '99', url: 'new.tar', sha256, signature });
    // Must stand before the program is opened again: an updater takes the global `fetch` as its
    // default when it is constructed. The mock ends with this test.
    mock.method(globalThis, 'fetch', async (address: string) =>
      address === updateFeed ? new Response(release) : new Response(new Uint8Array(archive)),
    );

    const openAgain = async () => {
      await desktop.close();
      await desktop.closed;
      desktop = await open({ updateFeed, updateKey });
    };
    await openAgain();
    // Somebody is typing when the message comes, and goes on.
    await inPage(`document.body.appendChild(document.createElement('input')).focus()`);
    await until(() => inPage(`!!document.querySelector('[popover]')`));
    // The text goes to whatever has the focus, so finding it in the field shows that the message
    // has not taken the focus away.
    await shell()['main'].page.call('Input.insertText', { text: 'Major 1' });
    assert.equal(await inPage(`document.querySelector('input').value`), 'Major 1');
    // The update is ready by now, yet the open page must still be served from the files of the
    // client that it began with.
    assert.match(await inPage('fetch("/").then((r) => r.text())'), /Entry/);
    const press = (button: string) =>
      inPage(`document.querySelector('[popover]').shadowRoot.querySelector('${button}').click()`);
    // Put aside, the message shrinks to its mark, which is narrower than 40 pixels. The second
    // button puts it aside, the mark brings it back, and `.ok` restarts into the new client.
    const isAside = () => inPage(`document.querySelector('[popover]').offsetWidth < 40`);
    await press('div button');
    assert.equal(await isAside(), true);
    await press('.mark');
    assert.equal(await isAside(), false);
    await press('.ok');
    await until(() => inPage('document.body.textContent === "Newer"'));
    // This mark is written once the page has reported its first screen; the next test relies on it
    // to fall back on version 99.
    await until(async () => (await readdir(join(folder, 'data/updates'))).includes('99.works'));
  });

  it('gives up a newer client that shows nothing, by itself, and says so', async () => {
    await desktop.close();
    await desktop.closed;
    // Put straight into the updates folder, without a feed: a version above 99 with an
    // `index.html` and no mark is taken as the newest, on trial.
    const broken = join(folder, 'data/updates/100');
    await mkdir(broken);
    // Its first window stays white, the second one says by itself, and at once, that it has nothing to show.
    const fail = `if (localStorage.white) desktopPlatform.plugins.ClientStart.failed(); localStorage.white = 1`;
    await writeFile(join(broken, 'index.html'), `<script>${fail}</script>`);
    // Shortens the wait for a first screen to two seconds, as the first window never reports one.
    desktop = await open({}, { beginsWithinMs: 2000 });
    const told =
      '[...document.querySelectorAll("[popover]")].map((one) => one.shadowRoot.textContent).join()';
    await until(async () => (await inPage<string>(told)).includes('Version 100 could not be opened'));
    assert.equal(await inPage('document.body.firstChild.textContent'), 'Newer');
  });

  it('leaves nothing on the disk of what an outside page was opened with', async () => {
    // Nothing may be read before the browser has ended, as it can still write to its files until
    // then. The token was in the address of the payment window opened earlier; without that test
    // this one would prove nothing.
    await desktop.close();
    await desktop.closed;
    const files = await readdir(join(folder, 'data'), { recursive: true, withFileTypes: true });
    for (const file of files.filter((one) => one.isFile())) {
      const path = join(file.parentPath, file.name);
      assert.ok(!(await readFile(path)).includes(TOKEN), path);
    }
  });
});

it('A browser that can not start ends in a sentence, and leaves the way free for the next try', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quendra-none-'));
  // The first program starts and ends at once with a failure, the second doesn't exist. Both tries
  // use the same folder, so the second one also shows that the first left nothing there to block
  // it.
  for (const browser of ['/bin/false', '/nowhere/chromium']) {
    const options = { appDir: folder, userDataDir: folder, browser };
    await assert.rejects(openDesktop(options), /opens no window/);
  }
  await rm(folder, { recursive: true });
});
