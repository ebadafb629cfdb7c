/*
 * Gathers the classes and constants into one object, puts it on the global scope as `google.maps`,
 * and then calls the function that the script's own address names. The object has to be in place
 * before that call, since the page starts using it there.
 */
import { DirectionsRenderer, DirectionsService } from './directions';
import { geometry } from './geometry';
import { InfoWindow } from './info-window';
import { MapsMap } from './map';
import { Marker } from './marker';
import { event, MVCArray, MVCObject } from './mvc';
import { Polygon, Polyline } from './shapes';
import { LatLng, LatLngBounds, Point, Size } from './values';

/**
 * Takes the place of the maps library where there is no key for it, and in every test: the part of its interface
 * that the console uses, drawn by an open map library.
 */
const same = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as Record<Name, Name>;

/**
 * Checked against the real type without being widened to it; the constants are cast because plain
 * values are not members of an enum.
 */
const maps = {
  DirectionsRenderer,
  DirectionsService,
  InfoWindow,
  Map: MapsMap,
  Marker,
  Polygon,
  Polyline,
  LatLng,
  LatLngBounds,
  Point,
  Size,
  MVCArray,
  MVCObject,
  event,
  geometry,
  DirectionsStatus: same(
    ...(['INVALID_REQUEST', 'MAX_WAYPOINTS_EXCEEDED', 'NOT_FOUND', 'OK', 'OVER_QUERY_LIMIT'] as const),
    ...(['REQUEST_DENIED', 'UNKNOWN_ERROR', 'ZERO_RESULTS'] as const),
  ) as unknown as typeof google.maps.DirectionsStatus,
  MapTypeId: {
    HYBRID: 'hybrid',
    ROADMAP: 'roadmap',
    SATELLITE: 'satellite',
    TERRAIN: 'terrain',
  } as unknown as typeof google.maps.MapTypeId,
  SymbolPath: {
    CIRCLE: 0,
    FORWARD_CLOSED_ARROW: 1,
    FORWARD_OPEN_ARROW: 2,
    BACKWARD_CLOSED_ARROW: 3,
    BACKWARD_OPEN_ARROW: 4,
  } as unknown as typeof google.maps.SymbolPath,
  TrafficModel: {
    BEST_GUESS: 'bestguess',
    OPTIMISTIC: 'optimistic',
    PESSIMISTIC: 'pessimistic',
  } as unknown as typeof google.maps.TrafficModel,
  TravelMode: same('BICYCLING', 'DRIVING', 'TRANSIT', 'WALKING') as unknown as typeof google.maps.TravelMode,
  UnitSystem: { METRIC: 1, IMPERIAL: 0 } as unknown as typeof google.maps.UnitSystem,
} satisfies typeof google.maps;

// Takes the place of a `google` that is already there as a whole; nothing is merged into it.
Object.assign(globalThis, { google: { maps } });

/**
 * Only set while a classic script runs, so it is read here and not in the timer below.
 */
const { searchParams } = new URL((document.currentScript as HTMLScriptElement).src);
/**
 * With `?callback=start` the global `start` is called. It is looked up when the timer fires, so
 * the page may define it after this script; a missing one is passed over.
 */
const callback = searchParams.get('callback');
// After the script, as the library does.
if (callback) setTimeout(() => (globalThis as unknown as Record<string, () => void>)[callback]?.());
