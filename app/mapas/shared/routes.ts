/*
 * Prepares requests for directions and picks from the answers. Defaults from the settings are
 * merged under a request, which directionsBody can write for the web service. That service's
 * answer is converted in place to library positions; bestRoutes then makes plain routes of an
 * answer and keeps the best, together with those that equal it in length and duration.
 */
import { MINUTE_MS } from '@core/util/timestamp';
import { deepMerge } from '@core/util/deep';
import type { DirectionsOutcome, RouteSettings } from '../maps.model';
import { latLngToString, toGoogleBounds, toGoogleLatLng, toLatLngLiteral } from './lat-lng';
import { deepMergeOptions } from './marker-handle';
import { type AnyRoute, decode, type PlainRoute, toPlainRoute } from './route-converters';

/** What is asked of a route service, and which of its answers is taken. */

type Request = google.maps.DirectionsRequest;
type End = Request['origin'];

export interface DirectionsAnswer {
  status: string;
  request?: Partial<Request>;
  routes?: AnyRoute[];
}

/** A longer way than this is not worth the time that it saves. Kilometres. */
const MOST_DETOUR = 1;

export function defaultDirectionsRequest(
  settings: RouteSettings | undefined,
  now: Date,
): Partial<Request> | undefined {
  if (!settings) return undefined;
  const { avoidFerries, avoidHighways, avoidTolls, region, travelMode, unitSystem, trafficModel } = settings;
  const { provideRouteAlternatives: alternatives, useDepartureTime } = settings;
  // Alternatives and departure get a key only when the settings ask for them; an explicit false
  // for the alternatives is kept as false.
  return {
    avoidFerries,
    avoidHighways,
    avoidTolls,
    region,
    travelMode,
    unitSystem,
    origin: undefined,
    destination: undefined,
    optimizeWaypoints: false,
    ...(alternatives !== undefined && { provideRouteAlternatives: !!alternatives }),
    ...(useDepartureTime && { drivingOptions: { departureTime: now, trafficModel } }),
  };
}

/** The request over what the platform asks for in general. */
export const mergeRequest = (defaults: Partial<Request> | undefined, request: Partial<Request>): Request =>
  deepMerge(defaults ?? {}, request, deepMergeOptions()) as Request;

/**
 * A later time is returned as the same object. Anything else, the present moment included, becomes
 * a new date one minute after now.
 */
export const ensureFutureDepartureTime = (time: Date, now = new Date()): Date =>
  time > now ? time : new Date(now.getTime() + MINUTE_MS);

/** The web service's way to write a request. */
export function directionsBody(request: Request, language: string): Record<string, string | number> {
  const { avoidFerries, avoidHighways, avoidTolls, drivingOptions, waypoints = [] } = request;
  // The order of these keys is the order in the text: with ferries and tolls avoided it reads
  // "ferries|tolls".
  const avoid = { ferries: avoidFerries, highways: avoidHighways, tolls: avoidTolls };
  const { trafficModel, departureTime } = drivingOptions ?? {};
  // Units are compared with undefined because 0 is a valid value that a plain truth test would
  // drop. The departure goes from milliseconds to whole seconds, rounded down.
  return {
    origin: endText(request.origin),
    destination: endText(request.destination),
    region: request.region ?? '',
    language,
    avoid: Object.entries(avoid)
      .flatMap(([name, on]) => (on ? [name] : []))
      .join('|'),
    mode: (request.travelMode ?? 'DRIVING').toLowerCase(),
    waypoints: waypoints
      .map(({ location, stopover }) => (stopover ? '' : 'via:') + endText(location))
      .join('|'),
    ...(request.unitSystem !== undefined && { units: request.unitSystem }),
    ...(request.provideRouteAlternatives && { alternatives: 'true' }),
    ...(trafficModel && { traffic_model: trafficModel.toLowerCase() }),
    ...(departureTime && { departure_time: Math.floor(departureTime.getTime() / 1000) }),
  };
}

/**
 * Tries text, place id, query and coordinates in that order, so an id wins over a position in the
 * same object. An end that is missing gives an empty text.
 */
function endText(end: End | undefined): string {
  if (!end || typeof end === 'string') return end ?? '';
  if ('placeId' in end && end.placeId) return `place_id:${end.placeId}`;
  return ('query' in end && end.query) || latLngToString(end) || '';
}

/** Makes a web service's answer, in place, what the maps library would have answered. */
export function convertDirectionsApiResponseToDirectionsServiceResponse(answer: DirectionsAnswer): void {
  const { status, routes } = answer;
  // A failed or empty answer is left untouched.
  if (status !== 'OK' || !routes?.length) return;
  answer.request = { ...answer.request, travelMode: 'DRIVING' as google.maps.TravelMode };
  // All of them: any may turn out to be the best.
  for (const route of routes) {
    const { bounds, overview_polyline } = route;
    if (bounds && 'southwest' in bounds) {
      const { southwest, northeast } = bounds;
      const edges = {
        south: southwest.lat,
        west: southwest.lng,
        north: northeast.lat,
        east: northeast.lng,
      };
      route.bounds = toGoogleBounds(edges);
    }
    // Replaces any path that was there. The optional access is needed because null is an "object"
    // to typeof as well.
    route.overview_path = decode(
      typeof overview_polyline === 'object' ? overview_polyline?.points : overview_polyline,
    );
    for (const leg of route.legs ?? []) {
      for (const step of leg.steps ?? []) {
        // A step without a readable polyline gets an empty path, so what draws it finds an array
        // in any case.
        step.path = decode(step.polyline?.points);
        placeEnds(step);
      }
      placeEnds(leg);
    }
  }
}

/**
 * Writes to the step or leg that it is given.
 */
function placeEnds(part: Pick<AnyRoute, 'start_location' | 'end_location'>) {
  part.start_location = toGoogleLatLng(part.start_location);
  part.end_location = toGoogleLatLng(part.end_location);
}

/** The best routes of an answer; false when it brings none. */
export function bestRoutes(
  { status, result }: { status: string; result: DirectionsAnswer | google.maps.DirectionsResult | null },
  useTraffic?: boolean,
): DirectionsOutcome | false {
  if (status !== 'OK' || !result?.routes?.length) return false;
  // Comes before the choice, since toPlainRoute fills in the kilometres and seconds that are
  // compared; routes of the maps library have them only on their legs.
  const plain = result.routes.map((route) => toPlainRoute(route));
  const best = findTheBestRoute(plain, useTraffic);
  // Routes that tie with the best in both numbers stay, in their order. The traffic plays no part
  // in this comparison.
  const routes = plain.filter(
    ({ distance, duration }) => distance === best.distance && duration === best.duration,
  );
  // A shallow copy: the result that came in keeps its own routes.
  return { status, routes, result: { ...result, routes } as DirectionsOutcome['result'] };
}

/** The fastest, unless another one is more than a kilometre shorter. */
export function findTheBestRoute<Route extends Pick<PlainRoute, 'distance' | 'duration' | 'legs'>>(
  routes: readonly Route[],
  useTraffic = false,
): Route {
  // Falls back on the duration without traffic, and a route without either ranks last.
  const time = ({ legs, duration }: Route) =>
    (useTraffic ? legs?.[0]?.duration_in_traffic?.value : undefined) ?? duration ?? Infinity;
  const length = ({ distance }: Route) => distance ?? Infinity;
  // On a tie the earlier route stays. There is no starting value, so an empty list throws;
  // bestRoutes rules that out beforehand.
  const least = (measure: (route: Route) => number) =>
    routes.reduce((best, route) => (measure(route) < measure(best) ? route : best));
  const [fastest, shortest] = [least(time), least(length)];
  // Fastest 12.5 and shortest 11 differ by 1.5, so the shortest wins; with 12.5 and 12 the fastest
  // does. Exactly 1 still goes to the fastest. Where no length is known, the difference is NaN and
  // the fastest stays.
  return length(fastest) - length(shortest) > MOST_DETOUR ? shortest : fastest;
}

/** A place that is no text as the browser's service wants it. */
export const endForBrowser = (end: End): End =>
  typeof end === 'string' ? end : (toLatLngLiteral(end) as google.maps.LatLngLiteral);
