import type { Routes } from '@angular/router';

export const versionControlRoutes: Routes = [
  {
    path: 'version-control',
    loadComponent: () => import('./version-control.page').then((m) => m.VersionControlPage),
  },
];
