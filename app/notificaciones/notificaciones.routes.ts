import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const notificacionesRoutes: Routes = [
  {
    path: 'notificaciones',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./notificaciones-list.page').then((m) => m.NotificacionesListPage),
  },
];
