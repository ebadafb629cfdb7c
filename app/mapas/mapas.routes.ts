import type { Routes } from '@angular/router';

export const mapasRoutes: Routes = [
  {
    path: 'pick-map',
    loadComponent: () => import('./pick-map/pick-map.page').then((m) => m.PickMapPage),
  },
  {
    path: 'route-map',
    loadComponent: () => import('./route-map/route-map.page').then((m) => m.RouteMapPage),
  },
  {
    path: 'buscar-direccion',
    loadComponent: () => import('./shared/search-address.component').then((m) => m.SearchAddressComponent),
  },
];
