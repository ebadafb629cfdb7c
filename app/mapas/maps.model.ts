import type { LatLngLiteral } from './shared/lat-lng';
import type { AnyRoute, PlainRoute, StoredRoute } from './shared/route-converters';
import type { Direccion } from './direccion.model';

/** How the platform asks for routes. */
export interface RouteSettings {
  /** "googleService", also when missing: by the maps library in the browser; "googleApi": through the back-end. */
  kind?: 'googleService' | 'googleApi';
  avoidFerries?: boolean;
  avoidHighways?: boolean;
  avoidTolls?: boolean;
  region?: string;
  travelMode?: google.maps.TravelMode;
  unitSystem?: google.maps.UnitSystem;
  trafficModel?: google.maps.TrafficModel;
  useDepartureTime?: boolean;
  provideRouteAlternatives?: boolean;
  /** The best route is the one with the shortest first leg in today's traffic. */
  useTrafficDuration?: boolean;
}

/** The server's settings of all maps. */
export interface MapsSettings {
  options?: google.maps.MapOptions;
  defaultLocation?: LatLngLiteral;
  /** Milliseconds. */
  searchDebounce?: number;
  routes?: { request?: RouteSettings; render?: google.maps.PolylineOptions };
  navigationApps?: { available?: string[] };
}

export interface PickMapOptions {
  /** Over the page in front, or in its place. */
  present?: 'modal' | 'page';
  current?: Direccion;
  /** A point to show. */
  marker?: LatLngLiteral;
  /** Already translated. */
  title?: string;
  readOnly?: boolean;
  hideDescripcion?: boolean;
  hideDireccion?: boolean;
}

/** What the route map is given. */
export interface RouteMapData {
  /** A kept route, a request for one, or the JSON text of either. */
  recorrido: StoredRoute | AnyRoute | google.maps.DirectionsRequest | string;
  conductor?: { lat: number | string; lng: number | string } | null;
  /** Already translated. */
  title?: string;
}

export interface DirectionsOutcome {
  status: string;
  /** The best route and those that equal it. */
  routes: PlainRoute[];
  result?: Omit<google.maps.DirectionsResult, 'routes'> & { routes: AnyRoute[] };
}
