/*
 * Lazy route to the list of points, which also serves as picker.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const infraestructurasRoutes: Routes = [
  page('infraestructuras', () => import('./infraestructuras-list.page')),
];
