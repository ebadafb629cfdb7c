import { inject, Injectable } from '@angular/core';
import { SessionEndedError } from '@core/auth/session';
import { AuthService } from '@core/auth/auth.service';
import type { EstadoDispositivo } from '@core/auth/driver-state';
import { AlertQueue } from '@core/base/alert-queue';
import { overlayText } from '@core/base/overlay-text';
import { SessionScope } from '@core/base/session-scope';
import { AppConfig } from '@core/config/app-config';
import { CAB_DEVICE_AUTOCAB, CAB_DEVICE_FAKE, cabDeviceModelLabel } from '@core/constants/vehicles';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { ListenerHandle } from '@core/plugins/native-host';
import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import { firstValueFrom, Subject } from 'rxjs';
import { CabStatusBridge } from './cab-status/cab-status.bridge';
import type {
  BluetoothUnit,
  CabDevicesChangedEvent,
  CabStatusInfo,
  RedButtonPressedEvent,
} from './cab-status/cab-status.model';
import { isPaired, type VehiculoDispositivo } from './vehiculo.model';

const SEARCH_MS = 10_000;
const RETRY_AFTER_MS = 5_000;

type Dispositivos = readonly VehiculoDispositivo[];

const addressOf = ({ address }: { address?: string | null }) => address?.trim() ?? '';
const keyOf = (device: VehiculoDispositivo) => `${device.model}:${addressOf(device)}`;
const alertOf = (key: string) => `cab-device-${key.toUpperCase()}`;

/** The roof light says whether the taxi is free; without one nobody knows. */
export function resolveEstadoDispositivo(devices: readonly CabStatusInfo[]): EstadoDispositivo | undefined {
  const autocab = devices.find(({ model }) => model === CAB_DEVICE_AUTOCAB);
  return autocab && { dispositivoConectado: autocab.connected, luzEncendida: autocab.light === 'green' };
}

/** Units that were listed and found, each once, by name. */
export function mergeBluetoothDevices(...lists: readonly Partial<BluetoothUnit>[][]): BluetoothUnit[] {
  const names = new Map<string, string | null>();
  for (const unit of lists.flat()) {
    const address = addressOf(unit);
    if (address) names.set(address, names.get(address) || unit.name || null);
  }
  const units = [...names].map(([address, name]) => ({ name, address }));
  return units.sort((a, b) => (a.name ?? a.address).localeCompare(b.name ?? b.address));
}

/**
 * The Bluetooth units of the taxi that the signed-in user drives: paired, linked, and asked about for as long as they
 * don't answer. All of it ends with the session.
 */
@Injectable()
export abstract class VehiculoDispositivos extends AppEntityService {
  protected readonly cab = inject(CabStatusBridge);
  private readonly scope = inject(SessionScope);
  private readonly alerts = inject(AlertQueue);

  /** The devices of the driver's taxi, whenever something about them changes. */
  readonly CabStatusInfoChangedSubject = new Subject<CabStatusInfo[]>();
  readonly redButtonPressedSubject = new Subject<RedButtonPressedEvent>();

  private dispositivosSnapshot: CabStatusInfo[] = [];
  private dispositivosInicialitzats = false;
  /** Models that are being configured: what they say meanwhile is told at the end. */
  private readonly dispositivosSincronitzant = new Set<number>();
  /** Devices whose driver is being asked about them. */
  private readonly dispositivosNoConnectatsReintentant = new Set<string>();
  private changes?: ListenerHandle;
  private redButton?: ListenerHandle;

  constructor() {
    super();
    this.user.devicePermissionsChecked.subscribe(() => void this.emparejarDispositivos());
    inject(AuthService).authenticationChanged.subscribe(() => void this.desemparejarDispositivos());
  }

  /** The devices of the taxi that the signed-in user drives. */
  protected get own(): Dispositivos {
    const { isAuthenticated, isFlota, proveedor } = this.user;
    const vehiculo = proveedor?.['vehiculo'] as { dispositivos?: VehiculoDispositivo[] } | null | undefined;
    const dispositivos = (isAuthenticated && isFlota && vehiculo?.dispositivos) || [];
    return dispositivos.filter(({ deleted }) => !deleted);
  }

  get dispositivos(): CabStatusInfo[] {
    return this.dispositivosInicialitzats ? this.buildCabStatusInfo() : [];
  }

  /** Every step of what may go on for minutes: it fails once the session has ended in which it began. */
  private steps() {
    const isOver = this.scope.watch();
    return async <T>(step: Promise<T>): Promise<T> => {
      const answer = await step;
      if (isOver()) throw new SessionEndedError();
      return answer;
    };
  }

  /** What nobody waits for: the driver has been told of what went wrong. */
  private async run(work: Promise<unknown>) {
    await work.catch((error: unknown) => {
      if (!(error instanceof SessionEndedError)) console.warn(`${this.constructor.name}:`, error);
    });
  }

  resolveEstadoDispositivo(devices: readonly CabStatusInfo[]): EstadoDispositivo | undefined {
    return resolveEstadoDispositivo(devices);
  }

  /** What is known of the devices. */
  buildCabStatusInfo(devices: Dispositivos = this.own, partial?: Partial<CabStatusInfo>): CabStatusInfo[] {
    return devices
      .filter(({ deleted }) => !deleted)
      .map(({ model, address }) => {
        const {
          connected = false,
          light = 'off',
          raw = null,
        } = this.getCabStatusDeviceSnapshot(model, address) ?? {};
        const known = { model, address: address || null, connected, light, raw };
        return partial?.model === model ? { ...known, ...partial } : known;
      });
  }

  private getCabStatusDeviceSnapshot(model: number, address?: string | null): CabStatusInfo | undefined {
    const wanted = addressOf({ address }).toUpperCase();
    return this.dispositivosSnapshot.find(
      (one) => one.model === model && (!wanted || addressOf(one).toUpperCase() === wanted),
    );
  }
  /** The paired one of the driver's taxi. */
  private getDispositivoForModel(model: number): VehiculoDispositivo | undefined {
    return this.own.find((one) => one.model === model && isPaired(one));
  }
  private isDeviceConnected({ model, address }: VehiculoDispositivo): boolean {
    return !!this.getCabStatusDeviceSnapshot(model, address)?.connected;
  }

  // Pairing

  /** Once the device has allowed it, and after the driver has taken another taxi. */
  emparejarDispositivos(): Promise<void> {
    return this.run(this.pairAll());
  }

  private async pairAll(): Promise<void> {
    const still = this.steps();
    const devices = this.own;
    this.user.estadoDispositivo = resolveEstadoDispositivo(this.buildCabStatusInfo(devices));
    for (const device of devices) if (!isPaired(device)) await still(this.linkDevice(device));
    await still(this.syncActiveDevices(devices));
    for (const device of devices) {
      await still(this.avisarIReintentarDispositivoNoConnectados(device.model, device));
    }
  }

  private async linkDevice(device: VehiculoDispositivo): Promise<void> {
    const still = this.steps();
    const question = {
      header: 'common.Atencion',
      message: 'vehiculoDispositivo.addNewTextFound',
      interpolateMessage: this.named(device),
      YesNo: true,
    };
    if (!(await still(this.showAlert(question)))) return;
    const unit = await still(this.seleccionarDispositivo(device));
    if (unit) await still(this.actualitzarDispositivo(device, unit));
  }

  private named({ model }: VehiculoDispositivo) {
    const label = cabDeviceModelLabel(model === CAB_DEVICE_AUTOCAB ? model : CAB_DEVICE_FAKE);
    return { model: this.translate.instant(label) as string };
  }

  /** The unit that the driver chooses among those around. */
  async seleccionarDispositivo(device: VehiculoDispositivo): Promise<BluetoothUnit | undefined> {
    const still = this.steps();
    const loader = await still(this.presentLoader('vehiculoDispositivo.find'));
    const units = await still(this.getBluetoothDeviceCandidates().finally(() => this.dismissLoader(loader)));
    if (units.length) return this.pickBluetoothDeviceCandidate(units, device);
    await this.showAlert({
      header: 'common.Atencion',
      message: 'vehiculoDispositivo.addNewTextError',
      interpolateMessage: this.named(device),
    });
    return undefined;
  }

  async getBluetoothDeviceCandidates(): Promise<BluetoothUnit[]> {
    const { bluetooth } = this.cab;
    const none = { devices: [] };
    await bluetooth.initialize();
    await bluetooth.enableBluetooth().catch((error: unknown) => this.debug && console.warn(error));
    const listed = await bluetooth.scanDevices().catch(goOnWith(none));
    const found = await bluetooth.discoverDevices({ durationMs: SEARCH_MS }).catch(goOnWith(none));
    return mergeBluetoothDevices(listed.devices, found.devices);
  }

  private async pickBluetoothDeviceCandidate(
    units: readonly BluetoothUnit[],
    device: VehiculoDispositivo,
  ): Promise<BluetoothUnit | undefined> {
    const text = (key: string) => this.translate.instant(key) as string;
    const { role, data } = await this.alerts.show({
      header: text('vehiculoDispositivo.addNew'),
      message: overlayText(this.translate, 'vehiculoDispositivo.addNewText', this.named(device)),
      inputs: units.map(({ name, address }, place) => ({
        type: 'radio',
        label: name?.trim() || address,
        value: address,
        checked: !place,
      })),
      buttons: [
        { text: text('buttons.cancel'), role: 'cancel' },
        { text: text('buttons.accept'), role: 'accept' },
      ],
    });
    const chosen = (data as { values?: string } | undefined)?.values;
    return role === 'accept' ? units.find(({ address }) => address === chosen) : undefined;
  }

  async actualitzarDispositivo(device: VehiculoDispositivo, unit: BluetoothUnit): Promise<void> {
    const { address } = unit;
    const nombre = unit.name?.trim() || address;
    const url = `vehiculosDispositivos?id=${device.idreg}`;
    try {
      await firstValueFrom(this.api.put(url, { nombre, address }, { showLoader: true }));
    } catch (error) {
      await firstValueFrom(this.alertError({ error, message: 'vehiculos.dispositivosError' }));
    }
    Object.assign(device, { nombre, address });
  }

  // The link

  async syncActiveDevices(devices: Dispositivos): Promise<void> {
    const still = this.steps();
    const { devices: cab } = this.cab;
    this.changes ??= await cab.addListener('changed', (event) => this.onDeviceChanged(event));
    this.redButton ??= await cab.addListener('redButtonPressed', (event) =>
      this.redButtonPressedSubject.next(event),
    );
    this.dispositivosInicialitzats = false;
    const entries = this.buildCabStatusInfo(devices);
    for (const { model } of entries) this.dispositivosSincronitzant.add(model);
    const { name } = AppConfig.app;
    try {
      const configured = await still(
        cab.configure({
          devices: entries,
          autoStart: true,
          autoReconnect: true,
          startForegroundService: true,
          notificationTitle: name,
          notificationText: this.translate.instant('menu.vehiculosDispositivos'),
          channelId: `${name.toLowerCase()}-vehicle-devices`,
          channelName: `${name} ${this.translate.instant('devices.listTitle')}`,
        }),
      );
      this.dispositivosSnapshot = configured.devices;
      this.dispositivosInicialitzats = true;
      this.CabStatusInfoChangedSubject.next(this.buildCabStatusInfo(devices));
    } finally {
      for (const { model } of entries) this.dispositivosSincronitzant.delete(model);
    }
  }

  onDeviceChanged({ devices = [], device }: CabDevicesChangedEvent): void {
    this.dispositivosSnapshot = devices;
    if (devices.some(({ model }) => this.dispositivosSincronitzant.has(model))) return;
    this.CabStatusInfoChangedSubject.next(this.buildCabStatusInfo());
    if (!device?.address) return;
    const own = this.getDispositivoForModel(device.model);
    if (device.connected) this.tancarAvisDispositivoNoConnectat(`${device.model}:${addressOf(device)}`);
    else if (own) void this.run(this.avisarIReintentarDispositivoNoConnectados(own.model, own, true));
  }

  // Devices that don't answer

  /** Asks the driver what to do, until the device answers or the driver gives it up. */
  async avisarIReintentarDispositivoNoConnectados(
    model: number,
    device: VehiculoDispositivo,
    synchroniseFirst = false,
  ): Promise<void> {
    const still = this.steps();
    const key = keyOf(device);
    const running = this.dispositivosNoConnectatsReintentant;
    if (!isPaired(device) || this.isDeviceConnected(device) || running.has(key)) return;
    running.add(key);
    const isWanted = () => this.dispositivoContinuaVigente(model, device) && !this.isDeviceConnected(device);
    try {
      if (synchroniseFirst) await still(this.syncActiveDevices(this.own));
      while (isWanted()) {
        const answer = await still(this.confirmarReintentDispositivoNoConnectat(device));
        if (answer === 'cancel') return;
        if (answer === 'search') {
          const unit = await still(this.seleccionarDispositivo(device));
          if (!unit) continue;
          await still(this.actualitzarDispositivo(device, unit));
        }
        if (!isWanted()) return;
        await still(this.syncActiveDevices(this.own));
        if (isWanted()) await still(pause(RETRY_AFTER_MS));
      }
    } finally {
      running.delete(key);
    }
  }

  /** Whether the taxi still has the device, under the same address. */
  private dispositivoContinuaVigente(model: number, device: VehiculoDispositivo): boolean {
    const current = this.getDispositivoForModel(model);
    return !!current && addressOf(current) === addressOf(device);
  }

  private async confirmarReintentDispositivoNoConnectat(
    device: VehiculoDispositivo,
  ): Promise<'cancel' | 'search' | 'retry'> {
    const text = (key: string) => this.translate.instant(key) as string;
    const other = [text('vehiculoDispositivo.otro'), text('vehiculoDispositivo.detailTitle')];
    const { role } = await this.alerts.show({
      id: alertOf(keyOf(device)),
      header: text('common.Atencion'),
      message: overlayText(this.translate, 'vehiculoDispositivo.deviceTextNotFound', this.named(device)),
      buttons: [
        { text: text('buttons.cancel'), role: 'cancel', cssClass: 'secondary' },
        {
          text: [text('buttons.search'), ...other.map((word) => word.toLowerCase())].join(' '),
          role: 'search',
        },
        { text: text('buttons.reintentar'), role: 'retry' },
      ],
      isWanted: () => !this.isDeviceConnected(device),
    });
    return role === 'search' || role === 'retry' ? role : 'cancel';
  }

  private tancarAvisDispositivoNoConnectat(key: string) {
    this.alertCtrl.dismiss(undefined, 'connected', alertOf(key)).catch(() => false);
  }

  // The end

  private async desemparejarDispositivos(): Promise<void> {
    if (this.user.isAuthenticated) return;
    this.dispositivosNoConnectatsReintentant.clear();
    await this.stopDispositivosNadius();
  }

  async stopDispositivosNadius(): Promise<void> {
    this.changes?.remove();
    this.changes = undefined;
    this.dispositivosSnapshot = [];
    this.dispositivosInicialitzats = false;
    await this.cab.devices
      .stop({ stopForegroundService: true })
      .catch((error: unknown) => this.debug && console.warn(error));
  }
}
