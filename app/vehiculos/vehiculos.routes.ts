import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const vehiculosRoutes: Routes = [
  page('vehiculos', () => import('./list/vehiculos-list.page')),
  page('vehiculo/:id', () => import('./detail/vehiculo-detail.page'), [
    'vehiculo-detail',
    () => import('./detail/menu-vehiculo-detail.component'),
  ]),
  page('dispositivos', () => import('./dispositivos/dispositivos-list.page')),
  page('vehiculoDispositivo/:id', () => import('./dispositivos/dispositivo-detail.page')),
];
