/*
 * Joins the route lists of the features into the one table that the router receives. The features
 * are first spread into a single ordered list, which is then split in two by a test on the path:
 * open pages stand at the top level, and the others become children of a parent that carries the
 * guard. A new feature adds its routes to the list and is guarded from then on, unless its path is
 * also named among the open ones.
 */
import type { Route, Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { areasRoutes } from './areas/areas.routes';
import { callCenterRoutes } from './call-center/call-center.routes';
import { bloqueoServiciosRoutes } from './configuracion/bloqueo-servicios/bloqueo-servicios.routes';
import { localizacionRoutes } from './configuracion/localizacion/localizacion.routes';
import { paradasRoutes } from './configuracion/paradas/paradas.routes';
import { settingsRoutes } from './configuracion/settings/settings.routes';
import { tarifasRoutes } from './configuracion/tarifas/tarifas.routes';
import { clientesRoutes } from './clientes/clientes.routes';
import { colaboracionesRoutes } from './colaboraciones/colaboraciones.routes';
import { comisionesRoutes } from './comisiones/comisiones.routes';
import { conductoresRoutes } from './conductores/conductores.routes';
import { contactarRoutes } from './contactar/contactar.routes';
import { devicesRoutes } from './devices/devices.routes';
import { derivadosRoutes } from './derivados/derivados.routes';
import { empresasRoutes } from './empresas/empresas.routes';
import { cuponesRoutes } from './cupones/cupones.routes';
import { facturasRoutes } from './facturas/facturas.routes';
import { flotasRoutes } from './flotas/flotas.routes';
import { homeRoutes } from './home/home.routes';
import { hubsRoutes } from './hubs/hubs.routes';
import { infoVuelosRoutes } from './info-vuelos/info-vuelos.routes';
import { infraestructurasRoutes } from './infraestructuras/infraestructuras.routes';
import { interactionsRoutes } from './interactions/interactions.routes';
import { launchNavigatorRoutes } from './launch-navigator/launch-navigator.routes';
import { legalRoutes } from './legal/legal.routes';
import { loginRoutes } from './login/login.routes';
import { mapasRoutes } from './mapas/mapas.routes';
import { miPerfilRoutes } from './mi-perfil/mi-perfil.routes';
import { notificacionesRoutes } from './notificaciones/notificaciones.routes';
import { paymentsClientesRoutes } from './pagos/pagos.routes';
import { personasRoutes } from './personas/personas.routes';
import { poblacionesRoutes } from './poblaciones/poblaciones.routes';
import { presupuestosRoutes } from './presupuestos/presupuestos.routes';
import { referidosRoutes } from './referidos/referidos.routes';
import { reservarRoutes } from './reservar/reservar.routes';
import { rolesRoutes } from './roles/roles.routes';
import { serviciosRoutes } from './servicios/servicios.routes';
import { detalleRoutes } from './servicios/detail/detail.routes';
import { situacionFlotaRoutes } from './situacion-flota/situacion-flota.routes';
import { solicitudesRapidasRoutes } from './solicitudes-rapidas/solicitudes-rapidas.routes';
import { turnosRoutes } from './turnos/turnos.routes';
import { usuariosRoutes } from './usuarios/usuarios.routes';
import { vehiculosRoutes } from './vehiculos/vehiculos.routes';
import { versionControlRoutes } from './version-control/version-control.routes';
import { speechRecognitionRoutes } from './speech-recognition/speech-recognition.routes';
import { walkieTalkieRoutes } from './walkie-talkie/walkie-talkie.routes';
import { zonasRoutes } from './zonas/zonas.routes';

/** Pages for everybody. Whatever isn't named here opens only to those who have been let in. */
const OPEN = ['contactar', 'legal', 'login', 'register', 'test-form', 'version-control'];

/**
 * The whole path of a top-level route is compared, not its beginning: 'legal' is open, while a
 * separate route 'legal/:id' would be guarded. Children aren't looked at and go wherever their
 * parent goes. A route without a path counts as an empty one, which isn't in the list, so it is
 * guarded too.
 */
const isOpen = ({ path = '' }: Route) => OPEN.includes(path);

/**
 * The pages of every feature, in the order in which their addresses are matched; the hubs come last. An address
 * that none of them knows leaves the screen as it is.
 */
const pages: Routes = [
  ...callCenterRoutes,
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
  ...infoVuelosRoutes,
  ...infraestructurasRoutes,
  ...launchNavigatorRoutes,
  ...interactionsRoutes,
  ...miPerfilRoutes,
  ...devicesRoutes,
  ...personasRoutes,
  ...paymentsClientesRoutes,
  ...cuponesRoutes,
  ...zonasRoutes,
  ...bloqueoServiciosRoutes,
  ...tarifasRoutes,
  ...clientesRoutes,
  ...conductoresRoutes,
  ...turnosRoutes,
  ...vehiculosRoutes,
  ...empresasRoutes,
  ...presupuestosRoutes,
  ...localizacionRoutes,
  ...paradasRoutes,
  ...settingsRoutes,
  ...reservarRoutes,
  ...serviciosRoutes,
  ...detalleRoutes,
  ...facturasRoutes,
  ...comisionesRoutes,
  ...colaboracionesRoutes,
  ...derivadosRoutes,
  ...situacionFlotaRoutes,
  ...solicitudesRapidasRoutes,
  ...speechRecognitionRoutes,
  ...walkieTalkieRoutes,
  ...usuariosRoutes,
  ...rolesRoutes,
  ...referidosRoutes,
  ...hubsRoutes,
];

/**
 * The order matters, for the router takes the first match. The empty path needs 'full', because as
 * a prefix it would match every address and redirect them all to home. Open pages come next, ahead
 * of the guarded ones even where the list above has them later; within each half the order is
 * kept. The last entry has an empty path, so it uses up no part of the address: 'home' stays
 * 'home', but canNavigateGuard is asked before any child opens. The redirect to home therefore
 * passes the guard as well.
 */
export const appRoutes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'home' },
  ...pages.filter(isOpen),
  { path: '', canActivateChild: [canNavigateGuard], children: pages.filter((page) => !isOpen(page)) },
];
