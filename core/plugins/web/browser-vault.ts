import type { Vault } from '../credential-store.plugin';
import { openDatabase } from './database';

interface Sealed {
  iv: Uint8Array<ArrayBuffer>;
  data: ArrayBuffer;
}

const KEY = 'key';

/** Texts encrypted at rest; the key lives in the browser's database and can't be exported from it. */
export function browserVault(): Vault {
  const opening = openDatabase('quendra-vault');
  opening.catch(() => undefined);

  const readKey = async (): Promise<CryptoKey> => {
    const store = await opening;
    const known = (await store.get(KEY)) as CryptoKey | undefined;
    if (known) return known;
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    await store.set(KEY, made);
    return made;
  };
  // Two first writes at once must not seal with two keys, of which only one is kept.
  let known: Promise<CryptoKey> | undefined;
  const key = () => (known ??= readKey());

  return {
    async read(name) {
      const sealed = (await (await opening).get(`text.${name}`)) as Sealed | undefined;
      if (!sealed) return undefined;
      const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: sealed.iv }, await key(), sealed.data);
      return new TextDecoder().decode(plain);
    },
    async write(name, text) {
      const iv = crypto.getRandomValues(new Uint8Array(12));
      const data = await crypto.subtle.encrypt(
        { name: 'AES-GCM', iv },
        await key(),
        new TextEncoder().encode(text),
      );
      await (await opening).set(`text.${name}`, { iv, data } satisfies Sealed);
    },
    erase: async (name) => (await opening).delete(`text.${name}`),
  };
}
