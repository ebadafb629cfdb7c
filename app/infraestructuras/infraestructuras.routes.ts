import type { Routes } from '@angular/router';

export const infraestructurasRoutes: Routes = [
  {
    path: 'infraestructuras',
    loadComponent: () => import('./infraestructuras-list.page').then((m) => m.InfraestructurasListPage),
  },
];
