import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { installPackages, root, run } from './prepare.mjs';

/** Every speed figure beside its yardstick, one file after the other; ends with 1 when a bound is broken. */

installPackages();
for (const file of readdirSync(join(root, 'bench')).filter((name) => name.endsWith('.bench.ts'))) {
  console.log(`\n${file.replace('.bench.ts', '')}`);
  if (!run(process.execPath, ['--import', 'tsx', join('bench', file)])) process.exitCode = 1;
}
