import { windowOf } from '../base/windows';
import { showOverlay } from '../base/show-overlay';
import { inject } from '@angular/core';
import { Subject } from 'rxjs';
import { DevicePlugin } from '../plugins/device.plugin';
import { GeolocationPlugin, type LocationPermission } from '../plugins/geolocation.plugin';
import { UserDriver } from './user-driver';

export type LocationPermissions = LocationPermission;

const STEPS = ['notifications', 'geolocation', 'calendar'] as const;

export interface DevicePermissionsCheckingEvent {
  name: (typeof STEPS)[number];
  /** Goes on with the next step; whoever owns this one calls it when done, whatever came of it. */
  callback: () => void;
}

/** How long a step may take: a person reads a phone's question, elsewhere nobody is asked. */
const LONGEST_STEP_MS = { phone: 60_000, elsewhere: 250 };

/** What the device must allow before a user can work with all of the console. */
export abstract class UserDevicePermissions extends UserDriver {
  readonly device = inject(DevicePlugin);
  private readonly geolocation = inject(GeolocationPlugin);

  readonly devicePermissionsChecking = new Subject<DevicePermissionsCheckingEvent>();
  readonly devicePermissionsChecked = new Subject<void>();
  private permissionStep = 0;

  /** One step after the other; a step that nobody answers is passed over, so the end is always reached. */
  checkDevicePermissions(step = 0): void {
    // Every step counts up: a second call of a callback, or one of an earlier round, moves nothing.
    const current = ++this.permissionStep;
    if (step >= STEPS.length) {
      this.devicePermissionsChecked.next();
      return;
    }
    const callback = () => {
      clearTimeout(patience);
      if (current === this.permissionStep) this.checkDevicePermissions(step + 1);
    };
    const patience = setTimeout(
      callback,
      this.device.instant.isRealPhone ? LONGEST_STEP_MS.phone : LONGEST_STEP_MS.elsewhere,
    );
    this.devicePermissionsChecking.next({ name: STEPS[step], callback });
  }

  protected abandonDevicePermissions(): void {
    this.permissionStep++;
  }

  get locationPermissions(): Promise<LocationPermissions | undefined> {
    return this.storage.get<LocationPermissions>('locationPermissions');
  }

  async setLocationPermissions(permissions: LocationPermissions): Promise<void> {
    await this.storage.set('locationPermissions', permissions);
  }

  /** Whether the client may use the location; a device that fails to answer doesn't allow it. */
  async checkLocationPermissions(): Promise<boolean> {
    try {
      const current = this.parseLocationPermissions(await this.geolocation.checkPermissions());
      if (!(await this.device.isAndroid)) return true;
      const stored = await this.locationPermissions;
      const withdrawn = stored?.location === 'granted' && current.location !== 'granted';
      if (!stored || withdrawn) return await this.keepLocation(await this.selectBackgroundPermisions());
      if (current.location.startsWith('prompt')) return await this.requestLocationPermissions();
      return await this.keepLocation(current);
    } catch {
      return false;
    }
  }

  async requestLocationPermissions(): Promise<boolean> {
    return this.keepLocation(this.parseLocationPermissions(await this.geolocation.requestPermissions()));
  }

  /** Some devices answer one state for both. */
  parseLocationPermissions(
    answer: Partial<LocationPermissions> & { state?: LocationPermissions['location'] },
  ): LocationPermissions {
    const state = answer.state ?? 'denied';
    return { coarseLocation: answer.coarseLocation ?? state, location: answer.location ?? state };
  }

  /** Explains what the location is for, and asks for it. */
  async selectBackgroundPermisions(): Promise<LocationPermissions> {
    const answer = await showOverlay<LocationPermissions>(this, 'background-permissions', async () =>
      this.modalCtrl.create({
        component: await windowOf(this, 'background-permissions'),
        cssClass: 'estados-conductor-popover',
      }),
    );
    return this.parseLocationPermissions(answer ?? { state: 'denied' });
  }

  private async keepLocation(permissions: LocationPermissions): Promise<boolean> {
    await this.setLocationPermissions(permissions);
    return permissions.location !== 'denied';
  }
}
