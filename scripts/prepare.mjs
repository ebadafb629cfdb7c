import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** What has to be there before anything runs: packages, a current build, a browser. No imports but Node's own. */

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const windows = process.platform === 'win32';

export class Unprepared extends Error {}

export function run(command, args, options = {}) {
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell: windows, ...options });
  return status === 0;
}

const digest = (...parts) =>
  parts.reduce((hash, part) => hash.update(part), createHash('sha1')).digest('hex');
const readIf = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

/** npm leaves its own lock file behind an install; an older one means that the wanted packages have changed. */
export function installPackages() {
  const installed = join(root, 'node_modules', '.package-lock.json');
  const wanted = join(root, 'package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync(wanted).mtimeMs) return;
  console.log('Installing packages…');
  if (!run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])) {
    throw new Unprepared('The packages could not be installed. Is the package registry reachable?');
  }
}

function* filesBelow(path) {
  if (!statSync(path).isDirectory()) return yield path;
  for (const name of readdirSync(path).sort()) yield* filesBelow(join(path, name));
}

const SOURCES = [
  'scripts/first-screen.mjs',
  'scripts/maps-library.mjs',
  'app',
  'core',
  'maps',
  'assets',
  'angular.json',
  'tsconfig.json',
  'tsconfig.app.json',
  'package-lock.json',
];

/** Builds the client unless the last build was made from the very same files. */
export function buildClient() {
  const stamp = join(root, 'dist', 'built');
  const state = SOURCES.flatMap((source) => [...filesBelow(join(root, source))])
    .filter((file) => !file.endsWith('.spec.ts'))
    .map((file) => `${file}:${statSync(file).size}:${statSync(file).mtimeMs}`);
  const wanted = digest(state.join('\n'));
  if (readIf(stamp) === wanted && existsSync(join(root, 'dist/app/index.html'))) return;
  console.log('Building the console…');
  const build = ['node_modules/@angular/cli/bin/ng.js', 'build', '--progress=false', '--stats-json'];
  const steps = [['scripts/maps-library.mjs'], build, ['scripts/first-screen.mjs']];
  if (!steps.every((step) => run(process.execPath, step))) {
    throw new Unprepared('The console could not be built; the lines above say why.');
  }
  mkdirSync(dirname(stamp), { recursive: true });
  writeFileSync(stamp, wanted);
}

export const onPath = (name) =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .some((dir) => existsSync(join(dir, windows ? `${name}.exe` : name)));

/** Asks the system's package manager for a program; answers whether it is there afterwards. */
export function installProgram(name, packages = [name]) {
  if (onPath(name)) return true;
  const asRoot = process.getuid?.() === 0 ? [] : onPath('sudo') ? ['sudo', '-n'] : null;
  const managers = [
    ['apt-get', ['install', '-y', '-qq', ...packages]],
    ['dnf', ['install', '-y', '-q', ...packages]],
    ['pacman', ['-S', '--noconfirm', ...packages]],
  ];
  const manager = managers.find(([program]) => onPath(program));
  if (!manager || !asRoot) return false;
  console.log(`Installing ${packages.join(' ')}…`);
  const quiet = { stdio: 'ignore', shell: false, env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  const call = (program, args) => {
    const [command, ...rest] = [...asRoot, program, ...args];
    return run(command, rest, quiet);
  };
  if (manager[0] === 'apt-get') call('apt-get', ['update', '-qq']);
  call(...manager);
  return onPath(name);
}
