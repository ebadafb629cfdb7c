import type { Routes } from '@angular/router';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

export const tarifasRoutes: Routes = [
  {
    path: 'tarifas',
    loadComponent: () => import('./tarifas-list.page').then((m) => m.TarifasListPage),
  },
  {
    path: 'precios-tarifas',
    loadComponent: () => import('./precios-tarifas-list.page').then((m) => m.PreciosTarifasListPage),
  },
  {
    path: 'festivos',
    loadComponent: () => import('./festivos-list.page').then((m) => m.FestivosListPage),
  },
  {
    path: 'tarifa/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./tarifa-detail.page').then((m) => m.TarifaDetailPage),
  },
  {
    path: 'precio-tarifa/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./precio-tarifa-detail.page').then((m) => m.PrecioTarifaDetailPage),
  },
  {
    path: 'festivo/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: () => import('./festivo-detail.page').then((m) => m.FestivoDetailPage),
  },
];
