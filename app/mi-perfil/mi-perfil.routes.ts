import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const miPerfilRoutes: Routes = [
  {
    path: 'mi-perfil/mis-direcciones',
    canActivate: [canNavigateGuard],
    loadComponent: () =>
      import('./direcciones/mis-direcciones-list.page').then((m) => m.MisDireccionesListPage),
  },
  {
    path: 'mi-perfil/mi-direccion/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () =>
      import('./direcciones/mi-direccion-detail.page').then((m) => m.MiDireccionDetailPage),
  },
];
