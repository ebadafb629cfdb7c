import { Directive } from '@angular/core';
import { NEED_TO_SOLVE_NO, NEED_TO_SOLVE_OPTIONAL } from '@core/constants/notifications';
import type { EntityRow } from '@core/entity/entity-schema';
import {
  type CachedNotification,
  isAbout,
  type ToastNotificationOptions,
} from '@core/realtime/notification-data';
import { RowNotifications } from '@core/realtime/row-notifications';
import { capitalize } from '@core/util/text';
import { AbstractDetailComponent } from './abstract-detail.component';

/** A record page that also minds the notifications about its row. */
@Directive()
export abstract class AppDetailComponent<
  Row extends EntityRow = EntityRow,
> extends AbstractDetailComponent<Row> {
  get push(): RowNotifications {
    return this.injector.get(RowNotifications);
  }

  /** The member of a notification's data that names the row it is about, such as `idServicio`. */
  get dataIdField(): string {
    return `id${capitalize(this.entity.singular)}`;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    if (!this.model.schema.subscribeToRowAction) return;
    this.follow(
      this.push.notificationReceivedSubject,
      (received) => void this.notificationReceived(received),
    );
    this.follow(this.push.executeNotificationSubject, (asked) => void this.executeNotification(asked, false));
  }

  override ionViewWillEnter(): void {
    const enteredAgain = this.initialized;
    super.ionViewWillEnter();
    this.checkNotifications(enteredAgain);
  }

  protected isAboutRow(notification: CachedNotification): boolean {
    return isAbout(notification, this.dataIdField, this.row?.idreg);
  }

  /** Presents one of the row's notifications that nobody has attended yet, the mandatory ones first. */
  checkNotifications(enteredAgain: boolean): void {
    const { cache, mandatoryPending } = this.push;
    const open = cache.rows.filter(
      (candidate) => this.isAboutRow(candidate) && !candidate.notified.attended && !candidate.processed,
    );
    const next = mandatoryPending
      ? open.find(({ idreg }) => idreg === mandatoryPending.idreg)
      : (open.find(({ notified }) => notified.mandatory) ?? open[0]);
    if (next) void this.executeNotification(next, enteredAgain);
  }

  async notificationReceived(notification: CachedNotification): Promise<void> {
    if (this.isAboutRow(notification)) await this.readAgain();
  }

  async executeNotification(notification: CachedNotification, _enteredAgain: boolean): Promise<void> {
    if (this.isAboutRow(notification) && !notification.notified.attended) {
      await this.toastNotification(notification);
    }
  }

  async toastNotification(
    notification: CachedNotification,
    options: ToastNotificationOptions = {},
  ): Promise<void> {
    const tapped = await this.push.toastNotification(notification, { ...options, showYesNo: false });
    const { needToSolve } = notification.notified;
    // News that ask for nothing are told once: whoever comes back to the page has read them.
    if (needToSolve === NEED_TO_SOLVE_NO) notification.processed = true;
    if (!tapped && needToSolve === NEED_TO_SOLVE_OPTIONAL) await this.push.markAsAttended(notification);
  }
}
