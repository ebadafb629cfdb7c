import { inject } from '@angular/core';
import { type CanActivateFn, Router, type Routes } from '@angular/router';
import { page } from '@core/pages/routes';
import { AuthService } from '@core/auth/auth.service';

/** Whoever is in and goes back, as far as the browser remembers, stays in. */
const nobodyIsIn: CanActivateFn = () => !inject(AuthService).isAdmitted || inject(Router).parseUrl('/home');

const load = () => import('./login.page').then((file) => file.LoginPage);

/**
 * On its way before anybody asks for it: whoever comes for the first time signs in, and the others need most of what
 * comes with this page.
 */
const early = load().catch(() => undefined);

export const loginRoutes: Routes = [
  {
    path: 'login',
    canActivate: [nobodyIsIn],
    loadComponent: async () => (await early) ?? load(),
  },
  page('register', () => import('./register.page')),
];
