import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Every export of the folder's files that carries the given mark, in the order of the file names. */
export async function findExports<T>(folder: string, isOne: (value: unknown) => value is T): Promise<T[]> {
  const files = readdirSync(folder)
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .sort();
  const found: T[] = [];
  // One after the other: a library that is imported and required in the same moment fails on either way.
  for (const name of files) {
    const module = (await import(pathToFileURL(join(folder, name)).href)) as Record<string, unknown>;
    found.push(...Object.values(module).filter(isOne));
  }
  return found;
}
