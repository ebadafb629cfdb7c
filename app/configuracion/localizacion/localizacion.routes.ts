/*
 * Maps the list and detail paths of languages and translations to their pages, each imported only
 * when its loader runs.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const localizacionRoutes: Routes = [
  page('idiomas', () => import('./idiomas/idiomas-list.page')),
  page('idioma/:id', () => import('./idiomas/idioma-detail.page')),
  page('traducciones', () => import('./traducciones/traducciones-list.page')),
  page('traduccion/:id', () => import('./traducciones/traduccion-detail.page')),
];
