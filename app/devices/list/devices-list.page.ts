/*
 * Lists the user's devices and lets him end a session or delete a device. The schema has already
 * read the info and written out the dates of a row; the template adds the icon, the mark of the
 * device in use and the texts that matched a search. A row with an open session offers to close
 * it, and one without offers to delete it. With deviceSecurity=true in the address, choosing a
 * device leads to its security settings instead of the usual selection.
 */
import { Component, inject } from '@angular/core';
import { NEW } from '@core/entity/entity-schema';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { TranslatePipe } from '@ngx-translate/core';
import { type DeviceInfo, deviceIcon, hasSession, infoOf, type UserDevice } from '../device.model';
import { DevicesService } from '../devices.service';

/** Where one is signed in: a lost computer is signed out from here. */
@Component({
  selector: 'app-devices-list',
  imports: [...ListParts, TranslatePipe],
  template: `
    <list-frame help="mis-dispositivos" [list]="this" [showAdd]="false">
      <ng-template [listRow]="this" let-device>
        <i start [rowIcon]="iconOf(device)"></i>
        <h3 [colorized]="filter">{{ device.description }}</h3>
        <p>
          {{ device.lastLoginLong }}
          @if (search.match && filterProperty(device.lastLoginShortDate)) {
            (<span [colorized]="filter">{{ device.lastLoginShortDate }}</span
            >)
          }
        </p>
        @for (name of found(device); track name) {
          <p [colorized]="filter">{{ name }}</p>
        }
        @if (device.idreg === service.idMyDevice) {
          <b end>{{ 'devices.thisOne' | translate }}</b>
        } @else if (isOpen(device)) {
          <small end>{{ 'devices.signedIn' | translate }}</small>
        }
      </ng-template>
      <ng-template listSlot="options" let-device>
        @if (isOpen(device)) {
          <button
            type="button"
            class="list-tool"
            [attr.aria-label]="'device.close_session' | translate"
            (click)="cerrarSesion(device)"
          >
            <i rowIcon="log-out-outline"></i>
          </button>
        } @else {
          <button
            type="button"
            class="list-tool"
            [attr.aria-label]="'buttons.delete' | translate"
            (click)="removeDevice(device)"
          >
            <i rowIcon="trash-outline"></i>
          </button>
        }
      </ng-template>
    </list-frame>
  `,
})
export class DevicesListPage extends AbstractListComponent<UserDevice> {
  /**
   * The template compares rows with the service's idMyDevice, so the concrete service is needed
   * here.
   */
  override readonly service = inject(DevicesService);
  /**
   * Decides between the two buttons of a row: closing needs both token and expiration, and if
   * either is empty the row offers deletion.
   */
  protected readonly isOpen = hasSession;
  /** The list leads to what is set for the security of each device. */
  private readonly deviceSecurity = this.route.snapshot.queryParamMap.get('deviceSecurity') === 'true';

  info(device: UserDevice): DeviceInfo {
    return infoOf(device);
  }
  /**
   * A device that doesn't tell its system gets the default phone icon, as deviceIcon takes
   * undefined for an empty text.
   */
  protected iconOf(device: UserDevice): string {
    return deviceIcon(infoOf(device).operatingSystem);
  }
  /** What says why a device was found. */
  protected found(device: UserDevice): string[] {
    // Gives the model and the manufacturer if they match, and nothing while there is no search, so
    // that rows stay short until one looks for something.
    const { model, manufacturer } = infoOf(device);
    return [model, manufacturer].filter(
      (name): name is string => !!this.search.match && !!name && this.filterProperty(name),
    );
  }

  /**
   * No device, or the mark for a new one, has no settings to open and takes the inherited way even
   * in security mode.
   */
  override selectRow(device?: UserDevice | typeof NEW | null, options?: SelectRowOptions): void {
    if (!this.deviceSecurity || !device || device === NEW) super.selectRow(device, options);
    else void this.service.goToDeviceSettings('security', Number(device.idreg));
  }

  /**
   * Needs no catch, since the service reports a failed save itself. The button is there for the
   * device in use, too; closing that one also logs the user out.
   */
  async cerrarSesion(device: UserDevice): Promise<void> {
    await this.service.closeSession(device, this);
  }
  async removeDevice(device: UserDevice): Promise<void> {
    await this.deleteRow(device);
  }
}
