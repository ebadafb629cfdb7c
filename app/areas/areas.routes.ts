import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const areasRoutes: Routes = [
  {
    path: 'areas',
    loadComponent: () => import('./list/areas-list.page').then((m) => m.AreasListPage),
  },
  {
    path: 'area/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/area-detail.page').then((m) => m.AreaDetailPage),
  },
];
