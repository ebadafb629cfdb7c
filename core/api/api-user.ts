/** Settings of the installation the user signed in on. */
interface ApiDeviceSecurity {
  /** Empty when the settings are the user's, not this device's. */
  idDevice?: number | null;
  allowStoreCredentials?: boolean | number;
  allowBiometricValidation?: boolean | number;
  enableTwoFactorAuthentication?: boolean | number;
  [setting: string]: unknown;
}

export interface ApiDevice {
  idreg?: number;
  apiToken?: string;
  /** Push token. */
  deviceToken?: string;
  /** A validation succeeded on this device. */
  trusted?: boolean | number;
  security?: ApiDeviceSecurity;
  notifications?: Record<string, unknown>;
  calls?: Record<string, unknown>;
  walkie?: Record<string, unknown>;
  [field: string]: unknown;
}

/** The signed-in user: the back-end's record with the session token inside. Features name more of its fields. */
export interface ApiUser {
  idreg: number;
  idRole?: number;
  idAbstractRole?: number;
  idLang?: number;
  nombre?: string;
  apellidos?: string;
  email?: string;
  telefono?: string;
  /** Bit mask of what the user has validated. */
  validated?: number;
  permissions?: string[];
  apiToken?: string;
  token?: string;
  device?: ApiDevice;
  acceptedPolicy?: boolean | number;
  [field: string]: unknown;
}

export interface StoredCredentials {
  email: string;
  idLang?: number;
  password: string;
}
