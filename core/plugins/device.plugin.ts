import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { inTurn } from '@core/util/in-turn';
import { goOnWith } from '@core/util/told';
import { CredentialStorePlugin } from './credential-store.plugin';
import { BatteryInfo, deviceInformation, DeviceInformation } from './web/device-information';

export type PlatformClass = 'phone' | 'desktop' | 'web';

/** What the client runs on, as the sign-in request reports it. */
export interface DeviceInfoRecord extends DeviceInformation {
  uuid: string;
  /** Language code, such as "es". */
  isoCode: string;
  /** Language tag, such as "es-ES". */
  langCode: string;
}

export interface DeviceFlags {
  platform: string;
  operatingSystem: string;
  isVirtual: boolean;
  isRealPhone: boolean;
  isIos: boolean;
  isAndroid: boolean;
  isDesktopShell: boolean;
  isWindows: boolean;
  isMac: boolean;
}

/** The desktop window signs its user agent with this name. */
const DESKTOP_SHELL = /\bQuendraDesktop\//;

const ID = 'device_id';
/** Where earlier versions left it, readable to everybody. */
const FORMER_ID = 'quendra.device.id';

@Injectable({ providedIn: 'root' })
export class DevicePlugin {
  private readonly secrets = inject(CredentialStorePlugin);
  private readonly screenKit = inject(Platform);
  private record?: DeviceInfoRecord;
  private pending?: Promise<DeviceInfoRecord>;
  private describing?: Promise<DeviceInfoRecord>;

  isReady = false;
  /** For callers that can't wait; empty until the device record is known. */
  instant: Partial<DeviceFlags> = {};

  constructor() {
    this.ready().catch(() => undefined);
  }

  get info(): DeviceInfoRecord | undefined {
    return this.record;
  }

  set info(record: DeviceInfoRecord | undefined) {
    this.record = record;
    this.instant = record ? { ...flagsOf(record), isDesktopShell: this.isDesktopShell } : {};
  }

  /** The device record; callers that come while it is being read share one reading. */
  ready(): Promise<DeviceInfoRecord> {
    if (this.isReady && this.record) return Promise.resolve(this.record);
    return (this.pending ??= this.read().finally(() => (this.pending = undefined)));
  }

  /** The same without the identifier, for which protected storage may have to ask the user first. */
  private described(): Promise<DeviceInfoRecord> {
    if (this.record) return Promise.resolve(this.record);
    return (this.describing ??= this.describe().finally(() => (this.describing = undefined)));
  }

  get isDesktopShell(): boolean {
    return DESKTOP_SHELL.test(navigator.userAgent);
  }

  get platform(): Promise<string> {
    return this.described().then((info) => info.platform);
  }
  get operatingSystem(): Promise<string> {
    return this.described().then((info) => info.operatingSystem);
  }
  get isRealPhone(): Promise<boolean> {
    return this.described().then((info) => flagsOf(info).isRealPhone);
  }
  get isIos(): Promise<boolean> {
    return this.described().then((info) => flagsOf(info).isIos);
  }
  get isAndroid(): Promise<boolean> {
    return this.described().then((info) => flagsOf(info).isAndroid);
  }
  get isWindows(): Promise<boolean> {
    return this.described().then((info) => flagsOf(info).isWindows);
  }
  get isMac(): Promise<boolean> {
    return this.described().then((info) => flagsOf(info).isMac);
  }

  isReal(platform: string): Promise<boolean> {
    return this.described().then((info) => !info.isVirtual && info.platform === platform);
  }

  /** The column of the platform table that holds here; simulators count as a web page. */
  async platformClass(): Promise<PlatformClass> {
    if (this.isDesktopShell) return 'desktop';
    return (await this.isRealPhone) ? 'phone' : 'web';
  }

  async getIsoCode(): Promise<string> {
    const isoCode = await deviceInformation().getLanguageCode();
    if (this.record) this.record.isoCode = isoCode;
    return isoCode;
  }

  async getLangCode(): Promise<string> {
    const langCode = await deviceInformation().getLanguageTag();
    if (this.record) this.record.langCode = langCode;
    return langCode;
  }

  /**
   * What the back-end knows this installation by, and trusts it for: whoever copies it needs no PIN. So it rests in
   * protected storage, and where there is none it lasts as long as the window.
   */
  private async ownId(): Promise<string> {
    const known = await this.secrets.get<string>(ID).catch(goOnWith());
    if (known) return known;
    const made = localStorage.getItem(FORMER_ID) ?? newId();
    localStorage.removeItem(FORMER_ID);
    await this.secrets.set(ID, made).catch(goOnWith());
    return made;
  }

  private async read(): Promise<DeviceInfoRecord> {
    const record = await this.described();
    record.uuid = (await deviceInformation().getId?.()) ?? (await inTurn(ID, () => this.ownId()));
    this.isReady = true;
    return record;
  }

  private async describe(): Promise<DeviceInfoRecord> {
    await this.screenKit.ready();
    const isoCode = await this.getIsoCode();
    const langCode = await this.getLangCode();
    return (this.info = { ...(await deviceInformation().getInfo()), uuid: '', isoCode, langCode });
  }

  // Nothing uses these at present.

  get osVersion(): Promise<string> {
    return this.described().then((info) => info.osVersion);
  }

  get isVirtual(): Promise<boolean> {
    return this.described().then((info) => info.isVirtual);
  }

  is(platform: string): Promise<boolean> {
    return this.platform.then((name) => name === platform);
  }

  getBatteryInfo(): Promise<BatteryInfo> {
    return deviceInformation().getBatteryInfo();
  }
}

/** randomUUID() exists only under https; an office may serve its console without. */
const newId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

function flagsOf(info: DeviceInfoRecord): Omit<DeviceFlags, 'isDesktopShell'> {
  const { platform, operatingSystem, isVirtual } = info;
  const isIos = platform === 'ios';
  const isAndroid = platform === 'android';
  return {
    platform,
    operatingSystem,
    isVirtual,
    isRealPhone: !isVirtual && (isIos || isAndroid),
    isIos,
    isAndroid,
    isWindows: operatingSystem === 'windows',
    isMac: operatingSystem === 'mac',
  };
}
