import { Injectable } from '@angular/core';
import type { BehaviorSubject, Subscription } from 'rxjs';
import { goOnWith } from '@core/util/told';
import { VersionedCache, type CachedRecord, type CachedVersion, type CacheQuestion } from './versioned-cache';

/** A named record of the server, mostly the settings of a feature. */
export interface BlobRecord extends CachedRecord {
  idreg: number;
}

export interface BlobDeletion {
  /** Id or key of the blob that no longer exists. */
  deleted: number | string;
}

export interface BlobVersion extends CachedVersion {
  idreg?: number;
}

@Injectable({ providedIn: 'root' })
export class BlobService extends VersionedCache<BlobVersion, BlobRecord, unknown> {
  protected readonly kind = 'blob';
  protected readonly idField = 'idreg';

  constructor() {
    super();
    // The company's record is never kept from one run to the next.
    this.storage.remove(this.prefix('empresa')).catch(goOnWith());
  }

  /** One live value for each key; it keeps its last value when the blob is deleted. */
  get<T = unknown>(key: string): Promise<BehaviorSubject<T | undefined>> {
    return this.live(key) as Promise<BehaviorSubject<T | undefined>>;
  }

  /** Tells what a key holds, now and whenever it changes. */
  async follow<T>(key: string, listener: (value: T | undefined) => void): Promise<Subscription> {
    return (await this.get<T>(key)).subscribe(listener);
  }

  resume(question: CacheQuestion = 'check'): Promise<BlobVersion[]> {
    return this.held(question);
  }

  param(list: readonly BlobVersion[]): string {
    return list.map(({ idreg, key, version }) => [idreg || key, version].filter(Boolean).join(':')).join(',');
  }

  async store(list: readonly (BlobRecord | BlobDeletion)[] | null | undefined): Promise<void> {
    if (!list?.length) return;
    await this.change(async () => {
      const versions = new Set((await this.versions()) ?? []);
      const find = (ref: number | string) => [...versions].find((entry) => this.matches(entry, ref));
      for (const record of list) {
        const entry = find('deleted' in record ? record.deleted : record.idreg);
        if ('deleted' in record) {
          if (!entry?.key) continue;
          await this.storage.remove(this.prefix(entry.key));
          versions.delete(entry);
        } else {
          const { idreg, key, version, value } = record;
          await this.storage.set(this.prefix(key), value);
          versions.add(Object.assign(entry ?? {}, { idreg, key, version }));
        }
      }
      await this.storage.set(this.prefix('versions'), [...versions]);
    });
  }

  protected toLive(record: Pick<BlobRecord, 'value'>): unknown {
    return record.value;
  }
}
