/*
 * Edits whether calls ring, with which tone and how loud, for all of the user's devices or for one
 * of them. The form comes from deviceCallsSchema, and the base class does the loading and saving.
 * The tone isn't bound to a form control in the template: the chooser sends it through choose into
 * the row. Before saving, the switch for outside calls is forced off in the row of a single
 * device.
 */
import { Component } from '@angular/core';
import { RecordParts } from '@core/pages/detail/record-parts';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceCallsSettings } from '../device.model';
import { deviceCallsSchema } from '../devices.schema';
import { type Announced, DeviceSettingsComponent } from './device-settings.component';
import { SettingsNote } from './settings-note.component';
import { SoundChoice } from './sound-choice.component';

/** Whether calls ring here, with which sound, and how loud. */
@Component({
  selector: 'app-device-calls',
  imports: [...RecordParts, SettingsNote, SoundChoice, TranslatePipe],
  template: `
    <record-frame
      class="switches"
      help="llamadas"
      [record]="this"
      [showDelete]="false"
      [title]="'deviceSettings.calls' | translate"
    >
      <settings-note [page]="this" />
      @if (isDeviceMode) {
        <app-checkbox formControlName="allowChangeOptions" label="device.allowChangeCallsOptions" />
      }
      <app-toggle
        formControlName="activateCalls"
        icon="call"
        [disabled]="!canChange"
        [label]="isDeviceMode ? 'deviceCalls.activateCallsDispositivo' : 'deviceCalls.activateCalls'"
      />
      <app-toggle
        formControlName="activateTone"
        icon="volume-high"
        [disabled]="!canChange"
        [label]="isDeviceMode ? 'deviceCalls.activateToneDispositivo' : 'deviceCalls.activateTone'"
      />
      @if (row.activateTone) {
        <sound-choice
          icon="musical-notes"
          title="deviceCalls.tono"
          [audios]="service.callsSettings?.audios"
          [disabled]="!canChange"
          [selected]="row.tono"
          (selectedChange)="choose($event)"
        />
      }
      <app-range
        formControlName="volume"
        icon="volume-high"
        info="deviceCalls.volume"
        [disabled]="!canChange"
        [max]="100"
        [min]="0"
      />
      @if (!isDeviceMode && user.hasPermission('deviceCalls.recibirLlamadasTronkales')) {
        <app-toggle
          formControlName="recibirLlamadasTronkales"
          icon="call"
          label="deviceCalls.recibirLlamadasTronkales"
        />
      }
    </record-frame>
  `,
})
export class DeviceCallsPage extends DeviceSettingsComponent<DeviceCallsSettings> {
  override readonly schema = deviceCallsSchema;
  /**
   * The name of the group, the same as in SETTINGS_GROUPS and in the address of the page.
   */
  override readonly settings = 'calls';
  /**
   * Gives the base class the service's subject, whose messages carry the previous and the current
   * row. The service is already read while this field is set, so the base class has to have it by
   * then.
   */
  protected override readonly announced: Announced<DeviceCallsSettings> = {
    loaderText: 'deviceCalls.saving',
    fields: ['activateCalls', 'recibirLlamadasTronkales'],
    subject: this.service.deviceCallsChanged,
  };

  /**
   * The chooser is shown only while activateTone is on; it answers the value that is stored in
   * tono.
   */
  choose(tono: string): void {
    this.take('tono', tono);
  }

  /** Calls from outside are for the user, never for one device. */
  override async saving(row: DeviceCallsSettings): Promise<DeviceCallsSettings> {
    // The base class prepares the row first, so that the change below has the last word.
    const sent = await super.saving(row);
    // The 0 must stand after the spread to win: for device 7 a row with 1 is sent with 0, while
    // the row without a device keeps its 1. The template hides the switch in device mode, but the
    // form still has the control with its value.
    return this.idDevice ? { ...sent, recibirLlamadasTronkales: 0 } : sent;
  }
}
