/*
 * Maps the addresses of the town list and of a single town to lazily loaded pages.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const poblacionesRoutes: Routes = [
  page('poblaciones', () => import('./list/poblaciones-list.page')),
  page('poblacion/:id', () => import('./detail/poblacion-detail.page')),
];
