import { InjectionToken } from '@angular/core';

/**
 * Brings to life whatever listens to the session. The first answer that signs somebody in waits for it, so that
 * these services hear everything although no screen before them needed them.
 */
export const SESSION_LISTENERS = new InjectionToken<() => Promise<unknown>>('SESSION_LISTENERS', {
  providedIn: 'root',
  factory: () => () => Promise.resolve(),
});
