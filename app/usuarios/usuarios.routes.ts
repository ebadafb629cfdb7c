import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';
import { endMenu } from '../shell/end-menu.model';

export const usuariosRoutes: Routes = [
  {
    path: 'usuarios',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./list/usuarios-list.page').then((m) => m.UsuariosListPage),
    data: endMenu('usuarios-list', () =>
      import('./menus/menu-usuarios-list.component').then((m) => m.MenuUsuariosListComponent),
    ),
  },
];
