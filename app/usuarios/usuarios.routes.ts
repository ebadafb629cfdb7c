/*
 * Ties list, detail and own profile to lazily imported pages; both detail paths share one loader,
 * and only the profile path comes without a menu.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const usuario = () => import('./detail/usuario-detail.page');

export const usuariosRoutes: Routes = [
  page('usuarios', () => import('./list/usuarios-list.page'), [
    'usuarios-list',
    () => import('./menus/menu-usuarios-list.component'),
  ]),
  page('usuario/:id', usuario, ['usuario-detail', () => import('./menus/menu-usuario-detail.component')]),
  // One's own account, from the profile.
  page('mi-perfil/detail/:id', usuario),
];
