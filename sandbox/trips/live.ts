import type { ChannelRow } from '../../core/realtime/channel-contract.ts';
import type { Row } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { parseRelations } from '../query/relations.ts';
import { compileShape } from '../query/shape.ts';
import type { Sandbox } from '../sandbox.ts';
import { ANNULLED } from './codes.ts';
import { isOffered } from './offers.ts';
import { clientOf, driverOf, staffOfFleets } from './people.ts';
import { tripsOf } from './visible.ts';

/** A trip with all that hangs on it, as somebody reads it. */
export const wholeTrip = (store: Store, trip: Row, user?: Row | null): ChannelRow =>
  tripsFor(store, user)(trip);

function tripsFor(store: Store, user?: Row | null): (trip: Row) => ChannelRow {
  const table = store.table('servicios');
  const shape = compileShape(store, table, '', parseRelations(table.declaration.live), user);
  return (trip) => {
    const whole = shape(trip) as ChannelRow & { ofertas?: Row[] };
    return { ...whole, ofertas: whole.ofertas?.filter((offer) => isOffered(store, offer)) };
  };
}

interface Changed {
  /** The people who may have been taken off a trip. */
  people: Map<number, Set<number>>;
  /** The trips as they were: whoever saw one then hears that it has left their sight. */
  before: Map<number, Row>;
}

const waiting = new WeakMap<Sandbox, Changed>();

/** Whatever changes about a trip is told once, by one row action that carries the whole trip. */
export function tellTrips(
  sandbox: Sandbox,
  rows: readonly Row[],
  before: readonly Row[],
  key: 'idreg' | 'idServicio',
): void {
  let changed = waiting.get(sandbox);
  if (!changed) {
    waiting.set(sandbox, (changed = { people: new Map(), before: new Map() }));
    queueMicrotask(() => tell(sandbox));
  }
  const { store } = sandbox;
  if (key === 'idreg')
    for (const trip of before) if (!changed.before.has(trip.idreg)) changed.before.set(trip.idreg, trip);
  for (const row of [...before, ...rows]) {
    const id = Number(row[key]);
    const people = changed.people.get(id) ?? new Set();
    changed.people.set(id, people);
    // A trip's row names its client, a vehicle's its driver.
    for (const idUser of [...clientOf(store, row), ...driverOf(store, row)]) people.add(idUser);
    // A link names the fleet that has a vehicle, or had it until now.
    if (row['idFlota']) for (const idUser of staffOfFleets(store, [row['idFlota']])) people.add(idUser);
  }
}

function tell(sandbox: Sandbox): void {
  const { store, channel } = sandbox;
  const { people, before } = waiting.get(sandbox) ?? { people: new Map<number, Set<number>>() };
  const trips = [...people.keys()].flatMap((id) => store.table('servicios').get(id) ?? []);
  waiting.delete(sandbox);
  const shapeFor = (user: Row) => tripsFor(store, user);
  const news = { table: store.table('servicios'), entity: 'servicios', shapeFor, formerly: people };
  const gone = trips.filter((trip) => trip['deleted']);
  const there = trips.filter((trip) => !trip['deleted']);
  for (const trip of there)
    if (Number(trip['estado']) >= ANNULLED) tellWhoSaw(sandbox, before?.get(trip.idreg), people);
  if (there.length) channel.tell({ ...news, action: 'modified', rows: there, before });
  if (gone.length) channel.tell({ ...news, action: 'deleted', rows: gone });
}

/** Whoever had a trip in sight until it was cancelled, such as a driver who thought of taking it, reads why it is gone. */
function tellWhoSaw(
  { store, channel }: Sandbox,
  trip: Row | undefined,
  people: Map<number, Set<number>>,
): void {
  if (!trip) return;
  for (const id of channel.present) {
    const user = store.table('users').get(id);
    if (user && tripsOf(user, store)?.(trip)) people.get(trip.idreg)?.add(id);
  }
}
