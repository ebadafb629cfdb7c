import { toAsync, type MaybeAsync } from '@core/util/streams';
import { isNotFound, RowGoneError } from '../api/api-error';
import { goOnWith, isTold } from '../util/told';
import type { ActiveComponentsService } from '../base/active-components.service';
import type { MandatoryQueue } from './mandatory-queue';
import {
  type CachedNotification,
  dataOf,
  type NotificationData,
  type ToastNotificationOptions,
  typeOf,
} from './notification-data';

/**
 * What a feature does with its notifications, as data. The service of the feature hands it to
 * `NotificationsService.own()`, once:
 *
 *     this.push.own({
 *       types: [32, 36],
 *       screen: 'app-presupuesto-detail',
 *       dataId: 'idPresupuesto',
 *       open: ({ idPresupuesto }) => this.navegarPresupuesto(idPresupuesto),
 *     });
 */
export interface NotificationRule {
  types: readonly number[];
  /** Selector of the record's own page: while it shows the record, it minds the notification itself. */
  screen?: string;
  /** Member of the data that names the record. */
  dataId?: string;
  /** Selectors of pages that announce all new notifications of these types while they are open. */
  announcedBy?: readonly string[];
  /** Types that have to be dealt with before anything else. */
  mandatory?: readonly number[];
  /** Only listed and counted: nobody is told when they arrive. */
  silent?: boolean;
  options?: ToastNotificationOptions;
  /** What else follows from a new one, such as an entry in the device's calendar. */
  received?: (data: NotificationData, notification: CachedNotification) => unknown;
  /** Opens the screen. It fails when the record can't be read, and answers false when the user stays elsewhere. */
  open: (data: NotificationData, notification: CachedNotification) => MaybeAsync<unknown>;
  /** Opening it is all there is to do. */
  attend?: boolean;
}

/** The notifications of one feature: announced when they arrive, opened when the user wants to, or has to. */
export class NotificationOwner {
  constructor(
    private readonly push: MandatoryQueue,
    private readonly activeComponents: ActiveComponentsService,
    readonly rule: NotificationRule,
  ) {
    push.notificationReceivedSubject.subscribe((received) => void this.notificationReceived(received));
    activeComponents.componentRemoved.subscribe(({ component, selector }) => {
      if (selector === rule.screen)
        this.onPageGone((component.row as { idreg?: unknown } | undefined)?.idreg);
    });
  }

  owns(notification: CachedNotification): boolean {
    return this.rule.types.includes(typeOf(notification));
  }

  /** Whether the notification is left to this service: its type is, and no page shows its record. */
  catchNotification(notification: CachedNotification): boolean {
    return this.owns(notification) && !this.isShown(notification);
  }

  /** Those whose screens are on their way. */
  private readonly opening = new Set<CachedNotification>();

  async notificationReceived(notification: CachedNotification): Promise<void> {
    const { push, rule } = this;
    if (notification.processed || notification.notified.attended) return;
    if (rule.silent || !this.catchNotification(notification)) return;
    if (rule.announcedBy?.some((selector) => this.activeComponents.find(selector))) return;
    rule.received?.(dataOf(notification), notification);
    if (push.mandatoryPending && !rule.options?.isAlarm) return push.holdBack(notification);
    const tell = () => push.showQueueNotification(notification, rule.options);
    if (!rule.mandatory?.includes(typeOf(notification))) return tell();
    await push.whenFree(() => void tell());
    // Meanwhile somebody may have dealt with it, here or on another console.
    if (notification.processed || notification.notified.attended) return;
    if (push.mandatoryPending) return push.holdBack(notification);
    push.executeMandatory(notification, false);
    await this.openByItself(notification);
  }

  /** Opens what somebody wants to see. False when it isn't there, of which they have read by then, or they stay elsewhere. */
  async executeNotification(notification: CachedNotification): Promise<boolean> {
    if (!this.catchNotification(notification)) return true;
    try {
      return await this.open(notification);
    } catch (error) {
      const isGone = isNotFound(error);
      void this.push.tellFailure(isGone && !isTold(error) ? new RowGoneError() : error);
      return isGone;
    }
  }

  /** Opens what has to be dealt with now. Nobody has asked for it: where that fails, the card says that it waits. */
  async openByItself(notification: CachedNotification): Promise<void> {
    // Its arrival and the queue may have waited for the same form.
    if (!this.catchNotification(notification) || this.opening.has(notification)) return;
    this.opening.add(notification);
    const opened = await this.open(notification).catch(goOnWith(false));
    this.opening.delete(notification);
    if (opened) return;
    this.push.holdBack(notification);
    this.push.letMandatoryGo(notification);
  }

  private async open(notification: CachedNotification): Promise<boolean> {
    const opened = (await toAsync(this.rule.open(dataOf(notification), notification))) !== false;
    if (opened && this.rule.attend) await this.push.markAsAttended(notification);
    return opened;
  }

  /** A page that closed without settling its mandatory notification must not hold up the others. */
  private onPageGone(idreg: unknown) {
    const { mandatoryPending } = this.push;
    if (!mandatoryPending || !this.owns(mandatoryPending) || this.keyOf(mandatoryPending) !== idreg) return;
    // What it has to say about it, it says while it goes.
    setTimeout(() => {
      if (this.push.mandatoryPending === mandatoryPending) this.push.letMandatoryGo(mandatoryPending);
    });
  }

  private isShown(notification: CachedNotification): boolean {
    const { screen } = this.rule;
    return !!screen && !!this.activeComponents.find(screen, this.keyOf(notification));
  }

  /** Of the record that it is about. Rows have numbers as keys, the data may have text. */
  private keyOf(notification: CachedNotification): number | undefined {
    const { dataId } = this.rule;
    return dataId ? Number(dataOf(notification)[dataId]) : undefined;
  }
}
