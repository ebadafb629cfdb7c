import { Injectable } from '@angular/core';
import { Subject } from 'rxjs';
import { ActiveComponentsService } from '../base/active-components.service';
import { panelAround } from '../base/panel-window';
import { pause } from '../util/pause';
import type { RowId } from '../util/rows';
import { NotificationPresenter } from './notification-presenter';
import { type CachedNotification, dataOf, isAbout, typeOf } from './notification-data';

const QUEUE_AFTER_MS = 1_500;

const isWaiting = ({ processed, notified }: CachedNotification) =>
  !processed && !!notified.mandatory && !notified.attended;

const LOOK_EVERY_MS = 500;

/** Third layer: some notifications must be dealt with, one at a time. */
@Injectable()
export abstract class MandatoryQueue extends NotificationPresenter {
  /** The one that a screen is dealing with. */
  mandatoryPending?: CachedNotification | null;
  /** That screen has finished: true when the matter is settled, false when the user put it aside. */
  readonly mandatoryNotificationCompleted = new Subject<boolean>();

  private queueTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    super();
    this.mandatoryNotificationCompleted.subscribe((settled) => void this.completeMandatory(settled));
  }

  /**
   * Starts the newest one that waits, unless one is under way. Its screen doesn't open under somebody's hands. Once none is
   * left, what was held back meanwhile is told.
   */
  executeQueue(): void {
    if (this.mandatoryPending) return;
    if (this.typing.isActive || this.isEditing) return void this.executeLater();
    let next: CachedNotification | undefined;
    while ((next = this.cache.rows.find(isWaiting))) {
      this.held.delete(next);
      this.executeNotificationSubject.next(next);
      const owner = this.ownerOf(next);
      if (owner) return void owner.openByItself(next);
      next.processed = true;
    }
    this.showHeldBack();
  }

  private isPostponed = false;
  private async executeLater(): Promise<void> {
    if (this.isPostponed) return;
    this.isPostponed = true;
    await this.whenFree(() => this.showHeldBack());
    this.isPostponed = false;
    this.executeQueue();
  }

  /**
   * Settles when a screen may open by itself: nobody types, and no form would be left with changes in it. That may take long:
   * `tell` says meanwhile what waits. What has waited for the end of the session is nobody's.
   */
  whenFree(tell: () => void): Promise<void> {
    return this.scope.hear(this.untilFree(tell));
  }
  private async untilFree(tell: () => void): Promise<void> {
    await this.typing.pause();
    if (!this.isEditing) return;
    tell();
    while (this.isEditing) {
      await pause(LOOK_EVERY_MS);
      await this.typing.pause();
    }
  }

  /** Whether a page that opens now leaves a form with changes in it: none in a panel, and none below another page. */
  get isEditing(): boolean {
    const { stack } = this.injector.get(ActiveComponentsService);
    const isLeft = (element: HTMLElement | null = null) =>
      !element?.closest('.ion-page-hidden') && !panelAround(element);
    return Object.values(stack)
      .flat()
      .some((one) => one.hasUnsavedChanges?.() && isLeft(one.elementRef?.nativeElement));
  }

  protected executeQueueSoon(): void {
    clearTimeout(this.queueTimer);
    this.queueTimer = setTimeout(() => this.executeQueue(), QUEUE_AFTER_MS);
  }

  /** Makes it the one that is dealt with. */
  executeMandatory(notification: CachedNotification, showAlert = true): void {
    this.mandatoryPending = notification;
    if (showAlert) void this.alertNotification(notification);
  }

  /** Dealt with on another console, it holds up nobody here. */
  override updateUnattendedCount(): void {
    super.updateUnattendedCount();
    if (!this.mandatoryPending?.notified.attended) return;
    this.mandatoryPending = null;
    this.executeQueueSoon();
  }

  /** Its screen couldn't be opened, or is gone without a word: the next one has its turn. */
  letMandatoryGo(notification: CachedNotification): void {
    for (const one of this.withItsLike(notification)) one.processed = true;
    if (this.mandatoryPending && this.mandatoryPending.idreg !== notification.idreg) return;
    this.mandatoryPending = null;
    this.executeQueue();
  }

  /** A screen has dealt with the one that waits, or puts it aside; one that speaks of something else waits on. */
  settleMandatory(settled: boolean, isOwn: (notification: CachedNotification) => boolean): void {
    if (this.mandatoryPending && isOwn(this.mandatoryPending))
      this.mandatoryNotificationCompleted.next(settled);
  }

  /** It stays unattended, but nobody has to deal with it any more. */
  async avoidMandatory(notification: CachedNotification): Promise<void> {
    notification.processed = true;
    const { notified } = notification;
    if (!notified.mandatory) return;
    notified.mandatory = false;
    if (!(await this.saveMarks(notification, { mandatory: false }))) notified.mandatory = true;
  }

  override clearCache(): Promise<true> {
    clearTimeout(this.queueTimer);
    this.mandatoryPending = null;
    this.isPostponed = false;
    return super.clearCache();
  }

  private async completeMandatory(settled: boolean) {
    const pending = this.mandatoryPending;
    if (!pending) return;
    this.mandatoryPending = null;
    const all = this.withItsLike(pending);
    for (const one of all) this.held.delete(one);
    await Promise.all(all.map((one) => (settled ? this.markAsAttended(one) : this.avoidMandatory(one))));
    this.executeQueue();
  }

  /** Offers and payments may be asked for again: whoever has dealt with a trip's is done with all that wait. */
  private withItsLike(notification: CachedNotification): CachedNotification[] {
    const idServicio = dataOf(notification)['idServicio'] as RowId | undefined;
    const isLike = (one: CachedNotification) =>
      isWaiting(one) && typeOf(one) === typeOf(notification) && isAbout(one, 'idServicio', idServicio);
    return [notification, ...this.cache.rows.filter((one) => one !== notification && isLike(one))];
  }
}
