import type { Routes } from '@angular/router';

export const hubsRoutes: Routes = [
  {
    path: 'mi-perfil',
    loadComponent: () => import('./mi-perfil.page').then((m) => m.MiPerfilPage),
  },
  {
    path: 'gestion',
    loadComponent: () => import('./gestion.page').then((m) => m.GestionPage),
  },
  {
    path: 'administracion',
    loadComponent: () => import('./administracion.page').then((m) => m.AdministracionPage),
  },
  {
    path: 'config',
    loadComponent: () => import('./configuracion.page').then((m) => m.ConfiguracionPage),
  },
];
