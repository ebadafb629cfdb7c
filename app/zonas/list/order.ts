import type { Zona } from '../zona.model';

type Placed = Pick<Zona, 'idreg' | 'zIndex'>;

/** The heights of zones, as they are shown, once one of them has been put elsewhere: the last has 1, and none is left out. */
export function reordered(shown: readonly Zona[], from: number, to: number): Placed[] {
  const order = shown.toSpliced(from, 1).toSpliced(to, 0, shown[from]);
  return order.map(({ idreg }, index) => ({ idreg, zIndex: order.length - index }));
}
