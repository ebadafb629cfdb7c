/*
 * Ties the path `contactar` to its page, loaded on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const contactarRoutes: Routes = [page('contactar', () => import('./contactar.page'))];
