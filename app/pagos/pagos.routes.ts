/*
 * Registers the list of remembered cards and the page of a single one, loaded lazily.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const paymentsClientesRoutes: Routes = [
  page('payments-clientes', () => import('./list/payments-clientes-list.page')),
  page('payment-cliente/:id', () => import('./detail/payment-cliente-detail.page')),
];
