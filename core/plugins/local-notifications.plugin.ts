import { Injectable, OnDestroy } from '@angular/core';
import { ListenerHandle } from './native-host';
import { PlatformWrapper } from './platform-wrapper';
import { localNotifications, NoticeEvent } from './web/notifications';

export interface LocalNotificationOptions {
  idNotification: number;
  title: string;
  message?: string;
  /** A file of `assets/audio`, such as "notification1.mp3". */
  sound?: string;
  /** When to show it; half a second from now when absent. */
  schedule?: Date;
}

/** System notices raised by the client itself. */
@Injectable({ providedIn: 'root' })
export class LocalNotificationsPlugin extends PlatformWrapper implements OnDestroy {
  protected override readonly className = 'LocalNotificationsPlugin';

  constructor() {
    super();
    this.device.ready().then(
      async () => {
        await this.addListenerlocalNotificationReceived((event) => this.debug('received', event));
        await this.addListenerlocalNotificationActionPerformed((event) =>
          this.debug('actionPerformed', event),
        );
      },
      () => undefined,
    );
  }

  async push({ idNotification, title, message, sound, schedule }: LocalNotificationOptions): Promise<true> {
    const at = schedule ?? new Date(Date.now() + 500);
    await localNotifications().schedule({
      notifications: [
        {
          title,
          body: message ?? '',
          id: idNotification,
          schedule: { at },
          sound: sound ? (await this.soundFolder()) + sound : '',
          actionTypeId: '',
          extra: null,
        },
      ],
    });
    return true;
  }

  async cancelAllLocalNotifications(): Promise<void> {
    const { notifications } = await localNotifications().getPending();
    if (notifications.length) {
      await localNotifications().cancel({ notifications: notifications.map(({ id }) => ({ id })) });
    }
  }

  addListenerlocalNotificationReceived(handler: (event: NoticeEvent) => void): Promise<ListenerHandle> {
    return localNotifications().addListener('localNotificationReceived', handler);
  }

  addListenerlocalNotificationActionPerformed(
    handler: (event: NoticeEvent) => void,
  ): Promise<ListenerHandle> {
    return localNotifications().addListener('localNotificationActionPerformed', handler);
  }

  ngOnDestroy() {
    void localNotifications().removeAllListeners();
  }

  private async soundFolder(): Promise<string> {
    if (await this.device.isAndroid) return '/android_asset/public/assets/audio/';
    return (await this.device.isIos) ? './public/assets/audio/' : '';
  }

  // Nothing uses these at present.

  async requestPermission(): Promise<boolean> {
    return (await localNotifications().requestPermissions()).display === 'granted';
  }

  async checkPermissions(): Promise<{ display: string }> {
    await this.device.ready();
    return localNotifications().checkPermissions();
  }
}
