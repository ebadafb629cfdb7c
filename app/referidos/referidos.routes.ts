import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const referidosRoutes: Routes = [page('referidos', () => import('./list/referidos-list.page'))];
