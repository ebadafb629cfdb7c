import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { TranslateService } from '@ngx-translate/core';
import type { StoredCredentials } from '../api/api-user';
import { BiometricPlugin } from '../plugins/biometric.plugin';
import { DevicePlugin } from '../plugins/device.plugin';
import { StoragePlugin } from '../plugins/storage.plugin';

const SWITCH = 'allowBiometricValidation';

const TOUCH_ID = 1;
const FACE_ID = 2;
const FINGERPRINT = 3;
const FACE_AUTHENTICATION = 4;

type TouchType = 'TouchID' | 'FaceID';

/** Signing in with a finger or a face, on phones that keep the credentials behind such a check. */
@Injectable({ providedIn: 'root' })
export class BiometricAuthService {
  private readonly device = inject(DevicePlugin);
  private readonly biometric = inject(BiometricPlugin);
  private readonly storage = inject(StoragePlugin);
  private readonly translate = inject(TranslateService);

  /** Reads the switch on this device, or sets it and answers whether that worked. */
  async enabled(flag?: boolean): Promise<boolean> {
    try {
      if (flag === undefined) return !!(await this.storage.get<{ allowed?: boolean }>(SWITCH))?.allowed;
      return await this.storage.set(SWITCH, { allowed: !!flag });
    } catch {
      return false;
    }
  }

  async login(): Promise<StoredCredentials | false> {
    return (await this.enabled()) && this.validate();
  }

  /** The kind of sensor, or nothing where there is none. */
  async getTouchType(): Promise<TouchType | undefined> {
    if (!(await this.isPhone())) return undefined;
    const { isAvailable, biometryType } = await this.biometric.isAvailable();
    return isAvailable ? this.biometryTypeToString(biometryType) : undefined;
  }

  /** The credentials kept on the device, once the person has been recognised; false without a sensor. */
  async validate(): Promise<StoredCredentials | false> {
    const tipo = await this.getTouchType();
    if (!tipo) return false;
    const reason = this.translate.instant('login.scan_con', { tipo });
    if (!(await this.biometric.auth({ reason }))) throw new Error('login.biometricRefused');
    const stored = await this.biometric.getCredentials({ server: AppConfig.app.package });
    if (!stored?.password) throw new Error('login.biometricMissing');
    return { email: stored.username, password: stored.password, idLang: stored.idLang };
  }

  biometryTypeToString(kind: number): TouchType {
    if (kind === TOUCH_ID || kind === FINGERPRINT) return 'TouchID';
    if (kind === FACE_ID || kind === FACE_AUTHENTICATION) return 'FaceID';
    throw new Error(`Unrecognized BiometryType (${kind}).`);
  }

  private async isPhone(): Promise<boolean> {
    return ['ios', 'android'].includes(await this.device.platform);
  }
}
