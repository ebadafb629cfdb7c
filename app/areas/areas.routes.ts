/*
 * Maps the addresses of areas to pages imported through functions.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const areasRoutes: Routes = [
  page('areas', () => import('./list/areas-list.page')),
  page('area/:id', () => import('./detail/area-detail.page')),
];
