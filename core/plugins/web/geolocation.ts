import { nativePlugin } from '../native-host';

/** A fix as the W3C describes it; the last fields only where the device has a compass. */
export interface GeoPosition {
  /** Milliseconds. */
  timestamp: number;
  coords: {
    latitude: number;
    longitude: number;
    /** Metres. */
    accuracy: number;
    altitude?: number | null;
    altitudeAccuracy?: number | null;
    /** Metres per second. */
    speed?: number | null;
    /** Degrees. */
    heading?: number | null;
    course?: number | null;
    magneticHeading?: number;
    trueHeading?: number;
    headingAccuracy?: number;
  };
}

type PermissionState = 'granted' | 'denied' | 'prompt' | 'prompt-with-rationale';

export interface LocationPermission {
  location: PermissionState;
  coarseLocation: PermissionState;
}

export type WatchCallback = (position: GeoPosition | null, error?: unknown) => void;

interface GeolocationSide {
  checkPermissions(): Promise<LocationPermission>;
  requestPermissions(): Promise<LocationPermission>;
  getCurrentPosition(options?: PositionOptions): Promise<GeoPosition>;
  watchPosition(options: PositionOptions, callback: WatchCallback): Promise<string>;
  clearWatch(options: { id: string }): Promise<void>;
}

export function geolocationSide(): GeolocationSide {
  return { ...browserSide, ...nativePlugin<GeolocationSide>('Geolocation') };
}

// The browser's record has its values on a prototype, where copying and storing lose them.
const plain = ({ timestamp, coords }: GeolocationPosition): GeoPosition => ({
  timestamp,
  coords: {
    latitude: coords.latitude,
    longitude: coords.longitude,
    accuracy: coords.accuracy,
    altitude: coords.altitude,
    altitudeAccuracy: coords.altitudeAccuracy,
    speed: coords.speed,
    heading: coords.heading,
    course: coords.heading,
  },
});

const browserSide: GeolocationSide = {
  async checkPermissions() {
    const { state } = await navigator.permissions.query({ name: 'geolocation' });
    return { location: state, coarseLocation: state };
  },
  /** A browser asks when a position is wanted, so one is. */
  async requestPermissions() {
    await browserSide.getCurrentPosition().catch(() => undefined);
    return browserSide.checkPermissions();
  },
  getCurrentPosition: (options) =>
    new Promise((resolve, reject) =>
      // A browser waits for ever for a fix that doesn't come, and everybody who asks later would wait with it.
      navigator.geolocation.getCurrentPosition((position) => resolve(plain(position)), reject, {
        timeout: 10_000,
        ...options,
      }),
    ),
  watchPosition: async (options, callback) =>
    String(
      navigator.geolocation.watchPosition(
        (position) => callback(plain(position)),
        (error) => callback(null, error),
        options,
      ),
    ),
  clearWatch: async ({ id }) => navigator.geolocation.clearWatch(Number(id)),
};
