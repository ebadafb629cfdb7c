/*
 * Asks for routes and draws them on a map. `directionsService` chooses by the settings between the
 * library in the browser and the back-end; both ways set the host's loading flag, and both end in
 * `processDirectionsResponse`, which picks the best routes and draws them when the context has a
 * renderer. That renderer usually comes from `createRouteRenderer`, and the caller keeps it.
 * `renderRoute` stands apart: it draws a route that is already known, without a request.
 */
import { inject } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import { ApiService } from '@core/api/api.service';
import type { AlertErrorOptions } from '@core/base/abstract-base-class';
import { SessionScope } from '@core/base/session-scope';
import { LocalizeService } from '@core/localization/localize.service';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { catchError, type Observable, throwIfEmpty } from 'rxjs';
import type { DirectionsOutcome } from './maps.model';
import { toGoogleBounds } from './shared/lat-lng';
import type { MapView } from './shared/map-view';
import type { MapMarkerHandle } from './shared/marker-handle';
import { type AnyRoute, decodeRoutePath, toDirectionsRoute } from './shared/route-converters';
import {
  bestRoutes,
  convertDirectionsApiResponseToDirectionsServiceResponse,
  defaultDirectionsRequest,
  type DirectionsAnswer,
  directionsBody,
  endForBrowser,
  ensureFutureDepartureTime,
  mergeRequest,
} from './shared/routes';
import { MapLooksService } from './map-looks.service';

interface DirectionsContext {
  /** The screen that asks; its `loading` is set meanwhile. */
  host?: object;
  /**
   * Without one the routes are only returned, not drawn.
   */
  renderer?: google.maps.DirectionsRenderer;
  /**
   * Read only to attach the renderer, so it has no effect on its own.
   */
  map?: MapView;
  /** Whether it is needed isn't known yet: a failure is the caller's alone. */
  isAhead?: boolean;
}

const DEFAULT_LANGUAGE = 'ca';
/**
 * Picked by the mode of the application, not by that of the map toolbar.
 */
const ROUTE_COLOR = { light: '#2458b8', dark: '#7fb0ff' };

/** Routes: asked for the way the platform's settings say, and drawn. */
export abstract class MapRoutesService extends MapLooksService {
  protected readonly api = inject(ApiService);
  private readonly localize = inject(LocalizeService);

  /** Asks for a route the way the platform's settings say. False when there is none. */
  async directionsService(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    const { drivingOptions } = request;
    if (drivingOptions?.departureTime) {
      // The library refuses a departure in the past. The request is copied, so the caller's own
      // keeps its time.
      const departureTime = ensureFutureDepartureTime(drivingOptions.departureTime);
      request = { ...request, drivingOptions: { ...drivingOptions, departureTime } };
    }
    // Any other kind goes to the browser's library, also while the settings haven't arrived.
    return this.mapsSettings?.routes?.request?.kind === 'googleApi'
      ? this.requestDirectionsApi(request, context)
      : this.requestDirectionsService(request, context);
  }

  /**
   * Needs the maps library to be loaded, since it uses `google.maps` directly.
   */
  async requestDirectionsService(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    return this.whileLoading(context, async () => {
      const asked = this.sanitizeDirectionsRequest(request);
      // A refusal resolves too, with its status, and is left for `bestRoutes` to judge.
      const answer = new Promise<Parameters<typeof bestRoutes>[0]>((resolve) => {
        const answered = new google.maps.DirectionsService().route(asked, (result, status) =>
          resolve({ result, status }),
        );
        // A refusal has been told to the callback too.
        answered?.catch(() => undefined);
      });
      const response = await this.injector.get(SessionScope).hear(answer);
      // The completed request is passed on, so the renderer gets what was really asked.
      return this.processDirectionsResponse(asked, response, context.renderer, context.map);
    });
  }

  async requestDirectionsApi(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    return this.whileLoading(context, async () => {
      // A request that fails rejects here and reaches the caller, after `whileLoading` has cleared
      // the flag.
      const result = await firstValue(this.directions(request, context.isAhead));
      if (result === NO_VALUE) return false;
      // Changes the answer in place; its return value isn't used, so it has to run before the
      // answer is processed.
      convertDirectionsApiResponseToDirectionsServiceResponse(result);
      const response = { result, status: result.status };
      return this.processDirectionsResponse(request, response, context.renderer, context.map);
    });
  }

  private async whileLoading<T>({ host }: DirectionsContext, work: () => Promise<T>): Promise<T> {
    // Inside the zone, so that the screen is drawn again also when the call came from outside it.
    const show = (loading: boolean) =>
      this.zone.run(() => {
        // A host without a `loading` property is left as it is.
        if (host && 'loading' in host) host.loading = loading;
      });
    show(true);
    try {
      return await work();
    } finally {
      // Also after a failure; otherwise the screen would stay loading.
      show(false);
    }
  }

  sanitizeDirectionsRequest(request: google.maps.DirectionsRequest): google.maps.DirectionsRequest {
    const merged = mergeRequest(this.defaultDirectionsRequest(), request);
    // Only when neither the settings nor the request name a way to travel.
    merged.travelMode ??= google.maps.TravelMode.DRIVING;
    return {
      ...merged,
      origin: endForBrowser(merged.origin),
      destination: endForBrowser(merged.destination),
    };
  }

  defaultDirectionsRequest(): Partial<google.maps.DirectionsRequest> | undefined {
    // Worked out for each request, because it depends on the present time.
    return defaultDirectionsRequest(this.mapsSettings?.routes?.request, new Date());
  }

  /** The best routes of an answer, drawn when there is a renderer; false when none is left. */
  processDirectionsResponse(
    request: google.maps.DirectionsRequest,
    response: Parameters<typeof bestRoutes>[0],
    renderer?: google.maps.DirectionsRenderer,
    map?: MapView,
  ): DirectionsOutcome | false {
    // False goes back before anything is drawn, so a renderer keeps the routes it had.
    const outcome = bestRoutes(response, this.mapsSettings?.routes?.request?.useTrafficDuration);
    if (!outcome || !renderer) return outcome;
    if (map?.googleMap) renderer.setMap(map.googleMap);
    // The renderer expects a request beside the routes. Where the answer brings its own, that
    // one's fields win.
    renderer.setDirections({
      request: { ...request, ...response.result?.request },
      routes: outcome.routes.map((route) => toDirectionsRoute(route)),
    } as google.maps.DirectionsResult);
    return outcome;
  }

  /** Draws the routes that `directionsService` finds; the ends have markers of the screen's own. */
  createRouteRenderer({ googleMap }: MapView): google.maps.DirectionsRenderer {
    // A view without a map yet gives a renderer without one; `processDirectionsResponse` attaches
    // it when the context names the map.
    return new google.maps.DirectionsRenderer({
      map: googleMap,
      suppressMarkers: true,
      polylineOptions: this.lineOptions(),
    });
  }

  /** Draws a route that is known, puts the markers at its ends, and shows all of it. The line is the caller's. */
  renderRoute(
    map: MapView,
    start: MapMarkerHandle,
    end: MapMarkerHandle,
    route: AnyRoute,
    options: google.maps.PolylineOptions = {},
  ): google.maps.Polyline {
    // A `path` of the route's own goes before its other fields, and is wrapped in the shape that
    // the decoder reads.
    const path = decodeRoutePath(route.path ? { overview_polyline: route.path } : route);
    // The places are set before the markers are shown. An empty path leaves both undefined.
    start.location.current = path[0];
    end.location.current = path.at(-1);
    start.show();
    end.show();
    // `map` and `path` come last, so options can change the look of the line but not where it
    // runs.
    const line = new google.maps.Polyline({ ...this.lineOptions(), ...options, map: map.googleMap, path });
    const bounds = toGoogleBounds(toDirectionsRoute({ ...route }).bounds);
    // Without bounds the view stays where it was.
    if (bounds) map.googleMap?.fitBounds(bounds);
    return line;
  }

  defaultRenderRouteOptions(): google.maps.PolylineOptions | undefined {
    return this.mapsSettings?.routes?.render;
  }

  /**
   * The settings are spread last: a `strokeWeight` of 4 there replaces the 6, while the colour
   * still follows the theme.
   */
  lineOptions(): google.maps.PolylineOptions {
    return {
      strokeColor: ROUTE_COLOR[this.theme.mode],
      strokeWeight: 6,
      clickable: false,
      ...this.defaultRenderRouteOptions(),
    };
  }

  /**
   * Both branches post to `maps.directions`. Ahead of time it is posted directly, so a failure
   * shows no alert; otherwise `ask` tells it.
   */
  directions(request: google.maps.DirectionsRequest, isAhead = false): Observable<DirectionsAnswer> {
    const merged = mergeRequest(this.defaultDirectionsRequest(), request);
    const body = directionsBody(merged, this.localize.language?.isoCode ?? DEFAULT_LANGUAGE);
    return isAhead ? this.api.post('maps.directions', body) : this.ask('directions', body);
  }

  /** A failure is told here, and is the caller's once it has been read. */
  protected ask<Answer>(name: string, body: object): Observable<Answer> {
    // `throwIfEmpty` stands before `catchError`, so an answer without a value is told like any
    // other failure.
    return this.api.post<Answer>(`maps.${name}`, body).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      catchError((error: unknown) => this.alertError({ error, message: 'maps.genericError' })),
    );
  }

  /**
   * With an error passed in, the type promises no value, which lets `ask` keep the type of its
   * answer.
   */
  override alertError(options: AlertErrorOptions & { error: unknown; emitError?: true }): Observable<never>;
  override alertError(options?: AlertErrorOptions): Observable<undefined>;
  override alertError(options: AlertErrorOptions = {}): Observable<undefined> {
    // The general message comes first, so one that the caller passes replaces it.
    return super.alertError({ message: 'maps.genericError', ...options });
  }
}
