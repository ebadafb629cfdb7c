import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const infraestructurasRoutes: Routes = [
  {
    path: 'infraestructuras',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./infraestructuras-list.page').then((m) => m.InfraestructurasListPage),
  },
];
