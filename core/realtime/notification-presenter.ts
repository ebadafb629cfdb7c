import { inject, Injectable } from '@angular/core';
import { NEED_TO_SOLVE_NO, NEED_TO_SOLVE_REQUIRED } from '@core/constants/notifications';
import { AppConfig } from '@core/config/app-config';
import type { ToastOptions } from '@ionic/angular';
import { Subject } from 'rxjs';
import { SessionScope } from '../base/session-scope';
import { Typing } from '../base/typing';
import { formatOnly, overlayText } from '../base/overlay-text';
import { OrvalenDesktopShell } from '../plugins/desktop-shell';
import { DevicePlugin } from '../plugins/device.plugin';
import { NativeAudioPlugin } from '../plugins/native-audio.plugin';
import { NotificationCache } from './notification-cache';
import type { CachedNotification, ToastNotificationOptions } from './notification-data';
import type { NotificationOwner } from './notification-owner';

interface DeviceNotificationSettings {
  allowPushNotifications?: boolean | number;
  allowSonidoPush?: boolean | number;
  /** File name under `audio/`. */
  sonidoPush?: string;
}

const DEFAULT_SOUND = 'notification1.mp3';
const TOAST_S = 4;
const LOADER_GONE_AFTER_MS = 5_000;
const TAPPED = 'tapped';

/** Something on the screen that speaks of notifications. */
interface Said {
  isSettled: () => boolean;
  close: () => Promise<unknown>;
}

/** Second layer: how a notification reaches the person. */
@Injectable()
export abstract class NotificationPresenter extends NotificationCache {
  /** Somebody wants to deal with it: a page that shows its record minds it. */
  readonly executeNotificationSubject = new Subject<CachedNotification>();
  /** More options for the toasts of a notification type. */
  toastOptions: Record<number, ToastOptions> = {};
  /** The question whether to attend to several is open. */
  alertActive = false;

  /** What takes the keyboard waits until nobody needs it. */
  readonly typing = inject(Typing);
  protected readonly device = inject(DevicePlugin);
  private readonly audio = inject(NativeAudioPlugin);
  protected readonly scope = inject(SessionScope);
  private readonly said = new Set<Said>();
  protected readonly held = new Set<CachedNotification>();
  private isSounding = false;
  /** Shown since a toast was tapped, until its screen opens. */
  private loader?: HTMLIonLoadingElement;

  protected get settings(): DeviceNotificationSettings {
    return this.user.instant?.device?.notifications ?? {};
  }

  /**
   * Shows a notification by itself, or with others waiting asks whether to look at them all. Somebody in danger is heard
   * of by everybody.
   */
  async showQueueNotification(
    notification: CachedNotification,
    options?: ToastNotificationOptions,
  ): Promise<void> {
    const { needToSolve, attended } = notification.notified;
    const count = this.unattendedCount;
    if (attended || !(this.settings.allowPushNotifications || options?.isAlarm)) return;
    if (count === 1 || needToSolve === NEED_TO_SOLVE_REQUIRED || options?.isAlarm) {
      const tapped = await this.toastNotification(notification, options);
      // An alarm is attended to by whoever has really seen where it comes from. Whoever was away finds the card.
      if (options?.isAlarm) return tapped ? this.executeNotification(notification) : this.showCard();
      return this.resolveToastResponse(notification, tapped);
    }
    if (count < 1) return;
    if (needToSolve) void this.playSound();
    this.showCard();
  }

  /** What the card speaks of: the newest of those that it counts. */
  get newest(): CachedNotification | undefined {
    return this.cache.rows.find(({ notified }) => !notified.attended);
  }

  /** For later, while something else has to be dealt with first. */
  holdBack(notification: CachedNotification): void {
    this.held.add(notification);
  }

  protected showHeldBack(): void {
    const isWaiting = [...this.held].some(({ notified }) => !notified.attended);
    this.held.clear();
    if (!isWaiting || !this.settings.allowPushNotifications) return;
    void this.playSound();
    this.showCard();
  }

  /** It counts what waits, and takes neither the focus nor anybody's time. */
  private showCard(): void {
    if (this.unattendedCount && !this.isListed) this.alertActive = true;
  }

  /** Those who look at the list need not be asked. */
  private get isListed(): boolean {
    return this.router.url.includes('notificaciones');
  }

  /** What the card in the corner was answered. */
  async answerQuestion(yes: boolean): Promise<void> {
    this.alertActive = false;
    if (yes && this.user.isAuthenticated) await this.navigateToNotificationsList();
  }

  /** Settled anywhere is settled everywhere: what speaks of it here goes. */
  override updateUnattendedCount(): void {
    super.updateUnattendedCount();
    if (!this.unattendedCount) this.alertActive = false;
    for (const { isSettled, close } of this.said) if (isSettled()) void close().catch(() => false);
  }

  private async whileSaid<T>(said: Said, answer: T | Promise<T>): Promise<T> {
    this.said.add(said);
    try {
      return await answer;
    } finally {
      this.said.delete(said);
    }
  }

  /** Answers whether the user tapped the toast. */
  async toastNotification(
    notification: CachedNotification,
    options: ToastNotificationOptions = {},
  ): Promise<boolean> {
    const { needToSolve, alert = '', notification: event } = notification.notified;
    const { showYesNo = needToSolve !== NEED_TO_SOLVE_NO, message = '', showLoader } = options;
    const seconds = options.toastDuration ?? this.notificationsSettings?.toastDuration ?? TOAST_S;
    const question = showYesNo && overlayText(this.translate, 'notificaciones.quiere_atenderla');
    const tap = { text: '', icon: 'notifications', side: 'start', role: TAPPED } as const;
    const toast = await this.toastCtrl.create({
      cssClass: 'toast-custom-class',
      position: 'top',
      swipeGesture: 'vertical',
      duration: seconds * 1_000,
      header: alert,
      message: [formatOnly(message), question].filter(Boolean).join('<br />'),
      buttons: [
        {
          ...tap,
          htmlAttributes: { 'aria-label': this.translate.instant('notificaciones.quiere_atenderla') },
        },
      ],
      ...this.toastOptions[event.idNotificationType],
    });
    toast.addEventListener('click', () => void toast.dismiss(undefined, TAPPED));
    if (needToSolve !== NEED_TO_SOLVE_NO) void this.playSound();
    if (this.device.isDesktopShell) void this.raiseDesktopNotice(notification, alert, message);
    await toast.present();
    const isSettled = () => !!notification.notified.attended;
    const { role } = await this.whileSaid({ isSettled, close: () => toast.dismiss() }, toast.onDidDismiss());
    if (role !== TAPPED) return false;
    if (this.isSounding) void this.audio.stop();
    if (showLoader) this.loader = await this.showLoader();
    return true;
  }

  async resolveToastResponse(notification: CachedNotification, tapped: boolean): Promise<void> {
    const { needToSolve } = notification.notified;
    if (tapped) {
      await this.executeNotification(notification, { forceAttended: needToSolve !== NEED_TO_SOLVE_REQUIRED });
    } else if (needToSolve === NEED_TO_SOLVE_NO && this.user.isAuthenticated) {
      await this.markAsAttended(notification);
    }
  }

  /** Has the notification dealt with by whoever owns its type. Without its screen it still waits. */
  async executeNotification(notification: CachedNotification, { forceAttended = false } = {}): Promise<void> {
    void this.dismissLoader(this.loader);
    this.loader = undefined;
    const opening = this.ownerOf(notification)?.executeNotification(notification);
    this.executeNotificationSubject.next(notification);
    if ((await opening) !== false && forceAttended) await this.markAsAttended(notification);
  }

  /** Whoever opens notifications of this type. */
  protected abstract ownerOf(notification: CachedNotification): NotificationOwner | undefined;

  /** Says what happened, with one button. Answers true when it is pressed. */
  alertNotification({ idreg, notified }: CachedNotification): Promise<boolean> {
    const id = `notification-${idreg}`;
    const isSettled = () => !!notified.attended;
    return this.whileSaid(
      { isSettled, close: () => this.alertCtrl.dismiss(undefined, 'cancel', id) },
      this.showAlert({
        id,
        header: notified.alert,
        buttons: [{ id: 'AlertNotificationButtonAceptar', text: 'buttons.accept' }],
        isWanted: () => !isSettled(),
      }),
    );
  }

  /** A loader that closes by itself, should nobody do it. */
  async showLoader(textKey = 'api.updating'): Promise<HTMLIonLoadingElement> {
    const loader = await this.presentLoader(textKey);
    setTimeout(() => void this.dismissLoader(loader), LOADER_GONE_AFTER_MS);
    return loader;
  }

  async navigateToNotificationsList(): Promise<void> {
    await this.navigate(['/notificaciones']);
  }

  override clearCache(): Promise<true> {
    this.alertActive = false;
    this.held.clear();
    for (const { close } of this.said) void close().catch(() => false);
    if (this.isSounding) void this.audio.stop();
    return super.clearCache();
  }

  private async playSound(): Promise<void> {
    const { allowSonidoPush, sonidoPush } = this.settings;
    if (!allowSonidoPush || this.isSounding) return;
    this.isSounding = true;
    try {
      if ((await this.audio.isPlaying()) !== true) {
        await this.audio.play({ src: `audio/${sonidoPush || DEFAULT_SOUND}` });
      }
    } catch (error) {
      if (this.debug) console.warn('NotificationsService.playSound()', error);
    } finally {
      this.isSounding = false;
    }
  }

  /** The same on the desktop, for whoever has another window in front. */
  private async raiseDesktopNotice(nu: CachedNotification, title: string, message: string): Promise<void> {
    try {
      const notice = { package: AppConfig.app.package, title, message, nu };
      const clicked = await this.scope.hear(OrvalenDesktopShell.showNotification(notice));
      if (clicked && !nu.processed) await this.resolveToastResponse(nu, true);
    } catch (error) {
      console.error('NotificationsService.raiseDesktopNotice()', error);
    }
  }
}
