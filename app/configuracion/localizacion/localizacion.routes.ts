import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

export const localizacionRoutes: Routes = [
  page('idiomas', () => import('./idiomas/idiomas-list.page')),
  recordPage('idioma/:id', () => import('./idiomas/idioma-detail.page')),
  page('traducciones', () => import('./traducciones/traducciones-list.page')),
  recordPage('traduccion/:id', () => import('./traducciones/traduccion-detail.page')),
];
