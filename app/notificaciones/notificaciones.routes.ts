import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { endMenu } from '@core/pages/menu/end-menu';

export const notificacionesRoutes: Routes = [
  {
    path: 'notificaciones',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./notificaciones-list.page').then((m) => m.NotificacionesListPage),
    data: endMenu('notificaciones-list', () =>
      import('./menu-notificaciones-list.component').then((m) => m.MenuNotificacionesListComponent),
    ),
  },
];
