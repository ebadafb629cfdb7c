/*
 * Shows a clickable note on a settings page that covers all devices; it stays hidden on the page
 * of a single device. The note keeps no state: it reads the session and the settings group through
 * the given page, and navigates through it too. Whether this device has values of its own decides
 * the text, the icon and where a click leads.
 */
import { Component, Input } from '@angular/core';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import type { DeviceSettingsComponent } from './device-settings.component';

type SettingsPage = Pick<
  DeviceSettingsComponent,
  'idDevice' | 'idMyDevice' | 'navigate' | 'ofThisDevice' | 'service' | 'settings'
>;

/** Says for which devices these settings hold, and leads to the others. */
@Component({
  selector: 'settings-note',
  imports: [RowIcon, TranslatePipe],
  styles: `
    button {
      align-items: center;
      background: var(--hover);
      border-radius: var(--radius);
      color: var(--accent);
      display: flex;
      gap: var(--space-2);
      line-height: 1.4;
      margin: 0 var(--space-3) var(--space-3);
      padding: var(--space-2) var(--space-3);
      text-align: start;
    }
    .apart {
      background: var(--tone-coming);
      color: var(--orange);
    }
  `,
  template: `
    @if (!page.idDevice && devices > 1) {
      <button type="button" [class.apart]="isApart" (click)="open()">
        <i [rowIcon]="isApart ? 'open-outline' : 'information-circle-outline'"></i>
        {{
          (isApart
            ? 'deviceSecurity.alerta_dispositivo_actual_personalizado'
            : 'deviceSecurity.info_opciones_validacion'
          ) | translate
        }}
      </button>
    }
  `,
})
export class SettingsNote {
  @Input({ required: true }) page!: SettingsPage;

  protected get devices(): number {
    // A missing user or count gives 0, which hides the note just as a single device does.
    return Number(this.page.service.user.user?.['devicesCount'] ?? 0);
  }
  /** This device has values of its own, and what is set here doesn't change them. */
  protected get isApart(): boolean {
    return !!this.page.ofThisDevice?.idDevice;
  }

  /**
   * Without own values it leads to the list of devices, with a query parameter for the security
   * group. With own values, security goes through the service, and any other group opens this
   * device's record: for device 12 that is /device/12.
   */
  protected open(): void {
    const { page } = this;
    const isSecurity = page.settings === 'security';
    if (!this.isApart) {
      void page.navigate(['/devices'], isSecurity ? { queryParams: { deviceSecurity: true } } : undefined);
    } else if (isSecurity) void page.service.goToDeviceSettings('security', page.idMyDevice);
    else void page.navigate(['/device', page.idMyDevice]);
  }
}
