import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { EnvironmentRecord } from '../core/config/app-config';

/** Where a client has its configuration, from its own folder. */
export const CONFIGURATION = 'assets/environment.json';

/** What the deployment has set. Fails with a sentence that names the file and its fault. */
export async function readConfiguration(folder: string): Promise<Partial<EnvironmentRecord>> {
  try {
    const text = await readFile(join(folder, CONFIGURATION), 'utf8');
    // Some editors begin a text with a mark of its byte order.
    return JSON.parse(text.replace(/^\uFEFF/, '')) as Partial<EnvironmentRecord>;
  } catch (error) {
    throw new Error(`${CONFIGURATION} can't be read: ${(error as Error).message}`, { cause: error });
  }
}
