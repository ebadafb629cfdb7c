import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { AppPlugin, type AppState } from '../plugins/app.plugin';
import { CloseSession, type CloseSessionOptions } from '../plugins/close-session';
import { KeepScreenOnPlugin } from '../plugins/keep-screen-on.plugin';
import { LocalNotificationsPlugin } from '../plugins/local-notifications.plugin';
import { NetworkPlugin } from '../plugins/network.plugin';
import type { AuthenticationChangedEvent } from './auth.service';
import { UserDevicePermissions } from './user-device-permissions';

const SESSION_NOTICE = 1;
const DAY_MS = 86_400_000;

/**
 * The one object that everybody asks who is signed in and what that person may do. Its layers, from the
 * ground up: `UserIdentity`, `UserAdmission`, `UserDriver`, `UserDevicePermissions`; here stands what it
 * does by itself when the session or the application changes.
 */
@Injectable({ providedIn: 'root' })
export class UserService extends UserDevicePermissions {
  private readonly network = inject(NetworkPlugin);
  private readonly notices = inject(LocalNotificationsPlugin);
  private readonly screen = inject(KeepScreenOnPlugin);

  constructor() {
    super();
    this.auth.authenticationChanged.subscribe((event) => void this.onAuthenticationChanged(event));
    this.auth.silentlyRefreshedToken.subscribe(
      () => void this.refreshApiToken(true, 'silentlyRefreshedToken'),
    );
    inject(AppPlugin).stateChangedSubject.subscribe((state) => {
      void this.avisoPerdidaSesion(state);
      void this.onAppStateChanged(state);
    });
  }

  private async onAuthenticationChanged({ isAuthenticated, action }: AuthenticationChangedEvent) {
    if (!isAuthenticated) {
      this.abandonDevicePermissions();
      void this.notices.cancelAllLocalNotifications();
    } else if (action === 'refresh') void this.validate('refresh');

    const staff = this.isFlota || this.isCallCenter;
    const awake = isAuthenticated && (staff || this.hasPermission('features.keepScreenOn'));
    await (awake ? this.screen.enable() : this.screen.disable());
    if (isAuthenticated && staff) void this.resolveServicioEnCurso();
    await this.refreshApiToken(isAuthenticated, 'authenticationChanged');
  }

  /** Tells a phone how to sign out by itself when the application is swept away. */
  private async refreshApiToken(enabled: boolean, reason: CloseSessionOptions['reason']): Promise<void> {
    if (!(await this.device.isRealPhone)) return;
    const session = enabled && { url: `${AppConfig.api}/logout`, authorization: this.user?.device?.apiToken };
    try {
      await CloseSession.configure({ enabled, ...session, reason });
    } catch (error) {
      if (this.debug) console.warn('UserService.refreshApiToken()', error);
    }
  }

  /** Staff who leave the application in the background hear in time that their session runs out. */
  private async avisoPerdidaSesion({ isActive }: AppState): Promise<void> {
    if (!this.isAuthenticated || !(this.isFlota || this.isCallCenter)) return;
    if (isActive) return this.notices.cancelAllLocalNotifications();
    await this.notices.push({
      idNotification: SESSION_NOTICE,
      title: this.translate.instant('user.avisoPerdidaSesion'),
      sound: this.user?.device?.notifications?.['sonidoPush'] as string | undefined,
      schedule: new Date(Date.now() + DAY_MS),
    });
  }

  /** Back in front, staff go on with a fresh token. */
  private async onAppStateChanged({ isActive }: AppState): Promise<void> {
    if (!isActive || !this.isAuthenticated || !(this.isFlota || this.isCallCenter)) return;
    if (!(await this.network.getStatus()).connected) return;
    this.auth.refreshToken().subscribe({ error: () => undefined });
  }
}
