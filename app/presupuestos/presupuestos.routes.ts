/*
 * Loads each page on demand: the list under two addresses, the first with its menu, and one quote
 * by its id.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const list = () => import('./list/presupuestos-list.page');

export const presupuestosRoutes: Routes = [
  page('presupuestos', list, ['presupuestos-list', () => import('./list/menu-presupuestos-list.component')]),
  // One's own, from the profile.
  page('mis-presupuestos', list),
  page('presupuesto/:id', () => import('./detail/presupuesto-detail.page')),
];
