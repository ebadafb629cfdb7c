/*
 * Tells which system and browser the page runs on, its language and its battery. The native
 * plugin's methods are laid over the browser's, which take their answers from the navigator and
 * the user agent text.
 */
import { nativePlugin } from '../native-host';

export interface DeviceInformation {
  /** "ios" or "android" on phones and their simulators, "desktop" in the desktop window, else "web". */
  platform: string;
  operatingSystem: string;
  osVersion: string;
  isVirtual: boolean;
  model?: string;
  manufacturer?: string;
  webViewVersion?: string;
}

export interface BatteryInfo {
  /** 0 to 1. */
  batteryLevel?: number;
  isCharging?: boolean;
}

interface DeviceInformationSide {
  /** Phones have one of their own. */
  getId?(): Promise<string>;
  getInfo(): Promise<DeviceInformation>;
  getLanguageCode(): Promise<string>;
  getLanguageTag(): Promise<string>;
  getBatteryInfo(): Promise<BatteryInfo>;
}

/** The phone's own answers where it gives them, the browser's elsewhere. */
export function deviceInformation(): DeviceInformationSide {
  // The later spread wins. getId has no browser counterpart, so callers must expect it to be
  // missing.
  return { ...browserSide, ...nativePlugin<DeviceInformationSide>('Device') };
}

const browserSide: Omit<DeviceInformationSide, 'getId'> = {
  async getInfo() {
    return {
      platform: (globalThis.phonePlatform ?? globalThis.desktopPlatform)?.name ?? 'web',
      ...readUserAgent(navigator.userAgent),
      isVirtual: false,
    };
  },
  // "de-AT" gives "de".
  getLanguageCode: async () => navigator.language.split('-')[0],
  getLanguageTag: async () => navigator.language,
  async getBatteryInfo() {
    const read = (navigator as { getBattery?: () => Promise<{ level: number; charging: boolean }> })
      .getBattery;
    // The method needs the navigator as its this; a browser without it leads to an empty answer.
    const battery = await read?.call(navigator);
    return battery ? { batteryLevel: battery.level, isCharging: battery.charging } : {};
  },
};

/**
 * The first match wins, so android must stand before linux, which Android's user agents name too.
 * The empty group of linux yields "" as its version, where a missing group would make replaceAll
 * fail.
 */
const SYSTEMS: [name: string, version: RegExp][] = [
  ['android', /Android ([\d.]+)/],
  ['ios', /(?:iPhone|iPad|iPod).* OS ([\d_]+)/],
  ['windows', /Windows NT ([\d.]+)/],
  ['mac', /Mac OS X ([\d_.]+)/],
  ['linux', /(?:Linux|X11)()/],
];

function readUserAgent(text: string) {
  const webViewVersion = /(?:Chrome|Firefox|Version)\/([\d.]+)/.exec(text)?.[1] ?? '';
  for (const [operatingSystem, version] of SYSTEMS) {
    const found = version.exec(text);
    // "iPhone OS 17_2" gives the version "17.2".
    if (found) return { operatingSystem, osVersion: found[1].replaceAll('_', '.'), webViewVersion };
  }
  return { operatingSystem: 'unknown', osVersion: '', webViewVersion };
}
