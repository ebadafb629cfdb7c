import {
  type Box,
  boxOf,
  findFault,
  isInside,
  type Point,
  readRings,
  type Ring,
  type Rings,
  withoutClosing,
} from '../shared/rings';
import { type Place, toPlace } from './plane';

/** A corner of a zone's shape. */
export interface Vertex {
  /** Of its zone. */
  zone: number;
  path: number;
  vertex: number;
  at: Point;
}

export const vertexKey = ({ zone, path, vertex }: Pick<Vertex, 'zone' | 'path' | 'vertex'>): string =>
  `${zone}:${path}:${vertex}`;

/** What is worked out once for a shape, however often its zone changes its name. */
export class Shape {
  readonly rings: Rings;
  readonly isValid: boolean;
  private onMap?: { rings: Place[][]; left: number; right: number; top: number; bottom: number };

  constructor(readonly text: string | null | undefined) {
    // Some texts close a ring twice.
    this.rings = readRings(text).map(withoutClosing);
    this.isValid = !findFault(this.rings);
  }

  get box(): Box | undefined {
    return boxOf(this.rings);
  }

  /** Whether a place lies in the box around it, which is quickly said. */
  reaches({ x, y }: Place): boolean {
    const { left, right, top, bottom } = this.places;
    return x >= left && x <= right && y >= top && y <= bottom;
  }
  contains(point: Point): boolean {
    return isInside(point, this.rings);
  }

  /** Its corners on the flat map, and the edges of the box around them. */
  get places() {
    if (this.onMap) return this.onMap;
    const rings = this.rings.map((ring) => ring.map(toPlace));
    const [xs, ys] = [rings.flat().map(({ x }) => x), rings.flat().map(({ y }) => y)];
    return (this.onMap = {
      rings,
      left: Math.min(...xs),
      right: Math.max(...xs),
      top: Math.min(...ys),
      bottom: Math.max(...ys),
    });
  }
}

export type Shapes = ReadonlyMap<number, Shape>;

/** The corners at most so many pixels away, with their distance, zone by zone. Zones out of reach cost nothing. */
export function verticesNear(
  shapes: Shapes,
  point: Point,
  reach: number,
  scale: number,
): (Vertex & { away: number })[] {
  const { x, y } = toPlace(point);
  const radius = reach / scale;
  const near: (Vertex & { away: number })[] = [];
  for (const [zone, shape] of shapes) {
    const { rings, left, right, top, bottom } = shape.places;
    if (x < left - radius || x > right + radius || y < top - radius || y > bottom + radius) continue;
    for (let path = 0; path < rings.length; path++) {
      for (let vertex = 0; vertex < rings[path].length; vertex++) {
        const place = rings[path][vertex];
        const away = Math.hypot(place.x - x, place.y - y) * scale;
        if (away <= reach) near.push({ zone, path, vertex, at: shape.rings[path][vertex], away });
      }
    }
  }
  return near;
}

/** The corners in a box on the flat map, its edges included. */
export function verticesWithin(shapes: Shapes, from: Place, to: Place): Vertex[] {
  const [left, right] = [Math.min(from.x, to.x), Math.max(from.x, to.x)];
  const [top, bottom] = [Math.min(from.y, to.y), Math.max(from.y, to.y)];
  return [...shapes].flatMap(([zone, { places, rings }]) =>
    places.rings.flatMap((ring, path) =>
      ring.flatMap(({ x, y }, vertex) =>
        x >= left && x <= right && y >= top && y <= bottom
          ? { zone, path, vertex, at: rings[path][vertex] }
          : [],
      ),
    ),
  );
}

/** Pixels within which corners of several zones are the same one. */
export const SAME = 2;

/** Pixels within which the magnet catches a corner, beyond which it lets go, and within which it shows itself. */
export const [CATCHES, LETS_GO, SHOWS] = [40, 50, 80];

/** Draws a dragged corner onto those of other zones. */
export class Magnet {
  private target?: Vertex;

  constructor(
    /** Those that attract. */
    private readonly shapes: Shapes,
    private readonly scale: number,
    /** Those that are dragged: where one of them has a corner, nothing attracts, or its border would tear. */
    private readonly dragged: Shapes,
  ) {}

  private near(point: Point, reach: number) {
    return verticesNear(this.shapes, point, reach, this.scale).filter(
      ({ at }) => !verticesNear(this.dragged, at, SAME, this.scale).length,
    );
  }

  /** Where a corner goes whose pointer is here. */
  pull(point: Point): Point {
    const { target } = this;
    if (target && distance(target.at, point, this.scale) <= LETS_GO) return target.at;
    // Of several that are equally near, the one of the older zone.
    [this.target] = this.near(point, CATCHES).sort((a, b) => a.away - b.away || a.zone - b.zone);
    return this.target?.at ?? point;
  }

  /** The corners that show how far they reach; where several zones meet, one. */
  around(point: Point): Point[] {
    const places = new Map(this.near(point, SHOWS).map(({ at }) => [`${at.lat} ${at.lng}`, at]));
    return [...places.values()];
  }
}

/** In pixels. */
export function distance(one: Point, other: Point, scale: number): number {
  const [a, b] = [toPlace(one), toPlace(other)];
  return Math.hypot(a.x - b.x, a.y - b.y) * scale;
}

// What is done to shapes. None is changed in place.

export const replaced = (rings: Rings, path: number, ring: Ring): Rings =>
  rings.map((one, index) => (index === path ? ring : one));

export const withVertex = (
  rings: Rings,
  { path, vertex }: Pick<Vertex, 'path' | 'vertex'>,
  at: Point,
): Rings => replaced(rings, path, rings[path].with(vertex, at));

export const withNewVertex = (rings: Rings, path: number, before: number, at: Point): Rings =>
  replaced(rings, path, rings[path].toSpliced(before, 0, at));

/** Nothing when a ring would be left with fewer than three corners. */
export function withoutVertices(
  rings: Rings,
  gone: readonly Pick<Vertex, 'path' | 'vertex'>[],
): Rings | undefined {
  const isGone = (path: number, vertex: number) =>
    gone.some((one) => one.path === path && one.vertex === vertex);
  const left = rings.map((ring, path) => ring.filter((_, vertex) => !isGone(path, vertex)));
  return left.some((ring, path) => ring.length < 3 && ring.length < rings[path].length) ? undefined : left;
}

export const shifted = <P extends Point>({ lat, lng }: P, by: Point): Point => ({
  lat: lat + by.lat,
  lng: lng + by.lng,
});

const GRID = 64;

/** Where a zone's name stands once its shape has changed: where it was, or as near to the middle as there is room. */
export function labelInside(label: Point | undefined, rings: Rings): Point | undefined {
  if (label && isInside(label, rings)) return label;
  const box = boxOf(rings);
  if (!box) return label;
  const { north, south, east, west } = box;
  const middle = { lat: (north + south) / 2, lng: (east + west) / 2 };
  if (isInside(middle, rings)) return middle;
  let [best, least]: [Point | undefined, number] = [label, Infinity];
  for (let row = 1; row < GRID; row++) {
    for (let column = 1; column < GRID; column++) {
      const lat = south + ((north - south) * row) / GRID;
      const lng = west + ((east - west) * column) / GRID;
      const away = Math.hypot(lat - middle.lat, lng - middle.lng);
      if (away < least && isInside({ lat, lng }, rings)) [best, least] = [{ lat, lng }, away];
    }
  }
  return best;
}

const HALVINGS = 32;

/** The place nearest to the pointer, on the line from the last one inside, that is inside still. */
export function heldInside(point: Point, from: Point, rings: Rings): Point {
  if (isInside(point, rings)) return point;
  let [inner, outer] = [from, point];
  for (let step = 0; step < HALVINGS; step++) {
    const middle = { lat: (inner.lat + outer.lat) / 2, lng: (inner.lng + outer.lng) / 2 };
    if (isInside(middle, rings)) inner = middle;
    else outer = middle;
  }
  return inner;
}
