/*
 * Shows the two walkie-talkie switches, for all of the user's devices or for the one in the
 * address, and leaves loading, swapping between shared and own values, and saving to
 * DeviceSettingsComponent. The checkbox for own values appears only in device mode, and both
 * switches are disabled while the device follows the others.
 */
import { Component } from '@angular/core';
import { RecordParts } from '@core/pages/detail/record-parts';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceWalkieSettings } from '../device.model';
import { deviceWalkieSchema } from '../devices.schema';
import { type Announced, DeviceSettingsComponent } from './device-settings.component';
import { SettingsNote } from './settings-note.component';

/** Whom one hears on the walkie-talkie. */
@Component({
  selector: 'app-device-walkie',
  imports: [...RecordParts, SettingsNote, TranslatePipe],
  template: `
    <record-frame
      class="switches"
      help="walkie"
      [record]="this"
      [showDelete]="false"
      [title]="'deviceSettings.walkie' | translate"
    >
      <settings-note [page]="this" />
      @if (isDeviceMode) {
        <app-checkbox formControlName="allowChangeOptions" label="device.allowChangeWalkieOptions" />
      }
      @if (!user.isSuper) {
        <app-toggle
          formControlName="activateFlota"
          icon="person"
          [disabled]="!canChange"
          [label]="isDeviceMode ? 'deviceWalkie.activateFlotaDispositivo' : 'deviceWalkie.activateFlota'"
        />
      }
      <app-toggle
        formControlName="activateSuper"
        icon="person"
        [disabled]="!canChange"
        [label]="isDeviceMode ? 'deviceWalkie.activateSuperDispositivo' : 'deviceWalkie.activateSuper'"
      />
    </record-frame>
  `,
})
export class DeviceWalkiePage extends DeviceSettingsComponent<DeviceWalkieSettings> {
  override readonly schema = deviceWalkieSchema;
  override readonly settings = 'walkie';
  /**
   * A save reaches deviceWalkieChanged only if one of these fields differs as a number, so going
   * from 1 to true counts as no change. The field initializers of the base class have run by now,
   * which is why this.service can be read here.
   */
  protected override readonly announced: Announced<DeviceWalkieSettings> = {
    loaderText: 'deviceWalkie.saving',
    fields: ['activateFlota', 'activateSuper'],
    subject: this.service.deviceWalkieChanged,
  };
}
