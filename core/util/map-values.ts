/** A value of the maps library; the members used here are those of its places and sizes. */
export interface MapValue {
  equals(other: unknown): boolean;
}
interface LatLng extends MapValue {
  lat(): number;
  lng(): number;
}
interface LatLngBounds extends MapValue {
  getSouthWest(): LatLng;
  getNorthEast(): LatLng;
}
interface Point extends MapValue {
  x: number;
  y: number;
}
interface Size extends MapValue {
  width: number;
  height: number;
}

type Constructor<T = object> = new (...args: unknown[]) => T;

/** The constructor arguments that make an equal value. */
const ARGUMENTS = {
  LatLng: (value: LatLng) => [value.lat(), value.lng()],
  LatLngBounds: (value: LatLngBounds) => [value.getSouthWest(), value.getNorthEast()],
  Point: (value: Point) => [value.x, value.y],
  Size: (value: Size) => [value.width, value.height],
};
const VALUES = Object.keys(ARGUMENTS) as (keyof typeof ARGUMENTS)[];

/** Living things of the map, which are never copied. */
const SHARED = ['Map', 'MapTypeRegistry', 'TrafficLayer', 'TransitLayer', 'BicyclingLayer'];

/** The library's type with this name, once the library has been loaded. */
function mapType(name: string): Constructor | undefined {
  const { google } = globalThis as { google?: { maps?: Record<string, unknown> } };
  const type = google?.maps?.[name];
  return typeof type === 'function' ? (type as Constructor) : undefined;
}

function typeOf<Name extends string>(value: unknown, names: readonly Name[]): Name | undefined {
  return names.find((name) => {
    const type = mapType(name);
    return type && value instanceof type;
  });
}

/** "LatLng", "LatLngBounds", "Point" or "Size" for a value of these types. */
export const mapValueType = (value: unknown) => typeOf(value, VALUES);

/** The same for every type of the library that forms and records may hold. */
export const mapObjectType = (value: unknown) => mapValueType(value) ?? typeOf(value, SHARED);

export function copyMapValue<T>(value: T): T {
  const name = mapValueType(value);
  if (!name) return value;
  const args = (ARGUMENTS[name] as (value: T) => unknown[])(value);
  return new (mapType(name) as Constructor<T & object>)(...args);
}
