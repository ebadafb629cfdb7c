import { existsSync, realpathSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'msedge',
  'chrome',
];

/** Where the systems install these browsers without putting them on PATH. */
function usualPlaces(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === 'darwin') {
    const programs = ['Google Chrome', 'Microsoft Edge', 'Chromium'];
    return ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
      programs.map((name) => join(folder, `${name}.app/Contents/MacOS/${name}`)),
    );
  }
  if (process.platform === 'win32') {
    const programs = ['Google/Chrome', 'Microsoft/Edge', 'Chromium'];
    const roots = [env['ProgramFiles'], env['ProgramFiles(x86)'], env['LOCALAPPDATA']];
    return roots
      .filter((root) => root !== undefined)
      .flatMap((root) =>
        programs.map((name) =>
          join(root, name, 'Application', name.endsWith('Edge') ? 'msedge.exe' : 'chrome.exe'),
        ),
      );
  }
  return ['/snap/bin/chromium', '/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge'];
}

/** The browser that gives the window: the one set in `QUENDRA_BROWSER`, else the first one installed. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  const chosen = env['QUENDRA_BROWSER'];
  if (chosen) return existsSync(chosen) ? chosen : onPath([chosen], env);
  return onPath(NAMES, env) ?? usualPlaces(env).find((path) => existsSync(path));
}

/** The browser for pages that nobody looks at. Without a window it needs a third less of the machine. */
export function findHeadlessBrowser(env: NodeJS.ProcessEnv = process.env): string | undefined {
  return (!env['QUENDRA_BROWSER'] && onPath(['chromium-headless-shell'], env)) || findBrowser(env);
}

function onPath(names: string[], env: NodeJS.ProcessEnv): string | undefined {
  const folders = (env['PATH'] ?? env['Path'] ?? '').split(delimiter).filter(Boolean);
  const ending = process.platform === 'win32' ? '.exe' : '';
  return names
    .flatMap((name) => folders.map((folder) => join(folder, name + ending)))
    .find((path) => existsSync(path));
}

/** The folder of this user's window: stored data, remembered place, protected credentials. */
export function defaultUserDataDir(browser: string, env: NodeJS.ProcessEnv = process.env): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library/Application Support/Quendra');
  if (process.platform === 'win32') return join(env['LOCALAPPDATA'] ?? homedir(), 'Quendra');
  // A browser from a snap can't write to hidden folders of the home.
  if (browser.startsWith('/snap/') || realpathSync(browser).endsWith('/snap')) {
    return join(homedir(), 'snap/chromium/common/quendra');
  }
  return join(env['XDG_CONFIG_HOME'] ?? join(homedir(), '.config'), 'quendra');
}
