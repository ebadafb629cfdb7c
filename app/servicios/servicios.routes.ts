import type { Route, Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const lista = (path: string): Route =>
  page(path, () => import('./lista/servicios-list.page'), [
    'servicios-list',
    () => import('./lista/menu-servicios-list.component'),
  ]);
const deCliente = lista('servicio/:id/servicios');

export const serviciosRoutes: Routes = [
  lista('servicios'),
  // The same list with rows of its own.
  { ...deCliente, data: { ...deCliente.data, queryKey: 'serviciosCliente' } },
  page('servicio/:idServicio/tracking', () => import('./tracking/servicio-tracking.page')),
];
