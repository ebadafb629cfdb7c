import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const menu = ['situacion-flota-list', () => import('./list/menu-situacion-flota-list.component')] as const;

export const situacionFlotaRoutes: Routes = [
  {
    ...page('situacion-flota', () => import('./situacion-flota.page'), menu),
    // The page keeps both views alive; the address says which one is in front.
    children: [
      { path: 'map', children: [] },
      { path: 'list', children: [] },
      { path: '', pathMatch: 'full', redirectTo: 'map' },
    ],
  },
  // Each view by itself, for the panels of another screen.
  page('situacion-flota-conductores', () => import('./list/situacion-flota-list.page'), menu),
  page('situacion-flota-mapa', () => import('./mapa/situacion-flota-map.page')),
];
