import { action } from '../engine/action.ts';

/** Who has a phone number already among the passengers of a client, or of nobody, whom the asker may see. */
export const findPasajeroCliente = action('GET findPasajeroCliente', ({ query, store, user, answer }) => {
  const { telefono, idPasajero } = query;
  if (!telefono || !user) return null;
  const idCliente = Number(query['idCliente']) || null;
  const personas = store.table('personas');
  const sees = personas.declaration.visible?.(user, store);
  const found = personas
    .all()
    .find(
      (row) =>
        row['telefono'] === telefono &&
        row['idCliente'] === idCliente &&
        !row['deleted'] &&
        String(row.idreg) !== idPasajero &&
        (!sees || sees(row)),
    );
  return found ? answer('personas', found) : null;
});
