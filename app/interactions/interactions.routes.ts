/*
 * Loads four pages on demand and puts one guard before the two that manage a fleet's chat account.
 * Whoever is refused there is sent to the home page.
 */
import { inject } from '@angular/core';
import { type CanActivateFn, Router, type Routes } from '@angular/router';
import { UserService } from '@core/auth/user.service';
import { page } from '@core/pages/routes';

/** A fleet's chat accounts are for those to whom the configuration offers them. */
const looksAfterFleet: CanActivateFn = ({ params }) => {
  const user = inject(UserService);
  // The id in the address is text, so both sides become numbers before they are compared.
  const isOwn = user.isAdmin && Number(params['id']) === Number(user.idFlota);
  // Router is injected only on refusal, which works because the guard is still running
  // synchronously.
  return isOwn || user.isSuper || user.isSupervisor || inject(Router).parseUrl('/home');
};
const account = { canActivate: [looksAfterFleet] };

export const interactionsRoutes: Routes = [
  page('interactions', () => import('./sessions/interaction-sessions.page')),
  page('interaction-messages/:idInteractionSession', () => import('./messages/interaction-messages.page')),
  { ...page('whatsApp/:id', () => import('./channels/whatsapp.page')), ...account },
  { ...page('telegram/:id', () => import('./channels/telegram.page')), ...account },
];
