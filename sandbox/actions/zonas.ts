/*
 * Saves the zones of the map editor and sets their drawing order. Saving tells new zones from
 * known ones by their idreg, while reordering checks the caller's right to each zone before it
 * changes any.
 */
import { action, apiError, type Call } from '../engine/action.ts';
import type { Values } from '../engine/entity.ts';
import { ownRow } from '../engine/rights.ts';
import { OWN } from '../entities/zonas.ts';

/**
 * A missing, empty, zero or non-numeric idFlota becomes null.
 */
const fleetAsked = ({ query }: Call<never>) => Number(query['idFlota']) || null;

/** The map editor saves many zones at once; the answer lists them in the same order. */
export const saveZonas = action<Values[]>('POST zonas', (call) => {
  const idFlota = fleetAsked(call as Call<never>);
  return call.body.map((zona) => {
    const known = call.store.table('zonas').get(zona['idreg']);
    if (zona['idreg'] && !known) throw apiError(404, 404, 'No se ha encontrado la zona.');
    // What the zone itself says overrides the default tipo and idFlota; a known zone gets no
    // defaults.
    const values = known ? zona : { tipo: OWN, idFlota, ...zona, idreg: undefined };
    return call.answer('zonas', call.save('zonas', values));
  });
});

/** The first one is drawn on top. */
export const reorderZonas = action<{ zoneIds: number[] }>('POST zonas.reorder', (call) => {
  const { store, body } = call;
  const zonas = store.table('zonas');
  // Ids without a zone are left out silently and don't count for the order.
  const known = body.zoneIds.filter((id) => zonas.get(id));
  for (const id of known) ownRow(call, 'zonas', id);
  return known.map((id, index) => {
    // Counts down to 1: for ids 7, 4, 9 the zIndex values are 3, 2, 1.
    const { idreg, zIndex } = zonas.change(id, { zIndex: known.length - index });
    return { idreg, zIndex };
  });
});
