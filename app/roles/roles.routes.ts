import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const rolesRoutes: Routes = [
  {
    path: 'roles',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./list/roles-list.page').then((m) => m.RolesListPage),
  },
  {
    path: 'role/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./detail/role-detail.page').then((m) => m.RoleDetailPage),
  },
  {
    path: 'permissions',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./permissions/permissions.page').then((m) => m.PermissionsPage),
  },
];
