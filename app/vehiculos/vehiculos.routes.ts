import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const vehiculosRoutes: Routes = [
  page('vehiculos', () => import('./list/vehiculos-list.page')),
  recordPage('vehiculo/:id', () => import('./detail/vehiculo-detail.page'), [
    'vehiculo-detail',
    () => import('./detail/menu-vehiculo-detail.component'),
  ]),
  page('dispositivos', () => import('./dispositivos/dispositivos-list.page')),
  recordPage('vehiculoDispositivo/:id', () => import('./dispositivos/dispositivo-detail.page')),
];
