/*
 * Ties three map paths to their pages, each behind an import of its own.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const mapasRoutes: Routes = [
  page('pick-map', () => import('./pick-map/pick-map.page')),
  page('route-map', () => import('./route-map/route-map.page')),
  page('buscar-direccion', () => import('./shared/search-address.component')),
];
