import type { TrackingNotified } from '../../core/realtime/channel-contract.ts';
import { action, apiError } from '../engine/action.ts';
import { tellTracking } from './tracking.ts';

/** A driver goes on or off duty; whoever has the account open elsewhere hears of it. */
export const estadoConductor = action('PUT estadoConductor', ({ store, sandbox, query, body }) => {
  const proveedores = store.table('proveedores');
  if (!proveedores.get(query['id'])) throw apiError(404, 404, 'No se ha encontrado el conductor.');
  const row = proveedores.change(query['id'], body);
  const { fueraServicio, fueraTurno, disponible } = row;
  const estado = { fueraServicio, fueraTurno, disponible };
  sandbox.channel.emit('conductorCambioEstado', [{ estado }], Number(row['idUser']));
  tellTracking(sandbox, { idProveedor: row.idreg, estado: estado as TrackingNotified['estado'] });
  return {};
});
