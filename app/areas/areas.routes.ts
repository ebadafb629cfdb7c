import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const areasRoutes: Routes = [
  {
    path: 'areas',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./list/areas-list.page').then((m) => m.AreasListPage),
  },
  {
    path: 'area/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/area-detail.page').then((m) => m.AreaDetailPage),
  },
];
