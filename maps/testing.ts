import { geometry } from './geometry';
import { event, MVCArray, MVCObject } from './mvc';
import { LatLng, LatLngBounds, Point, Size } from './values';

/** The library's values without its map, for specs of whatever reckons with them. */
export function provideMapValues(): void {
  const maps = { LatLng, LatLngBounds, Point, Size, MVCArray, MVCObject, event, geometry };
  Object.assign(globalThis, { google: { maps } });
}
