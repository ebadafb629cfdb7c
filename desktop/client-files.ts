import { readFile, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import type { EnvironmentRecord } from '../core/config/app-config';
import { deepMerge } from '../core/util/deep-merge-engine';
import { CONFIGURATION, readConfiguration } from './configuration';

export interface ServedFile {
  status: number;
  type: string;
  body: Buffer;
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
};

/** A desk keeps its configuration, whatever client it runs by now. */
export interface Desk {
  /** Of the client that was installed there. */
  folder: string;
  /** Laid over what is set in it. */
  environment?: object;
}

/**
 * Serves the built client. A path that names no file is a route of the client and gets the entry page; a missing
 * file is missing, so that the client can say so.
 */
export class ClientFiles {
  constructor(
    readonly folder: string,
    private readonly desk: Desk = { folder },
  ) {}

  async serve(address: string): Promise<ServedFile> {
    const { pathname } = new URL(address);
    const isConfiguration = pathname === `/${CONFIGURATION}`;
    // One that can't be read goes out as it is: the client has a sentence for it.
    const record = isConfiguration && (await this.configuration().catch(() => undefined));
    if (record) return { status: 200, type: TYPES['.json'], body: Buffer.from(JSON.stringify(record)) };
    const file = await find(isConfiguration ? this.desk.folder : this.folder, pathname);
    if (file) return { status: 200, type: typeOf(file), body: await readFile(file) };
    if (extname(pathname) in TYPES)
      return { status: 404, type: TYPES['.txt'], body: Buffer.from('Not found') };
    return { status: 200, type: TYPES['.html'], body: await readFile(join(this.folder, 'index.html')) };
  }

  /** The running configuration; fails with a sentence where the desk's can't be read. */
  async configuration(): Promise<Partial<EnvironmentRecord>> {
    const { folder, environment = {} } = this.desk;
    return deepMerge(await readConfiguration(folder), environment);
  }
}

/** The path of a file inside the folder; whatever points out of it names no file. */
async function find(folder: string, pathname: string): Promise<string | undefined> {
  let path: string;
  try {
    path = resolve(folder, `.${decodeURIComponent(pathname)}`);
  } catch {
    return undefined;
  }
  if (!path.startsWith(folder + sep) || path.includes('\0')) return undefined;
  return stat(path).then(
    (found) => (found.isFile() ? path : undefined),
    () => undefined,
  );
}

const typeOf = (file: string) => TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
