/*
 * Checks on four zones both the order and the heights that come out of a move.
 */
import type { Zona } from '../zona.model';
import { reordered } from './order';

const zona = (idreg: number, zIndex: number | null, descripcion: string): Zona => ({
  idreg,
  tipo: 10,
  zIndex,
  descripcion,
});

it.each([
  ['the last one to the top', 3, 0, [4, 1, 2, 3]],
  ['the first one down', 0, 2, [2, 3, 1, 4]],
])('puts %s, of zones as they are shown', (_name, from, to, expected) => {
  const zonas = [
    zona(1, null, 'Colònia'),
    zona(2, null, 'Col·legi'),
    zona(3, 0, 'Port'),
    zona(4, null, 'Vila'),
  ];
  // The target counts once the row is out: 0 to 2 leaves 2, 3, 4 and puts 1 after 3.
  const placed = reordered(zonas, from, to);
  expect(placed.map(({ idreg }) => idreg)).toEqual(expected);
  expect(placed.map(({ zIndex }) => zIndex)).toEqual([4, 3, 2, 1]);
});
