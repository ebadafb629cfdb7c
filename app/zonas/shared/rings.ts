/**
 * Shapes without the maps library: the first ring is the outline, the others are holes in it. In text, "POLYGON((lng
 * lat,…),(hole…))", the longitude comes first and each ring ends where it began; in memory that point stands once.
 */

export interface Point {
  readonly lat: number;
  readonly lng: number;
}
export type Ring = readonly Point[];
export type Rings = readonly Ring[];

export interface Box {
  north: number;
  south: number;
  east: number;
  west: number;
}

type PolygonFault =
  | 'emptyPolygon'
  | 'pathRequiresThreeVertices'
  | 'duplicatedConsecutiveVertex'
  | 'selfIntersection'
  | 'pathIntersection'
  | 'innerPathOutsideOuterPath';

/**
 * Indexes count from 0, path 0 being the outline; which of them are set depends on the reason.
 */
export interface RingsFault {
  reason: PolygonFault;
  pathIndex?: number;
  /** Of the first of two vertices that are one. */
  pointIndex?: number;
  /** The two paths that meet. */
  pathIndexes?: [number, number];
}

/** Degrees, and their products: what lies closer is one. */
const NEAR = 1e-10;

export const coincide = (a: Point, b: Point): boolean =>
  Math.abs(a.lat - b.lat) <= NEAR && Math.abs(a.lng - b.lng) <= NEAR;

/**
 * Drops one closing point at most, and gives back the same array when there is none. A ring of one
 * point keeps it.
 */
export const withoutClosing = <P extends Point>(ring: P[]): P[] =>
  ring.length > 1 && coincide(ring[0], ring[ring.length - 1]) ? ring.slice(0, -1) : ring;

// Text

const POLYGON = /^polygon\s*\((.*)\)$/i;
/**
 * A sign other than minus, an exponent or a missing digit before the decimal point does not match.
 */
const NUMBER = '(-?\\d+(?:\\.\\d+)?)';
const POINT = new RegExp(`^point\\s*\\(\\s*${NUMBER}\\s+${NUMBER}\\s*\\)$`, 'i');

export function readRings(text?: string | null): Point[][] {
  // Text that is no polygon ends as an empty list, not as an error. Within a ring, a vertex that
  // lacks two numbers is left out while the others stay, and a third number such as a height is
  // ignored.
  const rings = POLYGON.exec(text?.trim() ?? '')?.[1].match(/\([^()]*\)/g) ?? [];
  return rings
    .map((ring) =>
      withoutClosing(
        ring
          .slice(1, -1)
          .split(',')
          .map((vertex) => vertex.trim().split(/\s+/))
          .filter((parts) => parts.length > 1)
          .map(([lng, lat]) => ({ lat: Number(lat), lng: Number(lng) }))
          .filter(({ lat, lng }) => Number.isFinite(lat) && Number.isFinite(lng)),
      ),
    )
    .filter((ring) => ring.length);
}

/**
 * Repeats the first point at the end of each ring, which reading takes off again. A lone point is
 * not repeated, and without any points there is no text at all.
 */
export function writeRings(rings: Rings): string | undefined {
  const drawn = rings.filter((ring) => ring.length);
  const vertex = ({ lat, lng }: Point) => `${lng} ${lat}`;
  const text = drawn.map(
    (ring) => `(${[...ring, ...(ring.length > 1 ? [ring[0]] : [])].map(vertex).join()})`,
  );
  return drawn.length ? `POLYGON(${text.join()})` : undefined;
}

export function readPoint(text: unknown): Point | undefined {
  const [, lng, lat] = (typeof text === 'string' && POINT.exec(text.trim())) || [];
  return lng === undefined ? undefined : { lat: Number(lat), lng: Number(lng) };
}

export const writePoint = ({ lat, lng }: Point): string => `POINT(${lng} ${lat})`;

// Geometry on the plane, x being the longitude

type Edge = readonly [Point, Point];

/**
 * Positive when r lies to the left of the way from p to q, negative to the right, near 0 on their
 * line. From (0, 0) to (4, 0), the point (4, 4) gives 4 * 4 - 0 * 4 = 16.
 */
const cross = (p: Point, q: Point, r: Point) =>
  (q.lng - p.lng) * (r.lat - p.lat) - (q.lat - p.lat) * (r.lng - p.lng);

const within = (value: number, a: number, b: number) =>
  a < b ? value >= a - NEAR && value <= b + NEAR : value >= b - NEAR && value <= a + NEAR;

/**
 * Tests only the box around the edge, so it proves a point to be on the edge only together with a
 * cross product near 0.
 */
const liesIn = ([p, q]: Edge, r: Point) => within(r.lng, p.lng, q.lng) && within(r.lat, p.lat, q.lat);

const isOn = (edge: Edge, point: Point) =>
  Math.abs(cross(edge[0], edge[1], point)) <= NEAR && liesIn(edge, point);

const areApart = (a: number, b: number, c: number, d: number) =>
  Math.max(a, b) < Math.min(c, d) - NEAR || Math.max(c, d) < Math.min(a, b) - NEAR;

/** Touching is meeting too. */
function meet(one: Edge, other: Edge): boolean {
  const [[p1, p2], [q1, q2]] = [one, other];
  // Of all pairs nearly every one ends here.
  if (areApart(p1.lng, p2.lng, q1.lng, q2.lng) || areApart(p1.lat, p2.lat, q1.lat, q2.lat)) return false;
  // Two edges cross when the ends of each lie on opposite sides of the other. For (0 0, 4 4) and
  // (4 0, 0 4) the four values are -16, 16, 16 and -16. An end on the other edge gives a value
  // near 0 and is found by `touches`.
  const [d1, d2, d3, d4] = [cross(p1, p2, q1), cross(p1, p2, q2), cross(q1, q2, p1), cross(q1, q2, p2)];
  const apart = (a: number, b: number) => (a > NEAR && b < -NEAR) || (a < -NEAR && b > NEAR);
  const touches = (d: number, edge: Edge, point: Point) => Math.abs(d) <= NEAR && liesIn(edge, point);
  return (
    (apart(d1, d2) && apart(d3, d4)) ||
    touches(d1, one, q1) ||
    touches(d2, one, q2) ||
    touches(d3, other, p1) ||
    touches(d4, other, p2)
  );
}

/**
 * Edge i begins at vertex i, and the last one leads back to the first vertex. `findFault` relies
 * on this when it gives an edge's index as `pointIndex`.
 */
const edgesOf = (ring: Ring): Edge[] =>
  ring.length < 2 ? [] : ring.map((point, index) => [point, ring[(index + 1) % ring.length]]);

function meetsItself(edges: readonly Edge[]): boolean {
  // Of four edges only 0 with 2 and 1 with 3 are compared. Neighbours would always be found to
  // meet at their common vertex.
  const last = edges.length - 1;
  for (let one = 0; one <= last; one++) {
    // Neighbours share a vertex, as the last edge and the first do.
    for (let other = one + 2; other <= last - Number(one === 0); other++) {
      if (meet(edges[one], edges[other])) return true;
    }
  }
  return false;
}

const ringsMeet = (one: Ring, other: Ring) => {
  const edges = edgesOf(other);
  return edgesOf(one).some((edge) => edges.some((another) => meet(edge, another)));
};

/** The boundary counts as inside. */
function isInsideRing(point: Point, ring: Ring): boolean {
  // Counts the edges crossed on the way towards greater longitudes; an odd number means inside.
  // From (5, 5) in a square from 0 to 10 only the right edge is crossed.
  let inside = false;
  for (const [index, to] of ring.entries()) {
    // The vertex before; for index 0 that is the last one.
    const from = ring[(index || ring.length) - 1];
    if (isOn([from, to], point)) return true;
    // Skips edges with both ends on the same side of the point's latitude. Level edges are among
    // them, so the division below never has a zero under it, and a vertex at exactly that latitude
    // is not counted twice.
    if (to.lat > point.lat === from.lat > point.lat) continue;
    const crossing = from.lng + ((point.lat - from.lat) * (to.lng - from.lng)) / (to.lat - from.lat);
    if (crossing >= point.lng - NEAR) inside = !inside;
  }
  return inside;
}

/** Holes are outside. */
export const isInside = (point: Point, [outline, ...holes]: Rings): boolean =>
  !!outline && isInsideRing(point, outline) && !holes.some((hole) => isInsideRing(point, hole));

/** The first thing that is wrong with a shape. */
export function findFault(rings: Rings): RingsFault | undefined {
  // Each ring is judged by itself before any two are compared, so the later steps can count on at
  // least three vertices in every ring.
  if (!rings.length) return { reason: 'emptyPolygon' };
  for (const [pathIndex, ring] of rings.entries()) {
    if (ring.length < 3) return { reason: 'pathRequiresThreeVertices', pathIndex };
    const edges = edgesOf(ring);
    // Comes before the test for crossings: the edges on both sides of a doubled vertex are no
    // neighbours but touch there, and would be reported as a self-intersection.
    const pointIndex = edges.findIndex(([from, to]) => coincide(from, to));
    if (pointIndex >= 0) return { reason: 'duplicatedConsecutiveVertex', pathIndex, pointIndex };
    if (meetsItself(edges)) return { reason: 'selfIntersection', pathIndex };
  }
  for (const [i, ring] of rings.entries()) {
    // Looks only at later rings, so each pair is tested once and the smaller index comes first.
    const j = rings.findIndex((other, index) => index > i && ringsMeet(ring, other));
    if (j >= 0) return { reason: 'pathIntersection', pathIndexes: [i, j] };
  }
  const [outline, ...holes] = rings;
  // One vertex is enough, because by now no two rings meet: a hole lies wholly inside the outline
  // or wholly outside. The result gets 1 added since path 0 is the outline.
  const outside = holes.findIndex(([first]) => !isInsideRing(first, outline));
  return outside >= 0 ? { reason: 'innerPathOutsideOuterPath', pathIndex: outside + 1 } : undefined;
}

/** Around the outline; holes never widen it. */
export function boxOf([outline]: Rings): Box | undefined {
  if (!outline?.length) return undefined;
  // The first vertex replaces all four infinities; an outline without vertices has already
  // returned.
  const box = { north: -Infinity, south: Infinity, east: -Infinity, west: Infinity };
  for (const { lat, lng } of outline) {
    box.north = Math.max(box.north, lat);
    box.south = Math.min(box.south, lat);
    box.east = Math.max(box.east, lng);
    box.west = Math.min(box.west, lng);
  }
  return box;
}
