import { inject, Injectable } from '@angular/core';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { ApiService } from '@core/api/api.service';
import { BlobService } from '@core/api/blob.service';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass, type AlertErrorOptions } from '@core/base/abstract-base-class';
import { openPage } from '@core/base/open-page';
import { SessionScope } from '@core/base/session-scope';
import { AppConfig } from '@core/config/app-config';
import { LocalizeService } from '@core/localization/localize.service';
import type { ThemeMode } from '@core/themes/theme-records';
import { ThemeService } from '@core/themes/theme.service';
import { deepClone } from '@core/util/deep';
import { firstValue, NO_VALUE } from '@core/util/streams';
import { catchError, first, map, type Observable, of, throwIfEmpty } from 'rxjs';
import { NoAnswerError } from '@core/api/api-error';
import type { Direccion, GeocodeAnswer, MapClickAnswer, Prediction } from './direccion.model';
import { MapToolbarService } from './map-toolbar.service';
import { MapsLibrary } from './maps-library';
import type { DirectionsOutcome, MapsSettings, PickMapOptions, RouteMapData } from './maps.model';
import { type AnyPosition, toBoundsLiteral, toGoogleBounds, toLatLngLiteral } from './shared/lat-lng';
import { darkMapStyles } from './shared/map-styles';
import type { MapView } from './shared/map-view';
import { deepMergeOptions, type MapMarkerHandle } from './shared/marker-handle';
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

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

export interface DirectionsContext {
  /** The screen that asks; its `loading` is set meanwhile. */
  host?: object;
  renderer?: google.maps.DirectionsRenderer;
  map?: MapView;
}

interface ForClient {
  /** The client on whose behalf the search is made. */
  idCliente?: number | null;
}

export interface GeocodeAddressOptions extends ForClient {
  /** Keep the searched text with the address. */
  preserveDireccion?: boolean;
}

const FIRST_ZOOM = 9;
const DEFAULT_LANGUAGE = 'ca';
const ROUTE_COLOR = { light: '#2458b8', dark: '#7fb0ff' };

/** The way to everything about maps: their looks, routes, addresses, and the screens that show them. */
@Injectable({ providedIn: 'root' })
export class MapsService extends AbstractBaseClass {
  private readonly api = inject(ApiService);
  private readonly library = inject(MapsLibrary);
  private readonly toolbar = inject(MapToolbarService);
  private readonly theme = inject(ThemeService);
  private readonly user = inject(UserService);
  private readonly flotas = inject(FlotasService);
  private readonly localize = inject(LocalizeService);

  mapsSettings?: MapsSettings;
  /** What the next routed map screen is to show; that screen takes it. */
  init?: PickMapOptions;

  /** Style rules that screens add to their own map. */
  private readonly additionalStyles = new WeakMap<google.maps.Map, google.maps.MapTypeStyle[]>();

  constructor() {
    super();
    void inject(BlobService)
      .get<MapsSettings>('mapsSettings')
      .then((settings) => settings.subscribe((value) => (this.mapsSettings = value)));
  }

  /** Whether the maps library is there; it is asked for when it isn't. */
  googleApiReady(): Promise<boolean> {
    return this.library.load();
  }

  get effectiveMapThemeMode(): ThemeMode {
    return this.toolbar.effectiveMapThemeMode;
  }

  // How a map looks

  /** Gives a new map its options, its styles and the place where it begins. */
  initializeMap(
    map: MapView,
    location?: Position | null,
    themeMode?: ThemeMode,
    additionalStyles?: google.maps.MapTypeStyle[],
  ): void {
    const { googleMap } = map;
    if (!googleMap) return;
    googleMap.setOptions(deepClone(this.mapsSettings?.options ?? {}, deepMergeOptions()));
    this.storeAdditionalMapStyles(map, additionalStyles);
    const center = location ?? this.resolveUserFleetMapCenter();
    const somewhere = this.mapsSettings?.defaultLocation ?? AppConfig.google.maps.defaultLocation;
    this.updateMapOptions(map, { location: center ?? somewhere }, themeMode);
    if (!center && this.user.isCallCenter) this.centerOnceFleetsAreLoaded(googleMap);
    this.solveIssueAvoidOverlayGreyDivOnClick(map);
    googleMap.addListener('click', () => this.solveIssueAvoidInfoWindowOnMapClick(map));
  }

  /** Unless somebody has moved the map in the meantime. */
  private centerOnceFleetsAreLoaded(googleMap: google.maps.Map): void {
    let moved = false;
    const drag = googleMap.addListener('dragstart', () => (moved = true));
    this.flotas.flotasLoadedSubject.pipe(first()).subscribe(() => {
      drag.remove();
      const center = this.resolveUserFleetMapCenter();
      if (center && !moved) googleMap.setCenter(center);
    });
  }

  resolveUserFleetMapCenter(): google.maps.LatLng | undefined {
    const { user, flotas } = this;
    if (user.isCliente) return undefined;
    const flota = user.isCallCenter
      ? (flotas.flotaPredeterminada ?? flotas.allFlotas[0])
      : user.user?.proveedor?.empresa?.flota;
    const bounds = parseMapBounds(flota?.mapBounds as string | undefined);
    return toGoogleBounds(toBoundsLiteral(bounds))?.getCenter();
  }

  setAdditionalMapStyles(map: MapView, styles: google.maps.MapTypeStyle[], themeMode?: ThemeMode): void {
    if (!map.googleMap) return;
    this.storeAdditionalMapStyles(map, styles);
    this.updateMapOptions(map, {}, themeMode);
  }

  storeAdditionalMapStyles({ googleMap }: MapView, styles?: google.maps.MapTypeStyle[]): void {
    if (!googleMap) return;
    if (styles?.length) this.additionalStyles.set(googleMap, styles);
    else this.additionalStyles.delete(googleMap);
  }

  updateMapOptions(
    map: MapView | undefined,
    { location, ...options }: google.maps.MapOptions & { location?: Position | null } = {},
    themeMode?: ThemeMode,
  ): void {
    const { googleMap } = map ?? {};
    if (!googleMap) return;
    const type = options.mapTypeId ?? googleMap.getMapTypeId();
    googleMap.setOptions({
      disableDefaultUI: true,
      styles: this.stylesFor(googleMap, type, themeMode),
      zoom: googleMap.getZoom() ?? FIRST_ZOOM,
      ...(location && { center: location }),
      ...options,
    });
  }

  defaultMapStyles({ googleMap }: MapView, themeMode?: ThemeMode): google.maps.MapTypeStyle[] {
    return this.stylesFor(googleMap, googleMap?.getMapTypeId(), themeMode);
  }

  private stylesFor(
    googleMap: google.maps.Map | undefined,
    type: string | undefined,
    mode: ThemeMode = this.theme.mode,
  ): google.maps.MapTypeStyle[] {
    // Pictures from above have no night.
    const isDark = mode === 'dark' && (type ?? 'roadmap') === 'roadmap';
    return [
      ...deepClone(this.mapsSettings?.options?.styles ?? []),
      ...(isDark ? darkMapStyles : []),
      ...((googleMap && this.additionalStyles.get(googleMap)) ?? []),
    ];
  }

  // Routes

  /** Asks for a route the way the platform's settings say. False when there is none. */
  async directionsService(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    const { drivingOptions } = request;
    if (drivingOptions?.departureTime) {
      const departureTime = ensureFutureDepartureTime(drivingOptions.departureTime);
      request = { ...request, drivingOptions: { ...drivingOptions, departureTime } };
    }
    return this.mapsSettings?.routes?.request?.kind === 'googleApi'
      ? this.requestDirectionsApi(request, context)
      : this.requestDirectionsService(request, context);
  }

  async requestDirectionsService(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    return this.whileLoading(context, async () => {
      const asked = this.sanitizeDirectionsRequest(request);
      const answer = new Promise<Parameters<typeof bestRoutes>[0]>((resolve) => {
        const answered = new google.maps.DirectionsService().route(asked, (result, status) =>
          resolve({ result, status }),
        );
        // A refusal has been told to the callback too.
        answered?.catch(() => undefined);
      });
      const response = await this.injector.get(SessionScope).hear(answer);
      return this.processDirectionsResponse(asked, response, context.renderer, context.map);
    });
  }

  async requestDirectionsApi(
    request: google.maps.DirectionsRequest,
    context: DirectionsContext = {},
  ): Promise<DirectionsOutcome | false> {
    return this.whileLoading(context, async () => {
      const result = await firstValue(this.directions(request));
      if (result === NO_VALUE) return false;
      convertDirectionsApiResponseToDirectionsServiceResponse(result);
      const response = { result, status: result.status };
      return this.processDirectionsResponse(request, response, context.renderer, context.map);
    });
  }

  private async whileLoading<T>({ host }: DirectionsContext, work: () => Promise<T>): Promise<T> {
    const show = (loading: boolean) =>
      this.zone.run(() => {
        if (host && 'loading' in host) host.loading = loading;
      });
    show(true);
    try {
      return await work();
    } finally {
      show(false);
    }
  }

  sanitizeDirectionsRequest(request: google.maps.DirectionsRequest): google.maps.DirectionsRequest {
    const merged = mergeRequest(this.defaultDirectionsRequest(), request);
    merged.travelMode ??= google.maps.TravelMode.DRIVING;
    return {
      ...merged,
      origin: endForBrowser(merged.origin),
      destination: endForBrowser(merged.destination),
    };
  }

  defaultDirectionsRequest(): Partial<google.maps.DirectionsRequest> | undefined {
    return defaultDirectionsRequest(this.mapsSettings?.routes?.request, new Date());
  }

  /** The best routes of an answer, drawn when there is a renderer; false when none is left. */
  processDirectionsResponse(
    request: google.maps.DirectionsRequest,
    response: Parameters<typeof bestRoutes>[0],
    renderer?: google.maps.DirectionsRenderer,
    map?: MapView,
  ): DirectionsOutcome | false {
    const outcome = bestRoutes(response, this.mapsSettings?.routes?.request?.useTrafficDuration);
    if (!outcome || !renderer) return outcome;
    if (map?.googleMap) renderer.setMap(map.googleMap);
    renderer.setDirections({
      request: { ...request, ...response.result?.request },
      routes: outcome.routes.map((route) => toDirectionsRoute(route)),
    } as google.maps.DirectionsResult);
    return outcome;
  }

  /** Draws the routes that `directionsService` finds; the ends have markers of the screen's own. */
  createRouteRenderer({ googleMap }: MapView): google.maps.DirectionsRenderer {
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
    const path = decodeRoutePath(route.path ? { overview_polyline: route.path } : route);
    start.location.current = path[0];
    end.location.current = path.at(-1);
    start.show();
    end.show();
    const line = new google.maps.Polyline({ ...this.lineOptions(), ...options, map: map.googleMap, path });
    const bounds = toGoogleBounds(toDirectionsRoute({ ...route }).bounds);
    if (bounds) map.googleMap?.fitBounds(bounds);
    return line;
  }

  defaultRenderRouteOptions(): google.maps.PolylineOptions | undefined {
    return this.mapsSettings?.routes?.render;
  }

  lineOptions(): google.maps.PolylineOptions {
    return {
      strokeColor: ROUTE_COLOR[this.theme.mode],
      strokeWeight: 6,
      clickable: false,
      ...this.defaultRenderRouteOptions(),
    };
  }

  // Screens

  /** Lets the user choose an address on the map; false when the map closes without one, however it closes. */
  async pick(options: PickMapOptions = {}): Promise<Direccion | false> {
    const { present = 'modal' } = options;
    const asked: PickMapOptions = {
      readOnly: false,
      hideDescripcion: false,
      hideDireccion: false,
      ...options,
      present,
    };
    if (present === 'page') this.init = asked;
    const answer = await openPage<Direccion>(this, 'pick-map', {
      present,
      inputs: { initializeDireccion: asked },
      cssClass: 'map-modal',
    });
    return answer ?? false;
  }

  /** Shows a route; true when it has been closed. */
  async showRecorrido(data: RouteMapData): Promise<true> {
    if (!data) throw new Error(this.translate.instant('maps.service.faltaArgumentoRuta'));
    await openPage(this, 'route-map', {
      present: 'modal',
      inputs: { initializeRoute: data },
      cssClass: 'map-modal',
    });
    return true;
  }

  // Addresses

  geocodeAddress(
    query: string | { place_id: string },
    { idCliente, preserveDireccion }: GeocodeAddressOptions = {},
  ): Observable<GeocodeAnswer> {
    const body = typeof query === 'string' ? { query } : { place_id: query.place_id };
    return this.ask<GeocodeAnswer>('geocodeAddress', { ...body, ...forClient(idCliente) }).pipe(
      map((answer) => {
        if (preserveDireccion && answer.address && typeof query === 'string')
          answer.address.autocomplete = query;
        return answer;
      }),
    );
  }

  geocodeCoordinates(position: AnyPosition, { idCliente }: ForClient = {}): Observable<MapClickAnswer> {
    return this.ask('geocodeCoordinates', {
      location: toLatLngLiteral(position),
      ...forClient(idCliente),
    });
  }

  geocodePlace(placeId: string, { idCliente }: ForClient = {}): Observable<MapClickAnswer> {
    return this.ask('geocodePlace', { placeId, ...forClient(idCliente) });
  }

  /** What was clicked: a place that is drawn on the map, or the point. */
  geocodeMapClick(
    { placeId, latLng }: { placeId?: string | null; latLng?: AnyPosition },
    options: ForClient = {},
  ): Observable<MapClickAnswer> {
    return placeId ? this.geocodePlace(placeId, options) : this.geocodeCoordinates(latLng, options);
  }

  autocomplete(text?: string | null): Observable<Prediction[]> {
    if (!text) return of([]);
    return this.ask<Prediction[] | null>('autocomplete', { input: text }).pipe(
      map((predictions) => predictions ?? []),
    );
  }

  /** Nothing when the back-end has no answer. */
  distanceMatrix(origins: unknown, destinations: unknown): Observable<unknown> {
    return this.api.post('maps.distanceMatrix', { origins, destinations }).pipe(
      map((matrix) => matrix || null),
      catchError(() => of(null)),
    );
  }

  directions(request: google.maps.DirectionsRequest): Observable<DirectionsAnswer> {
    const merged = mergeRequest(this.defaultDirectionsRequest(), request);
    return this.ask(
      'directions',
      directionsBody(merged, this.localize.language?.isoCode ?? DEFAULT_LANGUAGE),
    );
  }

  /** A failure is told here, and is the caller's once it has been read. */
  private ask<Answer>(name: string, body: object): Observable<Answer> {
    return this.api.post<Answer>(`maps.${name}`, body).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      catchError((error: unknown) => this.alertError({ error, message: 'maps.genericError' })),
    );
  }

  override alertError(options: AlertErrorOptions & { error: unknown; emitError?: true }): Observable<never>;
  override alertError(options?: AlertErrorOptions): Observable<undefined>;
  override alertError(options: AlertErrorOptions = {}): Observable<undefined> {
    return super.alertError({ message: 'maps.genericError', ...options });
  }

  // What the maps library leaves lying on a map

  /** A grey sheet over the whole map, some time after it was drawn. */
  solveIssueAvoidOverlayGreyDivOnClick({ googleMap }: MapView, attempts = 15): void {
    const page = googleMap?.getDiv();
    if (!page) return;
    const look = (left: number) => {
      const sheet = greySheetIn(page);
      sheet?.style.setProperty('background-color', 'transparent', 'important');
      sheet?.style.setProperty('border', 'none', 'important');
      if (!sheet && left > 1 && page.isConnected) setTimeout(look, 300, left - 1);
    };
    this.zone.runOutsideAngular(() => setTimeout(look, 300, attempts));
  }

  /** The window of a place that was clicked. */
  solveIssueAvoidInfoWindowOnMapClick({ googleMap }: MapView): void {
    for (const opened of googleMap?.getDiv().querySelectorAll('.gm-style-iw[role=dialog]') ?? []) {
      opened.parentElement!.style.display = 'none';
    }
  }
}

const forClient = (idCliente?: number | null) => (idCliente ? { idCliente } : {});

function greySheetIn(element: Element): HTMLElement | undefined {
  const children = [...element.children] as HTMLElement[];
  const isSheet = ({ localName, style }: HTMLElement) =>
    localName === 'div' &&
    style.position === 'absolute' &&
    Number(style.zIndex) > 1000 &&
    style.pointerEvents === 'none';
  for (const found of [children.find(isSheet), ...children.map(greySheetIn)]) if (found) return found;
  return undefined;
}
