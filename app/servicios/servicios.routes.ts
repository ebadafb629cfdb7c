/*
 * Builds three routes whose pages load lazily, on first visit; both list paths go through one
 * helper, so they share page and menu and differ only in path and data.
 */
import type { Route, Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const menu = ['servicios-list', () => import('./list/menu-servicios-list.component')] as const;
const lista = (path: string, data?: Route['data']): Route =>
  page(path, () => import('./list/servicios-list.page'), menu, data);

export const serviciosRoutes: Routes = [
  lista('servicios'),
  // The same list with rows of its own.
  lista('servicio/:id/servicios', { queryKey: 'serviciosCliente' }),
  page('servicio/:idServicio/tracking', () => import('./tracking/servicio-tracking.page')),
];
