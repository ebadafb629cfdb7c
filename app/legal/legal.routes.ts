import { inject } from '@angular/core';
import { type CanActivateFn, Router, type Routes } from '@angular/router';
import { AuthService } from '@core/auth/auth.service';

/** After a reload nobody waits for an answer: the way in begins anew, and asks again. */
const somebodyIsAsked: CanActivateFn = ({ queryParamMap }) =>
  !queryParamMap.has('acceptPolicy') ||
  inject(AuthService).isAuthenticated ||
  inject(Router).parseUrl('/home');

export const legalRoutes: Routes = [
  {
    path: 'legal',
    canActivate: [somebodyIsAsked],
    loadComponent: () => import('./legal.page').then((m) => m.LegalPage),
  },
];
