import { InjectionToken, type Injector, type Type } from '@angular/core';

/**
 * The windows that services bring up without knowing their components, which in turn use those services. The
 * application names them in `app/windows.ts`.
 */
export interface Windows {
  'driver-state': Type<unknown>;
  'background-permissions': Type<unknown>;
  password: Type<unknown>;
  pin: Type<unknown>;
}

export const WINDOWS = new InjectionToken<{ [Name in keyof Windows]: () => Promise<Windows[Name]> }>(
  'windows',
);

/** The component of a window, loaded when it is first shown. */
export const windowOf = (host: { injector: Injector }, name: keyof Windows): Promise<Type<unknown>> =>
  host.injector.get(WINDOWS)[name]();
