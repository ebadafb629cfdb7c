import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const paradasRoutes: Routes = [
  {
    path: 'paradas',
    loadComponent: () => import('./paradas-list.page').then((m) => m.ParadasListPage),
  },
  {
    path: 'parada/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./parada-detail.page').then((m) => m.ParadaDetailPage),
  },
];
