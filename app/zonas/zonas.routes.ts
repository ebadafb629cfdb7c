import type { Routes } from '@angular/router';

export const zonasRoutes: Routes = [
  {
    path: 'zonas-selector',
    loadComponent: () => import('./list/zonas-selector.page').then((m) => m.ZonasSelectorPage),
  },
];
