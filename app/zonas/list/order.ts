import type { Zona } from '../zona.model';

type Placed = Pick<Zona, 'idreg' | 'zIndex'>;

/** As they lie on the map, the topmost first; of two at the same height the name decides. */
export const byHeight = (a: Zona, b: Zona): number =>
  (Number(b.zIndex) || 0) - (Number(a.zIndex) || 0) ||
  (a.descripcion ?? '').localeCompare(b.descripcion ?? '');

/** Their heights once one of them has been put elsewhere: the last has 1, and none is left out. */
export function reordered(zonas: readonly Zona[], from: number, to: number): Placed[] {
  const order = [...zonas].sort(byHeight);
  const [moved] = order.splice(from, 1);
  order.splice(to, 0, moved);
  return order.map(({ idreg }, index) => ({ idreg, zIndex: order.length - index }));
}
