import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { rolldown } from 'rolldown';
import { root } from './prepare.mjs';

/**
 * Every page loads by itself, so the builder cuts the console into hundreds of files, and the first screen would
 * ask for forty of them in five rounds. Here those become a few, which the browser fetches at once and reads side
 * by side.
 */

const dir = join(root, 'dist/app');
const { outputs } = JSON.parse(readFileSync(join(dir, 'stats.json'), 'utf8'));
const fileOf = (source) => Object.keys(outputs).find((file) => outputs[file].entryPoint === source);
/** A file and all that it can't run without. */
const reach = (file, found = new Set()) => {
  if (found.has(file)) return found;
  found.add(file);
  for (const { kind, path } of outputs[file].imports) if (kind === 'import-statement') reach(path, found);
  return found;
};

const main = fileOf('app/main.ts');
const start = reach(main);
const [framework] = [...start].sort((a, b) => outputs[b].bytes - outputs[a].bytes);
const base = reach(framework);
// Each group needs only those before it: in any other order they would wait for each other for ever.
const groups = {
  base: [...base].filter((file) => file !== framework),
  framework: [framework],
  frame: [...start].filter((file) => file !== main && !base.has(file)),
  'sign-in': [...reach(fileOf('app/login/login.page.ts'))].filter((file) => !start.has(file)),
};

const polyfills = readdirSync(dir).find((file) => /^polyfills-.*\.js$/.test(file));
const input = { polyfills: join(dir, polyfills), main: join(dir, main) };
const bundle = await rolldown({ input, preserveEntrySignatures: false });
const { output } = await bundle.generate({
  codeSplitting: {
    includeDependenciesRecursively: false,
    groups: Object.entries(groups).map(([name, files]) => ({
      name,
      test: (id) => files.includes(basename(id)),
    })),
  },
  entryFileNames: '[name]-[hash].js',
  chunkFileNames: ({ name }) => `${name.replace(/-[A-Z0-9]{8}$/, '')}-[hash].js`,
  hashCharacters: 'base36',
  minify: { compress: false, mangle: false },
  // Most of what the first screen loads runs at once: the browser makes it ready beside the page, not at each call.
  postBanner: ({ name }) => (name in groups || name in input ? '//# allFunctionsCalledOnLoad' : ''),
});
await bundle.close();

for (const file of readdirSync(dir)) if (/\.js$|^stats\.json$/.test(file)) rmSync(join(dir, file));
for (const { fileName, code } of output) writeFileSync(join(dir, fileName), code);

const named = (name) => output.find((file) => file.name === name).fileName;
const hints = Object.keys(groups).map((name) => `<link rel="modulepreload" href="${named(name)}">`);
const index = join(dir, 'index.html');
const html = readFileSync(index, 'utf8')
  .replace(/<link rel="modulepreload"[^>]*>/g, '')
  .replace(polyfills, named('polyfills'))
  .replace('<script src="main', `${hints.join('')}<script src="main`)
  .replace(main, named('main'));
writeFileSync(index, html);
