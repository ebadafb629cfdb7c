import { DestroyRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { MapsService } from '@app/mapas/maps.service';
import { toGoogleBounds } from '@app/mapas/shared/lat-lng';
import type { MapView } from '@app/mapas/shared/map-view';
import { MapMarkerHandle } from '@app/mapas/shared/marker-handle';
import { type AnyRoute, decodeRoutePath } from '@app/mapas/shared/route-converters';
import type { MiDireccion } from '@app/mi-perfil/direcciones/direccion.model';
import { ThemeService } from '@core/themes/theme.service';
import type { End } from './reglas/ends';
import { positionOf, type Way } from './way';

/** From here on streets have names. */
const STREET_ZOOM = 15;
/** All of a town. */
const TOWN_ZOOM = 13;
/** Pixels around a route on the map; above it lies what is known of it. */
const MARGIN = { top: 120, right: 80, bottom: 80, left: 80 };

/** The way of a booking on its map, from when there is one: nobody waits for it. */
export class WayMap {
  private readonly maps = inject(MapsService);
  private readonly flotas = inject(FlotasService);
  private readonly theme = inject(ThemeService);
  private readonly ended = inject(DestroyRef);
  private map?: google.maps.Map;
  private renderedRoute?: google.maps.Polyline;

  constructor(private readonly way: Way) {}

  initializeMap(view: MapView): void {
    this.map = view.googleMap;
    const handle = (name: End) => {
      const marker = new MapMarkerHandle(name, view, { clickable: false });
      marker.autoPan = name === 'recogida';
      this.way.getMarker(name).handle = marker;
      return marker;
    };
    const [recogida, destino] = [handle('recogida'), handle('destino')];
    this.theme.changed.pipe(takeUntilDestroyed(this.ended)).subscribe(() => {
      const picture = (name: End) => `assets/icon/${this.theme.mode}/${name}.svg`;
      recogida.icon = picture('recogida');
      // The flag's pole stands on the point.
      destino.icon = { url: picture('destino'), anchor: new google.maps.Point(0, 32) };
    });
    this.draw();
  }

  /** The line, and all of it in sight; without one the first end, or at least the town of the fleet or the client. */
  draw(): void {
    const { map } = this;
    const { markerDestino, markerRecogida, trip } = this.way;
    this.renderedRoute?.setMap(null);
    this.renderedRoute = undefined;
    if (!map) return;
    const data = trip.row.route?.data as AnyRoute | undefined;
    if (data) {
      const path = decodeRoutePath(data);
      this.renderedRoute = new google.maps.Polyline({ ...this.maps.lineOptions(), map, path });
    }
    const bounds = toGoogleBounds(data?.bounds as google.maps.LatLngBoundsLiteral);
    const position = markerRecogida.position ?? markerDestino.position;
    if (bounds) map.fitBounds(bounds, MARGIN);
    else if (position) {
      map.setZoom(Math.max(STREET_ZOOM, map.getZoom() ?? 0));
      map.panTo(position);
    } else if (this.townBounds) map.fitBounds(this.townBounds);
    else if (this.home) {
      map.setZoom(TOWN_ZOOM);
      map.panTo(this.home);
    }
  }

  private get home() {
    const address = this.way.trip.user.user?.['direccion'] as MiDireccion | null | undefined;
    return positionOf(address?.ubicacion);
  }

  /** Where the fleet drives: an address is looked for there, and not at sea. */
  private get townBounds() {
    const { allFlotas, flotaPredeterminada } = this.flotas;
    const { proveedor } = this.way.trip.user;
    const fleet = flotaPredeterminada ?? proveedor?.empresa?.flota ?? allFlotas.at(0);
    return parseMapBounds(fleet?.mapBounds as string | undefined) as
      google.maps.LatLngBoundsLiteral | undefined;
  }
}
