import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const hubsRoutes: Routes = [
  {
    path: 'gestion',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./gestion.page').then((m) => m.GestionPage),
  },
  {
    path: 'administracion',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./administracion.page').then((m) => m.AdministracionPage),
  },
  {
    path: 'config',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./configuracion.page').then((m) => m.ConfiguracionPage),
  },
];
