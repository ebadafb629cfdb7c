import { inject, Injectable } from '@angular/core';
import { deepAssign } from '@core/util/deep';
import { firstValueFrom, type Observable, Subject } from 'rxjs';
import { answered } from '../api/api-error';
import { AppEntityService } from '../entity/app-entity.service';
import { EntityModel } from '../entity/entity-model';
import { EntityQuery } from '../entity/entity-query';
import { BadgePlugin } from '../plugins/badge.plugin';
import type { Notified, NotifiedUser } from './channel-contract';
import { notifiedUsersSchema, readNotification } from './notified-users.schema';
import type { CachedNotification } from './notification-data';
import { serverClock } from '../util/server-clock';

/** The settings record `notificationsSettings` of the server. */
export interface NotificationsSettings {
  audit?: { itemsPerPage?: number };
  /** In seconds. */
  toastDuration?: number;
  /** The sounds to choose from: a file name and the translation key of its name. */
  audios?: { value: string; display: string }[];
}

const ITEMS_PER_PAGE = 1_000;

const createdOf = ({ notified }: CachedNotification) => notified.notification.created ?? '';

/** First layer of the notifications service: what the signed-in user has been told, and what of it is attended. */
@Injectable()
export abstract class NotificationCache extends AppEntityService {
  override readonly schema = notifiedUsersSchema;
  readonly cache = new EntityQuery(new EntityModel(notifiedUsersSchema, this.translate));
  unattendedCount = 0;
  notificationsSettings?: NotificationsSettings;

  /** A page of the cache has been loaded. */
  readonly cacheLoaded = new Subject<void>();
  /** New in the cache. */
  readonly notificationReceivedSubject = new Subject<CachedNotification>();
  readonly notificationUpdatedSubject = new Subject<CachedNotification>();
  readonly unattendedCountChanged = new Subject<number>();

  private readonly badge = inject(BadgePlugin);
  /** The one object of each that everybody speaks of, by key. */
  private readonly known = new Map<number, CachedNotification>();

  /** Loads the next page, if there is one. */
  async loadCache(executeQueueAfter: boolean): Promise<CachedNotification[]> {
    const { cache, known } = this;
    if (cache.completed) return [];
    const itemsPerPage = this.notificationsSettings?.audit?.itemsPerPage ?? ITEMS_PER_PAGE;
    const rows = await firstValueFrom(this.getRows(cache, { itemsPerPage }));
    const found = cache.rows.filter(({ idreg }) => !known.has(idreg));
    for (const row of found) known.set(row.idreg, row);
    // What was here stays the same object, with what was done to it in the meantime.
    cache.rows = cache.rows.map((row) => {
      const former = known.get(row.idreg)!;
      return former === row ? row : this.merge(former, row);
    });
    this.sortCache();
    this.updateUnattendedCount();
    this.cacheLoaded.next();
    this.onFound(found);
    if (executeQueueAfter) this.executeQueueSoon();
    return rows;
  }

  /** What was created or attended after a moment, as the server has it. */
  auditCache(since: string): Promise<CachedNotification[]> {
    const query = new EntityQuery(this.cache.model, 'audit');
    return firstValueFrom(
      this.getRows(query, {
        paginate: false,
        search: {
          AND: [
            ['idUser', '=', this.user.idreg],
            {
              OR: [
                ['notified.attended', '>', since],
                ['notified.notification.created', '>', since],
              ],
            },
          ],
        },
      }),
    );
  }

  /** Reads rows as they come from the server. */
  protected read(rows: readonly NotifiedUser[]): CachedNotification[] {
    return rows.map((row) => readNotification(row, this.translate));
  }

  /** Takes rows in and tells who follows them, the new ones first. */
  updateCache(rows: readonly CachedNotification[]): void {
    if (!rows.length) return;
    const { known } = this;
    const received: CachedNotification[] = [];
    const updated = new Set<CachedNotification>();
    for (const row of rows) {
      const cached = known.get(row.idreg);
      if (cached) {
        updated.add(this.merge(cached, row));
      } else {
        known.set(row.idreg, row);
        received.push(row);
      }
    }
    this.cache.rows.push(...received);
    this.sortCache();
    this.updateUnattendedCount();
    for (const row of received) this.notificationReceivedSubject.next(row);
    for (const row of updated) this.notificationUpdatedSubject.next(row);
  }

  updateUnattendedCount(): void {
    this.unattendedCount = this.cache.rows.filter(({ notified }) => !notified.attended).length;
    this.unattendedCountChanged.next(this.unattendedCount);
    void this.badge.setBagde(this.unattendedCount);
  }

  /** Marks it at once; a refusal of the server takes the mark back. */
  async markAsAttended(notification: CachedNotification): Promise<void> {
    notification.processed = true;
    const { notified } = notification;
    if (notified.attended) return;
    const attended = serverClock.at();
    const former = { attended: notified.attended, idAttended: notified.idAttended };
    const marks = { attended, idAttended: Number(this.user.idreg) };
    Object.assign(notified, marks);
    this.updateUnattendedCount();
    if (await this.saveMarks(notification, marks)) return;
    if (notified.attended === attended) Object.assign(notified, former);
    this.updateUnattendedCount();
  }

  /** The marked rows come back over the channel. */
  async markAllAsAttended(): Promise<void> {
    if (await this.send(() => this.api.get('markAllAsAttended'))) this.updateUnattendedCount();
  }

  /** Nothing of a user who leaves stays behind. */
  override async clearCache(): Promise<true> {
    this.cache.clear();
    this.known.clear();
    this.updateUnattendedCount();
    return super.clearCache();
  }

  /** Answers whether the server has them. */
  protected saveMarks({ idreg, idNotified, notified }: CachedNotification, marks: Partial<Notified>) {
    const { idNotificationType, data } = notified.notification;
    return this.send(() =>
      this.api.put(`notifiedUser?id=${idreg}&rel=notified`, {
        idNotified,
        notified: { ...marks, notification: { idNotificationType, data } },
      }),
    );
  }

  protected async send(request: () => Observable<unknown>): Promise<boolean> {
    try {
      await answered(request());
      return true;
    } catch (error) {
      const message = 'notifications.errorGeneric';
      void this.showError({ error, header: 'common.error', message });
      return false;
    }
  }

  private merge(cached: CachedNotification, newer: CachedNotification): CachedNotification {
    const { processed } = cached;
    const { attended, idAttended } = cached.notified;
    deepAssign(cached, newer);
    cached.processed = processed;
    // Attended is attended for good, even if an older copy comes late.
    if (attended && !cached.notified.attended) Object.assign(cached.notified, { attended, idAttended });
    return cached;
  }

  /** The newest first, also of those of one second. */
  private sortCache() {
    this.cache.rows.sort((a, b) => {
      const [one, other] = [createdOf(a), createdOf(b)];
      return one === other ? b.idreg - a.idreg : one < other ? 1 : -1;
    });
  }

  protected abstract executeQueueSoon(): void;
  /** Of these the list has told first, and the channel hadn't yet. */
  protected abstract onFound(rows: readonly CachedNotification[]): void;
}
