import { Routes } from '@angular/router';
import { homeRoutes } from './home/home.routes';
import { loginRoutes } from './login/login.routes';
import { areasRoutes } from './areas/areas.routes';
import { notificacionesRoutes } from './notificaciones/notificaciones.routes';

/**
 * The pages of every feature, in the order in which their addresses are matched; the hubs come last. An address
 * that none of them knows leaves the screen as it is.
 */
export const appRoutes: Routes = [
  ...homeRoutes,
  ...loginRoutes,
  ...notificacionesRoutes,
  ...areasRoutes,
  { path: '', pathMatch: 'full', redirectTo: 'home' },
];
