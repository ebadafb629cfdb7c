/*
 * Registers the notifications list and its side menu, both loaded when they are first needed.
 */
import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const notificacionesRoutes: Routes = [
  page('notificaciones', () => import('./notificaciones-list.page'), [
    'notificaciones-list',
    () => import('./menu-notificaciones-list.component'),
  ]),
];
