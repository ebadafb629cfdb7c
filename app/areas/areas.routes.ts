import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const areasRoutes: Routes = [
  page('areas', () => import('./list/areas-list.page')),
  recordPage('area/:id', () => import('./detail/area-detail.page')),
];
