import { HttpClient } from '@angular/common/http';
import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { isDifferent } from '@core/util/deep';
import { oneByOne } from '@core/util/in-turn';
import { catchError, firstValueFrom, map, of, switchMap, type BehaviorSubject, type Observable } from 'rxjs';
import { ApiUserStore } from './api-user-store';
import { BlobService } from './blob.service';
import { joinUrl, unwrapAnswer } from './urls';
import { VersionedCache, type CachedRecord, type CachedVersion, type CacheQuestion } from './versioned-cache';

/** What one user chose, mostly for one list. */
export interface UserSettingsRecord extends CachedRecord {
  idBlob: number;
  idUser: number;
}

export interface UserSettingsVersion extends CachedVersion {
  idBlob?: number;
  idUser?: number;
  /** Version of the blob behind the setting; only in reports. */
  blobVersion?: string | number;
}

export interface LiveUserSetting<T> {
  key: string;
  value: T;
}

/** The settings of the signed-in user. Those of anybody else are neither read, nor reported, nor sent back. */
@Injectable({ providedIn: 'root' })
export class UserSettingsService extends VersionedCache<
  UserSettingsVersion,
  UserSettingsRecord,
  LiveUserSetting<unknown>
> {
  protected readonly kind = 'userSettings';
  protected readonly idField = 'idBlob';

  private readonly http = inject(HttpClient);
  private readonly blobs = inject(BlobService);
  private readonly user = inject(ApiUserStore);

  constructor() {
    super();
    this.user.userRemoved.subscribe((idUser) => {
      this.change(() => this.drop((entry) => entry.idUser === idUser)).catch((error) =>
        this.warn('drop', error),
      );
    });
  }

  /** One live value for each key: the stored setting, then every one that arrives. */
  get<T = unknown>(key: string): Promise<BehaviorSubject<LiveUserSetting<T> | undefined>> {
    return this.live(key) as Promise<BehaviorSubject<LiveUserSetting<T> | undefined>>;
  }

  override async versions(): Promise<UserSettingsVersion[] | undefined> {
    const idUser = (await this.user.get())?.idreg;
    return (await super.versions())?.filter((entry) => entry.idUser === idUser);
  }

  override async read<T = unknown>(ref: string | number): Promise<T | undefined> {
    const entry = (await this.versions())?.find((held) => this.matches(held, ref));
    return entry?.key ? this.storage.get<T>(this.prefix(entry.key)) : undefined;
  }

  async resume(question: CacheQuestion = 'check'): Promise<UserSettingsVersion[]> {
    const entries = await this.held(question);
    const blobs = entries.length ? ((await this.blobs.versions()) ?? []) : [];
    return entries.map((entry) => ({
      ...entry,
      blobVersion: blobs.find(({ idreg, key }) => (entry.idBlob ? idreg === entry.idBlob : key === entry.key))
        ?.version,
    }));
  }

  param(list: readonly UserSettingsVersion[]): string {
    return list
      .map(({ idBlob, key, blobVersion, version }) =>
        [idBlob || key, blobVersion, version].filter(Boolean).join(':'),
      )
      .join(',');
  }

  async store(list: readonly UserSettingsRecord[] | null | undefined): Promise<void> {
    if (!list?.length) return;
    await this.change(async () => {
      // The answer of a sign-in comes before its user is known: the records say whose they are.
      const versions = await this.drop((entry) => entry.idUser !== list[0].idUser);
      for (const { idBlob, idUser, key, version, value } of list) {
        await this.storage.set(this.prefix(key), value);
        const entry = versions.find((held) => this.matches(held, idBlob));
        if (entry) Object.assign(entry, { idUser, key, version });
        else versions.push({ idBlob, idUser, key, version });
      }
      await this.storage.set(this.prefix('versions'), versions);
    });
  }

  /** Forgets the settings of everybody else, and says whether there were any. */
  keepOnly(idUser: number | undefined): Promise<boolean> {
    return this.change(async () => {
      const before = (await super.versions())?.length ?? 0;
      return (await this.drop((entry) => entry.idUser !== idUser)).length < before;
    });
  }

  /**
   * Sends a setting that has changed; a key that the server never sent is not the client's to create. One after the
   * other, since several lists tell the same change.
   */
  set(key: string, value: unknown): Promise<void> {
    return this.inTurn(() => this.send(key, value));
  }
  private readonly inTurn = oneByOne();

  private async send(key: string, value: unknown): Promise<void> {
    const entry = (await this.versions())?.find((held) => held.key === key);
    if (!entry) return;
    const stored = await this.storage.get(this.prefix(key));
    if (!stored) {
      console.warn(`No se ha encontrado la versión del blob '${key}' para userSettings.`);
    } else if (isDifferent(value, stored)) {
      await firstValueFrom(this.save(key, { ...entry, value } as UserSettingsRecord));
    }
  }

  /** The server's answer, already stored; nothing when it failed. */
  save(key: string, record: UserSettingsRecord): Observable<UserSettingsRecord | undefined> {
    return this.http.post(joinUrl(AppConfig.api, key), record, { withCredentials: true }).pipe(
      map((answer) => unwrapAnswer<UserSettingsRecord>(answer)),
      switchMap(async (answer) => {
        await this.store([answer]);
        return answer;
      }),
      catchError((error: unknown) => {
        this.warn('save', error);
        return of(undefined);
      }),
    );
  }

  protected toLive(record: LiveUserSetting<unknown>): LiveUserSetting<unknown> {
    return record;
  }

  /** Forgets some settings, and answers which are left. */
  private async drop(isGone: (entry: UserSettingsVersion) => boolean): Promise<UserSettingsVersion[]> {
    const versions = ((await super.versions()) ?? []).filter((entry) => entry.version);
    const gone = versions.filter(isGone);
    if (!gone.length) return versions;
    await Promise.all(gone.map(async ({ key }) => key && this.storage.remove(this.prefix(key))));
    const left = versions.filter((entry) => !isGone(entry));
    await this.storage.set(this.prefix('versions'), left);
    for (const { key } of gone) void this.subjects.get(key ?? '')?.then((live) => live.next(undefined));
    return left;
  }

  private warn(operation: string, error: unknown): void {
    console.warn(`UserSettingsService.${operation}()`, error);
  }
}
