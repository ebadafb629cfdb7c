import type { Routes } from '@angular/router';

export const contactarRoutes: Routes = [
  { path: 'contactar', loadComponent: () => import('./contactar.page').then((m) => m.ContactarPage) },
];
