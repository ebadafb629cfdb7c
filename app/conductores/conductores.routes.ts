import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const conductoresRoutes: Routes = [
  page('conductores', () => import('./list/conductores-list.page'), [
    'conductores-list',
    () => import('./list/menu-conductores-list.component'),
  ]),
  recordPage('conductor/:id', () => import('./detail/conductor-detail.page'), [
    'conductor-detail',
    () => import('./detail/menu-conductor-detail.component'),
  ]),
];
