import type { Routes } from '@angular/router';
import { canNavigateGuard } from '@core/auth/can-navigate.guard';

export const mapasRoutes: Routes = [
  {
    path: 'pick-map',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./pick-map/pick-map.page').then((m) => m.PickMapPage),
  },
  {
    path: 'route-map',
    canActivate: [canNavigateGuard],
    loadComponent: () => import('./route-map/route-map.page').then((m) => m.RouteMapPage),
  },
  {
    path: 'buscar-direccion',
    canActivate: [canNavigateGuard],
    loadComponent: () =>
      import('./buscar-direccion/search-address.component').then((m) => m.SearchAddressComponent),
  },
];
