/*
 * Routes the service-blocking page, which loads on demand and holds two child pages, one for
 * reservations and one for requests. Each child asks the unsaved-changes guard before it is left,
 * and the bare path redirects to the reservations.
 */
import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const bloqueoServiciosRoutes: Routes = [
  {
    path: 'bloqueo-servicios',
    loadComponent: () => import('./bloqueo-servicios.page').then((m) => m.BloqueoServiciosPage),
    children: [
      {
        path: 'reservas',
        canDeactivate: [canDeactivateUnsavedChanges],
        // Both halves come from the same module under different exports, so whichever opens second
        // finds the module already loaded.
        loadComponent: () => import('./bloqueo-half.page').then((m) => m.BloqueoReservasPage),
      },
      {
        path: 'solicitudes',
        canDeactivate: [canDeactivateUnsavedChanges],
        loadComponent: () => import('./bloqueo-half.page').then((m) => m.BloqueoSolicitudesPage),
      },
      { path: '', pathMatch: 'full', redirectTo: '/bloqueo-servicios/reservas' },
    ],
  },
];
