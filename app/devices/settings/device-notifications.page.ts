/*
 * Edits which push messages and mails the user gets, and the sound of the push messages. Some
 * switches depend on others: formChanged compares each state with the one before and adjusts the
 * dependent fields through take. A sound that is on but not chosen blocks saving. After a save
 * with a sound, the Android channel of the former sound is deleted and the present one checked.
 */
import { Component, inject } from '@angular/core';
import type { SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { androidChannelOf, NotificationsService } from '@core/realtime/notifications.service';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceNotificationsSettings } from '../device.model';
import { deviceNotificationsSchema } from '../devices.schema';
import { DeviceSettingsComponent } from './device-settings.component';
import { SettingsNote } from './settings-note.component';
import { SoundChoice } from './sound-choice.component';

/**
 * Each name is used twice: as the name of a form control and, after 'deviceNotifications.', as the
 * key of its label. A new one needs a control in the schema and a text.
 */
const MAILS = [
  'recibirCorreoReservaConfirmada',
  'recibirCorreoReservaModificada',
  'recibirCorreoReservaCancelada',
];

/** What one is told outside the console, and with which sound. */
@Component({
  selector: 'app-device-notifications',
  imports: [...RecordParts, SettingsNote, SoundChoice, TranslatePipe],
  template: `
    <record-frame
      class="switches"
      help="notificaciones-sistema"
      [missing]="!hasSound && 'deviceNotifications.sonidoPush'"
      [record]="this"
      [showDelete]="false"
      [title]="'notificaciones.notificaciones' | translate"
    >
      <settings-note [page]="this" />
      @if (isDeviceMode) {
        <app-checkbox formControlName="allowChangeOptions" label="device.allowChangeNotificacionesOptions" />
      }
      <app-toggle
        formControlName="allowPushNotifications"
        icon="notifications"
        [disabled]="!canChange"
        [label]="
          isDeviceMode
            ? 'deviceNotifications.recibirNotificacionesDispositivo'
            : 'deviceNotifications.recibirNotificaciones'
        "
      />
      <app-toggle
        formControlName="allowPushNotificationsWhenLoggedOut"
        icon="notifications"
        [disabled]="!canChange || !row.allowPushNotifications"
        [label]="
          isDeviceMode
            ? 'deviceNotifications.recibirNotificacionesDispositivoEnLogout'
            : 'deviceNotifications.recibirNotificacionesEnLogout'
        "
      />
      <app-toggle
        formControlName="allowSonidoPush"
        icon="notifications"
        [disabled]="!canChange"
        [label]="
          isDeviceMode
            ? 'deviceNotifications.allowSonidoPushDispositivo'
            : 'deviceNotifications.allowSonidoPush'
        "
      />
      @if (row.allowSonidoPush) {
        <sound-choice
          icon="notifications-outline"
          title="deviceNotifications.sonidoPush"
          [audios]="notifications.notificationsSettings?.audios"
          [disabled]="!canChange"
          [selected]="row.sonidoPush"
          (selectedChange)="take('sonidoPush', $event)"
        />
      }
      @if (!isDeviceMode) {
        <record-section title="usuario.recibir_correo_txt">
          @for (mail of mails; track mail) {
            <app-toggle icon="mail" [formControlName]="mail" [label]="'deviceNotifications.' + mail" />
          }
        </record-section>
      }
    </record-frame>
  `,
})
export class DeviceNotificationsPage extends DeviceSettingsComponent<DeviceNotificationsSettings> {
  override readonly schema = deviceNotificationsSchema;
  override readonly settings = 'notifications';
  protected readonly notifications = inject(NotificationsService);
  protected readonly mails = MAILS;
  /**
   * The state of both switches at the last change of the form; undefined until the first one,
   * which therefore never counts as switching.
   */
  private allowed?: boolean;
  private sounds?: boolean;

  /** A sound that is on has to be chosen. */
  get hasSound(): boolean {
    // With the switch at 1 and an empty sonidoPush this is false; with the switch at 0 it is true
    // whatever the sound.
    return !this.row.allowSonidoPush || !!this.row.sonidoPush;
  }
  override canSaveChanges(): boolean {
    return this.hasSound && super.canSaveChanges();
  }

  /**
   * Runs on changes of the form and carries a switch over to the fields that depend on it.
   */
  override formChanged(value: DeviceNotificationsSettings): void {
    super.formChanged(value);
    const { allowPushNotifications, allowSonidoPush } = this.row;
    const [allowed, sounds] = [!!allowPushNotifications, !!allowSonidoPush];
    // The former states have to be read before the next line overwrites them. Storing the new ones
    // right away also means that, should take lead back here, the second run finds no difference
    // and ends.
    const { allowed: wasAllowed, sounds: hadSound } = this;
    Object.assign(this, { allowed, sounds });
    // Changes while the page is loading are remembered above but have no effect, so a row that
    // arrives isn't taken for a click of the user.
    if (!this.loaded || !this.initialized || !this.canChange) return;
    if (wasAllowed !== undefined && wasAllowed !== allowed) {
      // Switching off sets the dependent switch to 0, and switching on brings back its stored
      // value. If 1 was stored, off and on again gives 0 and then 1; without a stored row it stays
      // 0.
      const before = this.pristine?.allowPushNotificationsWhenLoggedOut ?? 0;
      this.take('allowPushNotificationsWhenLoggedOut', allowed ? before : 0);
    }
    // Forgets the sound along with its switch, so switching on again asks for a new choice before
    // one can save.
    if (hadSound && !sounds) this.take('sonidoPush', null);
  }

  override async saveRow(row?: DeviceNotificationsSettings | null, options?: SaveRowOptions) {
    // Read before saving, because a successful save may replace the pristine row and with it the
    // name of the former sound.
    const former = this.pristine?.sonidoPush;
    const saved = await super.saveRow(row, options);
    if (saved && this.row.sonidoPush) {
      // Android doesn't let an app change the sound of a channel that exists, so the channel of
      // the former sound goes first and the check for the present one follows.
      if (former) await this.notifications.deleteAndroidChannel({ id: androidChannelOf(former) });
      await this.notifications.checkAndroidChannel();
    }
    return saved;
  }
}
