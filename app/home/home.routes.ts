import { Routes } from '@angular/router';

export const homeRoutes: Routes = [
  {
    path: 'home',
    loadComponent: () => import('./home.page').then((m) => m.HomePage),
  },
  {
    path: 'test-form',
    loadComponent: () => import('./test-form.page').then((m) => m.TestFormPage),
  },
];
