import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { oneByOne } from '../../core/util/in-turn';
import type { KeyKeeper } from './key-keeper';

/**
 * Secrets of the page, such as the remembered sign-in, in one encrypted file that only this user can read. Every
 * method declared here can be called from the page.
 */
export class CredentialVault {
  readonly #file: string;
  readonly #keeper: KeyKeeper;
  /** Asking the system for it takes a moment, and the page reads at every start. */
  #key?: Buffer;
  /** Changes follow one another, so that none is lost. */
  readonly #inTurn = oneByOne();

  constructor(file: string, keeper: KeyKeeper) {
    this.#file = file;
    this.#keeper = keeper;
  }

  read(name: string): Promise<string | undefined> {
    return this.#inTurn(async () => (await this.#open())[name]);
  }

  write(name: string, text: string): Promise<void> {
    return this.#change((texts) => ({ ...texts, [name]: text }));
  }

  erase(name: string): Promise<void> {
    return this.#change(({ [name]: _gone, ...others }) => others);
  }

  #change(change: (texts: Record<string, string>) => Record<string, string>): Promise<void> {
    return this.#inTurn(async () => this.#save(change(await this.#open())));
  }

  /** What can't be decrypted belongs to a lost key: the user signs in once more. */
  async #open(): Promise<Record<string, string>> {
    const sealed = await readFile(this.#file).catch(() => undefined);
    const key = sealed && (this.#key ??= await this.#keeper.read());
    if (!sealed || !key) return {};
    try {
      const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, 12));
      decipher.setAuthTag(sealed.subarray(12, 28));
      const text = Buffer.concat([decipher.update(sealed.subarray(28)), decipher.final()]).toString('utf8');
      return JSON.parse(text) as Record<string, string>;
    } catch {
      return {};
    }
  }

  async #save(texts: Record<string, string>) {
    this.#key ??= await this.#keeper.read();
    if (!this.#key) {
      const made = randomBytes(32);
      await this.#keeper.write(made);
      this.#key = made;
    }
    const iv = randomBytes(12);
    const cipher = createCipheriv('aes-256-gcm', this.#key, iv);
    const data = Buffer.concat([cipher.update(JSON.stringify(texts), 'utf8'), cipher.final()]);
    await mkdir(dirname(this.#file), { recursive: true, mode: 0o700 });
    await writeFile(`${this.#file}.new`, Buffer.concat([iv, cipher.getAuthTag(), data]), { mode: 0o600 });
    await rename(`${this.#file}.new`, this.#file);
  }
}
