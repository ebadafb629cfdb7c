import type { Row } from '../engine/entity.ts';
import type { Random } from '../engine/random.ts';
import type { Store } from '../engine/store.ts';
import type { Sandbox } from '../sandbox.ts';
import type { Clock } from './clock.ts';
import type { Taxi } from './taxi.ts';

/** What somebody who moves gets to work with. */
export interface Life {
  sandbox: Sandbox;
  store: Store;
  clock: Clock;
  /** From a fixed seed: the same steps of the clock bring the same day. */
  random: Random;
  /** The drivers' taxis, by the driver's key. */
  taxis: Map<number, Taxi>;
}

export class Mover {
  constructor(readonly begin: (life: Life) => void) {}
}

/**
 * Declares something that moves by itself: it plans with `clock.after` what comes next. Any file in `life/`
 * may export as many as it likes; they begin when time does, in the order of the file names.
 */
export const mover = (begin: (life: Life) => void): Mover => new Mover(begin);

export const minutes = (random: Random, from: number, to: number) =>
  60 * (from + random.next() * (to - from));

export const driverOf = ({ store }: Life, id: unknown): Row | undefined => store.table('proveedores').get(id);
