import { join } from 'node:path';
import { rolldown } from 'rolldown';
import { root } from './prepare.mjs';

/** The maps library's stand-in as one script, which the client's build takes along. */
const bundle = await rolldown({ input: join(root, 'maps/library.ts'), platform: 'browser' });
await bundle.write({ file: join(root, 'dist/maps/library.js'), format: 'iife', minify: true });
await bundle.close();
