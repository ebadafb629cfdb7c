/*
 * Shows the trip's two ends and its route on a map, and fills in the route's distance and
 * duration. The row is the source: markers, polyline and visible area are derived from it, so a
 * change to the row shows once `updateMarkers` or `drawRoute` runs. `initializeMap` comes first,
 * because it gives each end the marker that is placed later. `checkRecorrido` asks for directions,
 * stores their summary in the row, redraws and then moves the estimated arrival; an answer
 * overtaken by a later call is dropped.
 */
import { Directive, inject, ViewChild } from '@angular/core';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { MapsService } from '@app/mapas/maps.service';
import { isRead, type LatLngLiteral, toGoogleBounds, toLatLngLiteral } from '@app/mapas/shared/lat-lng';
import { MapComponent } from '@app/mapas/shared/map.component';
import { MapMarkerHandle } from '@app/mapas/shared/marker-handle';
import { type AnyRoute, decodeRoutePath, summarizeRoute } from '@app/mapas/shared/route-converters';
import { arrivalAfter } from '@app/servicios/reglas/times';
import { NEW } from '@core/entity/entity-schema';
import { timeOf } from '@core/util/timestamp';
import { type End, ENDS, routeEnd } from './reglas/direcciones';
import { Latest } from '@core/util/latest';
import { ReservaVehiculos } from './reserva-vehiculos';
import { TripEnd } from './trip-end';

/** From here on streets have names. */
const STREET_ZOOM = 15;
/** Pixels around a route on the map; above it lies what is known of it. */
const MARGIN = { top: 120, right: 80, bottom: 80, left: 80 };

/** Third layer: the way of the trip, on the map and in kilometres. */
@Directive()
export abstract class ReservaMapa extends ReservaVehiculos {
  protected readonly maps = inject(MapsService);
  readonly markerRecogida = new TripEnd();
  readonly markerDestino = new TripEnd();
  @ViewChild(MapComponent) map?: MapComponent;
  /**
   * Kept because a polyline leaves a Google map only through `setMap(null)` on the object itself.
   */
  private renderedRoute?: google.maps.Polyline;
  private readonly newestRoute = new Latest();

  abstract validateFechaRecogidaToBackend(silent?: boolean): Promise<void>;

  getMarker(end: End): TripEnd {
    return end === 'recogida' ? this.markerRecogida : this.markerDestino;
  }
  get distance(): number | undefined {
    return this.row.route?.distance;
  }
  get duration(): number | undefined {
    return this.row.route?.duration;
  }

  /**
   * Needs `map` to be resolved already, so it can't run before the view exists.
   */
  initializeMap(): void {
    const handle = (name: End) => {
      const marker = new MapMarkerHandle(name, this.map!, { clickable: false });
      marker.autoPan = name === 'recogida';
      this.getMarker(name).handle = marker;
      return marker;
    };
    // Relies on `ENDS` listing recogida before destino; the other order would swap the icons
    // below.
    const [recogida, destino] = ENDS.map(handle);
    this.follow(this.theme.changed, () => {
      const picture = (name: End) => `assets/icon/${this.theme.mode}/${name}.svg`;
      recogida.icon = picture('recogida');
      // The flag's pole stands on the point.
      destino.icon = { url: picture('destino'), anchor: new google.maps.Point(0, 32) };
    });
    this.updateMarkers();
  }

  /** The trip as it is: its way, or at least its ends. */
  updateMarkers(): void {
    for (const end of ENDS) {
      const place = toLatLngLiteral(this.row[`${end}Ubicacion`] as LatLngLiteral);
      // A place that `isRead` rejects is handed on as undefined, while the selection is handed on
      // in either case.
      this.getMarker(end).place(isRead(place) ? place : undefined, this.row[`${end}Seleccion`]);
    }
    this.drawRoute();
  }

  /**
   * The old line goes first, even when there is no map or no new route to draw. Without route data
   * the view is still adjusted.
   */
  private drawRoute(): void {
    this.clearRenderedRoute();
    const { googleMap } = this.map ?? {};
    const data = this.row.route?.data as AnyRoute | undefined;
    if (!googleMap) return;
    if (data) {
      const path = decodeRoutePath(data);
      this.renderedRoute = new google.maps.Polyline({ ...this.maps.lineOptions(), map: googleMap, path });
    }
    this.showAll();
  }

  clearRenderedRoute(): void {
    this.renderedRoute?.setMap(null);
    this.renderedRoute = undefined;
  }

  /**
   * Takes the first view it can get: the whole route, then the pickup, then the destination, then
   * the fleet's town. With none of these the map stays as it is.
   */
  protected showAll(): void {
    const data = this.row.route?.data as AnyRoute | undefined;
    const { googleMap } = this.map ?? {};
    const bounds = toGoogleBounds(data?.bounds as google.maps.LatLngBoundsLiteral);
    const { position } = this.markerRecogida.position ? this.markerRecogida : this.markerDestino;
    if (!googleMap) return;
    if (bounds) return googleMap.fitBounds(bounds, MARGIN);
    if (!position) {
      const town = this.townBounds;
      return void (town && googleMap.fitBounds(town as google.maps.LatLngBoundsLiteral));
    }
    // Zooms in but not out: from 12 it goes to 15, while 17 stays 17. An undefined zoom counts as
    // 0.
    googleMap.setZoom(Math.max(STREET_ZOOM, googleMap.getZoom() ?? 0));
    googleMap.panTo(position);
  }

  /** Where the fleet drives: an address is looked for there, and not at sea. */
  private get townBounds() {
    const { allFlotas, flotaPredeterminada } = this.injector.get(FlotasService);
    // The default fleet comes before that of the user's company, and the first of all fleets is
    // the last resort.
    const fleet = flotaPredeterminada ?? this.user.proveedor?.empresa?.flota ?? allFlotas.at(0);
    return parseMapBounds(fleet?.mapBounds as string | undefined);
  }

  async checkRecorrido(): Promise<void> {
    const { row } = this;
    if (!row.recogidaIdUbicacion || !row.destinoIdUbicacion) return;
    // There is no step after this one that would ask.
    if (!this.isOrdered) void this.validateFechaRecogidaToBackend();
    // Taken before the first wait, so that a later call makes this one's answer stale.
    const isNewest = this.newestRoute.begin();
    const { useDepartureTime, trafficModel, provideRouteAlternatives } =
      this.maps.mapsSettings?.routes?.request ?? {};
    const departureTime = new Date(timeOf(row.recogida));
    // Spreading a false condition adds nothing, so the departure time is sent only for a
    // reservation whose settings ask for it.
    const terms = {
      ...(useDepartureTime && this.isReserva && { drivingOptions: { departureTime, trafficModel } }),
      ...(provideRouteAlternatives !== undefined && {
        provideRouteAlternatives: !!provideRouteAlternatives,
      }),
    };
    const route = await this.whileLoading(this.showRecorrido(terms));
    if (!isNewest() || this.destroyed) return;
    const { distance, duration } = route ?? {};
    // A new way takes over the `idreg` of the one it replaces, or `NEW` if there was none.
    const known = { idreg: row.route?.idreg ?? NEW, distance, duration };
    // The old way leads somewhere else.
    row.route = route ? { ...known, data: summarizeRoute(route) } : undefined;
    if (!route) row.idRoute = null;
    this.drawRoute();
    // Comes after the row has its new route, since `duration` is read from there.
    this.setLlegadaEstimada();
  }

  /** By the words of the addresses; what those don't find lies where it lies. */
  private async showRecorrido(terms: Partial<google.maps.DirectionsRequest>) {
    if (!(await this.maps.googleApiReady())) return undefined;
    const ends = (of: (end: End) => unknown) => ({ origin: of('recogida'), destination: of('destino') });
    const place = (end: End) => toLatLngLiteral(this.row[`${end}Ubicacion`] as LatLngLiteral);
    // Two attempts in this order: what `routeEnd` gives for both ends, then their coordinates. The
    // second is sent only if the first fails or finds no route.
    for (const asked of [ends((end) => routeEnd(this.row, end)), ends(place)]) {
      const request = { ...asked, ...terms } as google.maps.DirectionsRequest;
      // A rejected request becomes false, which lets the loop go on to the next attempt.
      const found = await this.maps.directionsService(request).catch(() => false as const);
      if (found && found.routes.length) return found.routes[0];
    }
    void this.showAlert({ header: 'common.error', message: 'maps.genericError' });
    return undefined;
  }

  setLlegadaEstimada(): void {
    // Without a duration, or with one of 0, the arrival in the form stays as it was.
    if (this.duration) this.frm.patchValue({ llegada: arrivalAfter(this.row.recogida, this.duration) });
  }
}
