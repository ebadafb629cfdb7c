import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';
import { Subject } from 'rxjs';
import type {
  CallsSettings,
  DeviceCallsSettings,
  DeviceSettingsChange,
  DeviceWalkieSettings,
} from './device.model';

/** The installations on which the user has signed in, and what is set for each. */
@Injectable({ providedIn: 'root' })
export class DevicesService extends AppEntityService {
  readonly deviceCallsChanged = new Subject<DeviceSettingsChange<DeviceCallsSettings>>();
  readonly deviceWalkieChanged = new Subject<DeviceSettingsChange<DeviceWalkieSettings>>();
  callsSettings?: CallsSettings;

  constructor() {
    super();
    void this.blob
      .get<CallsSettings>('callsSettings')
      .then((live) => live.subscribe((settings) => (this.callsSettings = settings)));
  }
}
