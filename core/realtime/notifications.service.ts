/*
 * Takes in notifications from the channel, the server's list and push messages, and leads them
 * into the inherited cache, where the layers below show them and queue the mandatory ones. In the
 * foreground rows go straight to the cache; in the background they are kept aside and shown as
 * notices of the phone, then taken in on return. Features register owners, and the first that
 * claims a row decides how it is treated. The rest keeps the phone's permission, token and sound
 * channel in step with user and settings.
 */
import { inject, Injectable } from '@angular/core';
import { merge } from 'rxjs';
import { isRefusal } from '../api/api-error';
import { SessionEndedError } from '../auth/session';
import { ActiveComponentsService } from '../base/active-components.service';
import { AppPlugin } from '../plugins/app.plugin';
import { LocalNotificationsPlugin } from '../plugins/local-notifications.plugin';
import { ServerPresence } from '../api/server-presence';
import type { NotifiedUser } from './channel-contract';
import { MandatoryQueue } from './mandatory-queue';
import type { NotificationsSettings } from './notification-cache';
import { NotificationOwner, type NotificationRule } from './notification-owner';
import { type AndroidChannel, appleToken, phonePush, type PushMessage } from './phone-push';
import type { CachedNotification } from './notification-data';
import type { RowNotifications } from './row-notifications';
import { serverClock } from '../util/server-clock';
import { ASK_AGAIN_AFTER_MS, untilAnswered } from '../api/until-answered';
import { WebsocketService } from './websocket.service';

/**
 * How far back a push message makes the service look: one that comes at 10:05:00 fetches what is
 * new since 10:04:00.
 */
const PUSH_AUDIT_MS = 60_000;
/** How long somebody in danger is news for whoever opens a console. */
const ALARM_IS_NEWS_MS = 10 * 60_000;

/** Android knows a sound by a channel of its own. */
export const androidChannelOf = (sound: string) => `notifications_${sound.replace(/\.[^.]*$/, '')}`;

/**
 * What the signed-in user has to know. Its layers, from the ground up: `NotificationCache`,
 * `NotificationPresenter`, `MandatoryQueue`; here stands how notifications arrive, and who minds them.
 */
@Injectable({ providedIn: 'root' })
export class NotificationsService extends MandatoryQueue implements RowNotifications {
  /**
   * The last token taken; the same one coming again is ignored.
   */
  deviceToken?: string;
  /** The token still has to reach the server. */
  pendingTokenUpdate = false;

  private readonly notices = inject(LocalNotificationsPlugin);
  /**
   * Searched in the order of registration, so the first owner that claims a row gets it.
   */
  private readonly owners: NotificationOwner[] = [];
  private isActive = true;
  /** Came while the application was in the background: taken in when the user is back. */
  private missed: NotifiedUser[] = [];

  constructor() {
    super();
    const { user } = this;
    void this.blob.follow<NotificationsSettings>(
      'notificationsSettings',
      (settings) => (this.notificationsSettings = settings),
    );
    user.devicePermissionsChecking.subscribe(({ name, callback }) => {
      // Other permissions pass through the same subject and are left to whoever handles them.
      if (name === 'notifications') void this.checkPermissions(callback);
    });
    user.devicePermissionsChecked.subscribe(() => void this.start());
    // In the background nothing is loaded, because coming back to the foreground loads anyway.
    inject(ServerPresence).returned.subscribe(() => this.isActive && void this.load());
    inject(AppPlugin).stateChangedSubject.subscribe(({ isActive }) => {
      this.isActive = isActive;
      if (!isActive) return;
      // `isActive` must be set before this, or the rows would land in `missed` again. `splice(0)`
      // empties the list as it hands it over, so no row is taken in twice.
      this.onNotifiedUsers(this.missed.splice(0));
      void this.load();
    });
    inject(WebsocketService).notifiedUsersSubject.subscribe((rows) => this.onNotifiedUsers(rows));
    // Alerts are stored as finished text, so a change of language has to rewrite those already in
    // the cache.
    merge(this.translate.onLangChange, this.translate.onTranslationChange).subscribe(() => this.putInWords());
  }

  /** Makes a feature's service the owner of some notification types. */
  own(rule: NotificationRule): NotificationOwner {
    const owner = new NotificationOwner(this, this.injector.get(ActiveComponentsService), rule);
    this.owners.push(owner);
    return owner;
  }

  /**
   * Undefined where no feature has claimed the type; such a row is never told as an alarm.
   */
  protected ownerOf(notification: CachedNotification): NotificationOwner | undefined {
    return this.owners.find((owner) => owner.owns(notification));
  }

  override clearCache(): Promise<true> {
    // A planned retry and the rows kept from the background belong to the old session, so both go
    // before the cache is emptied.
    clearTimeout(this.loading);
    this.missed = [];
    return super.clearCache();
  }

  /** The user may work now: everything is read afresh, into the rows that already show. */
  private async start() {
    // A token that came before anybody was signed in is sent now.
    if (this.pendingTokenUpdate) void this.saveDeviceToken();
    this.cache.rewind();
    this.mandatoryPending = null;
    await this.load();
    await this.checkAndroidChannel();
  }

  private loading?: ReturnType<typeof setTimeout>;
  private async load() {
    // Cancels the planned retry, so that at most one is waiting however often a load is asked for.
    clearTimeout(this.loading);
    if (!this.user.isAuthenticated) return;
    try {
      await this.loadCache(true);
    } catch (error) {
      // The end of the session is no failure: nothing to log and nothing to try again.
      if (error instanceof SessionEndedError) return;
      console.error('NotificationsService.loadCache() =>', error);
      // A refusal would be the same next time, so only other failures are repeated.
      if (!isRefusal(error)) this.loading = setTimeout(() => void this.load(), ASK_AGAIN_AFTER_MS);
    }
  }

  /** What has waited is counted; an alarm is told to whoever comes while it is fresh, as to those who were there. */
  protected onFound(rows: readonly CachedNotification[]): void {
    // Both times are compared as text, which works because larger units come first: at 10:02:00
    // the limit is 09:52:00. A row without `created` counts as '' and is never fresh.
    const since = serverClock.at(Date.now() - ALARM_IS_NEWS_MS);
    for (const row of rows) {
      const owner = this.ownerOf(row);
      const isFresh = (row.notified.notification.created ?? '') >= since;
      if (isFresh && owner?.rule.options?.isAlarm) void owner.notificationReceived(row);
    }
  }

  private onNotifiedUsers(rows: readonly NotifiedUser[]) {
    if (!this.user.isAuthenticated) return;
    if (this.isActive) return this.updateCache(this.read(rows));
    // Attended rows are kept too, so that the cache learns of them on return; only the open ones
    // become notices below.
    this.missed.push(...rows);
    for (const { title = '', notified } of rows) {
      if (notified.attended) continue;
      void this.notices.push({
        idNotification: notified.idNotification,
        title,
        sound: this.settings.sonidoPush,
      });
    }
  }

  private putInWords() {
    for (const { notified } of this.cache.rows) {
      // Relies on `readNotification` having set the header when the row was read.
      const { key, interpolateParams } = notified.header!;
      notified.alert = this.translate.instant(key, interpolateParams);
    }
  }

  // Phones: permission, token, messages and sounds

  /** Asks for the right to notify where that is needed, and goes on with `callback` in any case. */
  async checkPermissions(callback: () => void): Promise<void> {
    const push = phonePush();
    try {
      if (!push?.checkPermissions || !(await this.device.isRealPhone)) return callback();
      let { receive } = await push.checkPermissions();
      // Remembered apart, since `receive` is overwritten by the user's answer.
      const asks = receive === 'prompt';
      if (asks) receive = (await push.requestPermissions!()).receive;
      callback();
      // A token is fetched after the user was asked, whatever the answer, or when permission
      // stands but the user's device has none on record.
      if (asks || (receive === 'granted' && !this.user.instant?.device?.deviceToken)) {
        await this.getDeviceToken();
      }
      if (receive === 'granted') {
        push.addListener?.('pushNotificationReceived', (message) => void this.onPushMessage(message));
      }
    } catch (error) {
      console.error('NotificationsService.checkPermissions() =>', error);
      callback();
    }
  }

  async getDeviceToken(): Promise<void> {
    const push = phonePush();
    if (await this.device.isIos) {
      // On iOS the token is asked for after registering; on Android it comes as an event, so there
      // the listener has to be added before `register`.
      await push?.register?.();
      try {
        await this.setDeviceToken(await appleToken());
      } catch (error) {
        await this.showAlert({ header: 'common.error', message: JSON.stringify(error) });
      }
    } else if (await this.device.isAndroid) {
      push?.addListener?.('registration', ({ value }) => void this.setDeviceToken(value));
      await push?.register?.();
    }
  }

  async setDeviceToken(deviceToken?: string): Promise<void> {
    if (!deviceToken || deviceToken === this.deviceToken) return;
    this.deviceToken = deviceToken;
    // Stays true until the server has accepted the token, so that `start` can send it if nobody is
    // signed in yet or sending fails.
    this.pendingTokenUpdate = true;
    if (await this.user.get()) await this.user.storeDevice({ deviceToken });
    if (this.user.isAuthenticated) await this.saveDeviceToken();
  }

  async saveDeviceToken(): Promise<void> {
    const { deviceToken } = this;
    const user = await this.user.get();
    if (!user) return console.error('saveDeviceToken: User is undefined');
    if (await this.send(() => this.api.put(`device?id=${user.device?.idreg}`, { deviceToken }))) {
      this.pendingTokenUpdate = false;
    }
  }

  private async onPushMessage({ title, data }: PushMessage) {
    const { idNotification } = JSON.parse(data.payload) as { idNotification: number };
    if (!this.user.isAuthenticated) {
      await this.notices.push({ idNotification, title, sound: this.settings.sonidoPush });
      return;
    }
    // A row already attended needs no look at the server. Otherwise the message only prompts a
    // fetch, as it brings an id and not the row.
    const known = this.cache.rows.find(({ notified }) => notified.idNotification === idNotification);
    if (known?.notified.attended) return;
    const since = serverClock.at(Date.now() - PUSH_AUDIT_MS);
    this.updateCache((await untilAnswered(this, () => this.auditCache(since))) ?? []);
  }

  /** Android plays a sound of ours only over a channel made for it. */
  async checkAndroidChannel(): Promise<void> {
    const sound = this.settings.sonidoPush;
    if (!sound) return;
    // The id follows from the sound: 'bell.wav' gives 'notifications_bell'. Another sound
    // therefore gets another channel, and one that exists is not made again.
    const id = androidChannelOf(sound);
    const channels = await this.listAndroidChannels();
    if (!channels || channels.some((channel) => channel.id === id)) return;
    const loud = { importance: 5, visibility: 1, vibration: true };
    await this.createAndroidChannel({ id, name: 'System Notifications', sound, ...loud });
  }

  async createAndroidChannel(channel: AndroidChannel): Promise<void> {
    if (await this.device.isReal('android')) await phonePush()?.createChannel?.(channel);
  }

  async deleteAndroidChannel(channel: { id: string }): Promise<void> {
    if (await this.device.isReal('android')) await phonePush()?.deleteChannel?.(channel);
  }

  /** Nothing where there are no such channels. */
  async listAndroidChannels(): Promise<AndroidChannel[] | undefined> {
    if (!(await this.device.isReal('android'))) return undefined;
    return (await phonePush()?.listChannels?.())?.channels;
  }
}
