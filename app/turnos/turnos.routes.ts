import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const turnosRoutes: Routes = [
  page('turnos', () => import('./list/turnos-list.page')),
  recordPage('turno/:id', () => import('./detail/turno-detail.page')),
];
