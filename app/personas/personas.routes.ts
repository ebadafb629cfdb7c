import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

/** Clients keep their passengers in their profile, the back office has everybody's. */
export const personasRoutes: Routes = ['mi-perfil', 'administracion'].flatMap((area) => [
  page(`${area}/personas`, () => import('./list/personas-list.page')),
  page(`${area}/persona/:id`, () => import('./detail/persona-detail.page')),
]);
