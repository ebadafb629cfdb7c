import { join, resolve } from 'node:path';
import packageRecord from '../package.json' with { type: 'json' };
import { CredentialVault } from './bridge/credential-vault';
import { systemKeyKeeper } from './bridge/key-keeper';
import { OrvalenDesktopShell } from './bridge/orvalen-desktop-shell';
import { PluginHost } from './bridge/plugin-host';
import { defaultUserDataDir, findBrowser } from './browser';
import { ClientFiles } from './client-files';
import { contentPolicy, ORIGIN } from './policy';
import { watchForReload } from './reload-watcher';
import { answerSecondStart, callRunningWindow } from './running-window';
import { openChromium } from './shell/chromium/chromium-shell';
import type { Shell } from './shell/shell';
import { Updater } from './updater';

export { findBrowser } from './browser';

export interface DesktopOptions {
  /** Folder of the built client. */
  appDir: string;
  /** Laid over the client's `environment.json`. */
  environment?: object;
  /** Reload on change, with the developer tools open. */
  dev?: boolean;
  userDataDir?: string;
  browser?: string;
}

export interface Desktop {
  /** Settles when the window is gone. */
  closed: Promise<void>;
  close(): Promise<void>;
  /** Nothing when a window with the same data ran already: it has come to the front instead. */
  shell?: Shell;
}

const UPDATE_PERIOD = 600_000;

/** Opens the console's window; fails with a sentence where none can be opened. */
export async function openDesktop(options: DesktopOptions): Promise<Desktop> {
  const { environment, dev = false, browser = findBrowser() } = options;
  if (!browser) throw new Error('The window needs Chromium, Chrome or Edge, and none was found.');
  const userDataDir = resolve(options.userDataDir ?? defaultUserDataDir(browser));
  if (await callRunningWindow(userDataDir)) return { closed: Promise.resolve(), close: async () => {} };

  const { version } = packageRecord;
  const installed = { version, folder: resolve(options.appDir) };
  const updater = new Updater(join(userDataDir, 'updates'), installed);
  let files = new ClientFiles(dev ? installed.folder : (await updater.newest()).folder, environment);
  const { api, ws, google, updateFeed } = await files.configuration();

  const shell = await openChromium(browser, {
    origin: ORIGIN,
    version,
    userDataDir,
    dev,
    contentPolicy: contentPolicy(dev, [api, ws?.url, google?.maps?.url]),
    serve: (address) => files.serve(address),
    bridge: (shell) =>
      new PluginHost({
        OrvalenDesktopShell: new OrvalenDesktopShell(shell),
        CredentialVault: new CredentialVault(
          join(userDataDir, 'credentials'),
          systemKeyKeeper(join(userDataDir, 'credentials.key')),
        ),
      }),
  });

  async function update(feed: string) {
    const folder = await updater.check(feed);
    if (!folder) return;
    await shell.showMessage(
      'Application Update',
      'A new version has been downloaded',
      'In a few seconds the application auto restart to apply the updates.',
    );
    files = new ClientFiles(folder, environment);
    await shell.reload();
  }

  const secondStarts = await answerSecondStart(userDataDir, () => shell.focus());
  const stopWatching = dev ? watchForReload(installed.folder, () => void shell.reload()) : undefined;
  const checkForUpdate = () => {
    if (updateFeed) update(updateFeed).catch((error: Error) => console.warn(`No update: ${error.message}`));
  };
  if (!dev) checkForUpdate();
  const updates = dev ? undefined : setInterval(checkForUpdate, UPDATE_PERIOD);
  const closed = shell.closed.then(() => {
    clearInterval(updates);
    stopWatching?.();
    secondStarts.close();
  });
  return { closed, close: () => shell.close(), shell };
}
