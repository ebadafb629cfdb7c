import { inject, Injectable } from '@angular/core';
import { PLUGINS_CONFIG } from './plugins-config';
import { KeyValueStore, openDatabase } from './web/database';

/**
 * Everything the client keeps between runs, under `<package>[.<prefix>].<key>`. An empty value (false, 0, "",
 * null) can't be told from one never written.
 */
@Injectable({ providedIn: 'root' })
export class StoragePlugin {
  private readonly config = inject(PLUGINS_CONFIG);
  private readonly store = openDatabase('quendra');

  constructor() {
    // Each operation reports a store that can't be opened; here it is no news yet.
    this.store.catch(() => undefined);
  }

  get packageName(): string {
    return this.config.app?.package ?? '';
  }

  ready(): Promise<KeyValueStore> {
    return this.store;
  }

  async get<T = unknown>(key: string, prefix?: string): Promise<T | undefined> {
    const value = await (await this.store).get(this.base(prefix) + key);
    return (value || undefined) as T | undefined;
  }

  async set(key: string, value: unknown, prefix?: string): Promise<true> {
    const store = await this.store;
    if (value) await store.set(this.base(prefix) + key, value);
    else await store.delete(this.base(prefix) + key);
    return true;
  }

  async remove(key: string, prefix?: string): Promise<true> {
    await (await this.store).delete(this.base(prefix) + key);
    return true;
  }

  /** The keys under the prefix, or all of the package's, without their common beginning. */
  async keys(prefix?: string): Promise<string[]> {
    const base = this.base(prefix);
    const all = await (await this.store).keys();
    return all.filter((key) => key.startsWith(base)).map((key) => key.slice(base.length));
  }

  async length(prefix?: string): Promise<number> {
    return (await this.keys(prefix)).length;
  }

  async clear(prefix?: string): Promise<void> {
    const keys = await this.keys(prefix);
    await Promise.all(keys.map((key) => this.remove(key, prefix)));
  }

  private base(prefix?: string): string {
    return prefix ? `${this.packageName}.${prefix}.` : `${this.packageName}.`;
  }
}
