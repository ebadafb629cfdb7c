/*
 * Shows one device of a user, with its alias, last connection and system, and leads to the
 * settings kept for it. Closing its session and opening its settings are left to the service.
 * Deleting and saving go through the base page first and then do more if the device is the one in
 * use: a deletion ends in a logout, and a saved alias is copied into the session.
 */
import { Component, inject } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import { RecordParts } from '@core/pages/detail/record-parts';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { deviceIcon, infoOf, type SettingsGroup, SETTINGS_GROUPS, type UserDevice } from '../device.model';
import { devicesSchema } from '../devices.schema';
import { DevicesService } from '../devices.service';

/**
 * Typed by SettingsGroup, so a new group without an icon doesn't compile.
 */
const ICONS: Record<SettingsGroup, string> = {
  security: 'shield-checkmark-outline',
  notifications: 'notifications-outline',
  calls: 'call-outline',
  walkie: 'radio-outline',
};

/** One installation: its name, its session, and what is set for it alone. */
@Component({
  selector: 'app-device-detail',
  imports: [...RecordParts, IonButton, LocalizePipe, RowIcon, TranslatePipe],
  styles: `
    dl {
      display: grid;
      gap: var(--space-2) var(--space-4);
      grid-template-columns: max-content minmax(0, 1fr);
      margin: var(--space-3) var(--space-4);
    }
    dt {
      color: var(--muted);
    }
    dd {
      margin: 0;
    }
    ion-button {
      margin-inline: var(--space-4);
    }
  `,
  template: `
    <record-frame help="mis-dispositivos" [record]="this">
      <app-input formControlName="description" label="device.aliasDevice" required [icon]="icon" />
      <dl>
        <dt>{{ 'device.last_connection' | translate }}</dt>
        <dd>{{ row.updated | localize: 'mediumDateHour' }}</dd>
        @if (row.apiExpiration) {
          <dt>{{ 'device.session_expiration' | translate }}</dt>
          <dd>{{ row.apiExpiration | localize: 'mediumDateHour' }}</dd>
        }
        @if (system) {
          <dt>{{ 'device.operatingSystem' | translate }}</dt>
          <dd>{{ system }}</dd>
        }
        <dt>{{ 'device.last_ip' | translate }}</dt>
        <dd>{{ row.ip }}</dd>
      </dl>
      @if (service.user.hasPermission('devices.multilogin')) {
        @if (row.apiToken) {
          <ion-button
            color="warning"
            expand="block"
            id="closeSession"
            [disabled]="hasUnsavedChanges()"
            (click)="cerrarSesion()"
          >
            {{ 'device.close_session' | translate }}
          </ion-button>
        } @else {
          <p class="hint">{{ 'deviceDetail.sesionCerrada' | translate }}</p>
        }
      }
      <record-section does title="deviceDetail.opcionesDispositivo">
        @for (group of settings; track group) {
          <button
            type="button"
            class="linked-row"
            [id]="'settings-' + group"
            (click)="goToDeviceSettings(group)"
          >
            <i [rowIcon]="icons[group]"></i>
            <span>{{ 'deviceSettings.' + group | translate }}</span>
            <i rowIcon="chevron-forward"></i>
          </button>
        }
      </record-section>
    </record-frame>
  `,
})
export class DeviceDetailPage extends AbstractDetailComponent<UserDevice> {
  override readonly service = inject(DevicesService);
  override readonly schema = devicesSchema;
  readonly settings = SETTINGS_GROUPS;
  protected readonly icons = ICONS;

  protected get icon(): string {
    return deviceIcon(infoOf(this.row).operatingSystem);
  }
  /**
   * Joins what is known: 'ios' and '17' give 'IOS, 17', and a missing version leaves no stray
   * comma. With neither, the text is empty and the template drops the line.
   */
  protected get system(): string {
    const { operatingSystem = '', osVersion } = infoOf(this.row);
    return [operatingSystem.toUpperCase(), osVersion].filter(Boolean).join(', ');
  }
  /**
   * Compares with the id that the service holds for this installation; deleting and saving both
   * depend on it.
   */
  private get isMine(): boolean {
    return this.row.idreg === this.service.idMyDevice;
  }

  goToDeviceSettings(group: SettingsGroup): void {
    void this.service.goToDeviceSettings(group, Number(this.row.idreg));
  }

  /**
   * The button for this is disabled while there are unsaved changes, and shows only while the row
   * has an apiToken. The page itself is passed along with the row.
   */
  async cerrarSesion(): Promise<void> {
    await this.service.closeSession(this.row, this);
  }

  override async deleteRow(): Promise<boolean> {
    // Read before the deletion, so that the answer can't change with whatever deleting does to the
    // row or the service.
    const { isMine } = this;
    const isDeleted = await super.deleteRow();
    // Only a deletion that went through logs out; a cancelled or failed one leaves the session as
    // it is. AuthService is fetched at this point, so the page doesn't need it for any other
    // device.
    if (isDeleted && isMine) await this.injector.get(AuthService).logout();
    return isDeleted;
  }

  /**
   * The signed-in user's session has its own copy of the device, which would keep the old alias
   * after a save.
   */
  override async saveRow(row?: UserDevice | null, options?: SaveRowOptions) {
    const saved = await super.saveRow(row, options);
    const session = this.service.user.user;
    // Nothing is copied when the save gave no result, when it is another device, or when the
    // session has no device.
    if (saved && this.isMine && session?.device) {
      // Taken from the row after saving, and changed on the session object itself, which is then
      // set as a whole.
      session.device['description'] = this.row.description;
      // Awaited, so whoever waits for the save finds the session already updated.
      await this.service.user.set(session);
    }
    return saved;
  }
}
