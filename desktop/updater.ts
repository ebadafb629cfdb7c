import { spawn } from 'node:child_process';
import { createHash, createPublicKey, verify } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { meetsVersion } from '../core/util/version';

/** What the feed answers: the newest version and where its client is, packed with tar. */
interface Release {
  version: string;
  url: string;
  sha256: string;
  /** Ed25519, base64, of the text "<version> <sha256>": an old client can't be passed off as a new one. */
  signature: string;
}

interface UpdateSource {
  updateFeed?: string;
  /** The public half of the key that signs releases, as base64 of its DER form. */
  updateKey?: string;
}

interface InstalledClient {
  version: string;
  folder: string;
}

const LOOK_EVERY_MS = 600_000;
const VERSION = /^\d+(\.\d+)*$/;
/** Stands beside a client from its first start until it says that it has begun. */
const TRIED = '.tried';

/** Newer clients, fetched from the deployment's feed into a folder of their own beside the installed one. */
export class Updater {
  constructor(
    private readonly folder: string,
    private readonly installed: InstalledClient,
    private readonly get: typeof fetch = fetch,
  ) {}

  /** The newest client on this machine, unless it has been tried and never begun. */
  async newest(): Promise<InstalledClient> {
    const [newest = this.installed] = await this.usable();
    return newest;
  }

  /** Tries a client that was fetched; what it answers is to be called once the client has begun. */
  async attempt({ version, folder }: InstalledClient): Promise<() => Promise<void>> {
    const mark = join(this.folder, version + TRIED);
    if (folder !== this.installed.folder) await writeFile(mark, '');
    return () => remove(mark);
  }

  /** Removes all but the newest client and the one before, and what was left of a download. None may be in use. */
  async tidy(): Promise<void> {
    const kept = (await this.usable()).slice(0, 2).map(({ version }) => version);
    const names = await this.names();
    await Promise.all(
      names
        .filter((name) => !kept.includes(name) && !name.endsWith(TRIED))
        .map((name) => remove(join(this.folder, name))),
    );
  }

  /** Clients newer than the installed one that may be taken, the newest first. */
  private async usable(): Promise<InstalledClient[]> {
    const names = await this.names();
    return names
      .filter((version) => !names.includes(version + TRIED) && this.isNewClient(version))
      .map((version) => ({ version, folder: join(this.folder, version) }))
      .sort((a, b) => (meetsVersion(a.version, b.version) ? -1 : 1));
  }

  private isNewClient(name: string): boolean {
    const isWhole = VERSION.test(name) && existsSync(join(this.folder, name, 'index.html'));
    return isWhole && !meetsVersion(this.installed.version, name);
  }

  private names(): Promise<string[]> {
    return readdir(this.folder).catch(() => []);
  }

  /** Looks for a newer client now and ten minutes after each look; a feed that doesn't answer is asked again. */
  keepChecking(source: UpdateSource, announce: () => Promise<void>): () => void {
    if (!source.updateFeed) return () => {};
    let timer: NodeJS.Timeout | undefined;
    let isOver = false;
    const check = async () => {
      try {
        if (await this.check(source)) await announce();
      } catch (error) {
        const { message, cause } = error as Error & { cause?: { code?: string } };
        console.warn(`No update: ${message}`, cause?.code ?? '');
      }
      if (!isOver) timer = setTimeout(() => void check(), LOOK_EVERY_MS);
    };
    void check();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }

  /** Fetches a version newer than all that have been here; answers its folder, or nothing when there is none. */
  async check({ updateFeed = '', updateKey = '' }: UpdateSource): Promise<string | undefined> {
    const { version, url, sha256, signature } = (await (await this.fetch(updateFeed)).json()) as Release;
    if (!VERSION.test(version) || (await this.knows(version))) return undefined;
    if (!isSigned(`${version} ${sha256}`, signature, updateKey)) {
      throw new Error(`Version ${version} is not signed by the platform.`);
    }
    const archive = Buffer.from(await (await this.fetch(new URL(url, updateFeed).href)).arrayBuffer());
    if (createHash('sha256').update(archive).digest('hex') !== sha256) {
      throw new Error(`Version ${version} arrived damaged.`);
    }
    const folder = join(this.folder, version);
    const partial = `${folder}.partial`;
    try {
      await mkdir(partial, { recursive: true });
      await writeFile(`${partial}.tar`, archive);
      await refuseLinks(`${partial}.tar`);
      await tar('-xf', `${partial}.tar`, '-C', partial);
      if (!existsSync(join(partial, 'index.html'))) throw new Error(`Version ${version} holds no client.`);
      await remove(folder);
      await rename(partial, folder);
    } finally {
      await Promise.all([remove(partial), remove(`${partial}.tar`)]);
    }
    return folder;
  }

  /** Whether this client or a newer one has been here, also one that never began. */
  private async knows(version: string): Promise<boolean> {
    const tried = (await this.names()).filter((name) => name.endsWith(TRIED));
    const known = [(await this.newest()).version, ...tried.map((name) => name.slice(0, -TRIED.length))];
    return known.some((one) => meetsVersion(one, version));
  }

  /** Only over an encrypted way, also where the address leads on to another. */
  private async fetch(address: string): Promise<Response> {
    if (!address.startsWith('https://')) throw new Error(`${address} is no https address.`);
    const response = await this.get(address);
    if (response.url && !response.url.startsWith('https://'))
      throw new Error(`${address} leads out of https.`);
    if (!response.ok) throw new Error(`${address} answered ${response.status}.`);
    return response;
  }
}

const remove = (path: string) => rm(path, { recursive: true, force: true });

function isSigned(text: string, signature: unknown, key: string): boolean {
  if (!key || typeof signature !== 'string') return false;
  const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  return verify(null, Buffer.from(text), publicKey, Buffer.from(signature, 'base64'));
}

/** A link in the archive could point, or be written through, to anywhere on the machine. */
async function refuseLinks(archive: string): Promise<void> {
  const entries = (await tar('-tvf', archive)).split('\n').filter(Boolean);
  if (entries.some((entry) => !/^[-d]/.test(entry))) throw new Error('The update holds links.');
}

function tar(...args: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const process = spawn('tar', args, { stdio: ['ignore', 'pipe', 'ignore'] });
    const chunks: Buffer[] = [];
    process.stdout.on('data', (chunk: Buffer) => chunks.push(chunk));
    process.on('error', reject);
    process.on('close', (code) =>
      code === 0
        ? resolve(Buffer.concat(chunks).toString('utf8'))
        : reject(new Error('The update can not be unpacked.')),
    );
  });
}
