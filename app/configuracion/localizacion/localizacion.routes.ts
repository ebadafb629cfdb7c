import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const localizacionRoutes: Routes = [
  {
    path: 'idiomas',
    loadComponent: () => import('./idiomas/idiomas-list.page').then((m) => m.IdiomasListPage),
  },
  {
    path: 'idioma/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./idiomas/idioma-detail.page').then((m) => m.IdiomaDetailPage),
  },
  {
    path: 'traducciones',
    loadComponent: () => import('./traducciones/traducciones-list.page').then((m) => m.TraduccionesListPage),
  },
  {
    path: 'traduccion/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./traducciones/traduccion-detail.page').then((m) => m.TraduccionDetailPage),
  },
];
