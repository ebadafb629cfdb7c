/*
 * Ties the address of each settings page to a dynamic import, so that its code is loaded when the
 * route needs it.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

/** Two pages; the first one is that of bookings. */
const permitidas = () => import('./poblaciones-permitidas.page');

export const settingsRoutes: Routes = [
  page('dashboard-settings', () => import('./dashboard-settings.page')),
  page('tracking-settings', () => import('./tracking-settings.page')),
  page('booking-settings', () => import('./booking-settings.page')),
  page('booking-reservas-permitidas', permitidas),
  {
    ...page('booking-solicitudes-permitidas', permitidas),
    // Both pages come from one module, so this route picks its class by name. It stands after the
    // spread to win over what page() gives.
    loadComponent: () => permitidas().then((m) => m.BookingSolicitudesPermitidasPage),
  },
  page('booking-entre-restringidas', () => import('./entre-restringidas.page')),
];
