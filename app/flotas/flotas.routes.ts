import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const flotasRoutes: Routes = [
  page('flotas', () => import('./list/flotas-list.page')),
  recordPage('flota/:id', () => import('./detail/flota-detail.page')),
];
