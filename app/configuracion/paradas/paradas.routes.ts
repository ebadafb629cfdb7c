/*
 * Maps the list of stands and the detail of one to lazily imported pages.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const paradasRoutes: Routes = [
  page('paradas', () => import('./paradas-list.page')),
  page('parada/:id', () => import('./parada-detail.page')),
];
