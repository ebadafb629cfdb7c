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
import { type InstalledClient, Refusal, Updater } from './updater';
import { wordsIn } from './words';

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
  /** How long a window may show nothing before it starts again. */
  beginsWithinMs?: number;
}

export interface Desktop {
  /** Settles when the window is gone. */
  closed: Promise<void>;
  close(): Promise<void>;
  /** The window of now; nothing when one with the same data ran already: that one has come to the front. */
  readonly shell?: Shell;
}

const BEGINS_WITHIN_MS = 30_000;

/** What lasts from one window to the next, as the program opens them. */
interface Desk {
  installed: InstalledClient;
  updater: Updater;
  /** A version that showed nothing: the window after it says so. */
  givenUp?: string;
  restart(): Promise<void>;
}

/** Opens the console's window; fails with a sentence where none can be opened. */
export async function openDesktop(options: DesktopOptions): Promise<Desktop> {
  const browser = options.browser ?? findBrowser();
  if (!browser) throw new Error('The window needs Chromium, Chrome or Edge, and none was found.');
  const userDataDir = resolve(options.userDataDir ?? defaultUserDataDir(browser));
  let shell: Shell | undefined;
  let opening: Promise<Shell> | undefined;
  const claim = await claimWindow(userDataDir, async () => shell?.focus());
  if (!claim) return { closed: Promise.resolve(), close: async () => {} };
  let isRestart = false;
  const installed = { version: packageRecord.version, folder: resolve(options.appDir) };
  const desk: Desk = {
    installed,
    updater: new Updater(join(userDataDir, 'updates'), installed),
    restart: async () => {
      isRestart = true;
      // A page may know before its window is ready that it has nothing to show.
      await (await opening)?.close();
    },
  };
  const open = async () => (shell = await (opening = openWindow(browser, userDataDir, options, desk)));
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
  { environment, dev = false, beginsWithinMs = BEGINS_WITHIN_MS }: DesktopOptions,
  desk: Desk,
): Promise<Shell> {
  const { installed, updater } = desk;
  const { version } = installed;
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
  const source = { updateFeed, updateKey };
  const keys = systemKeyKeeper(join(userDataDir, 'credentials.key'));
  const words = async () => wordsIn(await (await opening).language());
  /** The first screen shows: from now on the page speaks its user's language. */
  let hasBegun = () => {};
  const begun = new Promise<void>((resolve) => (hasBegun = resolve));

  // No client begins without a configuration, and that speaks against none.
  let isWatched = !dev && !!configuration;
  const showsNothing = async () => {
    if (!isWatched) return;
    isWatched = false;
    const isGivenUp = await updater.showedNothing(running);
    if (isGivenUp && running.folder === installed.folder) {
      const { title, nothingShows } = await words();
      return (await opening).showMessage(title, nothingShows, '');
    }
    if (isGivenUp) desk.givenUp = running.version;
    await desk.restart();
  };
  let patience: NodeJS.Timeout | undefined;
  let isHeard = false;
  const start = new ClientStart({
    running: () => {
      isHeard = true;
      clearTimeout(patience);
    },
    begun: async () => {
      isHeard = true;
      clearTimeout(patience);
      isWatched = false;
      hasBegun();
      await updater.hasBegun(running);
    },
    failed: showsNothing,
    look: async () => {
      try {
        await updater.check(source, true);
      } catch (error) {
        const { faults, noAnswer } = await words();
        return error instanceof Refusal ? faults[error.fault](error.version) : noAnswer;
      }
      if ((await updater.newest()).version === running.version) return (await words()).noNewer;
      if (await shell.mayLeave()) await desk.restart();
      return undefined;
    },
  });

  const opening = openChromium(browser, {
    origin: ORIGIN,
    version,
    userDataDir,
    dev,
    contentPolicy: contentPolicy(dev, [api, ws?.url, google?.maps?.url]),
    serve: (address) => files.serve(address),
    bridge: (shell) =>
      new PluginHost({
        OrvalenDesktopShell: new OrvalenDesktopShell(shell),
        ClientStart: start,
        CredentialVault: new CredentialVault(join(userDataDir, 'credentials'), keys),
      }),
  });
  const shell = await opening;
  if (!isHeard) patience = setTimeout(() => void showsNothing().catch(reportError), beginsWithinMs);

  const announce = async () => {
    await shell.showMessage(
      'Application Update',
      'A new version has been downloaded',
      'In a few seconds the application auto restart to apply the updates.',
      'Later',
    );
    // Whoever has something unsaved may stay; the new version then comes with the next start.
    if (await shell.mayLeave()) await desk.restart();
  };
  const tell = async ({ fault, version }: Refusal) => {
    await begun;
    const { title, faults, tell } = await words();
    await shell.showMessage(title, faults[fault](version), tell);
  };
  const stop = dev
    ? setupReloadWatcher(installed.folder, () => void shell.reload())
    : updater.keepChecking(source, announce, tell);
  void shell.closed.then(() => {
    stop();
    clearTimeout(patience);
    isWatched = false;
  });
  const sayGivenUp = async () => {
    if (!desk.givenUp) return;
    const { title, givenUp, tell } = await words();
    const message = givenUp(desk.givenUp, running.version);
    desk.givenUp = undefined;
    await shell.showMessage(title, message, tell);
  };
  void begun.then(sayGivenUp).catch(reportError);
  return shell;
}
