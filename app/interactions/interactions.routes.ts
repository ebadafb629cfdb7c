import type { Routes } from '@angular/router';
import { page } from '@core/pages/routes';

export const interactionsRoutes: Routes = [
  page('interactions', () => import('./sessions/interaction-sessions.page')),
  page('interaction-messages/:idInteractionSession', () => import('./messages/interaction-messages.page')),
  page('whatsApp/:id', () => import('./canales/whatsapp.page')),
  page('telegram/:id', () => import('./canales/telegram.page')),
];
