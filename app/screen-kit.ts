/*
 * Registers the Ionic configuration for injection and, when the application starts, hands the same
 * object to Ionic's components, so that both sides read one set of options.
 */
import {
  type EnvironmentProviders,
  inject,
  makeEnvironmentProviders,
  NgZone,
  provideAppInitializer,
} from '@angular/core';
import { nameDialogs } from '@core/widgets/dialog-names';
import { showLabelsAsTooltips } from '@core/widgets/tooltips';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import type { IonicConfig } from '@ionic/core';
import { initialize } from '@ionic/core/components';

/** The screen kit as its own `provideIonicAngular` sets it up, but for the overlays: those come when needed. */
export function provideScreenKit(config: IonicConfig): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    provideAppInitializer(() => {
      document.documentElement.classList.add('ion-ce');
      initialize(config);
      // Has to run before any await: inject works only while the initializer is still in its
      // injection context.
      const zone = inject(NgZone);
      // Events and timers registered outside the zone start no change detection.
      zone.runOutsideAngular(showLabelsAsTooltips);
      zone.runOutsideAngular(nameDialogs);
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}
