import { spawnSync } from 'node:child_process';
import { join } from 'node:path';

/** The bench pages are builds of their own: nothing of them is in the console's. */
export function buildPage(configuration: 'bench' | 'empty' = 'bench'): void {
  const root = join(import.meta.dirname, '..');
  const command = [
    'node_modules/@angular/cli/bin/ng.js',
    'build',
    '--configuration',
    `production,${configuration}`,
  ];
  const { status, stdout } = spawnSync(process.execPath, [...command, '--progress=false'], {
    cwd: root,
    encoding: 'utf8',
  });
  if (status !== 0) throw new Error(`The bench page could not be built.\n${stdout}`);
}
