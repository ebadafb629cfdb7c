/*
 * Moves a quote one step on, or deletes it together with its lines. Both actions start by looking
 * the quote up through a helper of the rights module, before they change anything in the store.
 */
import { action, apiError } from '../engine/action.ts';
import { ownRow, seenRow } from '../engine/rights.ts';
import { wholeTrip } from '../trips/live.ts';
import { linesOf, removeLines, takeQuoteStep } from '../trips/quotes.ts';

/** Asked from a trip (`idServicio`) the answer is the trip, with the number of trips on the quote. */
export const presupuestoActions = action('PUT presupuestos.*', (call) => {
  const { store, path, query, user, answer } = call;
  seenRow(call, store.table('presupuestos'), query['id']);
  const quote = takeQuoteStep(store, path.replace('presupuestos.', ''), query['id'], user);
  const trip = store.table('servicios').get(query['idServicio']);
  if (!trip) return answer('presupuestos', quote);
  // Each line leads to its vehicle and from there to a trip, so a trip with several vehicles turns
  // up more than once. The Set below evens that out: lines that lead to trips 5, 5 and 7 give a
  // serviciosCount of 2.
  const trips = linesOf(store, quote).map(
    (line) => store.table('prestaciones').get(line['idPrestacion'])?.['idServicio'],
  );
  return { ...wholeTrip(store, trip, user), serviciosCount: new Set(trips).size };
});

export const deletePresupuesto = action('DELETE presupuesto', (call) => {
  const { store, query } = call;
  const quote = ownRow(call, 'presupuestos', query['id']);
  if (quote['estado'] !== 0) throw apiError(409, 409, 'Solo se puede eliminar un presupuesto pendiente.');
  // The lines go first, while the quote by which linesOf finds them is still there.
  removeLines(
    store,
    linesOf(store, quote).map((line) => line.idreg),
  );
  store.table('presupuestos').remove(quote.idreg);
  return { idreg: quote.idreg };
});
