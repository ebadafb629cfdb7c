import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const launchNavigatorRoutes: Routes = [
  {
    path: 'launch-navigator',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./launch-navigator.page').then((m) => m.LaunchNavigatorPage),
  },
];
