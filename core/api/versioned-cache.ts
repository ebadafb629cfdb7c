import { inject, Injectable, type OnDestroy } from '@angular/core';
import { BehaviorSubject, Subject } from 'rxjs';
import { oneByOne } from '@core/util/in-turn';
import { StoragePlugin } from '../plugins/storage.plugin';

type Version = string | number;
/** The key of a record, or its id: a number, or a text of digits. */
type CacheRef = string | number;
/** "check" asks for what is newer than the versions held, "force" for everything. */
export type CacheQuestion = 'check' | 'force' | CacheRef | CacheRef[];

export interface CachedVersion {
  key?: string;
  version?: Version;
}

export interface CachedRecord {
  key: string;
  version?: Version;
  value: unknown;
}

const isId = (ref: CacheRef) => typeof ref === 'number' || /^\d+$/.test(ref);

/**
 * Records that the server keeps under a version and the device keeps a copy of. They ride on ordinary requests:
 * the request says which versions are held, the answer brings what is newer.
 */
@Injectable()
export abstract class VersionedCache<
  Entry extends CachedVersion,
  Item extends CachedRecord,
  Live,
> implements OnDestroy {
  protected readonly storage = inject(StoragePlugin);

  /** Records that have arrived and are already stored. */
  readonly updated = new Subject<Pick<Item, 'key' | 'value'> & Partial<Item>>();
  protected readonly subjects = new Map<string, Promise<BehaviorSubject<Live | undefined>>>();

  /** The first part of the storage keys. */
  protected abstract readonly kind: string;
  protected abstract readonly idField: keyof Entry & string;
  protected abstract toLive(record: Pick<Item, 'key' | 'value'>): Live;

  ngOnDestroy(): void {
    this.updated.complete();
    for (const subject of this.subjects.values()) void subject.then((live) => live.complete());
  }

  prefix(key: string): string {
    return `${this.kind}_${key}`;
  }

  /** The versions held; nothing when there are none. */
  versions(): Promise<Entry[] | undefined> {
    return this.storage.get<Entry[]>(this.prefix('versions'));
  }

  async resolveKey(ref: CacheRef | null | undefined): Promise<string | undefined> {
    if (!ref) return undefined;
    return isId(ref) ? (await this.versions())?.find((entry) => this.matches(entry, ref))?.key : String(ref);
  }

  async read<T = unknown>(ref: CacheRef): Promise<T | undefined> {
    const key = await this.resolveKey(ref);
    return key ? this.storage.get<T>(this.prefix(key)) : undefined;
  }

  /** The versions to report for a question; none asks for everything. */
  protected async held(question: CacheQuestion): Promise<Entry[]> {
    if (question === 'force') return [];
    const entries = (await this.versions()) ?? [];
    if (question === 'check') return entries;
    return [question]
      .flat()
      .map(
        (ref) =>
          entries.find((entry) => this.matches(entry, ref)) ??
          ((isId(ref) ? { [this.idField]: Number(ref) } : { key: ref }) as Entry),
      );
  }

  protected matches(entry: Entry, ref: CacheRef): boolean {
    return isId(ref) ? Number(entry[this.idField]) === Number(ref) : entry.key === ref;
  }

  /** The one live value of a key: what is stored, then whatever is announced. */
  protected live(key: string): Promise<BehaviorSubject<Live | undefined>> {
    let subject = this.subjects.get(key);
    if (!subject) {
      subject = this.open(key);
      this.subjects.set(key, subject);
      subject.catch(() => this.subjects.delete(key));
    }
    return subject;
  }

  /** Changes of the version list run one after the other, so that two answers never undo each other's. */
  protected readonly change = oneByOne();

  private async open(key: string): Promise<BehaviorSubject<Live | undefined>> {
    const live = new BehaviorSubject<Live | undefined>(undefined);
    let announced = false;
    const following = this.updated.subscribe((record) => {
      if (record.key !== key) return;
      announced = true;
      live.next(this.toLive(record));
    });
    try {
      const value = await this.read(key);
      if (value !== undefined && !announced) live.next(this.toLive({ key, value }));
      return live;
    } catch (error) {
      following.unsubscribe();
      throw error;
    }
  }
}
