import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const lista = (path: string) =>
  page(path, () => import('./list/presupuestos-list.page'), [
    'presupuestos-list',
    () => import('./list/menu-presupuestos-list.component'),
  ]);

export const presupuestosRoutes: Routes = [
  lista('presupuestos'),
  // One's own, from the profile.
  lista('mis-presupuestos'),
  page('presupuesto/:id', () => import('./detail/presupuesto-detail.page')),
];
