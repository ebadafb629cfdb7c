/*
 * Maps two addresses to one commissions list with its menu, and a third, with an id, to a single
 * commission.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const lista = (path: string) =>
  page(path, () => import('./list/comisiones-list.page'), [
    'comisiones-list',
    () => import('./list/menu-comisiones-list.component'),
  ]);

export const comisionesRoutes: Routes = [
  lista('comisiones'),
  lista('mi-perfil/mis-comisiones'),
  page('comision/:id', () => import('./detail/comision-detail.page')),
];
