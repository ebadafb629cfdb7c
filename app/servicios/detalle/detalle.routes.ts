/*
 * Ties the addresses of a trip to pages whose code is imported only when their function is called.
 * The trip's key is `id` on its own page and `idServicio` beneath it, where `id` is the offer's.
 */
import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const detalleRoutes: Routes = [
  recordPage('servicio/:id', () => import('./servicio-detail.page'), [
    'servicio-detail',
    () => import('./menu-servicio-detail.component'),
  ]),
  page('servicio/:idServicio/ofertas', () => import('../ofertas/ofertas-list.page')),
  recordPage('servicio/:idServicio/oferta/:id', () => import('../ofertas/oferta-detail.page')),
  page('servicio/:idServicio/pagar', () => import('../pagar/pagar-servicio.page')),
  page('servicio/:idServicio/notificaciones', () => import('../notificaciones/notificaciones-servicio.page')),
];
