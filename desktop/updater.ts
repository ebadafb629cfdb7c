import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { meetsVersion } from '../core/util/version';

/** What the feed answers: the newest version and where its client is, packed with tar. */
interface Release {
  version: string;
  url: string;
  sha256: string;
}

const PERIOD = 600_000;
const VERSION = /^\d+(\.\d+)*$/;

/** Newer clients, fetched from the deployment's feed into a folder of their own beside the installed one. */
export class Updater {
  constructor(
    private readonly folder: string,
    private readonly installed: { version: string; folder: string },
  ) {}

  /** The newest client on this machine. */
  async newest(): Promise<{ version: string; folder: string }> {
    const versions = await readdir(this.folder).catch(() => []);
    return versions
      .filter((version) => VERSION.test(version))
      .map((version) => ({ version, folder: join(this.folder, version) }))
      .reduce((best, next) => (meetsVersion(best.version, next.version) ? best : next), this.installed);
  }

  /** Looks for a newer client now and every ten minutes; a feed that doesn't answer is asked again. */
  keepChecking(feed: string | undefined, install: (folder: string) => Promise<void>): () => void {
    if (!feed) return () => {};
    const check = async () => {
      try {
        const folder = await this.check(feed);
        if (folder) await install(folder);
      } catch (error) {
        console.warn(`No update: ${(error as Error).message}`);
      }
    };
    void check();
    const timer = setInterval(check, PERIOD);
    return () => clearInterval(timer);
  }

  /** Fetches a version newer than all that are here; answers its folder, or nothing when there is none. */
  async check(feed: string): Promise<string | undefined> {
    const { version, url, sha256 } = (await (await fetchWell(feed)).json()) as Release;
    if (!VERSION.test(version) || meetsVersion((await this.newest()).version, version)) return undefined;
    const archive = Buffer.from(await (await fetchWell(new URL(url, feed).href)).arrayBuffer());
    if (createHash('sha256').update(archive).digest('hex') !== sha256) {
      throw new Error(`Version ${version} arrived damaged.`);
    }
    const partial = join(this.folder, `${version}.partial`);
    await rm(partial, { recursive: true, force: true });
    await mkdir(partial, { recursive: true });
    await writeFile(`${partial}.tar`, archive);
    await unpack(`${partial}.tar`, partial);
    await rm(`${partial}.tar`);
    if (!existsSync(join(partial, 'index.html'))) throw new Error(`Version ${version} holds no client.`);
    await rename(partial, join(this.folder, version));
    return join(this.folder, version);
  }
}

async function fetchWell(address: string): Promise<Response> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} answered ${response.status}.`);
  return response;
}

function unpack(archive: string, folder: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const tar = spawn('tar', ['-xf', archive, '-C', folder], { stdio: 'ignore' });
    tar.on('error', reject);
    tar.on('close', (code) =>
      code === 0 ? resolve() : reject(new Error('The update can not be unpacked.')),
    );
  });
}
