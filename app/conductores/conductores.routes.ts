/*
 * Maps the list of drivers and a single driver's record to their pages, each with a menu that is
 * loaded when needed.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const conductoresRoutes: Routes = [
  page('conductores', () => import('./list/conductores-list.page'), [
    'conductores-list',
    () => import('./list/menu-conductores-list.component'),
  ]),
  page('conductor/:id', () => import('./detail/conductor-detail.page'), [
    'conductor-detail',
    () => import('./detail/menu-conductor-detail.component'),
  ]),
];
