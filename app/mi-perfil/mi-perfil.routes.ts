/*
 * Ties the paths under `mi-perfil` to their pages, each behind a function with a dynamic
 * `import()`, so that a page's code is fetched when that function is called.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const miPerfilRoutes: Routes = [
  page('mi-perfil/mis-direcciones', () => import('./direcciones/mis-direcciones-list.page')),
  page('mi-perfil/mi-direccion/:id', () => import('./direcciones/mi-direccion-detail.page')),
  page('mi-perfil/visualizacion', () => import('./opciones/visualizacion.page')),
  page('mi-perfil/google-maps', () => import('./opciones/google-maps.page')),
  page('mi-perfil/calendarios', () => import('@app/calendars/list/calendarios-list.page')),
];
