/*
 * Maps four addresses to the hub pages, each fetched by a dynamic import when its loader runs.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const hubsRoutes: Routes = [
  page('mi-perfil', () => import('./mi-perfil.page')),
  page('gestion', () => import('./gestion.page')),
  page('administracion', () => import('./administracion.page')),
  page('config', () => import('./configuracion.page')),
];
