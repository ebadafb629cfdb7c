import type { ListenerHandle } from '@core/plugins/native-host';

/** A device of the taxi, as it is linked now. */
export interface CabStatusInfo {
  /** One of the `CAB_DEVICE_` codes. */
  model: number;
  /** Its Bluetooth address. */
  address: string | null;
  connected: boolean;
  /** "green" while the roof light is lit, "off" while it isn't. */
  light?: string;
  raw?: Record<string, unknown> | null;
}

/** The same as it is configured. */
export type CabDeviceConfig = Partial<CabStatusInfo> & { data?: unknown };

export interface CabDevicesChangedEvent {
  devices: CabStatusInfo[];
  source: 'configure' | 'signal' | 'state' | 'start' | 'stop';
  device?: CabStatusInfo;
}

export interface RedButtonPressedEvent {
  eventId: string;
  occurredAt: string;
  model: number;
  address: string | null;
  source: 'autocab';
}

/** The link to the roof light, as the telephone has it. */
export interface AutocabState {
  running: boolean;
  connected: boolean;
  desiredConnection: boolean;
  address: string;
  powerState: string;
  reconnectAttempts: number;
  shouldPromptPowerOn: boolean;
  light?: string;
}

export interface AutocabSignal {
  deviceAddress?: string;
  /** "button_red_pressed", "light_on", "light_off", "unknown" or another. */
  businessType?: string;
  id: string;
  timestamp: string;
}

/** What keeps the link alive while the application sleeps, and tells the driver of it. */
export interface AutocabService {
  autoReconnect?: boolean;
  startForegroundService?: boolean;
  notificationTitle?: string;
  notificationText?: string;
  channelId?: string;
  channelName?: string;
}

export interface BluetoothUnit {
  name: string | null;
  address: string;
}

export interface CabWebsocketOptions {
  url?: string;
  path?: string;
  query?: string | null;
  user?: object;
  autoTracking?: boolean;
  trackingOnLocationChanged?: boolean;
  devices?: CabStatusInfo[];
  /** Milliseconds; while available and while busy they may differ. */
  trackingIntervalMs?: number;
  trackingAvailableIntervalMs?: number;
  trackingBusyIntervalMs?: number;
  transports?: string[];
  startTrackingEvent?: string;
  useAutocab?: boolean;
}

export interface CabWebsocketState {
  connected: boolean;
  connecting: boolean;
  authenticated: boolean;
  autoTracking: boolean;
  useAutocab: boolean;
  trackingIntervalMs: number;
  lastDisconnectedAt?: string;
}

/** What the telephone offers of it, in the part that is used. */
export interface CabStatusPlugin {
  initialize(): Promise<void>;
  enableBluetooth(): Promise<void>;
  scanDevices(): Promise<{ devices: BluetoothUnit[] }>;
  discoverDevices(options: { durationMs: number }): Promise<{ devices: BluetoothUnit[] }>;
  pairDevice(options: { address: string }): Promise<void>;
  autocabStart(options: AutocabService & { address: string }): Promise<AutocabState>;
  autocabStop(options: { stopForegroundService: boolean }): Promise<AutocabState>;
  autocabGetState(): Promise<AutocabState>;
  websocketConnect(options: CabWebsocketOptions): Promise<CabWebsocketState>;
  websocketDisconnect(): Promise<CabWebsocketState>;
  addListener(
    event: 'autocabSignalReceived',
    handler: (signal: AutocabSignal) => void,
  ): ListenerHandle | Promise<ListenerHandle>;
  addListener(
    event: 'autocabStateChanged',
    handler: (state: AutocabState) => void,
  ): ListenerHandle | Promise<ListenerHandle>;
}
