import {
  type EnvironmentProviders,
  inject,
  makeEnvironmentProviders,
  NgZone,
  provideAppInitializer,
} from '@angular/core';
import { showLabelsAsTooltips } from '@core/widgets/tooltips';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import type { IonicConfig } from '@ionic/core';
import { initialize } from '@ionic/core/components';
import { setAssetPath } from 'ionicons/components';

/** The screen kit as its own `provideIonicAngular` sets it up, but for the overlays: those come when needed. */
export function provideScreenKit(config: IonicConfig): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    provideAppInitializer(() => {
      document.documentElement.classList.add('ion-ce');
      initialize(config);
      // Icons that nobody has registered are found by their name.
      setAssetPath(document.baseURI);
      inject(NgZone).runOutsideAngular(showLabelsAsTooltips);
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}
