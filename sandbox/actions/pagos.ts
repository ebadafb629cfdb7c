/*
 * Keeps or deletes a stored payment card; both actions reach it through cardOf, which checks whose
 * it is.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import { ownClients } from '../entities/personas.ts';

/** The card that a payment has just brought, of the client who paid. */
function cardOf({ query, store, user }: Call<unknown>) {
  const card = store.table('paymentsClientes').get(query['id']);
  // A missing card and one of another client give the same error, so the answer does not tell that
  // the card exists.
  if (!card || !user || !ownClients(store, user).has(card['idCliente'])) {
    throw apiError(404, 404, 'No se ha encontrado la tarjeta.');
  }
  return card;
}

export const keepCard = action<{ descripcion?: string }>('PUT paymentsClientes', (call) => {
  const descripcion = String(call.body.descripcion ?? '');
  return call.store.table('paymentsClientes').change(cardOf(call).idreg, { store: 1, descripcion });
});

export const forgetCard = action('DELETE paymentsClientes', (call) => {
  const { idreg } = cardOf(call);
  call.store.table('paymentsClientes').remove(idreg);
  return { idreg };
});
