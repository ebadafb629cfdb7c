import type { EntityRow } from '@core/entity/entity-schema';

type Switch = boolean | 0 | 1;

/** What an installation has said of itself. */
export interface DeviceInfo {
  model?: string;
  manufacturer?: string;
  operatingSystem?: string;
  osVersion?: string;
}

/** An installation on which the user has signed in, with the session that is open there. */
export interface UserDevice extends EntityRow {
  idUser?: number;
  description: string;
  /** JSON text until it is read. */
  info?: DeviceInfo | string | null;
  ip?: string;
  lastLogin?: string | null;
  updated?: string | null;
  /** Both empty without a session. */
  apiToken?: string;
  apiExpiration?: string;
  lastLoginShortDate?: string;
  lastLoginLong?: string;
}

/** What can't be read says nothing. */
export function infoOf({ info }: Pick<UserDevice, 'info'>): DeviceInfo {
  if (info && typeof info === 'object') return info;
  try {
    return (JSON.parse(info || '{}') as DeviceInfo | null) ?? {};
  } catch {
    return {};
  }
}

export const hasSession = ({ apiToken, apiExpiration }: UserDevice): boolean => !!apiToken && !!apiExpiration;

const SYSTEMS: readonly [name: string, icon: string][] = [
  ['mac', 'logo-apple'],
  ['ios', 'logo-apple'],
  ['android', 'logo-android'],
  ['windows', 'logo-windows'],
];

export const deviceIcon = (system = ''): string =>
  SYSTEMS.find(([name]) => system.includes(name))?.[1] ?? 'phone-portrait-outline';

/** A sound to choose from. */
export interface AudioOption {
  /** A file of the audio folder. */
  value: string;
  /** Key of its name. */
  display: string;
}

/** The telephone's ring tones. */
export interface CallsSettings {
  audios?: AudioOption[];
}

/** What can be set for all of one's devices, and otherwise for one of them. */
export type SettingsGroup = 'security' | 'notifications' | 'calls' | 'walkie';
export const SETTINGS_GROUPS: readonly SettingsGroup[] = ['security', 'notifications', 'calls', 'walkie'];

/** One row of settings: the user's, which holds on all devices, or that of one device. */
export interface DeviceSettings extends EntityRow {
  idUser?: number;
  /** Empty in the row that holds on all devices. */
  idDevice?: number | null;
  /** The page shows values of the device's own; the back-end doesn't know it. */
  allowChangeOptions?: Switch;
}

export interface DeviceNotificationsSettings extends DeviceSettings {
  recibirCorreoReservaConfirmada: Switch;
  recibirCorreoReservaModificada: Switch;
  recibirCorreoReservaCancelada: Switch;
  allowPushNotifications: Switch;
  allowPushNotificationsWhenLoggedOut: Switch;
  allowSonidoPush: Switch;
  sonidoPush?: string | null;
}

export interface DeviceSecuritySettings extends DeviceSettings {
  allowStoreCredentials: Switch;
  allowBiometricValidation: Switch;
  enableTwoFactorAuthentication: Switch;
  sendEmailOnNewDevice: Switch;
  sendPushOnNewDevice: Switch;
  sendEmailOnChangeIp: Switch;
  sendPushOnChangeIp: Switch;
  /** A new one for the user; never read. */
  password?: string | null;
  confirm?: string | null;
}

export interface DeviceCallsSettings extends DeviceSettings {
  activateCalls: Switch;
  recibirLlamadasTronkales: Switch;
  activateTone: Switch;
  /** 0 to 100. */
  volume?: number | null;
  tono?: string;
}

export interface DeviceWalkieSettings extends DeviceSettings {
  activateFlota: Switch;
  activateSuper: Switch;
}

/** A stored change of settings. */
export interface DeviceSettingsChange<Row extends DeviceSettings = DeviceSettings> {
  /** Empty when it holds on all devices. */
  idDevice: number | null | undefined;
  previous: Row;
  current: Row;
}
