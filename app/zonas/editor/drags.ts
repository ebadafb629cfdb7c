import type { Point, Rings } from '../shared/rings';
import {
  distance,
  Magnet,
  SAME,
  shifted,
  type Shape,
  type Shapes,
  type Vertex,
  verticesNear,
  withNewVertex,
  withVertex,
} from './vertices';

/** A corner that is caught, or the middle of an edge, out of which a new corner comes. */
export interface Grip {
  zone: number;
  path: number;
  vertex: number;
  at: Point;
  isNew?: boolean;
}

interface Surroundings {
  /** All zones, also those that nobody sees: they attract. */
  shapes: Shapes;
  scale: number;
  isMagnetic: boolean;
  isEditable(zone: number): boolean;
}

/** A corner on its way, with those of the neighbours that meet there. */
export class VertexDrag {
  /** The caught one first. All of them come to have the same place, to the last digit. */
  readonly moving: readonly Vertex[];
  readonly magnet?: Magnet;
  /** The zones' shapes with the corner in its place. */
  rings: ReadonlyMap<number, Rings>;

  constructor(grip: Grip, { shapes, scale, isMagnetic, isEditable }: Surroundings) {
    const { zone, path, vertex, at, isNew } = grip;
    const others = new Map([...shapes].filter(([key]) => key !== zone));
    const neighbours = new Map(isMagnetic ? [...others].filter(([key]) => isEditable(key)) : []);
    const ring = shapes.get(zone)!.rings[path];
    const linked = isNew
      ? edgesBetween(neighbours, ring.at(vertex - 1)!, ring[vertex % ring.length], scale)
      : verticesNear(neighbours, at, SAME, scale);
    this.moving = [{ zone, path, vertex, at }, ...linked];
    this.rings = new Map(
      this.moving.map((one) => {
        const { rings } = shapes.get(one.zone)!;
        return [one.zone, isNew ? withNewVertex(rings, one.path, one.vertex, at) : rings];
      }),
    );
    const dragged = new Map(this.moving.map((one) => [one.zone, shapes.get(one.zone)!]));
    if (isMagnetic) this.magnet = new Magnet(others, scale, dragged);
  }

  /** Answers where the corner is now: under the pointer, or on the corner that holds it. */
  moveTo(pointer: Point): Point {
    const at = this.magnet?.pull(pointer) ?? pointer;
    const rings = new Map(this.rings);
    for (const one of this.moving) rings.set(one.zone, withVertex(rings.get(one.zone)!, one, at));
    this.rings = rings;
    return at;
  }
}

/** Where a corner would come into the edges that have these two ends, in whatever direction they run. */
function edgesBetween(shapes: Shapes, from: Point, to: Point, scale: number): Vertex[] {
  const isSame = (one: Point, other: Point) => distance(one, other, scale) <= SAME;
  return verticesNear(shapes, from, SAME, scale).flatMap(({ zone, path, vertex }) => {
    const ring = shapes.get(zone)!.rings[path];
    if (isSame(ring[(vertex + 1) % ring.length], to)) return { zone, path, vertex: vertex + 1, at: from };
    return isSame(ring.at(vertex - 1)!, to) ? { zone, path, vertex: vertex || ring.length, at: from } : [];
  });
}

/** Zones that are moved together, with their names. */
export class ZonesDrag {
  by: Point = { lat: 0, lng: 0 };

  constructor(
    private readonly shapes: readonly (readonly [number, Shape])[],
    private readonly from: Point,
  ) {}

  moveTo({ lat, lng }: Point): void {
    this.by = { lat: lat - this.from.lat, lng: lng - this.from.lng };
  }

  get rings(): ReadonlyMap<number, Rings> {
    const move = (point: Point) => shifted(point, this.by);
    return new Map(this.shapes.map(([zone, { rings }]) => [zone, rings.map((ring) => ring.map(move))]));
  }
}
