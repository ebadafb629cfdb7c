import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const poblacionesRoutes: Routes = [
  page('poblaciones', () => import('./list/poblaciones-list.page')),
  recordPage('poblacion/:id', () => import('./detail/poblacion-detail.page')),
];
