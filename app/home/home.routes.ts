/*
 * Maps the paths home and test-form to pages that are loaded on demand.
 */
import { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const homeRoutes: Routes = [
  page('home', () => import('./home.page')),
  page('test-form', () => import('./test-form.page')),
];
