import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const zonasRoutes: Routes = [
  page('zonas-selector', () => import('./list/zonas-selector.page')),
  page('zona-regla/:id', () => import('./reglas/zona-regla-detail.page')),
];
