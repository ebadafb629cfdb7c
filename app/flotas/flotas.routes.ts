/*
 * Maps the list of fleets and the page of one fleet to paths, each loaded on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const flotasRoutes: Routes = [
  page('flotas', () => import('./list/flotas-list.page')),
  page('flota/:id', () => import('./detail/flota-detail.page')),
];
