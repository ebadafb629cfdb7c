import { type EnvironmentProviders, inject, Injector, provideAppInitializer } from '@angular/core';
import { AuthService } from '../auth/auth.service';

/** Brings the channel and what stands on it to life with the first session; the screens before need none of it. */
export function provideRealtime(): EnvironmentProviders {
  return provideAppInitializer(() => {
    const injector = inject(Injector);
    let started: Promise<void> | undefined;
    inject(AuthService).authenticationChanged.subscribe(({ isAuthenticated }) => {
      if (!isAuthenticated || started) return;
      started = import('./start-realtime').then(({ startRealtime }) => startRealtime(injector));
      started.catch((error: unknown) => {
        console.error('startRealtime() =>', error);
        started = undefined;
      });
    });
  });
}
