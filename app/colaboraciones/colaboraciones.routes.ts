/*
 * Ties the paths of the list, with its side menu, and of a single record to pages behind dynamic
 * imports.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

/**
 * The menu's name is the same as `menuId` in the schema.
 */
export const colaboracionesRoutes: Routes = [
  page('colaboraciones', () => import('./list/colaboraciones-list.page'), [
    'colaboraciones-list',
    () => import('./list/menu-colaboraciones-list.component'),
  ]),
  page('colaboracion/:id', () => import('./detail/colaboracion-detail.page')),
];
