import { readFile, stat } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import type { EnvironmentRecord } from '../core/config/app-config';
import { deepMerge } from '../core/util/deep-merge-engine';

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

const ENVIRONMENT = '/assets/environment.json';

/**
 * Serves the built client. A path that names no file is a route of the client and gets the entry page; a missing
 * file is missing, so that the client can say so.
 */
export class ClientFiles {
  constructor(
    readonly folder: string,
    private readonly environment?: object,
  ) {}

  async serve(address: string): Promise<ServedFile> {
    const { pathname } = new URL(address);
    const file = await this.find(pathname);
    if (file) {
      const body = await readFile(file);
      return {
        status: 200,
        type: typeOf(file),
        body: pathname === ENVIRONMENT ? this.withOverrides(body) : body,
      };
    }
    if (extname(pathname) in TYPES)
      return { status: 404, type: TYPES['.txt'], body: Buffer.from('Not found') };
    return { status: 200, type: TYPES['.html'], body: await readFile(join(this.folder, 'index.html')) };
  }

  /** The running configuration, or nothing of it where the file can't be read. */
  async configuration(): Promise<Partial<EnvironmentRecord>> {
    const { body } = await this.serve(new URL(ENVIRONMENT, 'https://client').href);
    try {
      return JSON.parse(body.toString('utf8')) as Partial<EnvironmentRecord>;
    } catch {
      return {};
    }
  }

  /** The path of a file inside the folder; whatever points out of it names no file. */
  private async find(pathname: string): Promise<string | undefined> {
    let path: string;
    try {
      path = resolve(this.folder, `.${decodeURIComponent(pathname)}`);
    } catch {
      return undefined;
    }
    if (!path.startsWith(this.folder + sep) || path.includes('\0')) return undefined;
    return stat(path).then(
      (found) => (found.isFile() ? path : undefined),
      () => undefined,
    );
  }

  /** A file that can't be read goes out as it is: the client has a sentence for it. */
  private withOverrides(body: Buffer): Buffer {
    if (!this.environment) return body;
    try {
      const record = JSON.parse(body.toString('utf8')) as object;
      return Buffer.from(JSON.stringify(deepMerge(record, this.environment)));
    } catch {
      return body;
    }
  }
}

const typeOf = (file: string) => TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
