import { Routes } from '@angular/router';
import { homeRoutes } from './home/home.routes';
import { loginRoutes } from './login/login.routes';

/** Feature tables first, in the order in which their paths are matched; the hubs last. */
export const appRoutes: Routes = [
  ...loginRoutes,
  ...homeRoutes,
  { path: '', pathMatch: 'full', redirectTo: 'home' },
];
