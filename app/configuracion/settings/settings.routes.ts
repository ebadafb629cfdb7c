import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const settingsRoutes: Routes = [
  page('dashboard-settings', () => import('./dashboard-settings.page')),
  page('tracking-settings', () => import('./tracking-settings.page')),
  page('booking-settings', () => import('./booking-settings.page')),
  {
    path: 'booking-reservas-permitidas',
    loadComponent: () => import('./poblaciones-permitidas.page').then((m) => m.BookingReservasPermitidasPage),
  },
  {
    path: 'booking-solicitudes-permitidas',
    loadComponent: () =>
      import('./poblaciones-permitidas.page').then((m) => m.BookingSolicitudesPermitidasPage),
  },
  page('booking-entre-restringidas', () => import('./entre-restringidas.page')),
];
