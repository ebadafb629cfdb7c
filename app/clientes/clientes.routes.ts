import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const clientesRoutes: Routes = [
  // Shown over whatever asks "for whom?".
  page('clientes-selector', () => import('./list/clientes-selector.page')),
];
