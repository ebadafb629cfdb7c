import { spawn } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  buildClient,
  installPackages,
  installProgram,
  needsShell,
  onPath,
  root,
  Unprepared,
} from './prepare.mjs';

/** Everything that must hold: types, lint, rules, back-end stand-in, window and journeys. Ends with one line of counts. */

const node = process.execPath;
const filesOf = (room) =>
  existsSync(join(root, room))
    ? readdirSync(join(root, room), { recursive: true }).map((file) => join(room, file))
    : [];
const testsOf = (room) => filesOf(room).filter((file) => file.endsWith('.test.ts'));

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

function step(name, args, env = {}) {
  return new Promise((resolve) => {
    const started = Date.now();
    const child = spawn(args[0], args.slice(1), {
      cwd: root,
      shell: needsShell(args[0]),
      env: { ...process.env, FORCE_COLOR: '0', ...env },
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
      if (counts.failed) console.log(output);
      else if (flaky) console.log(flaky.trimEnd());
      console.log(
        `${counts.failed ? '✗' : '✓'} ${name}: ${counts.passed} passed, ${counts.failed} failed (${seconds} s)`,
      );
      resolve(counts);
    });
  });
}

const nodeTests = (name, files) => step(name, [node, '--import', 'tsx', '--test', ...files]);
const virtualDisplay = () => (process.env.DISPLAY || !onPath('xvfb-run') ? [] : ['xvfb-run', '-a']);

try {
  installPackages();
  if (!installProgram('chromium') && !process.env.QUENDRA_BROWSER && !onPath('google-chrome')) {
    throw new Unprepared('The journeys need Chromium. Install it, or name a browser in QUENDRA_BROWSER.');
  }
  // Where there is none, the journeys take the browser of the window.
  installProgram('chromium-headless-shell');
  if (process.platform === 'linux' && !process.env.DISPLAY) installProgram('xvfb-run', ['xvfb', 'xauth']);
  buildClient();
  const checks = await Promise.all([
    step('types', ['npm', 'run', '-s', 'check']),
    step('lint', [node, 'node_modules/eslint/bin/eslint.js', '.']),
    nodeTests('sandbox', testsOf('sandbox')),
    nodeTests('scripts', testsOf('scripts')),
  ]);
  // Journeys mostly wait for pages: there is room for the others beside them.
  const rest = await Promise.all([
    step('journeys', [
      node,
      'node_modules/@playwright/test/cli.js',
      'test',
      '--config',
      'e2e/playwright.config.ts',
    ]),
    step('units', [node, 'node_modules/@angular/cli/bin/ng.js', 'test', '--progress=false']),
    step('window', [...virtualDisplay(), node, '--import', 'tsx', '--test', ...testsOf('desktop')]),
  ]);
  const results = [...checks, ...rest];
  const total = (field) => results.reduce((sum, result) => sum + result[field], 0);
  console.log(`${total('passed')} passed, ${total('failed')} failed`);
  process.exit(total('failed') ? 1 : 0);
} catch (error) {
  console.error(error instanceof Unprepared ? error.message : error);
  console.log('0 passed, 1 failed');
  process.exit(1);
}
