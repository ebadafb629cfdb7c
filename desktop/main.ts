import { join, resolve } from 'node:path';
import { deepMerge } from '../core/util/deep-merge-engine';
import packageRecord from '../package.json' with { type: 'json' };
import { ClientStart } from './bridge/client-start';
import { CredentialVault } from './bridge/credential-vault';
import { systemKeyKeeper } from './bridge/key-keeper';
import { OrvalenDesktopShell } from './bridge/orvalen-desktop-shell';
import { PluginHost } from './bridge/plugin-host';
import { defaultUserDataDir, findBrowser } from './browser';
import { ClientFiles } from './client-files';
import { contentPolicy, ORIGIN } from './policy';
import { setupReloadWatcher } from './reload-watcher';
import { claimWindow } from './running-window';
import { openChromium } from './shell/chromium/chromium-shell';
import type { Shell } from './shell/shell';
import { Updater } from './updater';

export { findBrowser } from './browser';

interface DesktopOptions {
  /** Folder of the built client. */
  appDir: string;
  /** Laid over the desk's `environment.json`. */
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
  /** The window of now; nothing when one with the same data ran already: that one has come to the front. */
  readonly shell?: Shell;
}

/** Opens the console's window; fails with a sentence where none can be opened. */
export async function openDesktop(options: DesktopOptions): Promise<Desktop> {
  const browser = options.browser ?? findBrowser();
  if (!browser) throw new Error('The window needs Chromium, Chrome or Edge, and none was found.');
  const userDataDir = resolve(options.userDataDir ?? defaultUserDataDir(browser));
  let shell: Shell | undefined;
  const claim = await claimWindow(userDataDir, async () => shell?.focus());
  if (!claim) return { closed: Promise.resolve(), close: async () => {} };
  let isRestart = false;
  const restart = async () => {
    isRestart = true;
    await shell?.close();
  };
  const open = async () => (shell = await openWindow(browser, userDataDir, options, restart));
  try {
    await open();
  } catch (error) {
    claim.close();
    throw error;
  }
  // One failed errand must not take the window away from somebody at work.
  process.on('unhandledRejection', reportError).on('uncaughtException', reportError);
  const run = async () => {
    for (await shell?.closed; isRestart; await shell?.closed) {
      isRestart = false;
      await open();
    }
  };
  const closed = run().finally(() => {
    process.off('unhandledRejection', reportError).off('uncaughtException', reportError);
    claim.close();
  });
  return {
    get shell() {
      return shell;
    },
    closed,
    close: async () => shell?.close(),
  };
}

const reportError = (error: unknown) => console.error('The window goes on after an error:', error);

async function openWindow(
  browser: string,
  userDataDir: string,
  { appDir, environment, dev = false }: DesktopOptions,
  restart: () => Promise<void>,
): Promise<Shell> {
  const { version } = packageRecord;
  const installed = { version, folder: resolve(appDir) };
  const updater = new Updater(join(userDataDir, 'updates'), installed);
  if (!dev) await updater.tidy().catch(reportError);
  // This one serves the window until it closes: a newer client begins with the next one.
  const running = dev ? installed : await updater.newest();
  const files = new ClientFiles(running.folder, {
    folder: installed.folder,
    environment: deepMerge(environment ?? {}, { app: { version: running.version } }),
  });
  // The page says what is wrong with one that can't be read.
  const configuration = await files.configuration().catch(() => undefined);
  const { api, ws, google, updateFeed, updateKey } = configuration ?? {};
  // No client begins without a configuration, and that speaks against none.
  const hasBegun = configuration ? await updater.attempt(running) : async () => {};
  const keys = systemKeyKeeper(join(userDataDir, 'credentials.key'));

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
        ClientStart: new ClientStart(hasBegun),
        CredentialVault: new CredentialVault(join(userDataDir, 'credentials'), keys),
      }),
  });

  const announce = async () => {
    await shell.showMessage(
      'Application Update',
      'A new version has been downloaded',
      'In a few seconds the application auto restart to apply the updates.',
    );
    // Whoever has something unsaved may stay; the new version then comes with the next start.
    if (await shell.mayLeave()) await restart();
  };
  const stop = dev
    ? setupReloadWatcher(installed.folder, () => void shell.reload())
    : updater.keepChecking({ updateFeed, updateKey }, announce);
  void shell.closed.then(stop);
  return shell;
}
