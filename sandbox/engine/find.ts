import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

/** Every export of the folder's files that carries the given mark, in the order of the file names. */
export async function findExports<T>(folder: string, isOne: (value: unknown) => value is T): Promise<T[]> {
  const files = readdirSync(folder)
    .filter((name) => name.endsWith('.ts') && !name.endsWith('.test.ts'))
    .sort();
  const modules = await Promise.all(files.map((name) => import(pathToFileURL(join(folder, name)).href)));
  return modules.flatMap((module) => Object.values(module as Record<string, unknown>).filter(isOne));
}
