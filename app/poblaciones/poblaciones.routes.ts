import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const poblacionesRoutes: Routes = [
  {
    path: 'poblaciones',
    loadComponent: () => import('./list/poblaciones-list.page').then((m) => m.PoblacionesListPage),
  },
  {
    path: 'poblacion/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/poblacion-detail.page').then((m) => m.PoblacionDetailPage),
  },
];
