/*
 * Gives the directions part of the Google Maps interface on top of a `directions` address beside
 * the script. The service turns a request into a query, fetches the JSON answer and has
 * `readRoute` rebuild it with coordinate objects and decoded paths. The renderer takes such a
 * result as its `directions` property and draws one route from it as a line with two markers. The
 * two classes meet only in that result, which the caller passes on.
 */
import { geometry } from './geometry';
import { Marker } from './marker';
import { withProperties } from './mvc';
import { Polyline } from './shapes';
import { LatLng, LatLngBounds, literal } from './values';

type Request = google.maps.DirectionsRequest;
type Result = google.maps.DirectionsResult;
type Status = google.maps.DirectionsStatus;
type End = Request['origin'];

/**
 * Read while the module loads, because `document.currentScript` is null once the script has run. A
 * script at /maps/api.js gives /maps/, so routes are asked for at /maps/directions.
 */
const base = new URL('.', (document.currentScript as HTMLScriptElement | null)?.src ?? document.baseURI);

/**
 * Strings must be dealt with first, since `in` throws on them. A place id wins over a query, and a
 * query over coordinates; { location: { lat: 1, lng: 2 } } becomes "1,2".
 */
function endText(end: End): string {
  if (typeof end === 'string') return end;
  if ('placeId' in end && end.placeId) return `place_id:${end.placeId}`;
  if ('query' in end && end.query) return end.query;
  const { lat, lng } = literal(('location' in end ? end.location : end) as google.maps.LatLng);
  return `${lat},${lng}`;
}

interface Spot {
  lat: number;
  lng: number;
}
/** A route as the web service writes it. */
interface WrittenRoute {
  bounds: { southwest: Spot; northeast: Spot };
  overview_polyline: { points: string };
  legs: (Omit<google.maps.DirectionsLeg, 'start_location' | 'end_location' | 'steps'> & {
    start_location: Spot;
    end_location: Spot;
    steps: {
      html_instructions: string;
      polyline: { points: string };
      start_location: Spot;
      end_location: Spot;
    }[];
  })[];
}

/**
 * Fields not named here pass through unchanged in `rest`. `overview_polyline` changes shape, from
 * an object with `points` to the bare string, and `overview_path` holds the same line decoded.
 */
function readRoute({ bounds, overview_polyline: { points }, legs, ...rest }: WrittenRoute) {
  const place = <Part extends { start_location: Spot; end_location: Spot }>(part: Part) => ({
    ...part,
    start_location: new LatLng(part.start_location),
    end_location: new LatLng(part.end_location),
  });
  return {
    ...rest,
    bounds: new LatLngBounds(bounds.southwest, bounds.northeast),
    overview_polyline: points,
    overview_path: geometry.encoding.decodePath(points),
    legs: legs.map((leg) => ({
      ...place(leg),
      via_waypoints: [],
      traffic_speed_entry: [],
      steps: leg.steps.map((step) => ({
        ...place(step),
        instructions: step.html_instructions,
        path: geometry.encoding.decodePath(step.polyline.points),
      })),
    })),
  } as unknown as google.maps.DirectionsRoute;
}

/** Routes over the streets of the ground, from whoever serves it. */
export class DirectionsService implements google.maps.DirectionsService {
  async route(request: Request, callback?: (result: Result | null, status: Status) => void): Promise<Result> {
    // Stays as it is when the fetch or the JSON parsing fails, so such failures also reach the
    // caller as a status.
    let status = 'UNKNOWN_ERROR';
    let result: Result | null = null;
    try {
      const address = new URL('directions', base);
      address.searchParams.set('origin', endText(request.origin));
      address.searchParams.set('destination', endText(request.destination));
      if (request.provideRouteAlternatives) address.searchParams.set('alternatives', 'true');
      const answer = (await (await fetch(address)).json()) as { status: string; routes: WrittenRoute[] };
      status = answer.status;
      result = { request, routes: (answer.routes ?? []).map(readRoute) };
    } catch (error) {
      console.warn('maps: no directions =>', error);
    }
    // The callback hears of failures too, and runs before the promise is rejected with the same
    // status in `code`.
    callback?.(result, status as Status);
    if (status !== 'OK') throw Object.assign(new Error(`Directions: ${status}`), { code: status });
    return result!;
  }
}

/** The line of a route, its ends, and a map that shows all of it. */
export class DirectionsRenderer extends withProperties<google.maps.DirectionsRenderer>('directions', 'map') {
  private readonly line = new Polyline({ strokeColor: '#2458b8', strokeWeight: 6, clickable: false });
  private readonly ends = [new Marker({ label: 'A' }), new Marker({ label: 'B' })];

  constructor(options?: google.maps.DirectionsRendererOptions | null) {
    super();
    // Options are set only after `super()` has returned, when `line` and `ends` exist; `changed`
    // needs both.
    this.setValues(options);
  }

  protected override changed(key: string): void {
    if (key === 'polylineOptions') this.line.setOptions(this.get(key) as google.maps.PolylineOptions);
    if (['directions', 'map', 'routeIndex', 'suppressMarkers'].includes(key)) this.draw(key);
  }

  private draw(key: string): void {
    const map = this.getMap();
    // Without directions, or with an index beyond the routes, `route` is undefined: the path is
    // emptied and line and markers leave the map.
    const route = this.getDirections()?.routes[Number(this.get('routeIndex') ?? 0)];
    const path = route?.overview_path ?? [];
    this.line.setPath(path);
    this.line.setMap((route && map) || null);
    const isMarked = !!route && !this.get('suppressMarkers');
    for (const [index, end] of this.ends.entries()) {
      // `at(-0)` is the first point and `at(-1)` the last, so A stands at the start and B at the
      // end.
      if (isMarked) end.setPosition(path.at(-index));
      end.setMap((isMarked && map) || null);
    }
    // Switching the markers on or off does not move the view. A change of `preserveViewport` draws
    // nothing by itself; it counts at the next draw.
    if (!route || !map || key === 'suppressMarkers' || this.get('preserveViewport')) return;
    map.fitBounds(new LatLngBounds(route.bounds));
  }
}
