/*
 * Ties the paths of tariffs, prices and holidays to their pages, which load on demand; lists have
 * plain paths, records end in `:id`.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const tarifasRoutes: Routes = [
  page('tarifas', () => import('./tarifas-list.page')),
  page('precios-tarifas', () => import('./precios-tarifas-list.page')),
  page('festivos', () => import('./festivos-list.page')),
  page('tarifa/:id', () => import('./tarifa-detail.page')),
  page('precio-tarifa/:id', () => import('./precio-tarifa-detail.page')),
  page('festivo/:id', () => import('./festivo-detail.page')),
];
