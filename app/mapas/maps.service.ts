import { Injectable } from '@angular/core';
import { openPage } from '@core/base/open-page';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { catchError, firstValueFrom, map, type Observable, of } from 'rxjs';
import type { Direccion, GeocodeAnswer, MapClickAnswer, Prediction } from './direccion.model';
import type { PickMapOptions, RouteMapData } from './maps.model';
import { addressable, type AnyPosition, toLatLngLiteral } from './shared/lat-lng';
import { MapRoutesService } from './map-routes.service';

interface ForClient {
  /** The client on whose behalf the search is made. */
  idCliente?: number | null;
}

interface GeocodeAddressOptions extends ForClient {
  /** Keep the searched text with the address. */
  preserveDireccion?: boolean;
}

/** The way to everything about maps: their looks, routes, addresses, and the screens that show them. */
@Injectable({ providedIn: 'root' })
export class MapsService extends MapRoutesService {
  /** What the next routed map screen is to show; that screen takes it. */
  init?: PickMapOptions;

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

  /** What is known of the place where the device is. */
  async geocodeHere(options: ForClient = {}): Promise<MapClickAnswer> {
    const fix = await this.injector.get(GeolocationPlugin).getCurrentPosition({}, 'MapsService');
    const position = addressable(fix);
    if (!position) throw new Error('No position');
    return firstValueFrom(this.geocodeCoordinates(position, options));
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

  // Nothing uses this at present.

  /** Nothing when the back-end has no answer. */
  distanceMatrix(origins: unknown, destinations: unknown): Observable<unknown> {
    return this.api.post('maps.distanceMatrix', { origins, destinations }).pipe(
      map((matrix) => matrix || null),
      catchError(() => of(null)),
    );
  }
}

const forClient = (idCliente?: number | null) => (idCliente ? { idCliente } : {});
