import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const rolesRoutes: Routes = [
  page('roles', () => import('./list/roles-list.page')),
  recordPage('role/:id', () => import('./detail/role-detail.page')),
  recordPage('permissions', () => import('./permissions/permissions.page')),
];
