import type { Routes } from '@angular/router';
import { page, recordPage } from '@core/pages/routes';

const usuario = () => import('./detail/usuario-detail.page');

export const usuariosRoutes: Routes = [
  page('usuarios', () => import('./list/usuarios-list.page'), [
    'usuarios-list',
    () => import('./menus/menu-usuarios-list.component'),
  ]),
  recordPage('usuario/:id', usuario, [
    'usuario-detail',
    () => import('./menus/menu-usuario-detail.component'),
  ]),
  // One's own account, from the profile.
  recordPage('mi-perfil/detail/:id', usuario),
];
