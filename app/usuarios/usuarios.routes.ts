import type { Routes } from '@angular/router';
import { endMenu } from '@core/pages/menu/end-menu';
import { canDeactivateUnsavedChanges } from '@core/pages/unsaved-changes.guard';

const usuarioDetail = () => import('./detail/usuario-detail.page').then((m) => m.UsuarioDetailPage);

export const usuariosRoutes: Routes = [
  {
    path: 'usuarios',
    loadComponent: () => import('./list/usuarios-list.page').then((m) => m.UsuariosListPage),
    data: endMenu('usuarios-list', () =>
      import('./menus/menu-usuarios-list.component').then((m) => m.MenuUsuariosListComponent),
    ),
  },
  {
    path: 'usuario/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: usuarioDetail,
    data: endMenu('usuario-detail', () =>
      import('./menus/menu-usuario-detail.component').then((m) => m.MenuUsuarioDetailComponent),
    ),
  },
  // One's own account, from the profile.
  {
    path: 'mi-perfil/detail/:id',
    canDeactivate: [canDeactivateUnsavedChanges],
    loadComponent: usuarioDetail,
  },
];
