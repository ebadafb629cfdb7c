import { Injectable } from '@angular/core';
import { AuthService } from '@core/auth/auth.service';
import { answered, RowGoneError } from '@core/api/api-error';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ApiSearchClause } from '@core/entity/clauses';
import type { EntityQuery } from '@core/entity/entity-query';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import type { GetRowOptions } from '@core/entity/model-service-options';
import type { RowId } from '@core/util/rows';
import { firstValueFrom, map, type Observable, Subject } from 'rxjs';
import {
  type CallsSettings,
  type DeviceCallsSettings,
  deviceIcon,
  type DeviceSettings,
  type DeviceSettingsChange,
  type DeviceWalkieSettings,
  type SettingsGroup,
  type UserDevice,
} from './device.model';
import { devicesSchema } from './devices.schema';

/** The installations on which the user has signed in, and what is set for each. */
@Injectable({ providedIn: 'root' })
export class DevicesService extends AppEntityService {
  override readonly schema = devicesSchema;
  readonly deviceCallsChanged = new Subject<DeviceSettingsChange<DeviceCallsSettings>>();
  readonly deviceWalkieChanged = new Subject<DeviceSettingsChange<DeviceWalkieSettings>>();
  callsSettings?: CallsSettings;

  constructor() {
    super();
    void this.blob.follow<CallsSettings>('callsSettings', (settings) => (this.callsSettings = settings));
  }

  /** The installation in front of the user. */
  get idMyDevice(): number | undefined {
    return this.user.user?.device?.idreg;
  }

  /** Settings pages read what they need by themselves: they open by their address, too. */
  async goToDeviceSettings(name: SettingsGroup, idDevice?: number | null): Promise<void> {
    await this.navigate([`/${name}-settings`, ...(idDevice ? [idDevice] : [])]);
  }

  /** The back-end finds rows of settings, and reads none by its key. */
  override getRow<R extends object = EntityRow>(
    query: EntityQuery<R>,
    key?: RowId | null,
    options?: GetRowOptions,
  ): Observable<R> {
    const { singular, plural } = query.model.backend;
    if (singular === 'device' || key === NEW) return super.getRow(query, key, options);
    return this.api.post<R[]>(`search/${plural}?orderBy=idDevice`, ['idreg', '=', Number(key)]).pipe(
      map(([row]) => {
        if (!row) throw new RowGoneError();
        return row;
      }),
    );
  }

  /** The user's row of a group, and with a device that device's own, if there is one. */
  getDeviceSettings<Row extends DeviceSettings>(group: SettingsGroup, idDevice?: number): Promise<Row[]> {
    const ofAll = ['idDevice', 'is', null] as const;
    const clauses = {
      AND: [
        idDevice ? { OR: [['idDevice', '=', idDevice], ofAll] } : ofAll,
        ['idUser', '=', this.user.idreg],
      ],
    } as unknown as ApiSearchClause;
    const name = group[0].toUpperCase() + group.slice(1);
    return firstValueFrom(this.api.post<Row[]>(`search/device${name}?orderBy=idDevice`, clauses));
  }

  /** Ends the session on a device; who sits there is signed out with the next request. */
  async closeSession(device: UserDevice, host: object): Promise<void> {
    const { idreg } = device;
    const row = { idreg, apiToken: '', apiExpiration: '' } as UserDevice;
    try {
      await answered(this.saveRow(this.registerQuery(devicesSchema), row, { host }));
    } catch (error) {
      // Whoever has lost a computer has to know that it is still signed in.
      return this.tellFailure(error);
    }
    if (idreg === this.idMyDevice) await this.injector.get(AuthService).logout();
    await this.showAlert({ header: 'devices.sessionClosed' });
  }

  // Nothing uses this at present.

  readonly deviceIcon = deviceIcon;
}
