import type { ListenerHandle } from '@core/plugins/native-host';
import type { AutocabState, BluetoothUnit, CabWebsocketOptions, CabWebsocketState } from './cab-status.model';

/** What no device outside a telephone can do. */
class UnavailableError extends Error {
  readonly code = 'UNAVAILABLE';
}

interface Location {
  latitude: number | null;
  longitude: number | null;
  accuracy: number | null;
  altitude: number | null;
  altitudeAccuracy: number | null;
  speed: number | null;
  bearing: number | null;
  time: number;
  ageMs: number;
}
interface KnownLocation {
  hasLocation: boolean;
  source: string;
  location?: Location;
}

const TRACKING_INTERVAL_MS = 30_000;
const MIN_INTERVAL_MS = 1_000;

const unavailable = async (message: string): Promise<never> => {
  throw new UnavailableError(message);
};
const noBluetooth = () => unavailable('Bluetooth no esta disponible en web.');
const noForeground = () => unavailable('Foreground service no aplica en web.');
const stub = (operation: string) => async (): Promise<void> => console.log(`[Web] ${operation}(): stub`);

/** The answers of a device that has no taxi around it. */
export class CapacitorCabStatusWeb {
  private known: KnownLocation = { hasLocation: false, source: 'cache' };
  private websocket: CabWebsocketState = {
    connected: false,
    connecting: false,
    authenticated: false,
    autoTracking: false,
    useAutocab: true,
    trackingIntervalMs: TRACKING_INTERVAL_MS,
  };

  readonly initialize = stub('initialize');
  readonly disconnect = stub('disconnect');
  readonly enableBluetooth = noBluetooth;
  readonly startServer = noBluetooth;
  readonly stopServer = noBluetooth;
  readonly connect = noBluetooth;
  readonly sendData = noBluetooth;
  readonly pairDevice = () => unavailable('Emparejar Bluetooth no esta disponible en web.');
  readonly startForegroundService = noForeground;
  readonly stopForegroundService = noForeground;

  async scanDevices(): Promise<{ devices: BluetoothUnit[] }> {
    return { devices: [] };
  }
  readonly discoverDevices = this.scanDevices;

  async getStatus() {
    return {
      bluetoothSupported: false,
      bluetoothEnabled: false,
      foregroundServiceRunning: false,
      serverRunning: false,
      connected: false,
    };
  }

  /** Nothing ever happens here. */
  addListener(): ListenerHandle {
    return { remove: () => undefined };
  }

  readonly autocabStart = () => unavailable('AutoCab no esta disponible en web.');
  async autocabGetState(): Promise<AutocabState> {
    return {
      running: false,
      connected: false,
      desiredConnection: false,
      address: '',
      powerState: 'unknown',
      reconnectAttempts: 0,
      shouldPromptPowerOn: false,
    };
  }
  readonly autocabStop = this.autocabGetState;

  async gpsSetLastKnownLocation(
    input: Partial<Location> & { source?: string; time?: unknown },
  ): Promise<KnownLocation> {
    const { latitude = null, longitude = null, accuracy = null, altitude = null } = input;
    const { altitudeAccuracy = null, speed = null, bearing = null } = input;
    const time = typeof input.time === 'number' ? input.time : Date.now();
    const position = { latitude, longitude, accuracy, altitude, altitudeAccuracy, speed, bearing };
    const location = { ...position, time, ageMs: Math.max(0, Date.now() - time) };
    return (this.known = { hasLocation: true, source: input.source ?? 'manual', location });
  }
  async gpsGetLastKnownLocation(): Promise<KnownLocation> {
    return this.known;
  }
  async gpsClearLastKnownLocation(): Promise<void> {
    this.known = { hasLocation: false, source: 'cache' };
  }

  async websocketConnect(options: CabWebsocketOptions): Promise<CabWebsocketState> {
    const { trackingIntervalMs: base = TRACKING_INTERVAL_MS, user } = options;
    const isFree = (user as { proveedor?: { disponible?: number } })?.proveedor?.disponible === 1;
    const interval = isFree ? options.trackingAvailableIntervalMs : options.trackingBusyIntervalMs;
    return (this.websocket = {
      connected: false,
      connecting: true,
      authenticated: false,
      autoTracking: options.autoTracking !== false,
      useAutocab: options.useAutocab !== false,
      trackingIntervalMs: Math.max(MIN_INTERVAL_MS, interval ?? base),
    });
  }
  async websocketDisconnect(): Promise<CabWebsocketState> {
    const lastDisconnectedAt = new Date().toISOString();
    const ended = { connected: false, connecting: false, authenticated: false, lastDisconnectedAt };
    return (this.websocket = { ...this.websocket, ...ended });
  }
  async websocketGetState(): Promise<CabWebsocketState> {
    return this.websocket;
  }
  async websocketSetTracking({ enabled, intervalMs }: { enabled: boolean; intervalMs?: number }) {
    const current = this.websocket.trackingIntervalMs || TRACKING_INTERVAL_MS;
    const trackingIntervalMs = Math.max(MIN_INTERVAL_MS, intervalMs ?? current);
    this.websocket = { ...this.websocket, autoTracking: enabled, trackingIntervalMs };
    return { enabled, intervalMs: trackingIntervalMs };
  }
  readonly websocketSendTracking = stub('websocketSendTracking');
  readonly websocketSendRedButtonPressed = stub('websocketSendRedButtonPressed');
  readonly websocketSendAutocabSignal = stub('websocketSendAutocabSignal');
  readonly websocketSendAutocabEvent = stub('websocketSendAutocabEvent');
}
