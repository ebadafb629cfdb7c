import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const pagosRoutes: Routes = [
  page('payments-clientes', () => import('./list/payments-clientes-list.page')),
  recordPage('payment-cliente/:id', () => import('./detail/payment-cliente-detail.page')),
];
