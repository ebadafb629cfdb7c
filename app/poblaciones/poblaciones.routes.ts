import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const poblacionesRoutes: Routes = [
  {
    path: 'poblaciones',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./list/poblaciones-list.page').then((m) => m.PoblacionesListPage),
  },
  {
    path: 'poblacion/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/poblacion-detail.page').then((m) => m.PoblacionDetailPage),
  },
];
