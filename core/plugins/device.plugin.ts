import { inject, Injectable } from '@angular/core';
import { Platform } from '@ionic/angular/platform';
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

@Injectable({ providedIn: 'root' })
export class DevicePlugin {
  private readonly screenKit = inject(Platform);
  private record?: DeviceInfoRecord;
  private pending?: Promise<DeviceInfoRecord>;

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

  get isDesktopShell(): boolean {
    return DESKTOP_SHELL.test(navigator.userAgent);
  }

  get platform(): Promise<string> {
    return this.ready().then((info) => info.platform);
  }
  get operatingSystem(): Promise<string> {
    return this.ready().then((info) => info.operatingSystem);
  }
  get osVersion(): Promise<string> {
    return this.ready().then((info) => info.osVersion);
  }
  get isVirtual(): Promise<boolean> {
    return this.ready().then((info) => info.isVirtual);
  }
  get isRealPhone(): Promise<boolean> {
    return this.ready().then((info) => flagsOf(info).isRealPhone);
  }
  get isIos(): Promise<boolean> {
    return this.ready().then((info) => flagsOf(info).isIos);
  }
  get isAndroid(): Promise<boolean> {
    return this.ready().then((info) => flagsOf(info).isAndroid);
  }
  get isWindows(): Promise<boolean> {
    return this.ready().then((info) => flagsOf(info).isWindows);
  }
  get isMac(): Promise<boolean> {
    return this.ready().then((info) => flagsOf(info).isMac);
  }

  is(platform: string): Promise<boolean> {
    return this.platform.then((name) => name === platform);
  }

  isReal(platform: string): Promise<boolean> {
    return this.ready().then((info) => !info.isVirtual && info.platform === platform);
  }

  /** The column of the platform table that holds here; simulators count as a web page. */
  async platformClass(): Promise<PlatformClass> {
    if (this.isDesktopShell) return 'desktop';
    return (await this.isRealPhone) ? 'phone' : 'web';
  }

  getBatteryInfo(): Promise<BatteryInfo> {
    return deviceInformation().getBatteryInfo();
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

  private async read(): Promise<DeviceInfoRecord> {
    await this.screenKit.ready();
    const device = deviceInformation();
    const uuid = await device.getId();
    const isoCode = await this.getIsoCode();
    const langCode = await this.getLangCode();
    const record = { ...(await device.getInfo()), uuid, isoCode, langCode };
    this.isReady = true;
    this.info = record;
    return record;
  }
}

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
