/*
 * Gives trips their distance, time and drawn line. driveBetween makes a quick estimate from two
 * positions, while layRoute asks theTown for a way through its streets the first time a route
 * without data is read. That outcome is kept beside the row in memory, so nothing is written to
 * the store.
 */
import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { distance as metresBetween, type Position, toPoint, toPosition } from '../town/geometry.ts';
import { encodePolyline } from '../town/polyline.ts';
import { theTown } from '../town/town.ts';

export const positionOf = (place: Row | Values | null | undefined): Position | null =>
  place?.['lat'] == null ? null : { lat: Number(place['lat']), lng: Number(place['lng']) };

export interface Drive {
  /** Kilometres. */
  distance: number;
  /** Seconds. */
  duration: number;
}

/** About how far and how long: more than the crow flies, and slower in town. */
export function driveBetween(from: Position, to: Position): Drive {
  const kilometres = (metresBetween(toPoint(from), toPoint(to)) * 1.3) / 1000;
  // The straight line is stretched by 1.3 first: 10 km apart makes 13 km of road, and 120 + 6 ×
  // 130 + 7 × 55 = 1285 seconds.
  const duration = Math.round(120 + Math.min(kilometres, 6) * 130 + Math.max(0, kilometres - 6) * 55);
  return { distance: Math.round(kilometres * 10) / 10, duration };
}

/**
 * Keyed by the row object, not its idreg, so an entry lasts no longer than its row.
 */
const laid = new WeakMap<Row, Values>();

/** The streets of a sample trip, laid when somebody looks at them; a booked trip brings its own. */
export function layRoute(route: Row, store: Store): Values {
  if (route['data']) return route;
  const known = laid.get(route);
  if (known) return known;
  const [trip] = store.table('servicios').by('idRoute', route.idreg);
  const place = (end: string) => positionOf(store.table('ubicaciones').get(trip?.[`${end}IdUbicacion`]));
  const [from, to] = [place('recogida'), place('destino')];
  const way = from && to && theTown().route(from, to);
  // Without a trip, coordinates for both ends or a way between them, the bare route is kept as the
  // answer, so the search isn't repeated.
  const drawn = way ? storedRoute(way.line.map(toPosition), way.metres / 1000, way.seconds) : route;
  laid.set(route, drawn);
  return drawn;
}

/** What a trip keeps of its route. */
function storedRoute(line: readonly Position[], kilometres: number, seconds: number): Values {
  const [lats, lngs] = [line.map(({ lat }) => lat), line.map(({ lng }) => lng)];
  const bounds = {
    north: Math.max(...lats),
    south: Math.min(...lats),
    east: Math.max(...lngs),
    west: Math.min(...lngs),
  };
  const [distance, duration] = [Math.round(kilometres * 10) / 10, Math.round(seconds)];
  const data = { bounds, overview_polyline: encodePolyline(line), summary: '', distance, duration };
  return { data: JSON.stringify(data), distance, duration };
}
