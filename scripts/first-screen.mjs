import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Files smaller than this come soon enough when they are asked for; too many requests delay the first ones. */
const WORTH_A_HINT = 4000;

/**
 * Lets the browser fetch everything that the first screen needs while it reads the page: the builder names only
 * the first ten files, and the sign-in screen would wait for the others one round after the other.
 */
export function hintFirstScreen(dir) {
  const stats = join(dir, 'stats.json');
  const { outputs } = JSON.parse(readFileSync(stats, 'utf8'));
  const fileOf = (source) => Object.keys(outputs).find((file) => outputs[file].entryPoint === source);
  const reach = (file, found) => {
    if (found.has(file)) return found;
    found.add(file);
    const needed = outputs[file].imports.filter(({ kind }) => kind === 'import-statement');
    needed.forEach(({ path }) => reach(path, found));
    return found;
  };
  const start = reach(fileOf('app/main.ts'), new Set());
  const signIn = [...reach(fileOf('app/login/login.page.ts'), new Set(start))].filter(
    (file) => !start.has(file) && outputs[file].bytes >= WORTH_A_HINT,
  );
  const hints = (files) =>
    [...files]
      .sort((a, b) => outputs[b].bytes - outputs[a].bytes)
      .map((file) => `<link rel="modulepreload" href="${file}">`)
      .join('');

  const index = join(dir, 'index.html');
  const html = readFileSync(index, 'utf8')
    .replace(/<link rel="modulepreload"[^>]*>/g, '')
    .replace('<script src="main', `${hints(start)}<script src="main`)
    .replace('</body>', `${hints(signIn)}</body>`);
  writeFileSync(index, html);
  rmSync(stats);
}
