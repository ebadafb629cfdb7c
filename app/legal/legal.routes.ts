import type { Routes } from '@angular/router';

export const legalRoutes: Routes = [
  { path: 'legal', loadComponent: () => import('./legal.page').then((m) => m.LegalPage) },
];
