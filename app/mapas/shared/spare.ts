/*
 * Works out a box around positions, and rebuilds a route from its encoded lines. The rebuilding
 * decodes each step first, takes the ends of a leg from its steps, and falls back on those for the
 * ends of the route.
 */
import { type AnyPosition, type BoundsLiteral, boxAround, isRead, toLatLngLiteral } from './lat-lng';
import {
  type AnyLeg,
  type AnyRoute,
  decode,
  decodeRoutePath,
  DRIVING,
  endsOf,
  ownTotals,
} from './route-converters';

// Nothing uses these at present.

/** The smallest box that holds all positions. */
export function boundsOf(...positions: AnyPosition[]): BoundsLiteral | undefined {
  // Positions that can't be read are left out instead of spoiling the box.
  const read = positions.map(toLatLngLiteral).filter(isRead);
  // Each position becomes a box without extent, the form in which boxAround takes them.
  const boxes = read.map(({ lat, lng }) => ({ north: lat, south: lat, east: lng, west: lng }));
  return boxes.length ? boxAround(boxes) : undefined;
}

/** A route that was kept, or one of the web service, as whole as it can be made again. */
export function apiRouteToPlainRoute(route: AnyRoute) {
  const legs = (route.legs ?? []).map(apiLeg);
  const { overview_polyline, path } = route;
  // Only the encoded line is passed on, so an overview_path on the given route isn't used.
  const overview = decodeRoutePath({ overview_polyline: overview_polyline ?? path });
  const { start, end } = endsOf(route, legs, overview);
  return {
    bounds: route.bounds,
    summary: route.summary,
    legs,
    overview_path: overview.map(toLatLngLiteral),
    overview_polyline: overview_polyline ?? path,
    start_location: toLatLngLiteral(start),
    end_location: toLatLngLiteral(end),
    ...ownTotals(route),
    copyrights: undefined,
    fare: undefined,
    warnings: [] as string[],
    waypoint_order: [] as number[],
  };
}

function apiLeg(leg: AnyLeg) {
  const { distance, duration, duration_in_traffic, start_address, end_address } = leg;
  const steps = (leg.steps ?? []).map((step) => {
    // The polyline is the only source: the step's own path and ends aren't read, and without
    // points both ends are undefined.
    const path = decode(step.polyline?.points);
    const { distance, duration, instructions, maneuver, polyline, travel_mode = DRIVING } = step;
    const [start_location, end_location] = [path[0], path.at(-1)];
    return {
      distance,
      duration,
      instructions,
      maneuver,
      polyline,
      travel_mode,
      path,
      start_location,
      end_location,
    };
  });
  // The leg's own ends aren't read either; they are the start of its first step and the end of its
  // last.
  return {
    distance,
    duration,
    start_address,
    end_address,
    steps,
    ...(duration_in_traffic && { duration_in_traffic }),
    start_location: toLatLngLiteral(steps[0]?.start_location),
    end_location: toLatLngLiteral(steps.at(-1)?.end_location),
    arrival_time: undefined,
    departure_time: undefined,
    via_waypoints: undefined,
  };
}
