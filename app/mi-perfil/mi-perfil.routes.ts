import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const miPerfilRoutes: Routes = [
  {
    path: 'mi-perfil/mis-direcciones',
    loadComponent: () =>
      import('./direcciones/mis-direcciones-list.page').then((m) => m.MisDireccionesListPage),
  },
  {
    path: 'mi-perfil/mi-direccion/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () =>
      import('./direcciones/mi-direccion-detail.page').then((m) => m.MiDireccionDetailPage),
  },
];
