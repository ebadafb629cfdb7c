/**
 * Shapes in the types of the maps library, which come in many: its own polygon, its lists, lists of points. Whoever
 * writes a point as a pair of numbers means the latitude first. What a shape is, `rings.ts` says.
 */
import {
  findFault,
  type Point,
  type Rings,
  readPoint,
  readRings,
  type RingsFault,
  withoutClosing,
  writeRings,
} from './rings';

type MapPoint = google.maps.LatLng;
/** Closed without repeating its first point. */
export type MapPath = MapPoint[];

type AnyPoint = google.maps.LatLng | google.maps.LatLngLiteral | readonly [number, number];
type AnyPath = readonly AnyPoint[] | google.maps.MVCArray<google.maps.LatLng>;
type AnyPolygon =
  | google.maps.Polygon
  | google.maps.MVCArray<google.maps.MVCArray<google.maps.LatLng>>
  | readonly AnyPath[]
  | AnyPath
  | null
  | undefined;

export interface PolygonValidation extends Partial<RingsFault> {
  valid: boolean;
  /** What to draw; only when it is valid. */
  paths?: MapPath[];
}

function toPoint(value: unknown): Point | undefined {
  let lat: unknown;
  let lng: unknown;
  if (Array.isArray(value)) [lat, lng] = value;
  else if (value && typeof value === 'object' && 'lat' in value && 'lng' in value) {
    const point = value as google.maps.LatLng;
    [lat, lng] = typeof point.lat === 'function' ? [point.lat(), point.lng()] : [point.lat, point.lng];
  }
  return Number.isFinite(lat) && Number.isFinite(lng)
    ? { lat: lat as number, lng: lng as number }
    : undefined;
}

const listOf = (value: unknown): readonly unknown[] =>
  Array.isArray(value) ? value : ((value as { getArray?(): unknown[] } | null)?.getArray?.() ?? []);

const toRing = (path: unknown): Point[] =>
  withoutClosing(
    listOf(path)
      .map(toPoint)
      .filter((point) => !!point),
  );

function ringsOf(polygon: AnyPolygon): Point[][] {
  const isShape = !!polygon && 'getPaths' in polygon;
  const list = listOf(isShape ? polygon.getPaths() : polygon);
  if (!list.length || !list[0]) return [];
  return toPoint(list[0]) ? [toRing(list)] : list.map(toRing);
}

export const toPaths = (rings: Rings): MapPath[] =>
  rings.map((ring) => ring.map((point) => new google.maps.LatLng(point)));

export const parseWktPolygon = (text?: string | null): MapPath[] => toPaths(readRings(text));
export const parseWktPoint: (text: unknown) => google.maps.LatLngLiteral | undefined = readPoint;
export const toWktPolygon = (polygon: AnyPolygon): string | undefined => writeRings(ringsOf(polygon));

/** The first thing that is wrong with a shape. */
export function validatePolygon(polygon: AnyPolygon | string): PolygonValidation {
  const rings = ringsOf(typeof polygon === 'string' ? readRings(polygon) : polygon);
  const fault = findFault(rings);
  return fault ? { valid: false, ...fault } : { valid: true, paths: toPaths(rings) };
}

/** Around the outer path; holes never widen it. */
export function polygonBounds(polygon: AnyPolygon): google.maps.LatLngBounds | undefined {
  const [outer] = ringsOf(polygon).filter((path) => path.length);
  return outer?.reduce((bounds, point) => bounds.extend(point), new google.maps.LatLngBounds());
}
