/*
 * Maps one path to the list page, whose code is imported lazily.
 */
import type { Routes } from '@angular/router';

export const walkieTalkieRoutes: Routes = [
  {
    path: 'walkie-talkie',
    loadComponent: () => import('./list/walkie-talkie-list.page').then((m) => m.WalkieTalkieListPage),
  },
];
