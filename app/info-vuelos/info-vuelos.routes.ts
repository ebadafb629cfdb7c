/*
 * Lazy route to one flight, addressed by direction, flight and date.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const infoVuelosRoutes: Routes = [
  page('info-vuelos/:direccion/:vuelo/:fecha', () => import('./info-vuelos.page')),
];
