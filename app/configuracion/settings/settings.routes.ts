import type { Routes } from '@angular/router';

export const settingsRoutes: Routes = [
  {
    path: 'dashboard-settings',
    loadComponent: () => import('./dashboard-settings.page').then((m) => m.DashboardSettingsPage),
  },
  {
    path: 'tracking-settings',
    loadComponent: () => import('./tracking-settings.page').then((m) => m.TrackingSettingsPage),
  },
  {
    path: 'booking-settings',
    loadComponent: () => import('./booking-settings.page').then((m) => m.BookingSettingsPage),
  },
  {
    path: 'booking-reservas-permitidas',
    loadComponent: () => import('./poblaciones-permitidas.page').then((m) => m.BookingReservasPermitidasPage),
  },
  {
    path: 'booking-solicitudes-permitidas',
    loadComponent: () =>
      import('./poblaciones-permitidas.page').then((m) => m.BookingSolicitudesPermitidasPage),
  },
  {
    path: 'booking-entre-restringidas',
    loadComponent: () => import('./entre-restringidas.page').then((m) => m.BookingEntreRestringidasPage),
  },
];
