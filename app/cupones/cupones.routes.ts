/*
 * Ties the coupon catalogue, a single coupon and the user's own coupons to pages loaded on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const cuponesRoutes: Routes = [
  page('cupones', () => import('./list/cupones-list.page')),
  page('cupon/:id', () => import('./detail/cupon-detail.page')),
  page('mi-perfil/cupones', () => import('./usuario-list/cupones-usuario-list.page')),
];
