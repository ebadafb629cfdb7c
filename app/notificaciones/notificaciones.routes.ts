import type { Routes } from '@angular/router';
import { endMenu } from '@core/pages/menu/end-menu';

export const notificacionesRoutes: Routes = [
  {
    path: 'notificaciones',
    loadComponent: () => import('./notificaciones-list.page').then((m) => m.NotificacionesListPage),
    data: endMenu('notificaciones-list', () =>
      import('./menu-notificaciones-list.component').then((m) => m.MenuNotificacionesListComponent),
    ),
  },
];
