import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const rolesRoutes: Routes = [
  {
    path: 'roles',
    loadComponent: () => import('./list/roles-list.page').then((m) => m.RolesListPage),
  },
  {
    path: 'role/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/role-detail.page').then((m) => m.RoleDetailPage),
  },
  {
    path: 'permissions',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./permissions/permissions.page').then((m) => m.PermissionsPage),
  },
];
