/*
 * Registers the version screen under `version-control`, its code imported on demand.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const versionControlRoutes: Routes = [page('version-control', () => import('./version-control.page'))];
