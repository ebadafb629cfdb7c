/*
 * Maps three paths to the role pages and imports each page only when it is needed.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const rolesRoutes: Routes = [
  page('roles', () => import('./list/roles-list.page')),
  page('role/:id', () => import('./detail/role-detail.page')),
  page('permissions', () => import('./permissions/permissions.page')),
];
