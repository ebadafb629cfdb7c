import { spawn } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import {
  buildClient,
  installPackages,
  installProgram,
  needsShell,
  onPath,
  root,
  Unprepared,
} from './prepare.mjs';

/**
 * npm test           everything that must hold: types, lint, rules, back-end stand-in, window and journeys
 * npm test -- WORD   the tests whose file has the word in its path; if there is none, in its text
 *
 * Only what fails is shown, and a line of counts for each kind.
 */

const words = process.argv.slice(2);
const node = process.execPath;

const testsOf = (room, ending = '.test.ts') =>
  readdirSync(join(root, room), { recursive: true })
    .filter((file) => file.endsWith(ending))
    .map((file) => `${room}/${file.replaceAll(sep, '/')}`);
const tests = {
  sandbox: testsOf('sandbox'),
  scripts: testsOf('scripts'),
  journeys: testsOf('e2e', '.e2e.ts'),
  units: ['app', 'core'].flatMap((room) => testsOf(room, '.spec.ts')),
  window: testsOf('desktop'),
};

/** Leaves the tests that one of the words means. */
function choose() {
  const files = Object.values(tests).flat();
  const has = (text, word) => text.toLowerCase().includes(word.toLowerCase());
  const chosen = words.flatMap((word) => {
    const named = files.filter((file) => has(file, word));
    return named.length ? named : files.filter((file) => has(readFileSync(join(root, file), 'utf8'), word));
  });
  if (!chosen.length) throw new Unprepared(`No test has to do with "${words.join(' ')}".`);
  for (const kind in tests) tests[kind] = tests[kind].filter((file) => chosen.includes(file));
}

/** Reads "12 passed", "pass 12" and the like from a runner's closing lines. */
function countsOf(output, ok) {
  const plain = output.replace(/\x1b\[[0-9;]*m/g, '');
  const last = (pattern) => Number([...plain.matchAll(pattern)].at(-1)?.[1] ?? 0);
  const tests = plain
    .split('\n')
    .filter((line) => /^\s*Tests\s/.test(line))
    .at(-1);
  if (tests) {
    return {
      passed: Number(/(\d+) passed/.exec(tests)?.[1] ?? 0),
      failed: Number(/(\d+) failed/.exec(tests)?.[1] ?? 0),
    };
  }
  const passed = last(/^\s*(?:ℹ|#) pass (\d+)/gm) || last(/^\s*(\d+) passed/gm) || (ok ? 1 : 0);
  const failed = last(/^\s*(?:ℹ|#) fail (\d+)/gm) || last(/^\s*(\d+) failed/gm);
  return { passed, failed };
}

/** Without the tests that pass, and the builder's table of files. */
const withoutNoise = (output) =>
  output
    .split('\n')
    .filter((line) => !/^\s*✔|\|.*(kB|MB|bytes|size)/.test(line))
    .join('\n');

function step(name, args) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(args[0], args.slice(1), {
      cwd: root,
      shell: needsShell(args[0]),
      env: { ...process.env, FORCE_COLOR: '0' },
    });
    let output = '';
    child.stdout.on('data', (chunk) => (output += chunk));
    child.stderr.on('data', (chunk) => (output += chunk));
    child.on('close', (status) => {
      const counts = countsOf(output, status === 0);
      if (status !== 0 && !counts.failed) counts.failed = 1;
      const seconds = ((Date.now() - started) / 1000).toFixed(1);
      // What passed at the second try only is to be looked into.
      const [flaky] = /^ +\d+ flaky\n(?: {4}.+\n)+/m.exec(output) ?? [];
      if (counts.failed) console.log(withoutNoise(output));
      else if (flaky) console.log(flaky.trimEnd());
      console.log(
        `${counts.failed ? '✗' : '✓'} ${name}: ${counts.passed} passed, ${counts.failed} failed (${seconds} s)`,
      );
      resolve(counts);
    });
  });
}

const nodeTests = (name, runner = []) =>
  step(name, [...runner, node, '--import', 'tsx', '--test', '--test-reporter=spec', ...tests[name]]);
const virtualDisplay = () => (process.env.DISPLAY || !onPath('xvfb-run') ? [] : ['xvfb-run', '-a']);

const RUNNERS = {
  sandbox: () => nodeTests('sandbox'),
  scripts: () => nodeTests('scripts'),
  journeys: () =>
    step('journeys', [
      node,
      'node_modules/@playwright/test/cli.js',
      'test',
      '--config',
      'e2e/playwright.config.ts',
      ...tests.journeys,
    ]),
  units: () =>
    step('units', [
      node,
      'node_modules/@angular/cli/bin/ng.js',
      'test',
      '--progress=false',
      ...tests.units.flatMap((file) => ['--include', file]),
    ]),
  window: () => nodeTests('window', virtualDisplay()),
};
const runAll = (...kinds) => kinds.filter((kind) => tests[kind].length).map((kind) => RUNNERS[kind]());

function prepareBrowser() {
  if (!installProgram('chromium') && !process.env.QUENDRA_BROWSER && !onPath('google-chrome')) {
    throw new Unprepared('The journeys need Chromium. Install it, or name a browser in QUENDRA_BROWSER.');
  }
  // Where there is none, the journeys take the browser of the window.
  installProgram('chromium-headless-shell');
  if (process.platform === 'linux' && !process.env.DISPLAY) installProgram('xvfb-run', ['xvfb', 'xauth']);
  buildClient();
}

try {
  installPackages();
  if (words.length) choose();
  if (tests.journeys.length || tests.window.length) prepareBrowser();
  const isWhole = !words.length;
  const checks = await Promise.all([
    ...(isWhole ? [step('types', ['npm', 'run', '-s', 'check'])] : []),
    ...(isWhole ? [step('lint', [node, 'node_modules/eslint/bin/eslint.js', '.'])] : []),
    ...runAll('sandbox', 'scripts'),
  ]);
  // Journeys mostly wait for pages: there is room for the others beside them.
  const rest = await Promise.all(runAll('journeys', 'units', 'window'));
  const results = [...checks, ...rest];
  const total = (field) => results.reduce((sum, result) => sum + result[field], 0);
  console.log(`${total('passed')} passed, ${total('failed')} failed`);
  process.exit(total('failed') ? 1 : 0);
} catch (error) {
  console.error(error instanceof Unprepared ? error.message : error);
  console.log('0 passed, 1 failed');
  process.exit(1);
}
