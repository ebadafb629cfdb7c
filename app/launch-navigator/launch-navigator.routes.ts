import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const launchNavigatorRoutes: Routes = [
  page('launch-navigator', () => import('./launch-navigator.page')),
];
