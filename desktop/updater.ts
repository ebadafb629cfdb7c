import { spawn } from 'node:child_process';
import { createHash, createPublicKey, verify } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, statfs, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { meetsVersion } from '../core/util/version';
import { oneByOne } from '../core/util/in-turn';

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

export interface InstalledClient {
  version: string;
  folder: string;
}

/** Why a version that is there can't be taken. */
export type Fault = 'damaged' | 'unsigned' | 'noRoom' | 'stranger';

export class Refusal extends Error {
  constructor(
    readonly fault: Fault,
    message: string,
    readonly version = '',
  ) {
    super(message);
  }
}

const LOOK_EVERY_MS = 600_000;
const VERSION = /^\d+(\.\d+)*$/;
/** Stands beside a client that has shown a screen. */
const WORKS = '.works';
/** Stands beside one that hasn't, with the number of windows in which it showed nothing. */
const TRIED = '.tried';
const MOST_TRIES = 2;
/** What browsers and Node say of a certificate that nobody they know has signed, or that isn't for this server. */
const CERTIFICATE = /CERT|SIGNATURE|ALTNAME|ISSUER/;

/** Newer clients, fetched from the deployment's feed into a folder of their own beside the installed one. */
export class Updater {
  /** How often a client has shown nothing since the program began. */
  private readonly blanks = new Map<string, number>();
  /** Two that fetch at once would write into one folder. */
  private readonly inTurn = oneByOne();

  constructor(
    private readonly folder: string,
    private readonly installed: InstalledClient,
    private readonly get: typeof fetch = fetch,
  ) {}

  /** The newest client on this machine, unless it has been given up. */
  async newest(): Promise<InstalledClient> {
    const [newest = this.installed] = await this.usable();
    return newest;
  }

  /** Its first screen shows: from now on nothing speaks against this client but what happens before one's eyes. */
  async hasBegun({ version, folder }: InstalledClient): Promise<void> {
    this.blanks.delete(version);
    if (folder === this.installed.folder) return;
    await writeFile(join(this.folder, version + WORKS), '');
    await remove(join(this.folder, version + TRIED));
  }

  /**
   * Its window was open and showed nothing. Answers whether it is given up: for this run, and for good if it has never
   * shown a screen. A start that was cut short is told to nobody, and counts for nothing.
   */
  async showedNothing({ version, folder }: InstalledClient): Promise<boolean> {
    this.blanks.set(version, (this.blanks.get(version) ?? 0) + 1);
    const isOnTrial = folder !== this.installed.folder && !(await this.names()).includes(version + WORKS);
    if (isOnTrial) {
      const tries = String((await this.tries(version)) + 1);
      // A full disk forgets it with the next run.
      await writeFile(join(this.folder, version + TRIED), tries).catch(console.warn);
    }
    return this.isGivenUp(version);
  }

  private async isGivenUp(version: string): Promise<boolean> {
    return Math.max(this.blanks.get(version) ?? 0, await this.tries(version)) >= MOST_TRIES;
  }

  private async tries(version: string): Promise<number> {
    const text = await readFile(join(this.folder, version + TRIED), 'utf8').catch(() => '0');
    // Former windows left an empty mark with every start, also with one that was cut short.
    return text ? Number(text) : 1;
  }

  /** Removes all but the newest client and the one before, and what was left of a download. None may be in use. */
  async tidy(): Promise<void> {
    const newest = (await this.usable()).slice(0, 2).map(({ version }) => version);
    // What showed nothing in this run may do well in the next one.
    const kept = [...newest, ...this.blanks.keys()].flatMap((version) => [version, version + WORKS]);
    const names = await this.names();
    await Promise.all(
      names
        .filter((name) => !kept.includes(name) && !name.endsWith(TRIED))
        .map((name) => remove(join(this.folder, name))),
    );
  }

  /** Clients newer than the installed one that may be taken, the newest first. */
  private async usable(): Promise<InstalledClient[]> {
    const versions = (await this.names()).filter((version) => this.isNewClient(version));
    const givenUp = await Promise.all(versions.map((version) => this.isGivenUp(version)));
    return versions
      .filter((_, index) => !givenUp[index])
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

  /**
   * Looks for a newer client now and ten minutes after each look. What can't be taken is told once, a feed that doesn't
   * answer is asked again.
   */
  keepChecking(
    source: UpdateSource,
    announce: () => Promise<void>,
    tell: (refusal: Refusal) => Promise<void>,
  ): () => void {
    if (!source.updateFeed) return () => {};
    let timer: NodeJS.Timeout | undefined;
    let isOver = false;
    const told = new Set<string>();
    const check = async () => {
      try {
        if (await this.check(source)) await announce();
      } catch (error) {
        console.warn(`No update: ${(error as Error).message}`);
        if (error instanceof Refusal && !told.has(error.message)) {
          told.add(error.message);
          void tell(error);
        }
      }
      if (!isOver) timer = setTimeout(() => void check(), LOOK_EVERY_MS);
    };
    void check();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }

  /**
   * Fetches a version newer than all that have been here; answers its folder, or nothing when there is none. With
   * `again` one that a former run has given up is fetched and tried once more.
   */
  check(source: UpdateSource, again = false): Promise<string | undefined> {
    return this.inTurn(() => this.fetchNewer(source, again));
  }

  private async fetchNewer({ updateFeed = '', updateKey = '' }: UpdateSource, again: boolean) {
    const { version, url, sha256, signature } = (await (await this.fetch(updateFeed)).json()) as Release;
    if (!VERSION.test(version) || (await this.knows(version, again))) return undefined;
    if (!isSigned(`${version} ${sha256}`, signature, updateKey)) {
      throw new Refusal('unsigned', `Version ${version} is not signed by the platform.`, version);
    }
    const archive = Buffer.from(await (await this.fetch(new URL(url, updateFeed).href)).arrayBuffer());
    if (createHash('sha256').update(archive).digest('hex') !== sha256) {
      throw new Refusal('damaged', `Version ${version} arrived damaged.`, version);
    }
    const folder = join(this.folder, version);
    const partial = `${folder}.partial`;
    try {
      await mkdir(partial, { recursive: true });
      await writeFile(`${partial}.tar`, archive);
      await refuseLinks(`${partial}.tar`, version);
      await tar('-xf', `${partial}.tar`, '-C', partial);
      if (!existsSync(join(partial, 'index.html'))) {
        throw new Refusal('damaged', `Version ${version} holds no client.`, version);
      }
      await Promise.all([folder, folder + TRIED].map(remove));
      this.blanks.delete(version);
      await rename(partial, folder);
    } catch (error) {
      if (!(await hasRoom(this.folder, 2 * archive.length))) {
        throw new Refusal('noRoom', `There is no room for version ${version}.`, version);
      }
      throw error;
    } finally {
      await Promise.all([remove(partial), remove(`${partial}.tar`)]);
    }
    return folder;
  }

  /** Whether this client or a newer one has been here, also one that never began. */
  private async knows(version: string, again: boolean): Promise<boolean> {
    const tried = (await this.names())
      .filter((name) => name.endsWith(TRIED))
      .map((name) => name.slice(0, -TRIED.length))
      .filter((one) => !again || this.blanks.has(one));
    const known = [(await this.newest()).version, ...tried];
    return known.some((one) => meetsVersion(one, version));
  }

  /** Only over an encrypted way, also where the address leads on to another. */
  private async fetch(address: string): Promise<Response> {
    if (!address.startsWith('https://')) throw new Error(`${address} is no https address.`);
    const response = await this.get(address).catch((error: Error & { cause?: { code?: string } }) => {
      const code = error.cause?.code ?? '';
      if (!CERTIFICATE.test(code)) throw error;
      throw new Refusal('stranger', `${address} shows a certificate that is unknown here (${code}).`);
    });
    if (response.url && !response.url.startsWith('https://'))
      throw new Error(`${address} leads out of https.`);
    if (!response.ok) throw new Error(`${address} answered ${response.status}.`);
    return response;
  }
}

async function hasRoom(folder: string, bytes: number): Promise<boolean> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize > bytes;
}

const remove = (path: string) => rm(path, { recursive: true, force: true });

function isSigned(text: string, signature: unknown, key: string): boolean {
  if (!key || typeof signature !== 'string') return false;
  const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  return verify(null, Buffer.from(text), publicKey, Buffer.from(signature, 'base64'));
}

/** A link in the archive could point, or be written through, to anywhere on the machine. */
async function refuseLinks(archive: string, version: string): Promise<void> {
  const entries = (await tar('-tvf', archive)).split('\n').filter(Boolean);
  if (entries.some((entry) => !/^[-d]/.test(entry))) {
    throw new Refusal('damaged', `Version ${version} holds links.`, version);
  }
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
