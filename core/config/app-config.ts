import { InjectionToken } from '@angular/core';
import { environment } from './build';

export interface LanguageRecord {
  idreg: number;
  isoName: string;
  nativeName: string;
  isoCode: string;
  langCode: string;
  active?: number;
}

export interface CurrencyRecord {
  code: string;
  display: string;
  digitsInfo: string;
}

/** Everything that differs between deployments; read from `assets/environment.json` at start. */
export interface EnvironmentRecord {
  /** Company record of the platform's operator. */
  idEmpresa: number;
  multiFlota: boolean;
  canFacturar: boolean;
  registerEnabled: boolean;
  /** A referral code is required to register. */
  registerExclusive: boolean;
  derivarEnabled: boolean;
  app: { title: string; name: string; package: string; version: string };
  debugEnabled: boolean;
  stringifyEnabled: boolean;
  env: string;
  api: string;
  requests?: {
    /** Seconds to wait for an answer. */
    timeLimit?: number;
    /**
     * Name of the header by which the back-end knows a repeated change and does it once. Leave it out where the
     * back-end doesn't: a header that it doesn't allow would break every request from another origin.
     */
    operationKey?: string;
  };
  ws: { url: string; urlLocal: string; path: string; local: boolean };
  language: { default: LanguageRecord; available: LanguageRecord[] };
  currency: CurrencyRecord;
  /** Where the back-end's clock hangs, and all times are meant; "Europe/Madrid" without it. */
  timeZone?: string;
  google: {
    maps: {
      url: string;
      lang: string;
      key: string;
      defaultLocation: { lat: number; lng: number };
      defaultBounds: { north: number; west: number; south: number; east: number };
      /** Which zones maps show, and whether with their names, until somebody chooses; none without it. */
      zones?: { infrastructures?: boolean; stands?: boolean; business?: boolean; labels?: boolean };
    };
  };
  notifications: { allowIntervalRequest: boolean; allowDebug: boolean };
  versionControl: { allowCheckVersion: boolean; appName: string };
  tracking: { allowIntervalRequest: boolean; allowDebug: boolean };
  voiceIp: { server?: string };
  /** Site that tells how flights are; without it there is nothing to show. */
  flightStatus?: string;
  /** Where one gets the application that makes the codes of the second step; without it there is no link. */
  authenticator?: { ios: string; android: string; web: string };
  /** Marks the accounts of developers: a whole address, or the ending of one. */
  developerEmail?: string;
  /** Where the desktop window asks for newer versions. */
  updateFeed?: string;
  /** Public key of whoever signs those versions; without it none is taken. */
  updateKey?: string;
}

/**
 * The running configuration: the environment record merged once over the defaults, before any service
 * exists. Nested records are shared with the environment record.
 */
export const AppConfig = { debugEnabled: false } as EnvironmentRecord;

export const APP_CONFIG = new InjectionToken<EnvironmentRecord>('AppConfig');

const REQUIRED = ['app', 'api', 'ws', 'language', 'currency', 'google'] as const;

export class ConfigurationError extends Error {}

export function mergeEnvironment(record: unknown): EnvironmentRecord {
  const given = record as Partial<EnvironmentRecord> | null;
  if (!given || typeof given !== 'object' || Array.isArray(given)) {
    throw new ConfigurationError('environment.json no contiene un registro de configuración.');
  }
  const missing = REQUIRED.filter((field) => !given[field]);
  if (missing.length) {
    throw new ConfigurationError(`En environment.json faltan estos campos: ${missing.join(', ')}.`);
  }
  return Object.assign(AppConfig, { debugEnabled: !environment.production }, given);
}

/** Reads the deployment's configuration; a failure carries a sentence fit for the person in front. */
export async function loadEnvironment(url = 'assets/environment.json'): Promise<EnvironmentRecord> {
  let text: string;
  try {
    const response = await fetch(url, { cache: 'no-store' });
    if (!response.ok) throw new Error(String(response.status));
    text = await response.text();
  } catch {
    throw new ConfigurationError('No se encuentra el archivo de configuración environment.json.');
  }
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch (error) {
    const { message } = error as Error;
    throw new ConfigurationError(`El archivo de configuración environment.json no se puede leer: ${message}`);
  }
  return mergeEnvironment(record);
}
