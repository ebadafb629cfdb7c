import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const localizacionRoutes: Routes = [
  {
    path: 'idiomas',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./idiomas/idiomas-list.page').then((m) => m.IdiomasListPage),
  },
  {
    path: 'idioma/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./idiomas/idioma-detail.page').then((m) => m.IdiomaDetailPage),
  },
  {
    path: 'traducciones',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./traducciones/traducciones-list.page').then((m) => m.TraduccionesListPage),
  },
  {
    path: 'traduccion/:id',
    canActivate: [canNavigateGuard],
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./traducciones/traduccion-detail.page').then((m) => m.TraduccionDetailPage),
  },
];
