import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const situacionFlotaRoutes: Routes = [
  {
    ...page('situacion-flota', () => import('./situacion-flota.page'), [
      'situacion-flota-list',
      () => import('./list/menu-situacion-flota-list.component'),
    ]),
    // The page keeps both views alive; the address says which one is in front.
    children: [
      { path: 'map', children: [] },
      { path: 'list', children: [] },
      { path: '', pathMatch: 'full', redirectTo: 'map' },
    ],
  },
];
