/*
 * Leads one path to the quick requests page, imported on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const solicitudesRapidasRoutes: Routes = [
  page('solicitudesRapidas', () => import('./solicitudes-rapidas.page')),
];
