import type { Row } from '../engine/entity.ts';
import { isInside, toPoint, type Point } from '../town/geometry.ts';

/** A zone or a taxi stand where a driver is now. */
export interface Stay {
  idZona: number;
  horaEntrada: string;
  horaActualizacion: string;
}

interface Shape {
  ring: readonly Point[];
  left: number;
  right: number;
  low: number;
  high: number;
}

/** Rows are never changed in place, so a row's shape stays true. */
const shapes = new WeakMap<Row, Shape>();

function shapeOf(zona: Row): Shape {
  let shape = shapes.get(zona);
  if (!shape) {
    const [, outer = ''] = /\(\(([^)]*)\)/.exec(String(zona['polygon'])) ?? [];
    const ring = outer.split(',').map((pair) => {
      const [lng, lat] = pair.trim().split(' ').map(Number);
      return toPoint({ lat, lng });
    });
    const [xs, ys] = [ring.map(([x]) => x), ring.map(([, y]) => y)];
    shape = {
      ring,
      left: Math.min(...xs),
      right: Math.max(...xs),
      low: Math.min(...ys),
      high: Math.max(...ys),
    };
    shapes.set(zona, shape);
  }
  return shape;
}

/** Where a driver of this fleet stands: whoever stays in a zone keeps the time of entering it. */
export function staysAt(
  zonas: readonly Row[],
  point: Point,
  idFlota: unknown,
  now: string,
  before: readonly Stay[] = [],
): Stay[] {
  const [x, y] = point;
  const stays: Stay[] = [];
  for (const zona of zonas) {
    if (!zona['activa'] || (zona['idFlota'] !== null && zona['idFlota'] !== idFlota)) continue;
    const { ring, left, right, low, high } = shapeOf(zona);
    if (x < left || x > right || y < low || y > high || !isInside(ring, point)) continue;
    const former = before.find(({ idZona }) => idZona === zona.idreg);
    stays.push({ idZona: zona.idreg, horaEntrada: former?.horaEntrada ?? now, horaActualizacion: now });
  }
  return stays;
}
