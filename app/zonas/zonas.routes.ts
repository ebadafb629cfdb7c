/*
 * Ties each of three addresses to a function that imports its page when it is called.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const zonasRoutes: Routes = [
  page('zonas', () => import('./zonas.page')),
  page('zonas-selector', () => import('./list/zonas-list.component')),
  page('zona-regla/:id', () => import('./reglas/zona-regla-detail.page')),
];
