import { action } from '../engine/action.ts';
import { ownClients } from '../entities/personas.ts';

/** Who among the passengers of a client, or of nobody, has a phone number already. */
export const findPasajeroCliente = action('GET findPasajeroCliente', ({ query, store, user, answer }) => {
  const { telefono, idPasajero } = query;
  const idCliente = Number(query['idCliente']) || null;
  if (!telefono || (user?.['idAbstractRole'] === 6 && !ownClients(store, user).has(idCliente))) return null;
  const found = store
    .table('personas')
    .by('idCliente', idCliente)
    .find((row) => row['telefono'] === telefono && String(row.idreg) !== idPasajero);
  return found ? answer('personas', found) : null;
});
