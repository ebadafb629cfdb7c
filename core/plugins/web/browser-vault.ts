import { oneByOne } from '@core/util/in-turn';
import { openDatabase } from './database';

/** Keeps texts that nobody but this user on this device may read. */
export interface Vault {
  read(key: string): Promise<string | undefined>;
  write(key: string, text: string): Promise<void>;
  erase(key: string): Promise<void>;
}

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

const KEY = 'key';

/** Texts encrypted at rest; the key lives in the browser's database and can't be exported from it. */
export function browserVault(): Vault {
  const opening = openDatabase('quendra-vault');
  opening.catch(() => undefined);

  const openKey = async () => {
    const made = crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
    return (await opening).keep(KEY, await made);
  };
  let known: Promise<CryptoKey> | undefined;
  const key = () => (known ??= openKey());

  /** Sealing takes a moment: what is erased meanwhile must stay away, and the newest text must stay. */
  const inTurn = oneByOne();

  return {
    read: (name) =>
      inTurn(async () => {
        const sealed = (await (await opening).get(`text.${name}`)) as Sealed | undefined;
        if (!sealed) return undefined;
        try {
          const algorithm = { name: 'AES-GCM', iv: sealed.iv };
          return new TextDecoder().decode(await crypto.subtle.decrypt(algorithm, await key(), sealed.data));
        } catch {
          // Written under a key that is gone: the same as never written.
          return undefined;
        }
      }),
    write: (name, text) =>
      inTurn(async () => {
        // The key may have been cleared away since.
        known = (await opening).keep(KEY, await key());
        const iv = crypto.getRandomValues(new Uint8Array(12));
        const bytes = new TextEncoder().encode(text);
        const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await key(), bytes);
        await (await opening).set(`text.${name}`, { iv, data } satisfies Sealed);
      }),
    erase: (name) => inTurn(async () => (await opening).delete(`text.${name}`)),
  };
}
