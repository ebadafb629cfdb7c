/*
 * Shows notifications out of the cache of `NotificationsService`, a hundred at a time, and asks
 * the server for more once most of the cached ones are on screen. `loadPage` is the centre: the
 * first load, a refresh, the infinite scroll and the service's `cacheLoaded` all go through it.
 * Single notifications that arrive or change are put into `rows` directly. The `filterUnattended`
 * flag decides what counts as cached, and so also when the list is complete.
 */
import { Component, inject } from '@angular/core';
import { NEED_TO_SOLVE_REQUIRED } from '@core/constants/notifications';
import type { MenuActionEvent } from '@core/entity/app-entity.service';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { ListRequest } from '@core/pages/list/list-core';
import { NotificationsService } from '@core/realtime/notifications.service';
import type { CachedNotification } from '@core/realtime/notification-data';
import { TranslatePipe } from '@ngx-translate/core';
import { ShowDirective } from './show.directive';

/**
 * Rows stay locked for this long after `executeNotification` has resolved, so that a second tap
 * doesn't open another.
 */
const OPENING_MS = 850;
/** The next page of the server is asked for when this much of what is here shows. */
const NEARLY_ALL = 0.8;

/** The notifications of the signed-in user, shown from the cache of their service in steps. */
@Component({
  selector: 'app-notificaciones-list',
  imports: [...ListParts, LocalizePipe, ShowDirective, TranslatePipe],
  styles: `
    /* On a telephone most of them are one line. */
    @container list (width < 36rem) {
      h3 {
        font-size: var(--text-label);
      }
    }
    .nothing {
      font-size: var(--icon-large);
      opacity: var(--faint);
    }
  `,
  template: `
    <list-frame [list]="this" [showAdd]="false">
      <ng-template [listRow]="this" let-row>
        <i start [rowIcon]="mark(row).icon" [style.color]="mark(row).color"></i>
        <h3 rest [colorized]="filter">{{ row.notified.alert }}</h3>
        <p [show]="!row.notified.attended">
          {{ row.notified.notification.created | localize: 'mediumDateHour' }}
        </p>
        <p [show]="!!row.notified.attended">{{ row.notified.attended | localize: 'mediumDateHour' }}</p>
      </ng-template>
      <ng-template listSlot="empty">
        <ion-icon aria-hidden="true" class="nothing" name="checkmark-circle-outline" />
        <p>{{ emptyText | translate }}</p>
      </ng-template>
    </list-frame>
  `,
})
export class NotificacionesListPage extends AbstractListComponent<CachedNotification> {
  override readonly service = inject(NotificationsService);
  readonly itemsPerPage = 100;
  filterUnattended = true;
  /**
   * A copy of the service's number; the subscription in `ngOnInit` keeps it current.
   */
  unattendedCount = this.service.unattendedCount;

  /** What could be shown. */
  get cache(): CachedNotification[] {
    // `loadPage` and `checkCompletition` measure against this filtered list. With 300 cached rows
    // of which 50 are unattended, the length that counts is 50 while the filter is on.
    const { rows } = this.service.cache;
    return this.filterUnattended ? rows.filter(({ notified }) => !notified.attended) : rows;
  }

  get infiniteVisible(): boolean {
    return !this.query?.completed;
  }

  get emptyText(): string {
    // A search without matches comes first, whatever the filter; otherwise the text tells an empty
    // unattended list from an empty full one.
    if (this.search.match) return 'common.sinCoincidencias';
    return this.filterUnattended
      ? 'notificaciones.sin_notificaciones_unattended'
      : 'notificaciones.sin_notificaciones';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { service } = this;
    // The cache can be filled without this page asking for it; the rows then follow from here.
    this.follow(service.cacheLoaded, () => void this.loadPage());
    this.follow(service.notificationReceivedSubject, (row) => this.onNotificationReceived(row));
    this.follow(service.notificationUpdatedSubject, (row) => this.onNotificationUpdated(row));
    this.follow(service.unattendedCountChanged, (count) => (this.unattendedCount = count));
    this.follow(service.executeAction, (action) => void this.executeMenuAction(action));
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    // Coming back unlocks the rows at once, even if the delay of `open` has not run out.
    this.preloading = false;
    this.loading = false;
  }

  /** Begins again at the top, or goes on when there is an `event`. */
  override async request({ event }: ListRequest = {}): Promise<CachedNotification[]> {
    // The scroll passes an `event` and keeps its rows. A load that is under way keeps them too,
    // since it is still adding to them.
    if (!event && !this.loading) this.query?.clear();
    await this.loadPage(event || undefined);
    return this.rows;
  }

  async loadPage(event?: { target?: unknown }): Promise<void> {
    const { service, query, itemsPerPage } = this;
    if (!query) return;
    // Rows may already have come in singly through `onNotificationReceived`, so the next step is
    // found by `idreg` and not by a position in the cache.
    const shown = new Set(this.rows.map(({ idreg }) => idreg));
    this.rows.push(...this.cache.filter(({ idreg }) => !shown.has(idreg)).slice(0, itemsPerPage));
    query.page = 1;
    this.rowsChanged();
    // With 250 cached rows, the first step shows 100, which is under 200 (250 × 0.8), and the
    // server is left alone; the second shows 200 and asks for more. `loading` keeps a `loadPage`
    // that starts during the wait from asking again.
    if (!service.cache.completed && this.rows.length >= this.cache.length * NEARLY_ALL && !this.loading) {
      this.loading = true;
      // Without an answer the rows that are here still show.
      await service.loadCache(false).catch((error: unknown) => (this.failure = error));
      this.loading = false;
    }
    // Set after a failure as well, because the error was caught above.
    this.answered = true;
    this.checkCompletition(event?.target as HTMLIonInfiniteScrollElement | undefined);
  }

  checkCompletition(target?: HTMLIonInfiniteScrollElement): void {
    // Only the infinite scroll has a target to complete; a refresh or a `cacheLoaded` passes none.
    this.later(500, () => void target?.complete());
    // Both halves are needed: the server may have no more while cached rows still wait for their
    // step. With 200 of 250 shown this stays false, and `infiniteVisible` keeps the scroll going.
    this.query!.completed = this.service.cache.completed && this.rows.length >= this.cache.length;
  }

  toggleUnattended(): void {
    this.filterUnattended = !this.filterUnattended;
    // The rows of the other filter begin at the top, so the old position means nothing.
    void this.scrollToTop();
    void this.request();
  }

  async executeMenuAction({ name }: MenuActionEvent): Promise<void> {
    if (name === 'toggleUnattended') this.toggleUnattended();
    else if (name === 'markAllAsAttended') await this.service.markAllAsAttended();
    // Comes after the awaited marking, and also after a toggle, which doesn't wait for its rows.
    this.service.loadingChanged.next(false);
  }

  override selectRow(row?: CachedNotification | 'new' | null): void {
    // While one notification is opening, `preloading` holds its `idreg` and further taps are
    // ignored.
    if (row && row !== 'new' && !this.preloading) void this.open(row);
  }

  private async open(row: CachedNotification) {
    this.preloading = row.idreg;
    // Opening is not the same as solving: a notification that has to be solved goes with
    // `forceAttended` false, the others with true.
    const forceAttended = row.notified.needToSolve !== NEED_TO_SOLVE_REQUIRED;
    await this.service.executeNotification(row, { forceAttended });
    this.later(OPENING_MS, () => (this.preloading = false));
  }

  onNotificationReceived(row: CachedNotification): void {
    // Under the unattended filter an attended notification has no place in the list.
    if (this.filterUnattended && row.notified.attended) return;
    // The comparison is by object, not by `idreg`; a row that isn't there yet goes to the top.
    if (!this.rows.includes(row)) this.rows.unshift(row);
    this.rowsChanged();
  }

  onNotificationUpdated(row: CachedNotification): void {
    // Once attended, a row leaves the filtered list. In the other cases it is drawn again, or
    // added if it was not shown.
    if (this.filterUnattended && row.notified.attended) this.spliceRow(row);
    else this.onNotificationReceived(row);
  }

  mark({ notified }: CachedNotification): { icon: string; color: string } {
    // Being attended outweighs `needToSolve`: what has been dealt with is green even if it once
    // had to be solved.
    if (notified.attended) return { icon: 'checkmark-circle', color: 'var(--green)' };
    if (!notified.needToSolve) return { icon: 'help-circle', color: 'var(--muted)' };
    // Red is what somebody has to solve; that a driver is new can wait.
    const mustSolve = notified.needToSolve === NEED_TO_SOLVE_REQUIRED;
    return { icon: 'alert-circle', color: mustSolve ? 'var(--red)' : 'var(--muted)' };
  }
}
