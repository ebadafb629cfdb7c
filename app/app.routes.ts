import { Routes } from '@angular/router';

/** Feature tables first, in the order in which their paths are matched; the hubs last. */
export const appRoutes: Routes = [
  { path: 'login', loadComponent: () => import('./login/login.page').then((m) => m.LoginPage) },
  { path: '', pathMatch: 'full', redirectTo: 'login' },
];
