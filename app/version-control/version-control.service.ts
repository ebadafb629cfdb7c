import { inject, Injectable } from '@angular/core';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import { AuthService } from '@core/auth/auth.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { AppConfig } from '@core/config/app-config';
import { LocalizeService } from '@core/localization/localize.service';
import { AppPlugin } from '@core/plugins/app.plugin';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { nativePlugin } from '@core/plugins/native-host';
import { goOnWith, isTold } from '@core/util/told';
import { meetsVersion } from '@core/util/version';
import { firstValueFrom, type Observable } from 'rxjs';

export interface Mantinance {
  /** Nobody may work now. */
  active: boolean;
  /** Not yet, but people should know. */
  showAlert: boolean;
  ini: string | null;
  end: string | null;
}

interface AvailableVersion {
  /** The oldest one that the back-end accepts. */
  version?: string;
  /** The application in Apple's store. */
  trackId?: number | string;
}

interface AppStore {
  openAppStore(options?: { appId: string }): Promise<void>;
}

const ADDRESS = '/version-control';

/** Keeps out versions that the back-end no longer understands, and everybody while it is being maintained. */
@Injectable({ providedIn: 'root' })
export class VersionControlService extends AbstractBaseClass {
  private readonly api = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly device = inject(DevicePlugin);
  private readonly app = inject(AppPlugin);
  private readonly localize = inject(LocalizeService);

  /** The installed version. */
  current?: string;
  /** The version that the back-end asks for, once the installed one is too old. */
  future?: string;
  trackId?: string;
  /** The last thing heard of maintenance. */
  mantinance?: Mantinance;
  /** The store has been asked to open. */
  downloading = false;

  /** True when the installed version will do; false when the user is on the way to the version screen. */
  async check(): Promise<boolean> {
    void this.checkAppMantinance();
    const required = await this.requiredVersion();
    if (!this.compareVersions(this.current, required)) return true;
    this.future = required;
    await this.nav.navigateRoot(ADDRESS, { animationDirection: 'back' });
    return false;
  }

  /** Whether `current` is older than `required`. */
  compareVersions(current: string | undefined, required: string | undefined): boolean {
    return !!current && !!required && !meetsVersion(current, required);
  }

  availableVersions(os: string, id: string, version: string): Observable<AvailableVersion | null> {
    return this.api.get('checkAppVersion', { params: { id, platform: os, version } });
  }

  async checkAppMantinance(): Promise<void> {
    const answer = await this.answer(this.api.get<{ mantinance?: Mantinance }>('checkAppMantinance'));
    if (!answer?.mantinance) return;
    this.mantinance = answer.mantinance;
    if (this.mantinance.active) await this.sendHome();
    else if (this.mantinance.showAlert) {
      await this.showAlert({
        header: 'common.Atencion',
        message: 'mantinance.alertManatinace',
        interpolateMessage: this.period,
      });
    }
  }

  /** The maintenance window in words. */
  get period(): { ini: string; end: string } {
    const { ini, end } = this.mantinance ?? {};
    return {
      ini: this.localize.localizedDateTime(ini, 'LLL'),
      end: this.localize.localizedDateTime(end, 'LLL'),
    };
  }

  async downloadVersion(): Promise<void> {
    this.downloading = true;
    try {
      const store = nativePlugin<AppStore>('AppUpdate');
      if (!store?.openAppStore) throw new Error('No store on this device');
      await store.openAppStore(this.trackId ? { appId: this.trackId } : undefined);
    } catch (error) {
      console.warn('VersionControlService.downloadVersion() =>', error);
      this.downloading = false;
      await this.showAlert({ header: 'common.error', message: 'version-control.storeUnavailable' });
    }
  }

  async appQuit(): Promise<void> {
    await this.app.exitApp();
  }

  /** Nothing when this is no installed application, or the back-end accepts any version. */
  private async requiredVersion(): Promise<string | undefined> {
    if (!AppConfig.versionControl?.allowCheckVersion || (await this.device.platform) === 'web')
      return undefined;
    const info = await this.app.getInfo().catch(goOnWith());
    const os = await this.device.operatingSystem;
    if (!info || os === 'unknown') return undefined;
    this.current = info.version;
    const { package: id, version } = AppConfig.app;
    const available = await this.answer(this.availableVersions(os, id, version));
    if (os === 'ios' && available?.trackId) this.trackId = String(available.trackId);
    return available?.version;
  }

  /** Whoever is already out stays where they are, so that the login screen's own check sends nobody in circles. */
  private async sendHome(): Promise<void> {
    if (this.auth.isAuthenticated) await this.auth.logout({ navigate: false });
    if (this.router.url !== ADDRESS) await this.nav.navigateRoot(ADDRESS, { animationDirection: 'back' });
  }

  /** A failure is told and lets people go on; without network there is nothing to tell. */
  private async answer<T>(request: Observable<T>): Promise<T | undefined> {
    try {
      return await firstValueFrom(request, { defaultValue: undefined });
    } catch (error) {
      if (!(error instanceof NoAnswerError) && !isTold(error)) {
        await this.showAlert({
          header: 'common.error',
          message: apiErrorMessage(error) ?? 'common.unexpectedError',
        });
      }
      return undefined;
    }
  }
}
