import { Routes } from '@angular/router';
import { areasRoutes } from './areas/areas.routes';
import { localizacionRoutes } from './configuracion/localizacion/localizacion.routes';
import { contactarRoutes } from './contactar/contactar.routes';
import { flotasRoutes } from './flotas/flotas.routes';
import { homeRoutes } from './home/home.routes';
import { hubsRoutes } from './hubs/hubs.routes';
import { legalRoutes } from './legal/legal.routes';
import { loginRoutes } from './login/login.routes';
import { mapasRoutes } from './mapas/mapas.routes';
import { notificacionesRoutes } from './notificaciones/notificaciones.routes';
import { poblacionesRoutes } from './poblaciones/poblaciones.routes';
import { rolesRoutes } from './roles/roles.routes';
import { usuariosRoutes } from './usuarios/usuarios.routes';
import { versionControlRoutes } from './version-control/version-control.routes';

/**
 * The pages of every feature, in the order in which their addresses are matched; the hubs come last. An address
 * that none of them knows leaves the screen as it is.
 */
export const appRoutes: Routes = [
  ...contactarRoutes,
  ...legalRoutes,
  ...versionControlRoutes,
  ...homeRoutes,
  ...loginRoutes,
  ...notificacionesRoutes,
  ...poblacionesRoutes,
  ...flotasRoutes,
  ...areasRoutes,
  ...mapasRoutes,
  ...localizacionRoutes,
  ...usuariosRoutes,
  ...rolesRoutes,
  ...hubsRoutes,
  { path: '', pathMatch: 'full', redirectTo: 'home' },
];
