/**
 * Shapes travel as text, "POLYGON((lng lat,…),(hole…))", and are lists of points in memory. The text has the longitude
 * first; whoever writes a point as a pair of numbers means the latitude.
 */

export type MapPoint = google.maps.LatLng;
/** Closed without repeating its first point. */
export type MapPath = MapPoint[];

type AnyPoint = google.maps.LatLng | google.maps.LatLngLiteral | readonly [number, number];
type AnyPath = readonly AnyPoint[] | google.maps.MVCArray<google.maps.LatLng>;
export type AnyPolygon =
  | google.maps.Polygon
  | google.maps.MVCArray<google.maps.MVCArray<google.maps.LatLng>>
  | readonly AnyPath[]
  | AnyPath
  | null
  | undefined;

export type PolygonFault =
  | 'emptyPolygon'
  | 'pathRequiresThreeVertices'
  | 'duplicatedConsecutiveVertex'
  | 'selfIntersection'
  | 'pathIntersection'
  | 'innerPathOutsideOuterPath';

export interface PolygonValidation {
  valid: boolean;
  reason?: PolygonFault;
  pathIndex?: number;
  /** Of the first of two vertices that are one. */
  pointIndex?: number;
  /** The two paths that meet. */
  pathIndexes?: [number, number];
  /** What to draw; only when it is valid. */
  paths?: MapPath[];
}

/** Degrees, and their products: what lies closer is one. */
const NEAR = 1e-10;

// Reading what is in memory

function toPoint(value: unknown): MapPoint | undefined {
  let lat: unknown;
  let lng: unknown;
  if (Array.isArray(value)) [lat, lng] = value;
  else if (value && typeof value === 'object' && 'lat' in value && 'lng' in value) {
    const point = value as google.maps.LatLng;
    [lat, lng] = typeof point.lat === 'function' ? [point.lat(), point.lng()] : [point.lat, point.lng];
  }
  return Number.isFinite(lat) && Number.isFinite(lng)
    ? new google.maps.LatLng(lat as number, lng as number)
    : undefined;
}

const listOf = (value: unknown): readonly unknown[] =>
  Array.isArray(value) ? value : ((value as { getArray?(): unknown[] } | null)?.getArray?.() ?? []);

const coincide = (a: MapPoint, b: MapPoint) =>
  Math.abs(a.lat() - b.lat()) <= NEAR && Math.abs(a.lng() - b.lng()) <= NEAR;

const withoutClosing = (path: MapPath): MapPath =>
  path.length > 1 && coincide(path[0], path[path.length - 1]) ? path.slice(0, -1) : path;

const normalised = (path: unknown): MapPath =>
  withoutClosing(
    listOf(path)
      .map(toPoint)
      .filter((point) => !!point),
  );

function pathsOf(polygon: AnyPolygon): MapPath[] {
  const isShape = !!polygon && 'getPaths' in polygon;
  const list = listOf(isShape ? polygon.getPaths() : polygon);
  if (!list.length || !list[0]) return [];
  return toPoint(list[0]) ? [normalised(list)] : list.map(normalised);
}

// Text

const POLYGON = /^polygon\s*\((.*)\)$/i;
const NUMBER = '(-?\\d+(?:\\.\\d+)?)';
const POINT = new RegExp(`^point\\s*\\(\\s*${NUMBER}\\s+${NUMBER}\\s*\\)$`, 'i');

export function parseWktPolygon(text?: string | null): MapPath[] {
  const rings = POLYGON.exec(text?.trim() ?? '')?.[1].match(/\([^()]*\)/g) ?? [];
  return rings
    .map((ring) =>
      withoutClosing(
        ring
          .slice(1, -1)
          .split(',')
          .map((vertex) => vertex.trim().split(/\s+/))
          .filter((parts) => parts.length > 1)
          .map(([lng, lat]) => toPoint([Number(lat), Number(lng)]))
          .filter((point) => !!point),
      ),
    )
    .filter((path) => path.length);
}

export function parseWktPoint(text: unknown): google.maps.LatLngLiteral | undefined {
  const [, lng, lat] = (typeof text === 'string' && POINT.exec(text.trim())) || [];
  return lng === undefined ? undefined : { lat: Number(lat), lng: Number(lng) };
}

export function toWktPolygon(polygon: AnyPolygon): string | undefined {
  const paths = pathsOf(polygon).filter((path) => path.length);
  if (!paths.length) return undefined;
  const vertex = (point: MapPoint) => `${point.lng()} ${point.lat()}`;
  const rings = paths.map(
    (path) => `(${[...path, ...(path.length > 1 ? [path[0]] : [])].map(vertex).join()})`,
  );
  return `POLYGON(${rings.join()})`;
}

export const toWktPoint = ({ lat, lng }: google.maps.LatLngLiteral): string => `POINT(${lng} ${lat})`;

// Geometry on the plane, x being the longitude

type Edge = readonly [MapPoint, MapPoint];

const cross = (p: MapPoint, q: MapPoint, r: MapPoint) =>
  (q.lng() - p.lng()) * (r.lat() - p.lat()) - (q.lat() - p.lat()) * (r.lng() - p.lng());

const within = (value: number, a: number, b: number) =>
  value >= Math.min(a, b) - NEAR && value <= Math.max(a, b) + NEAR;

const liesIn = ([p, q]: Edge, r: MapPoint) =>
  within(r.lng(), p.lng(), q.lng()) && within(r.lat(), p.lat(), q.lat());

const isOn = (edge: Edge, point: MapPoint) =>
  Math.abs(cross(edge[0], edge[1], point)) <= NEAR && liesIn(edge, point);

/** Touching is meeting too. */
function meet(one: Edge, other: Edge): boolean {
  const [d1, d2] = other.map((point) => cross(one[0], one[1], point));
  const [d3, d4] = one.map((point) => cross(other[0], other[1], point));
  const apart = (a: number, b: number) => (a > NEAR && b < -NEAR) || (a < -NEAR && b > NEAR);
  const touches = (d: number, edge: Edge, point: MapPoint) => Math.abs(d) <= NEAR && liesIn(edge, point);
  return (
    (apart(d1, d2) && apart(d3, d4)) ||
    touches(d1, one, other[0]) ||
    touches(d2, one, other[1]) ||
    touches(d3, other, one[0]) ||
    touches(d4, other, one[1])
  );
}

const edgesOf = (path: MapPath): Edge[] =>
  path.length < 2 ? [] : path.map((point, index) => [point, path[(index + 1) % path.length]]);

function meetsItself(path: MapPath): boolean {
  const edges = edgesOf(path);
  const last = edges.length - 1;
  // Neighbours share a vertex, as the last edge and the first do.
  return edges.some((edge, index) =>
    edges.slice(index + 2).some((other, skipped) => {
      const isClosing = index === 0 && skipped + 2 === last;
      return !isClosing && meet(edge, other);
    }),
  );
}

const pathsMeet = (one: MapPath, other: MapPath) => {
  const edges = edgesOf(other);
  return edgesOf(one).some((edge) => edges.some((another) => meet(edge, another)));
};

/** The boundary counts as inside. */
export function isInsidePath(point: MapPoint, path: MapPath): boolean {
  let inside = false;
  for (const [index, to] of path.entries()) {
    const from = path[(index || path.length) - 1];
    if (isOn([from, to], point)) return true;
    if (to.lat() > point.lat() === from.lat() > point.lat()) continue;
    const crossing =
      from.lng() + ((point.lat() - from.lat()) * (to.lng() - from.lng())) / (to.lat() - from.lat());
    if (crossing >= point.lng() - NEAR) inside = !inside;
  }
  return inside;
}

/** The first thing that is wrong with a shape. */
export function validatePolygon(polygon: AnyPolygon | string): PolygonValidation {
  const paths = typeof polygon === 'string' ? pathsOf(parseWktPolygon(polygon)) : pathsOf(polygon);
  const fault = (reason: PolygonFault, where: object = {}) => ({ valid: false, reason, ...where });
  if (!paths.length) return fault('emptyPolygon');
  for (const [pathIndex, path] of paths.entries()) {
    if (path.length < 3) return fault('pathRequiresThreeVertices', { pathIndex });
    const pointIndex = edgesOf(path).findIndex(([from, to]) => coincide(from, to));
    if (pointIndex >= 0) return fault('duplicatedConsecutiveVertex', { pathIndex, pointIndex });
    if (meetsItself(path)) return fault('selfIntersection', { pathIndex });
  }
  for (const [i, path] of paths.entries()) {
    const j = paths.findIndex((other, index) => index > i && pathsMeet(path, other));
    if (j >= 0) return fault('pathIntersection', { pathIndexes: [i, j] });
  }
  const [outer, ...holes] = paths;
  const outside = holes.findIndex(([first]) => !isInsidePath(first, outer));
  if (outside >= 0) return fault('innerPathOutsideOuterPath', { pathIndex: outside + 1 });
  return { valid: true, paths };
}

/** Around the outer path; holes never widen it. */
export function polygonBounds(polygon: AnyPolygon): google.maps.LatLngBounds | undefined {
  const [outer] = pathsOf(polygon).filter((path) => path.length);
  return outer?.reduce((bounds, point) => bounds.extend(point), new google.maps.LatLngBounds());
}
