import type { GeoPosition } from '@core/plugins/geolocation.plugin';

/** Positions and boxes come in many shapes; these read all of them. What can't be read gives nothing, never an error. */

export type LatLngLiteral = google.maps.LatLngLiteral;
export type BoundsLiteral = google.maps.LatLngBoundsLiteral;

/** "lat,lng", a literal, a position of the maps library, or a record whose `location` is one of the last two. */
export type AnyPosition =
  | string
  | { lat?: unknown; lng?: unknown }
  | google.maps.LatLng
  | { location?: google.maps.LatLng | LatLngLiteral | null }
  | null
  | undefined;

export type AnyBounds = google.maps.LatLngBounds | Partial<BoundsLiteral> | null | undefined;

/** A position without values for whatever could not be read. */
export interface ReadPosition {
  lat?: number;
  lng?: number;
}

/** Metres: farther off than this, it is another street. */
const KNOWN_TO_M = 100;

/** Where a device is; nothing where that is known only roughly, as it mostly is at a desk. */
export function addressable(fix: GeoPosition | null | undefined): LatLngLiteral | undefined {
  const { latitude: lat, longitude: lng, accuracy = 0 } = fix?.coords ?? {};
  return lat === undefined || lng === undefined || accuracy > KNOWN_TO_M ? undefined : { lat, lng };
}

const UNREAD: ReadPosition = { lat: undefined, lng: undefined };

export function toLatLngLiteral(position: AnyPosition): ReadPosition {
  if (!position) return { ...UNREAD };
  if (typeof position === 'string') {
    const [lat, lng] = position.split(',').map((text) => (text.trim() ? Number(text) : NaN));
    return { lat: finite(lat), lng: finite(lng) };
  }
  if ('lat' in position && typeof position.lat === 'function') {
    const { lat, lng } = position as google.maps.LatLng;
    return { lat: lat.call(position), lng: lng.call(position) };
  }
  if ('lat' in position) return { lat: finite(position.lat), lng: finite(position.lng) };
  return 'location' in position ? toLatLngLiteral(position.location) : { ...UNREAD };
}

/** Numbers, and the texts that the back-end sends for them. */
function finite(value: unknown): number | undefined {
  if (value === null || value === undefined || value === '') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

export function latLngToString(position: AnyPosition): string | undefined {
  if (typeof position === 'string') return position || undefined;
  const { lat, lng } = toLatLngLiteral(position);
  return lat === undefined || lng === undefined ? undefined : `${lat},${lng}`;
}

export function toGoogleLatLng(position: AnyPosition): google.maps.LatLng | undefined {
  const { lat, lng } = toLatLngLiteral(position);
  return lat === undefined || lng === undefined ? undefined : new google.maps.LatLng(lat, lng);
}

const isLibraryBounds = (bounds: object): bounds is google.maps.LatLngBounds => 'getSouthWest' in bounds;

export function toGoogleBounds(bounds: AnyBounds): google.maps.LatLngBounds | undefined {
  if (!bounds || isLibraryBounds(bounds)) return bounds ?? undefined;
  const { south, west, north, east } = toBoundsLiteral(bounds);
  if (south === undefined) return undefined;
  return new google.maps.LatLngBounds({ lat: south, lng: west! }, { lat: north!, lng: east! });
}

/** All four edges, or none of them. */
export function toBoundsLiteral(bounds: AnyBounds): Partial<BoundsLiteral> {
  const none = { south: undefined, west: undefined, north: undefined, east: undefined };
  if (!bounds) return none;
  if (isLibraryBounds(bounds)) {
    const [sw, ne] = [bounds.getSouthWest(), bounds.getNorthEast()];
    return { south: sw.lat(), west: sw.lng(), north: ne.lat(), east: ne.lng() };
  }
  const [south, west, north, east] = [bounds.south, bounds.west, bounds.north, bounds.east].map(finite);
  const isWhole = [south, west, north, east].every((edge) => edge !== undefined);
  return isWhole ? { south, west, north, east } : none;
}

export const isRead = (position: ReadPosition): position is LatLngLiteral =>
  position.lat !== undefined && position.lng !== undefined;

const EARTH_RADIUS = 6_371_000;
const METRES_PER_DEGREE = 60 * 1.1515 * 1609.344;

export const deg2rad = (degrees: number): number => (degrees * Math.PI) / 180;
export const rad2deg = (radians: number): number => (radians * 180) / Math.PI;

/** A box that reaches so many metres to every side of a point. */
export function boundsAroundPosition({ lat, lng }: LatLngLiteral, metres: number): BoundsLiteral {
  const dLat = rad2deg(metres / EARTH_RADIUS);
  const dLng = dLat / Math.cos(deg2rad(lat));
  return { north: lat + dLat, south: lat - dLat, east: lng + dLng, west: lng - dLng };
}

/** Whole metres as the crow flies. */
export function distance(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const [from, to, turn] = [deg2rad(lat1), deg2rad(lat2), deg2rad(lng1 - lng2)];
  const cosine = Math.sin(from) * Math.sin(to) + Math.cos(from) * Math.cos(to) * Math.cos(turn);
  return Math.round(rad2deg(Math.acos(Math.min(1, cosine))) * METRES_PER_DEGREE);
}

/** The least box that holds all of them. */
export function boxAround(boxes: readonly BoundsLiteral[]): BoundsLiteral {
  const most = (edge: keyof BoundsLiteral) => Math.max(...boxes.map((box) => box[edge]));
  const least = (edge: keyof BoundsLiteral) => Math.min(...boxes.map((box) => box[edge]));
  return { north: most('north'), south: least('south'), east: most('east'), west: least('west') };
}
