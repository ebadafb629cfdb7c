import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const zonasRoutes: Routes = [
  page('zonas-selector', () => import('./list/zonas-selector.page')),
  recordPage('zona-regla/:id', () => import('./reglas/zona-regla-detail.page')),
];
