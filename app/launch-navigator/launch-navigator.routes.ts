import type { Routes } from '@angular/router';

export const launchNavigatorRoutes: Routes = [
  {
    path: 'launch-navigator',
    loadComponent: () => import('./launch-navigator.page').then((m) => m.LaunchNavigatorPage),
  },
];
