/*
 * Converts loosely shaped routes in two directions: toDirectionsRoute builds positions of the maps
 * library for drawing, toPlainRoute builds literals and text. Both descend from route to legs to
 * steps, and convert the children first, because a missing end of a leg is taken from its steps
 * and a missing end of a step from its path. Both take length and duration from ownTotals. Reading
 * and writing encoded lines needs the geometry part of the maps library to be loaded: without it
 * decode gives an empty line, while encode throws for a path that has points.
 */
import { timeOf } from '@core/util/timestamp';
import { momentOf } from '@core/util/wall-clock';
import {
  type AnyBounds,
  type AnyPosition,
  type BoundsLiteral,
  type LatLngLiteral,
  type ReadPosition,
  toBoundsLiteral,
  toGoogleBounds,
  toGoogleLatLng,
  toLatLngLiteral,
} from './lat-lng';

/**
 * A route comes from the maps library, from its web service through the back-end, or as the summary kept on a trip.
 * Here each is turned into what draws, what can be kept, or its length and duration.
 */

type Encoded = string | { points?: string } | null;

/**
 * The value is in metres for a distance and in seconds for a duration; routeTotals counts on that.
 */
interface TextValue {
  text?: string;
  value?: number;
}
interface AnyTime {
  text?: string;
  time_zone?: string;
  /**
   * A falsy value counts as no time: the converters test it before they format it.
   */
  value?: Date | string | number | null;
}

interface AnyStep {
  distance?: TextValue;
  duration?: TextValue;
  instructions?: string;
  html_instructions?: string;
  maneuver?: string;
  path?: AnyPosition[];
  polyline?: { points?: string };
  start_location?: AnyPosition;
  end_location?: AnyPosition;
  travel_mode?: string;
}

export interface AnyLeg {
  distance?: TextValue;
  duration?: TextValue;
  duration_in_traffic?: TextValue;
  start_address?: string;
  end_address?: string;
  start_location?: AnyPosition;
  end_location?: AnyPosition;
  steps?: AnyStep[];
  via_waypoints?: AnyPosition[];
  arrival_time?: AnyTime;
  departure_time?: AnyTime;
}

/** Any of the shapes that a route has. */
export interface AnyRoute {
  /**
   * The two shapes are told apart by the key "southwest" in boundsIn, so a box with that key must
   * have "northeast" too.
   */
  bounds?: AnyBounds | { northeast: LatLngLiteral; southwest: LatLngLiteral };
  copyrights?: string;
  fare?: unknown;
  legs?: AnyLeg[];
  overview_path?: AnyPosition[];
  /**
   * Either the encoded text itself or an object around it; decodeRoutePath reads both.
   */
  overview_polyline?: Encoded;
  /** An encoded line, where a route has nothing else to draw. */
  path?: string;
  summary?: string;
  warnings?: string[];
  waypoint_order?: number[];
  start_location?: AnyPosition;
  end_location?: AnyPosition;
  /** Kilometres. */
  distance?: number;
  /** Seconds. */
  duration?: number;
}

/** What is kept of a route on its trip. */
export interface StoredRoute {
  bounds?: Partial<BoundsLiteral>;
  overview_polyline?: Encoded;
  summary?: string;
  distance?: number;
  duration?: number;
}

interface PlainTime {
  text?: string;
  time_zone?: string;
  /**
   * Written as YYYY-MM-DD HH:mm:ss, without an offset, or empty where the time had no value.
   */
  value: string;
}

export interface PlainStep {
  distance?: TextValue;
  duration?: TextValue;
  instructions?: string;
  maneuver: string;
  path: ReadPosition[];
  polyline: { points: string };
  start_location: ReadPosition;
  end_location: ReadPosition;
  travel_mode: string;
}

export interface PlainLeg {
  distance?: TextValue;
  /** With the traffic, where it is known. */
  duration?: TextValue;
  duration_in_traffic?: TextValue;
  start_address?: string;
  end_address?: string;
  start_location: ReadPosition;
  end_location: ReadPosition;
  steps: PlainStep[];
  via_waypoints: ReadPosition[];
  arrival_time?: PlainTime;
  departure_time?: PlainTime;
}

/** A route without objects of the maps library: it can be compared, stored and sent. */
export interface PlainRoute {
  bounds: Partial<BoundsLiteral>;
  copyrights?: string;
  fare?: unknown;
  summary?: string;
  legs: PlainLeg[];
  overview_path: ReadPosition[];
  overview_polyline: Encoded;
  warnings: string[];
  waypoint_order: number[];
  start_location: ReadPosition;
  end_location: ReadPosition;
  distance?: number;
  duration?: number;
}

interface RouteTotals {
  distance?: number;
  duration?: number;
}

export const DRIVING = 'DRIVING';

/** Kilometres and seconds, without the traffic. */
export function routeTotals(route: AnyRoute): RouteTotals | undefined {
  // Legs go before the route's own fields. Two legs of 1500 m and 2500 m, lasting 120 s and 180 s,
  // give 4 kilometres and 300 seconds. A leg without a value adds 0.
  const { legs } = route;
  if (legs?.length) {
    const sum = (field: 'distance' | 'duration') =>
      legs.reduce((total, leg) => total + (leg[field]?.value ?? 0), 0);
    return { distance: sum('distance') / 1000, duration: sum('duration') };
  }
  // This asks whether the key is there, not whether it has a value: a route with duration set to
  // undefined still gives an object. Only without legs and without the key is the answer
  // undefined.
  return 'duration' in route ? { distance: route.distance, duration: route.duration } : undefined;
}

/**
 * The route's own numbers count only when both are there and neither is 0; otherwise both are
 * worked out again, so that they never come from different sources. With a distance of 12, a
 * duration of 0 and one leg of 12300 m and 700 s, the result is 12.3 and 700. Both keys exist in
 * every result, since spreading undefined adds nothing over the two defaults.
 */
export const ownTotals = (route: AnyRoute): RouteTotals =>
  route.distance && route.duration
    ? { distance: route.distance, duration: route.duration }
    : { distance: undefined, duration: undefined, ...routeTotals(route) };

/** The line of an encoded text; none where it can't be read. */
export function decode(points?: string | null): google.maps.LatLng[] {
  // The try also covers a maps library that isn't loaded, as the lookup of its geometry part
  // throws here too. Callers can't tell an unreadable line from an empty one.
  try {
    return points ? google.maps.geometry.encoding.decodePath(points) : [];
  } catch {
    return [];
  }
}

/**
 * One fixed shape for dates, numbers and texts. Fractions of a second are lost.
 */
const writtenTime = (time: string | number | Date) => momentOf(time).format('YYYY-MM-DD HH:mm:ss');
const encode = (path: google.maps.LatLng[]) =>
  path.length ? google.maps.geometry.encoding.encodePath(path) : '';

const isPosition = (position?: google.maps.LatLng): position is google.maps.LatLng => !!position;
/**
 * Positions that give no library object are dropped, so the result can be shorter than the path
 * that came in.
 */
const toLibraryPath = (path?: AnyPosition[]) => (path ?? []).map(toGoogleLatLng).filter(isPosition);

export function decodeRoutePath({ overview_path, overview_polyline }: AnyRoute): google.maps.LatLng[] {
  // An empty overview_path is still a path: it gives an empty line, and the encoded one isn't
  // looked at.
  if (overview_path) return toLibraryPath(overview_path);
  return decode(typeof overview_polyline === 'string' ? overview_polyline : overview_polyline?.points);
}

/** Its ends: its own, else those of its legs, else those of its line. */
export const endsOf = (route: AnyRoute, legs: AnyLeg[], path: AnyPosition[]) => ({
  start: route.start_location ?? legs[0]?.start_location ?? path[0],
  end: route.end_location ?? legs.at(-1)?.end_location ?? path.at(-1),
});

/**
 * Southwest 41, 2 and northeast 42, 3 become south 41, west 2, north 42, east 3. Other bounds,
 * missing ones included, pass through as they are.
 */
const boundsIn = ({ bounds }: AnyRoute): AnyBounds =>
  bounds && 'southwest' in bounds
    ? {
        south: bounds.southwest.lat,
        west: bounds.southwest.lng,
        north: bounds.northeast.lat,
        east: bounds.northeast.lng,
      }
    : bounds;

// For drawing

export function toDirectionsRoute(route: AnyRoute) {
  // Whoever keeps the record finds the line where every other route has it.
  if (route.path && !route.overview_polyline) route.overview_polyline = route.path;
  // Has to follow the assignment above, which changes the caller's object: decodeRoutePath doesn't
  // know the field "path", and would give an empty line for a route that has nothing else.
  const overview_path = decodeRoutePath(route);
  // The converted legs are handed to endsOf, not the given ones, so that ends which a leg only got
  // from its steps count for the route as well.
  const legs = (route.legs ?? []).map(toDirectionsLeg);
  const { start, end } = endsOf(route, legs, overview_path);
  // The defaults replace undefined only; a null would go through.
  const { copyrights, fare, overview_polyline, summary, warnings = [], waypoint_order = [] } = route;
  return {
    bounds: toGoogleBounds(boundsIn(route)),
    copyrights,
    fare,
    overview_polyline,
    summary,
    warnings,
    waypoint_order,
    legs,
    overview_path,
    start_location: toGoogleLatLng(start),
    end_location: toGoogleLatLng(end),
    ...ownTotals(route),
  };
}

export function toDirectionsLeg(leg: AnyLeg) {
  const steps = (leg.steps ?? []).map(toDirectionsStep);
  const { distance, duration, duration_in_traffic, start_address, end_address } = leg;
  // The value goes through the written form first, so whatever type came in, the date is read from
  // the same kind of text and has whole seconds.
  const time = ({ text, time_zone, value }: AnyTime) => ({
    text,
    time_zone,
    value: value ? new Date(timeOf(writtenTime(value))) : undefined,
  });
  // The duration stays the one without traffic here, and the traffic is an extra key that is
  // absent when unknown. toPlainLeg does this differently.
  return {
    distance,
    duration,
    start_address,
    end_address,
    steps,
    start_location: toGoogleLatLng(leg.start_location ?? steps[0]?.start_location),
    end_location: toGoogleLatLng(leg.end_location ?? steps.at(-1)?.end_location),
    traffic_speed_entry: [] as unknown[],
    via_waypoints: toLibraryPath(leg.via_waypoints),
    ...(duration_in_traffic && { duration_in_traffic }),
    ...(leg.arrival_time && { arrival_time: time(leg.arrival_time) }),
    ...(leg.departure_time && { departure_time: time(leg.departure_time) }),
  };
}

export function toDirectionsStep(step: AnyStep) {
  // A path that is given wins, even an empty one; the polyline is decoded only where there is
  // none.
  const path = step.path ? toLibraryPath(step.path) : decode(step.polyline?.points);
  const { distance, duration, instructions, maneuver, travel_mode } = step;
  return {
    distance,
    duration,
    instructions,
    maneuver,
    path,
    travel_mode: travel_mode ?? DRIVING,
    polyline: { points: step.polyline?.points ?? '' },
    start_location: toGoogleLatLng(step.start_location ?? path[0]),
    end_location: toGoogleLatLng(step.end_location ?? path.at(-1)),
  };
}

// For keeping

export function toPlainRoute(route: AnyRoute): PlainRoute {
  // Decoded once, for three uses: the kept path, an encoded line where the route brings none, and
  // the ends where no leg has them.
  const path = decodeRoutePath(route);
  const legs = (route.legs ?? []).map(toPlainLeg);
  const { copyrights, fare, summary, warnings = [], waypoint_order = [] } = route;
  // The totals are worked out from the given route, not from the plain legs, whose duration may
  // include the traffic. With 700 s and 900 s in traffic, and no totals on the route, the leg
  // keeps 900 and the route 700.
  return {
    bounds: toBoundsLiteral(boundsIn(route)),
    copyrights,
    fare,
    summary,
    legs,
    warnings,
    waypoint_order,
    overview_path: path.map(toLatLngLiteral),
    overview_polyline: route.overview_polyline ?? encode(path),
    start_location: toLatLngLiteral(legs[0]?.start_location ?? path[0]),
    end_location: toLatLngLiteral(legs.at(-1)?.end_location ?? path.at(-1)),
    ...ownTotals(route),
  };
}

export function toPlainLeg(leg: AnyLeg): PlainLeg {
  // Converted before the leg's own fields, as the first and last step stand in for missing ends.
  const steps = (leg.steps ?? []).map(toPlainStep);
  const { distance, duration, duration_in_traffic, start_address, end_address } = leg;
  // Unlike the time for drawing, this stays text, so that it survives being stored and compared.
  const time = ({ text, time_zone, value }: AnyTime): PlainTime => ({
    text,
    time_zone,
    value: value ? writtenTime(value) : '',
  });
  // The duration is overwritten by the one in traffic, which is also kept under its own key.
  // Summing the legs of a plain route therefore includes the traffic.
  return {
    distance,
    start_address,
    end_address,
    steps,
    duration: duration_in_traffic ?? duration,
    start_location: toLatLngLiteral(leg.start_location ?? steps[0]?.start_location),
    end_location: toLatLngLiteral(leg.end_location ?? steps.at(-1)?.end_location),
    via_waypoints: (leg.via_waypoints ?? []).map(toLatLngLiteral),
    ...(duration_in_traffic && { duration_in_traffic }),
    ...(leg.arrival_time && { arrival_time: time(leg.arrival_time) }),
    ...(leg.departure_time && { departure_time: time(leg.departure_time) }),
  };
}

export function toPlainStep(step: AnyStep): PlainStep {
  const { distance, duration, maneuver, travel_mode } = step;
  // Only a given path is used; a step that has just a polyline keeps its encoded points and gets
  // an empty path, and then no ends from it.
  const path = (step.path ?? []).map(toLatLngLiteral);
  // The web service's html_instructions fill in for missing instructions. A step without encoded
  // points has its path encoded, which gives an empty text when there is no path either.
  return {
    distance,
    duration,
    path,
    instructions: step.instructions ?? step.html_instructions,
    maneuver: maneuver ?? '',
    polyline: { points: step.polyline?.points ?? encode(toLibraryPath(step.path)) },
    start_location: toLatLngLiteral(step.start_location ?? path[0]),
    end_location: toLatLngLiteral(step.end_location ?? path.at(-1)),
    travel_mode: travel_mode ?? DRIVING,
  };
}

/**
 * Picks the five fields by name because a whole route also fits the parameter type: its legs and
 * paths would otherwise be stored along with the summary.
 */
export const summarizeRoute = ({
  bounds,
  overview_polyline,
  summary,
  distance,
  duration,
}: StoredRoute): StoredRoute => ({ bounds, overview_polyline, summary, distance, duration });
