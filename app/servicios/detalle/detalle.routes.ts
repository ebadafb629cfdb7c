import type { Routes } from '@angular/router';
import { recordPage } from '@core/pages/routes';

export const detalleRoutes: Routes = [
  recordPage('servicio/:id', () => import('./servicio-detail.page'), [
    'servicio-detail',
    () => import('./menu-servicio-detail.component'),
  ]),
];
