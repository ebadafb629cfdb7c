import { Routes } from '@angular/router';
import { homeRoutes } from './home/home.routes';
import { loginRoutes } from './login/login.routes';
import { notificacionesRoutes } from './notificaciones/notificaciones.routes';

/** Feature tables first, in the order in which their paths are matched; the hubs last. */
export const appRoutes: Routes = [
  ...loginRoutes,
  ...notificacionesRoutes,
  ...homeRoutes,
  { path: '', pathMatch: 'full', redirectTo: 'home' },
];
