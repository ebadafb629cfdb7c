import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const flotasRoutes: Routes = [
  {
    path: 'flotas',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./list/flotas-list.page').then((m) => m.FlotasListPage),
  },
];
