/*
 * Gives the list, one code and its picture their paths, each page imported only when needed.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const referidosRoutes: Routes = [
  page('referidos', () => import('./list/referidos-list.page')),
  page('referido/:id', () => import('./detail/referido-detail.page')),
  page('referido-qr', () => import('./qr/referido-qr.page')),
];
