/*
 * Changes a driver's duty and lists the drivers that have a vehicle, with their tracking data
 * joined on.
 */
import { action } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { ownRow } from '../engine/rights.ts';
import { answerEntity } from '../http/api.ts';
import { followShifts } from '../shifts.ts';

/** A driver goes on or off duty. */
export const estadoConductor = action('PUT estadoConductor', (call) => {
  // Must come first: it checks that the driver is the caller's own before anything changes.
  // `fueraTurno` is not written here but handed to `followShifts` with the changed row.
  const { idreg } = ownRow(call, 'proveedores', call.query['id']);
  const { fueraServicio, fueraTurno, disponible } = call.body;
  const driver = call.store.table('proveedores').change(idreg, { fueraServicio, disponible });
  followShifts(call.sandbox, driver, fueraTurno);
  return {};
});

/** The drivers with a vehicle, where they are, and whose red button is pressed. */
export const situacionFlota = action<unknown>('search/situacionFlota', (call) => {
  // The caller's filter can only narrow the two fixed conditions, as they are joined by AND; a
  // missing one drops out.
  const clauses = [['esConductor', '=', 1], ['idVehiculo', 'is not', null], call.body].filter(Boolean);
  const rows = answerEntity({ ...call, path: 'search/proveedores', body: { AND: clauses } }) as Values[];
  return rows.map((row) => {
    // Trackings share the driver's id. Without one, the driver is still listed, with no zones and
    // a null button.
    const tracking = call.store.table('trackings').get(row['idreg']);
    return {
      ...row,
      zonas: tracking?.['zonas'] ?? [],
      redButtonPressed: tracking?.['redButton'] ?? null,
    };
  });
});
