import type { Routes } from '@angular/router';

export const flotasRoutes: Routes = [
  {
    path: 'flotas',
    loadComponent: () => import('./list/flotas-list.page').then((m) => m.FlotasListPage),
  },
];
