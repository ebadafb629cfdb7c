import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const facturasRoutes: Routes = [
  // Shown over whatever asks "what is to be billed?".
  page('prestaciones-pendientes', () => import('./prestaciones-pendientes.page')),
];
