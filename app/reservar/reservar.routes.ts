import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

const reservar = () => import('./reservar.page');

/** "new" books a trip, any other id changes it or is the trip to copy. */
export const reservarRoutes: Routes = [
  page('reservar/:id', reservar),
  page('reservar/:id/:idCliente', reservar),
];
