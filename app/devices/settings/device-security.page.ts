/*
 * Edits the user's password and the security switches, for all devices or for one. Saving does
 * more than send the row: it may ask for the password first, and afterwards it brings the
 * credentials kept on this device into line with the switches. For that, saveRow notes the wanted
 * values before the save and hands them to keepCredentials after it. What is kept on another
 * device isn't touched from here. The code for the authenticator is fetched separately, on a
 * click.
 */
import { Component, inject } from '@angular/core';
import { UsuariosService } from '@app/usuarios/usuarios.service';
import { ApiUserStore } from '@core/api/api-user-store';
import { AuthService } from '@core/auth/auth.service';
import { NewPasswordComponent } from '@core/auth/fields/new-password.component';
import { showOverlay } from '@core/base/show-overlay';
import { AppConfig } from '@core/config/app-config';
import type { SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { BiometricPlugin } from '@core/plugins/biometric.plugin';
import { IonButton, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceSecuritySettings } from '../device.model';
import { deviceSecuritySchema } from '../devices.schema';
import { DeviceSettingsComponent } from './device-settings.component';
import { SettingsNote } from './settings-note.component';

/** A new password, the second step of signing in, and what one is told about strangers. */
@Component({
  selector: 'app-device-security',
  imports: [...RecordParts, IonButton, IonSpinner, NewPasswordComponent, SettingsNote, TranslatePipe],
  template: `
    <record-frame
      class="switches"
      help="seguridad"
      [record]="this"
      [showDelete]="false"
      [title]="'deviceSettings.security' | translate"
    >
      @if (!isDeviceMode) {
        <record-section title="login.password">
          <p class="hint">{{ 'login.pass_minlength' | translate }}</p>
          <div formGroupName="passwords"><new-password icon="lock-open" /></div>
        </record-section>
      }
      <record-section title="deviceSecurity.opciones_seguridad">
        <settings-note [page]="this" />
        @if (isDeviceMode) {
          <app-checkbox formControlName="allowChangeOptions" label="device.allowChangeValidationOptions" />
        }
        @if (showsCredentials) {
          <app-toggle
            formControlName="allowStoreCredentials"
            icon="key"
            label="deviceSecurity.allowStoreCredentials"
            [disabled]="!changesCredentials"
          />
          <app-toggle
            formControlName="allowBiometricValidation"
            icon="finger-print"
            label="deviceSecurity.allowBiometricValidation"
            [disabled]="!changesCredentials"
          />
        }
        <app-toggle
          formControlName="enableTwoFactorAuthentication"
          icon="qr-code-outline"
          label="deviceSecurity.enableTwoFactorAuthentication"
          [disabled]="!canChange"
        />
        @if (row.enableTwoFactorAuthentication) {
          <ion-button
            fill="outline"
            id="showTwoFactorAuthenticationCode"
            [disabled]="!!loading"
            (click)="showTwoFactorAuthenticationCode()"
          >
            @if (loading) {
              <ion-spinner slot="start" name="lines-small" />
            }
            {{ 'deviceSecurity.showTwoFactorAuthenticationCode' | translate }}
          </ion-button>
        }
      </record-section>
      <record-section does title="deviceSecurity.OnNewDevice">
        @if (!isDeviceMode) {
          <app-toggle
            formControlName="sendEmailOnNewDevice"
            icon="mail"
            label="deviceSecurity.sendEmailOnNewDevice"
          />
        }
        <app-toggle
          formControlName="sendPushOnNewDevice"
          icon="notifications"
          label="deviceSecurity.sendPushOnNewDevice"
          [disabled]="!canChange"
        />
      </record-section>
      <record-section does title="deviceSecurity.OnChangeIp">
        @if (!isDeviceMode) {
          <app-toggle
            formControlName="sendEmailOnChangeIp"
            icon="mail"
            label="deviceSecurity.sendEmailOnChangeIp"
          />
        }
        <app-toggle
          formControlName="sendPushOnChangeIp"
          icon="notifications"
          label="deviceSecurity.sendPushOnChangeIp"
          [disabled]="!canChange"
        />
      </record-section>
    </record-frame>
  `,
})
export class DeviceSecurityPage extends DeviceSettingsComponent<DeviceSecuritySettings> {
  override readonly schema = deviceSecuritySchema;
  override readonly settings = 'security';
  private readonly auth = inject(AuthService);
  private readonly credentials = inject(ApiUserStore);
  private readonly biometric = inject(BiometricPlugin);

  /** Passwords are kept on a device, so only there one says whether. */
  get showsCredentials(): boolean {
    // Without a device the switches make sense only if there is just one: a count of 1, or none
    // known, shows them, and a count of 2 hides them.
    if (!this.idDevice) return Number(this.user.user?.['devicesCount'] ?? 1) <= 1;
    // Another device shows them only if it has a row of its own; for a new row there would be
    // nothing of that device to tell.
    return this.canChange && (this.idDevice === this.idMyDevice || !this.isNew);
  }
  get changesCredentials(): boolean {
    // Narrower than showsCredentials: the switches of another device can be seen, but stay
    // disabled, since its credentials can't be changed from here.
    return this.canChange && (!this.idDevice || this.idDevice === this.idMyDevice);
  }

  /**
   * Both fields start empty with each row that is read, so a password found on saving was typed on
   * this page.
   */
  override mapping(row: DeviceSecuritySettings): DeviceSecuritySettings {
    return { ...super.mapping(row), password: null, confirm: null };
  }

  override async saving(row: DeviceSecuritySettings): Promise<DeviceSecuritySettings> {
    // Takes the repeated password out for good and the password for the moment; the rest goes to
    // the back-end.
    const { confirm: _typedTwice, password, ...sent } = await super.saving(row);
    // An empty password is left out altogether instead of being sent as a value. For a single
    // device it is left out too, as it belongs to the user and not to the device.
    return password && !this.idDevice ? { ...sent, password } : sent;
  }

  /**
   * Order matters here: note what changed, get a password if one is needed, save, and only then
   * touch what is kept on the device.
   */
  override async saveRow(row?: DeviceSecuritySettings | null, options?: SaveRowOptions) {
    // Without a pristine row the present one is compared with itself, so neither switch counts as
    // changed.
    const before = this.pristine ?? this.row;
    // A copy, because saving may put another row in place, and mapping empties the password of a
    // row it prepares.
    const wanted = { ...this.row };
    // Compares as booleans, since a switch may be 1 in one row and true in the other.
    const changed = (name: 'allowStoreCredentials' | 'allowBiometricValidation') =>
      !!before[name] !== !!wanted[name];
    const isNewPassword = !this.idDevice && !!wanted.password;
    // Another computer remembers by itself.
    const isHere = !this.idDevice || this.idDevice === this.idMyDevice;
    // True only when a switch goes from off to on for this device. Switching off just deletes, and
    // needs no password.
    const keepsMore =
      isHere &&
      (['allowStoreCredentials', 'allowBiometricValidation'] as const).some(
        (name) => changed(name) && wanted[name],
      );
    // The new password goes before the one of the running session, since it is the one that holds
    // after the save.
    let password = isNewPassword ? wanted.password! : this.auth.password;
    if (keepsMore && !password) {
      const typed = await this.injector.get(UsuariosService).changePassword();
      // Without an answer the whole save ends before anything is sent; otherwise the switch would
      // be on with no password to keep.
      if (!typed) return undefined;
      password = typed;
    }
    const saved = await super.saveRow(row, options);
    // Only what the back-end has taken is the password from now on.
    if (password) this.auth.password = password;
    // Not awaited, so the message doesn't hold up the steps that follow.
    if (isNewPassword) void this.showToast({ message: 'recovery.passwordChanged', duration: 6000 });
    // A change of the password alone leaves the store switch unchanged, and keepCredentials then
    // doesn't touch this store. So the new password is passed on here.
    if (isNewPassword) await this.credentials.replaceCredentials(this.user.user?.email ?? '', { password });
    if (!isHere) return saved;
    // Biometric credentials are also written again when the switch simply stays on and the
    // password is new, because they hold a copy of it. With the switch at 1 before and after, a
    // new password makes biometric true and stored false.
    await this.keepCredentials(password, {
      stored: changed('allowStoreCredentials'),
      biometric: changed('allowBiometricValidation') || (isNewPassword && !!wanted.allowBiometricValidation),
      wanted,
    });
    return saved;
  }

  /** What lies on this device lets its user in the next time, or is gone. */
  private async keepCredentials(
    password: string,
    { stored, biometric, wanted }: { stored: boolean; biometric: boolean; wanted: DeviceSecuritySettings },
  ): Promise<void> {
    const { email = '', idLang } = this.user.user ?? {};
    // Names the entry of the biometric store; writing and deleting have to use the same value to
    // meet the same entry.
    const server = AppConfig.app.package;
    // Comes before the other store, because the return below would skip it when only the biometric
    // part has changed.
    if (biometric) {
      if (!wanted.allowBiometricValidation) await this.biometric.deleteCredentials({ server });
      else await this.biometric.setCredentials({ username: email, password, server, idLang: Number(idLang) });
    }
    // An unchanged switch leaves the stored credentials as they are, rather than deleting them
    // when it is off.
    if (!stored) return;
    if (wanted.allowStoreCredentials) await this.credentials.setCredentials({ email, idLang, password });
    else await this.credentials.removeCredentials();
  }

  /** Shows the code for the authenticator, whether or not the switch has been saved. */
  async showTwoFactorAuthenticationCode(): Promise<void> {
    // Any non-empty value disables the button and shows its spinner, which prevents a second
    // request in the meantime.
    this.loading = 'googleAuth';
    try {
      const initialize = await this.auth.requestGoogleAuthCode();
      const { GoogleAuthComponent } = await import('./google-auth.component');
      // Not awaited, so loading ends while the window opens and doesn't wait for it to close.
      void showOverlay(this, 'google-auth', () =>
        this.modalCtrl.create({ component: GoogleAuthComponent, componentProps: { initialize } }),
      );
    } catch (error) {
      // Reached when the request fails, and also when the component can't be loaded.
      await this.showAlert({ header: 'common.error', message: 'common.unexpectedError' });
      console.warn('DeviceSecurityPage: no code =>', error);
    } finally {
      // Runs after success and failure alike; without it the button would stay disabled.
      this.loading = false;
    }
  }
}
