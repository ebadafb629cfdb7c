import { type ChildProcess, spawn } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { deepMerge } from '../../../core/util/deep-merge-engine';
import { DevtoolsPipe } from './devtools-pipe';

/** The window is empty until the client's files can be served; its address names it to the browser. */
const EMPTY_PAGE = 'data:text/html,<title>Quendra</title><meta name="color-scheme" content="light dark">';

const FLAGS = [
  '--remote-debugging-pipe',
  `--app=${EMPTY_PAGE}`,
  '--class=quendra',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  // Notices and live changes must come in time while another window is in front.
  '--disable-background-timer-throttling',
  '--autoplay-policy=no-user-gesture-required',
  // Back-ends and telephone exchanges may stand in the office's own network, some without encryption.
  '--disable-features=LocalNetworkAccessChecks,AutoupgradeMixedContent,Translate',
  '--allow-running-insecure-content',
];

/**
 * A console has no use for a browser's offers to keep passwords, fill addresses or translate. And whoever saves
 * several documents in a row gets them all: a browser would hold back the second one and ask.
 */
const PREFERENCES = {
  credentials_enable_service: false,
  profile: {
    password_manager_enabled: false,
    default_content_setting_values: { automatic_downloads: 1 },
  },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

export interface RunningBrowser {
  process: ChildProcess;
  pipe: DevtoolsPipe;
  /** The browser remembers where the window was. */
  hasPlace: boolean;
}

/** Puts our preferences among the browser's own, and answers what stands there now. */
async function prepareProfile(file: string): Promise<string> {
  const text = await readFile(file, 'utf8').catch(() => '{}');
  let record: object;
  try {
    record = JSON.parse(text) as object;
  } catch {
    record = {};
  }
  const wanted = JSON.stringify(deepMerge(record, PREFERENCES));
  if (wanted !== text) {
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, wanted);
  }
  return wanted;
}

export async function launchBrowser(
  path: string,
  userDataDir: string,
  dev: boolean,
): Promise<RunningBrowser> {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) {
    throw new Error('There is no display to open a window on.');
  }
  await mkdir(userDataDir, { recursive: true, mode: 0o700 });
  const profile = join(userDataDir, 'window');
  const known = await prepareProfile(join(profile, 'Default', 'Preferences'));
  const flags = [
    ...FLAGS,
    `--user-data-dir=${profile}`,
    ...(dev ? ['--auto-open-devtools-for-tabs'] : []),
    // For the root user Chromium starts only without its sandbox, and warns about it unless under test.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
  const browser = spawn(path, flags, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
  return {
    process: browser,
    pipe: new DevtoolsPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable),
    hasPlace: known.includes('"app_window_placement"'),
  };
}
