import { Directive, inject } from '@angular/core';
import { answered, failureText } from '@core/api/api-error';
import { NEW } from '@core/entity/entity-schema';
import { AbstractDetailComponent, type SaveRowOptions } from '@core/pages/detail/abstract-detail.component';
import type { Subject } from 'rxjs';
import type { DeviceSettings, DeviceSettingsChange, SettingsGroup } from '../device.model';
import { DevicesService } from '../devices.service';

/** Who else goes by these settings, and hears when one of the `fields` has changed. */
export interface Announced<Row extends DeviceSettings> {
  loaderText: string;
  fields: readonly (keyof Row)[];
  subject: Subject<DeviceSettingsChange<Row>>;
}

/**
 * One group of settings: for all of the user's devices, or with a device in the address for that one alone. A device
 * follows the others until it gets values of its own, and again once they are dropped.
 */
@Directive()
export abstract class DeviceSettingsComponent<
  Row extends DeviceSettings = DeviceSettings,
> extends AbstractDetailComponent<Row> {
  override readonly service = inject(DevicesService);
  abstract readonly settings: SettingsGroup;
  protected readonly announced?: Announced<Row>;
  readonly idDevice = Number(this.route.snapshot.paramMap.get('idDevice')) || undefined;

  /** What holds on every device without values of its own. */
  private defaults = {} as Row;
  /** The device's own values, kept aside while the page shows the others. */
  private deviceSettings = {} as Row;
  private showsOwn = false;

  get isDeviceMode(): boolean {
    return !!this.idDevice;
  }
  get idMyDevice(): number | undefined {
    return this.service.idMyDevice;
  }
  get canChange(): boolean {
    return !this.idDevice || !!this.row.allowChangeOptions;
  }
  /** The row of this group that holds here, as the session knows it. */
  get ofThisDevice(): DeviceSettings | undefined {
    return this.service.user.user?.device?.[this.settings];
  }
  protected get user() {
    return this.service.user;
  }

  override async requestRow(): Promise<Row> {
    const rows = await this.service.getDeviceSettings<Row>(this.settings, this.idDevice);
    const first = { idreg: NEW, idUser: this.user.idreg, idDevice: null };
    this.defaults = this.mapping(rows.find(({ idDevice }) => !idDevice) ?? { ...this.formValue(), ...first });
    const own = rows.find(({ idDevice }) => !!idDevice && idDevice === this.idDevice);
    this.deviceSettings = { ...(own ?? { ...this.defaults, idreg: NEW }), idDevice: this.idDevice };
    this.showsOwn = !!own;
    return own ?? this.defaults;
  }

  protected override loadFailed(): Promise<void> {
    return super.loadFailed({ message: 'devices.errorDeviceSettings' });
  }

  override mapping(row: Row): Row {
    return { ...row, allowChangeOptions: row.idDevice && row.idreg !== NEW ? 1 : 0 };
  }

  override formChanged(value: Row): void {
    const isOwn = !!value.allowChangeOptions;
    if (this.idDevice && this.loaded && isOwn !== this.showsOwn) this.toggleSettings(isOwn);
    super.formChanged(value);
  }

  /** Shows the device's own values, as they were typed, or those of all devices. */
  private toggleSettings(isOwn: boolean): void {
    this.showsOwn = isOwn;
    if (!isOwn) this.deviceSettings = this.clone(this.row);
    const shown = { ...(isOwn ? this.deviceSettings : this.defaults), allowChangeOptions: isOwn ? 1 : 0 };
    Object.assign(this.row, shown);
    this.frm.patchValue(this.formRow(shown));
  }

  override async saving(row: Row): Promise<Row> {
    const sent = { ...(await super.saving(row)) } as Row;
    delete sent.allowChangeOptions;
    return sent;
  }

  override saveRow(row?: Row | null, options: SaveRowOptions = {}): Promise<Row | number | undefined> {
    const saving = this.canChange ? this.storeSettings(row, options) : this.dropSettings(options);
    this.saveInProgress = saving;
    return saving;
  }

  /** What a control of its own has chosen. */
  protected take(name: keyof Row & string, value: unknown): void {
    const control = this.frm.controls[name];
    control.markAsDirty();
    control.setValue(value);
  }

  private async storeSettings(row: Row | null | undefined, options: SaveRowOptions) {
    const previous = this.clone(this.pristine ?? this.row);
    const { announced, user } = this;
    const showLoader = !!announced && user.isStaff;
    const saved = await super.saveRow(row, { ...options, showLoader, loaderText: announced?.loaderText });
    const current = this.clone(this.row);
    await this.keepInSession(current);
    this.announce(current.idDevice, previous, current);
    return saved;
  }

  private announce(idDevice: number | null | undefined, previous: Row, current: Row): void {
    const { announced } = this;
    const isOther = (name: keyof Row) => Number(previous[name]) !== Number(current[name]);
    if (announced?.fields.some(isOther)) announced.subject.next({ idDevice, previous, current });
  }

  /** From now on the device follows the others. */
  private async dropSettings({ navigateBackOnSave = true }: SaveRowOptions): Promise<undefined> {
    if (this.deviceSettings.idreg !== NEW) {
      const previous = this.clone(this.pristine ?? this.deviceSettings);
      this.isSaving = true;
      this.failure = undefined;
      try {
        await answered(this.service.removeRow(this.query, this.deviceSettings, { host: this }));
      } catch (error) {
        this.failure = failureText(error);
        await this.showAlert({ message: this.failure });
        throw error;
      } finally {
        this.isSaving = false;
      }
      if (this.ofThisDevice?.idDevice === this.idDevice) await this.keepInSession(this.defaults, true);
      this.announce(this.idDevice, previous, this.defaults);
    }
    this.frm.markAsPristine();
    this.setPristineRow(this.row);
    if (navigateBackOnSave) void this.goBack();
  }

  /** The session goes by what was stored, where it is about this device. */
  private async keepInSession(saved: Row, holds = false): Promise<void> {
    const { ofThisDevice: known, user } = this;
    const session = user.user;
    if (!session?.device || !known) return;
    const isMeant = saved.idDevice ? saved.idDevice === session.device.idreg : !known.idDevice;
    if (!holds && !isMeant) return;
    session.device[this.settings] = { ...known, ...this.withoutSecrets(saved) };
    await user.set(session);
  }

  private withoutSecrets(row: Row): object {
    const shown = { ...row } as Record<string, unknown>;
    for (const name of ['allowChangeOptions', 'password', 'confirm', 'passwords']) delete shown[name];
    return shown;
  }
}
