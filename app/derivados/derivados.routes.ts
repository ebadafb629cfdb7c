/*
 * Loads the agreements' list and detail pages lazily, when their paths are opened.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const derivadosRoutes: Routes = [
  page('derivados', () => import('./list/derivados-list.page')),
  page('derivado/:id', () => import('./detail/derivado-detail.page')),
];
