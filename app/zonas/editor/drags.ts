import type { Point, Rings } from '../shared/rings';
import {
  Magnet,
  shifted,
  type Shape,
  type Shapes,
  type Vertex,
  vertexKey,
  verticesNear,
  withNewVertex,
  withVertex,
} from './vertices';

/** Pixels from a caught corner within which those of other zones are the same corner. */
const SAME = 2;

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
    const linked =
      isMagnetic && !isNew ? verticesNear(others, at, SAME, scale).filter((one) => isEditable(one.zone)) : [];
    this.moving = [{ zone, path, vertex, at }, ...linked];
    const own = shapes.get(zone)!.rings;
    this.rings = new Map(this.moving.map((one) => [one.zone, shapes.get(one.zone)!.rings]));
    if (isNew) this.rings = new Map([[zone, withNewVertex(own, path, vertex, at)]]);
    if (isMagnetic) this.magnet = new Magnet(others, scale, new Set(linked.map(vertexKey)));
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
