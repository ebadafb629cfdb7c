/*
 * Registers the list and the detail page of shifts, each behind a lazy import.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const turnosRoutes: Routes = [
  page('turnos', () => import('./list/turnos-list.page')),
  page('turno/:id', () => import('./detail/turno-detail.page')),
];
