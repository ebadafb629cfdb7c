import { inject } from '@angular/core';
import { type CanActivateFn, Router, type Routes } from '@angular/router';
import { page } from '@core/pages/routes';
import { AuthService } from '@core/auth/auth.service';

/** Whoever is in and goes back, as far as the browser remembers, stays in. */
const nobodyIsIn: CanActivateFn = () => !inject(AuthService).isAdmitted || inject(Router).parseUrl('/home');

export const loginRoutes: Routes = [
  {
    path: 'login',
    canActivate: [nobodyIsIn],
    loadComponent: () => import('./login.page').then((m) => m.LoginPage),
  },
  page('register', () => import('./register.page')),
];
