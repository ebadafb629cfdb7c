import type { ChannelRow } from '../../core/realtime/channel-contract.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { parseRelations } from '../query/relations.ts';
import { compileShape, type Shape } from '../query/shape.ts';
import type { Sandbox } from '../sandbox.ts';

const shapes = new WeakMap<Store, Shape>();

/** A trip with all that hangs on it, as every read and every action answers it. */
export function wholeTrip(store: Store, trip: Row): ChannelRow {
  const table = store.table('servicios');
  let shape = shapes.get(store);
  if (!shape)
    shapes.set(store, (shape = compileShape(store, table, '', parseRelations(table.declaration.live))));
  return shape(trip) as ChannelRow;
}

const waiting = new WeakMap<Sandbox, Set<unknown>>();

/** Whatever changes about a trip is told once, by one row action that carries the whole trip. */
export function tellTrips(sandbox: Sandbox, rows: readonly Row[], key: string): void {
  let changed = waiting.get(sandbox);
  if (!changed) {
    waiting.set(sandbox, (changed = new Set()));
    queueMicrotask(() => tell(sandbox));
  }
  for (const row of rows) changed.add(row[key]);
}

function tell(sandbox: Sandbox): void {
  const { store, channel } = sandbox;
  const trips = [...(waiting.get(sandbox) ?? [])].flatMap((id) => store.table('servicios').get(id) ?? []);
  waiting.delete(sandbox);
  const gone = trips.filter((trip) => trip['deleted']);
  const there = trips.filter((trip) => !trip['deleted']).map((trip) => wholeTrip(store, trip));
  if (there.length) channel.tell({ action: 'modified', entity: 'servicios', data: there });
  if (!gone.length) return;
  const data = gone.map((trip) => ({ ...wholeTrip(store, trip), idreg: -trip.idreg }));
  channel.tell({ action: 'deleted', entity: 'servicios', data });
}
