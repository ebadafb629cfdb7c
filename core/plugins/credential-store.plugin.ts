import { inject, Injectable } from '@angular/core';
import { nativePlugin } from './native-host';
import { StoragePlugin } from './storage.plugin';
import { browserVault, type Vault } from './web/browser-vault';

/**
 * Secrets such as the remembered sign-in. The desktop and the phone keep them in the system's protected
 * storage, the browser encrypted under a key that no script can take out.
 */
@Injectable({ providedIn: 'root' })
export class CredentialStorePlugin {
  private readonly storage = inject(StoragePlugin);
  private vault?: Vault;

  /** Over plain http a browser has no way to keep a secret. */
  get isAvailable(): boolean {
    return !!nativePlugin('CredentialVault') || !!globalThis.crypto?.subtle;
  }

  async get<T>(key: string): Promise<T | undefined> {
    const text = await this.open().read(this.fullKey(key));
    if (text) return JSON.parse(text) as T;
    return this.adoptPlainRecord<T>(key);
  }

  async set(key: string, value: unknown): Promise<void> {
    await this.open().write(this.fullKey(key), JSON.stringify(value));
    await this.storage.remove(key);
  }

  async remove(key: string): Promise<void> {
    await Promise.all([this.open().erase(this.fullKey(key)), this.storage.remove(key)]);
  }

  /** Earlier versions left the record readable in the plain store: it moves here and goes from there. */
  private async adoptPlainRecord<T>(key: string): Promise<T | undefined> {
    const plain = await this.storage.get<T>(key);
    if (plain) await this.set(key, plain);
    return plain;
  }

  private open(): Vault {
    return (this.vault ??= (nativePlugin<Vault>('CredentialVault') as Vault | undefined) ?? browserVault());
  }

  private fullKey(key: string): string {
    return `${this.storage.packageName}.${key}`;
  }
}
