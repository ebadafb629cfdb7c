import { action, apiError } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { answerEntity } from '../http/api.ts';

/** A driver goes on or off duty. */
export const estadoConductor = action('PUT estadoConductor', ({ store, query, body }) => {
  const proveedores = store.table('proveedores');
  if (!proveedores.get(query['id'])) throw apiError(404, 404, 'No se ha encontrado el conductor.');
  proveedores.change(query['id'], body);
  return {};
});

/** The drivers with a vehicle, where they are, and whose red button is pressed. */
export const situacionFlota = action<unknown>('search/situacionFlota', (call) => {
  const clauses = [['esConductor', '=', 1], ['idVehiculo', 'is not', null], call.body].filter(Boolean);
  const rows = answerEntity({ ...call, path: 'search/proveedores', body: { AND: clauses } }) as Values[];
  return rows.map((row) => {
    const tracking = call.store.table('trackings').get(row['idreg']);
    return {
      ...row,
      zonas: tracking?.['zonas'] ?? [],
      redButtonPressed: tracking?.['redButton'] ?? null,
    };
  });
});
