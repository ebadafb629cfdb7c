/*
 * Maps the addresses of a trip's screens to pages that are imported only when their loader is
 * called; the detail page brings a second loader, for its menu.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const detalleRoutes: Routes = [
  page('servicio/:id', () => import('./servicio-detail.page'), [
    'servicio-detail',
    () => import('./menu-servicio-detail.component'),
  ]),
  page('servicio/:idServicio/ofertas', () => import('../ofertas/ofertas-list.page')),
  page('servicio/:idServicio/oferta/:id', () => import('../ofertas/oferta-detail.page')),
  page('servicio/:idServicio/pagar', () => import('../pagar/pagar-servicio.page')),
  page('servicio/:idServicio/notificaciones', () => import('../notificaciones/notificaciones-servicio.page')),
];
