import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

/** What has to be there before anything runs: packages, a current build, a browser. No imports but Node's own. */

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const windows = process.platform === 'win32';

export class Unprepared extends Error {}

/** On Windows npm is a script, which only a shell can start; to anything else a shell would cut its path at a blank. */
export const needsShell = (command) => windows && command === 'npm';

export function run(command, args, options = {}) {
  const shell = needsShell(command);
  const { status } = spawnSync(command, args, { cwd: root, stdio: 'inherit', shell, ...options });
  return status === 0;
}

const digest = (...parts) =>
  parts.reduce((hash, part) => hash.update(part), createHash('sha1')).digest('hex');
const readIf = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

const readJson = (file) => JSON.parse(readFileSync(file, 'utf8'));

function checkNode() {
  const wanted = readJson(join(root, 'package.json')).engines.node.replace('>=', '');
  const [own, least] = [process.versions.node, wanted].map((version) => version.split('.').map(Number));
  if (own[0] > least[0] || (own[0] === least[0] && own[1] >= least[1])) return;
  throw new Unprepared(`The console needs Node ${wanted} or later, and this is ${process.versions.node}.`);
}

const packages = join(root, 'node_modules');

/** npm leaves a list behind of what it has installed. What another system needs isn't among it. */
function areInstalled() {
  const list = join(packages, '.package-lock.json');
  if (!existsSync(list)) return false;
  const installed = readJson(list).packages;
  return Object.entries(readJson(join(root, 'package-lock.json')).packages).every(
    ([path, { version, integrity, optional }]) => {
      const found = installed[path];
      return !path || (found ? found.version === version && found.integrity === integrity : optional);
    },
  );
}

const install = (cwd) => run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd });

/** npm empties the folder before it fills it: packages that are in use give way to new ones only when those are whole. */
function replacePackages() {
  const place = join(root, 'dist', 'packages');
  rmSync(place, { recursive: true, force: true });
  mkdirSync(place, { recursive: true });
  for (const file of ['package.json', 'package-lock.json']) copyFileSync(join(root, file), join(place, file));
  const isWhole = install(place);
  if (isWhole) {
    renameSync(packages, join(place, 'former'));
    renameSync(join(place, 'node_modules'), packages);
  }
  rmSync(place, { recursive: true, force: true });
  return isWhole;
}

export function installPackages() {
  checkNode();
  if (areInstalled()) return;
  console.log('Installing packages…');
  const isUsable = existsSync(join(packages, '.package-lock.json'));
  if (isUsable ? replacePackages() : install(root)) return;
  if (!isUsable)
    throw new Unprepared('The packages could not be installed. Is the package registry reachable?');
  console.warn('The newer packages could not be installed: the console goes on with those that are here.');
}

function* filesBelow(path) {
  if (!statSync(path).isDirectory()) return yield path;
  for (const name of readdirSync(path).sort()) yield* filesBelow(join(path, name));
}

/** What an administrator sets on a desk needs no new build. */
function takeConfiguration() {
  const [source, built] = ['assets', 'dist/app/assets'].map((dir) => join(root, dir, 'environment.json'));
  const taken = join(root, 'dist', 'configured');
  const wanted = digest(readFileSync(source));
  if (readIf(taken) === wanted) return;
  copyFileSync(source, built);
  writeFileSync(taken, wanted);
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

/** Builds the client unless the last build was made from the very same files, wherever they lay. */
export function buildClient() {
  const stamp = join(root, 'dist', 'built');
  const state = SOURCES.flatMap((source) => [...filesBelow(join(root, source))])
    .filter((file) => !/\.spec\.ts$|environment\.json$/.test(file))
    .flatMap((file) => [relative(root, file).replaceAll(sep, '/'), readFileSync(file)]);
  const wanted = digest(...state);
  if (readIf(stamp) !== wanted || !existsSync(join(root, 'dist/app/index.html'))) {
    console.log('Building the console…');
    const build = ['node_modules/@angular/cli/bin/ng.js', 'build', '--progress=false', '--stats-json'];
    const steps = [['scripts/maps-library.mjs'], build, ['scripts/first-screen.mjs']];
    if (!steps.every((step) => run(process.execPath, step))) {
      throw new Unprepared('The console could not be built; the lines above say why.');
    }
    mkdirSync(dirname(stamp), { recursive: true });
    writeFileSync(stamp, wanted);
  }
  takeConfiguration();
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
