/*
 * Ties the 'call-center' path to a page imported on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const callCenterRoutes: Routes = [page('call-center', () => import('./call-center.page'))];
