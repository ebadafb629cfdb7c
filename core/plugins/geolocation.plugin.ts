import { inject, Injectable } from '@angular/core';
import { firstValueFrom, of, Subject, timeout } from 'rxjs';
import { SessionScope } from '../base/session-scope';
import { AppPlugin } from './app.plugin';
import { nativePlugin } from './native-host';
import { PlatformWrapper } from './platform-wrapper';
import { GeoPosition, geolocationSide, LocationPermission, WatchCallback } from './web/geolocation';

export type { GeoPosition, LocationPermission, WatchCallback } from './web/geolocation';

interface BackgroundLocation {
  time: number;
  latitude: number;
  longitude: number;
  accuracy: number;
  altitude: number | null;
  altitudeAccuracy: number | null;
  speed: number | null;
  bearing: number | null;
}

interface BackgroundGeolocationSide {
  addWatcher(
    options: Record<string, unknown>,
    callback: (location?: BackgroundLocation, error?: unknown) => void,
  ): Promise<string>;
  removeWatcher(options: { id: string }): Promise<void>;
  openSettings(): Promise<void>;
}

const BACKGROUND_FIX_WITHIN_MS = 30_000;
/** Milliseconds after which a device that is being watched, and gives no new fix, has not moved. */
const STANDSTILL_AFTER_MS = 2000;

@Injectable({ providedIn: 'root' })
export class GeolocationPlugin extends PlatformWrapper {
  protected override readonly className = 'GeolocationPlugin';
  private readonly app = inject(AppPlugin);
  private readonly scope = inject(SessionScope);
  private fixInFlight?: Promise<GeoPosition | undefined>;

  /** Positions of the newest background watcher, and an empty value when it stops. */
  readonly backgroundGeolocationSubject = new Subject<GeoPosition | undefined>();

  // Every start and stop counts one up; whatever belongs to an earlier count is void.
  private backgroundWatcherGeneration = 0;
  private backgroundWatcherId?: string;
  private backgroundWatcherIsRealPhone = false;
  private lastWatched?: GeoPosition;

  async checkPermissions(): Promise<LocationPermission> {
    await this.device.ready();
    return geolocationSide().checkPermissions();
  }

  requestPermissions(): Promise<LocationPermission> {
    return geolocationSide().requestPermissions();
  }

  /** One accurate fix; callers that come while it is awaited share it. */
  getCurrentPosition(options: PositionOptions = {}, caller = ''): Promise<GeoPosition | undefined> {
    this.debug('getCurrentPosition', caller);
    this.fixInFlight ??= this.readPosition(options).finally(() => (this.fixInFlight = undefined));
    return this.scope.hear(this.fixInFlight);
  }

  watchPosition(options: PositionOptions, callback: WatchCallback): Promise<string> {
    return geolocationSide().watchPosition(options, callback);
  }

  clearWatch(options: { id: string }): Promise<void> {
    return geolocationSide().clearWatch(options);
  }

  async openSettings(): Promise<void> {
    await nativePlugin<BackgroundGeolocationSide>('BackgroundGeolocation')?.openSettings?.();
  }

  async startBackgroundGeolocation(distanceFilter = 5, background = true): Promise<void> {
    this.debug('startBackgroundGeolocation', distanceFilter, background);
    const generation = ++this.backgroundWatcherGeneration;
    const isCurrent = () => generation === this.backgroundWatcherGeneration;
    await this.removeRunningWatcher();
    if (!isCurrent()) return;
    const isRealPhone = await this.device.isRealPhone;
    if (!isCurrent()) return;

    const announce = (position?: GeoPosition | null) => {
      if (!position || !isCurrent()) return;
      this.lastWatched = position;
      this.backgroundGeolocationSubject.next(position);
    };
    const id = isRealPhone
      ? await this.addBackgroundWatcher(distanceFilter, background, announce)
      : await this.watchPosition({ enableHighAccuracy: true, maximumAge: 0 }, announce);
    if (!isCurrent()) return this.removeWatcher(id, isRealPhone);
    this.backgroundWatcherId = id;
    this.backgroundWatcherIsRealPhone = isRealPhone;
  }

  async stopBackgroundGeolocation(): Promise<void> {
    this.debug('stopBackgroundGeolocation');
    this.backgroundWatcherGeneration++;
    if (await this.removeRunningWatcher()) this.backgroundGeolocationSubject.next(undefined);
  }

  private async readPosition(options: PositionOptions): Promise<GeoPosition | undefined> {
    await this.device.ready();
    if (await this.app.isActive) {
      const fix = geolocationSide().getCurrentPosition({ ...options, enableHighAccuracy: true });
      return this.lastWatched ? Promise.race([fix, this.whereItStands()]) : fix;
    }
    // In the background only the background watcher still hears of positions.
    return firstValueFrom(
      this.backgroundGeolocationSubject.pipe(
        timeout({ first: BACKGROUND_FIX_WITHIN_MS, with: () => of(undefined) }),
      ),
    );
  }

  /** Beside a running watcher a browser answers only once the device moves: a taxi at its stand would wait for ever. */
  private whereItStands(): Promise<GeoPosition> {
    return new Promise((resolve) =>
      setTimeout(() => this.lastWatched && resolve(this.lastWatched), STANDSTILL_AFTER_MS),
    );
  }

  private async addBackgroundWatcher(
    distanceFilter: number,
    background: boolean,
    announce: (position: GeoPosition) => void,
  ): Promise<string> {
    const native = nativePlugin<BackgroundGeolocationSide>('BackgroundGeolocation');
    if (!native?.addWatcher) return '';
    const notice = background && {
      backgroundTitle: 'Ferrundo està utilitzant la ubicació',
      backgroundMessage: 'Cancel·leu la notificació per aturar la geolocalització.',
    };
    return native.addWatcher(
      { requestPermissions: false, stale: false, distanceFilter, ...notice },
      (location) => location && announce(toGeoPosition(location)),
    );
  }

  private async removeRunningWatcher(): Promise<boolean> {
    const id = this.backgroundWatcherId;
    const isRealPhone = this.backgroundWatcherIsRealPhone;
    this.backgroundWatcherId = undefined;
    this.lastWatched = undefined;
    this.backgroundWatcherIsRealPhone = false;
    if (id === undefined) return false;
    await this.removeWatcher(id, isRealPhone);
    return true;
  }

  private async removeWatcher(id: string, isRealPhone: boolean): Promise<void> {
    if (!isRealPhone) return this.clearWatch({ id });
    await nativePlugin<BackgroundGeolocationSide>('BackgroundGeolocation')?.removeWatcher?.({ id });
  }

  // Nothing uses this at present.

  geolocationPos(): Promise<GeoPosition> {
    return geolocationSide().getCurrentPosition();
  }
}

function toGeoPosition({ time, bearing, ...fix }: BackgroundLocation): GeoPosition {
  const { latitude, longitude, accuracy, altitude, altitudeAccuracy, speed } = fix;
  return {
    timestamp: time,
    coords: {
      latitude,
      longitude,
      accuracy,
      altitude,
      altitudeAccuracy,
      speed,
      heading: bearing,
      course: bearing,
    },
  };
}
