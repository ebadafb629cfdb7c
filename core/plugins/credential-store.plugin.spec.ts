/*
 * Checks that secrets outlive a restart, that overlapping writes and removals end in the order
 * they were called, and that plain records move into the vault. A restart is a fresh set of
 * services over the same fake IndexedDB, so whatever a later start reads must really have been
 * stored.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { IDBFactory } from 'fake-indexeddb';
import { CredentialStorePlugin } from './credential-store.plugin';
import { PLUGINS_CONFIG } from './plugins-config';
import { StoragePlugin } from './storage.plugin';
import { openDatabase } from './web/database';

/** A start of the client, on the same device as the former one. */
const start = () => {
  // Drops the former injector, so the new services hold no open vault or other memory of the last
  // start.
  TestBed.resetTestingModule();
  const config = { debugEnabled: false, debugPlugins: [], app: { package: 'com.quendra' } };
  TestBed.configureTestingModule({
    providers: [provideCore(), { provide: PLUGINS_CONFIG, useValue: config }],
  });
  return { vault: TestBed.inject(CredentialStorePlugin), storage: TestBed.inject(StoragePlugin) };
};
const credentials = { email: 'a@b.test', password: 'Clave123' };

describe('CredentialStorePlugin', () => {
  // Other specs run in the same process, and are to find none.
  beforeAll(() => void (globalThis.indexedDB = new IDBFactory()));
  afterAll(() => Reflect.deleteProperty(globalThis, 'indexedDB'));
  afterEach(leavePlatform);

  it('keeps a secret over a restart, sealed under a key that can not be taken out', async () => {
    standOn('web');
    const { vault } = start();
    // Two clients write at the same time into a database that has no key yet. Both values must be
    // readable later, which fails if each seals under a key of its own.
    await Promise.all([vault.set('user_credentials', credentials), start().vault.set('other', 1)]);
    const next = start().vault;
    expect(await next.get('user_credentials')).toEqual(credentials);
    expect(await next.get('other')).toBe(1);

    const database = await openDatabase('quendra-vault');
    expect(((await database.get('key')) as CryptoKey).extractable).toBe(false);
    // Records lie under 'text.' plus the package name plus the key.
    const sealed = (await database.get('text.com.quendra.user_credentials')) as { data: ArrayBuffer };
    expect(new TextDecoder().decode(sealed.data)).not.toContain('Clave123');

    await next.remove('user_credentials');
    expect(await start().vault.get('user_credentials')).toBeUndefined();
  });

  it('keeps nothing that was removed while it was still being written', async () => {
    standOn('web');
    const { vault } = start();
    await Promise.all([vault.set('api_user', { apiToken: 'T1' }), vault.remove('api_user')]);
    expect(await start().vault.get('api_user')).toBeUndefined();
    // The million characters are far more work to seal than the six of 'newest', yet the later
    // call has to win.
    await Promise.all([vault.set('api_user', 'x'.repeat(1e6)), vault.set('api_user', 'newest')]);
    expect(await start().vault.get('api_user')).toBe('newest');
  });

  it('takes over the plain record of an earlier version', async () => {
    const texts = new Map<string, string>();
    standOn('desktop', {
      CredentialVault: {
        read: async (key: string) => texts.get(key),
        write: async (key: string, text: string) => void texts.set(key, text),
        erase: async (key: string) => void texts.delete(key),
      },
    });
    const { vault, storage } = start();
    await storage.set('user_credentials', credentials);
    // The vault is still empty here, so get() falls back to the plain store, writes the record
    // into the vault and removes the plain copy.
    expect(await vault.get('user_credentials')).toEqual(credentials);
    expect(await storage.get('user_credentials')).toBeUndefined();
    expect([...texts]).toEqual([['com.quendra.user_credentials', JSON.stringify(credentials)]]);
  });
});
