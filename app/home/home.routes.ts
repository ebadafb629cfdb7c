import { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const homeRoutes: Routes = [
  {
    path: 'home',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./home.page').then((m) => m.HomePage),
  },
  {
    path: 'test-form',
    loadComponent: () => import('./test-form.page').then((m) => m.TestFormPage),
  },
];
