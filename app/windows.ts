/*
 * Provides a table from window names to functions that import the component, so nothing is loaded
 * before its function is called and the core can open a page of the app without importing it.
 */
import { WINDOWS } from '@core/base/windows';

/** What services of the core bring up by its name. */
export const provideWindows = () => ({
  provide: WINDOWS,
  useValue: {
    'background-permissions': () =>
      import('@core/auth/device-permissions/background-permissions.component').then(
        (m) => m.BackgroundPermissionsComponent,
      ),
    'driver-state': () =>
      import('@core/auth/estado-conductor.component').then((m) => m.EstadoConductorComponent),
    password: () => import('./usuarios/password.page').then((m) => m.PasswordPage),
    pin: () => import('@core/auth/validation/validation.component').then((m) => m.ValidationComponent),
  },
});
