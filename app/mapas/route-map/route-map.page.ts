/*
 * Draws a trip on a map with its two ends, its distance and duration and, when known, the driver.
 * The setter only stores what it is given; initializeMap, run when the map is ready, builds the
 * markers and the renderer and then starts renderRoute. That method draws a finished route at
 * once, or sends a request to the maps service and fills in the ends and totals from the first
 * route returned. Data therefore has to be set before the map is ready, as setting it later does
 * not redraw.
 */
import { Component, inject, Input, ViewChild } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { LocalizePipe } from '@core/localization/localize.pipe';
import { PageHeader } from '@core/pages/header/page-header.component';
import { goOnWith } from '@core/util/told';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { RouteMapData } from '../maps.model';
import { MapsService } from '../maps.service';
import { HumanDurationPipe } from '../shared/human-duration.pipe';
import { toGoogleLatLng } from '../shared/lat-lng';
import { MapComponent } from '../shared/map.component';
import { MapMarkerHandle } from '../shared/marker-handle';
import { type AnyRoute, routeTotals } from '../shared/route-converters';

/** A trip's way on the map: the route it is given, or the best one for a request. */
@Component({
  selector: 'app-route-map',
  imports: [
    HumanDurationPipe,
    IonContent,
    IonSpinner,
    LocalizePipe,
    MapComponent,
    PageHeader,
    RowIcon,
    TranslatePipe,
  ],
  styleUrl: '../shared/map-page.css',
  template: `
    <page-header exit="close" [page]="this" [title]="title ?? ('maps.recorrido' | translate)" />
    <ion-content class="page-content" [scrollY]="false">
      <div class="map-page">
        @if (loading || distance || duration) {
          <div class="map-info" role="status">
            @if (loading) {
              <ion-spinner name="lines-small" [attr.aria-label]="'common.loading' | translate" />
            }
            @if (distance) {
              <i rowIcon="car"></i><span>{{ distance | localize: 'decimal' : '1.0-1' }} km</span>
            }
            @if (duration) {
              <i rowIcon="time"></i><span>{{ duration | humanDuration }}</span>
            }
          </div>
        }
        <app-map (ready)="initializeMap()" />
      </div>
    </ion-content>
  `,
})
export class RouteMapPage extends AbstractComponent {
  private readonly maps = inject(MapsService);

  current?: AnyRoute | google.maps.DirectionsRequest;
  conductorPosition?: google.maps.LatLng;
  title?: string;
  loading = false;
  initialized = false;
  /** Kilometres. */
  distance?: number;
  /** Seconds. */
  duration?: number;
  /**
   * This marker and destino exist only once initializeMap has run, so nothing may touch them
   * earlier.
   */
  recogida!: MapMarkerHandle;
  destino!: MapMarkerHandle;
  conductor?: MapMarkerHandle;
  renderedRoute?: google.maps.Polyline;

  @ViewChild(MapComponent, { static: true }) map!: MapComponent;

  /**
   * Serves requests only; a finished route is drawn as a polyline and kept in renderedRoute.
   */
  private renderer?: google.maps.DirectionsRenderer;
  private driver?: RouteMapData['conductor'];

  @Input() set initializeRoute(data: RouteMapData | null | undefined) {
    if (!data) return;
    const { recorrido, conductor, title } = data;
    // Text is parsed without a catch, so malformed JSON throws out of the setter before driver and
    // title are set.
    this.current = typeof recorrido === 'string' ? JSON.parse(recorrido) : recorrido;
    this.driver = conductor;
    this.title = title;
  }

  /**
   * Markers come before the theme subscription, because updateMarkersTheme writes to them, and the
   * renderer comes before renderRoute, which hands it on with a request. The driver's position is
   * read here once.
   */
  initializeMap(): void {
    this.conductorPosition = toGoogleLatLng(this.driver);
    const marker = (name: string, title: string, position?: google.maps.LatLng) => {
      const handle = new MapMarkerHandle(
        name,
        this.map,
        { title: this.translate.instant(title), clickable: false },
        position,
      );
      // Keeps the markers from moving the view, which should show the whole route.
      handle.autoPan = false;
      return handle;
    };
    // Both ends start without a position; renderRoute supplies it, or passes the markers to the
    // service that draws the route.
    this.recogida = marker('recogida', 'mapMarker.recogida');
    this.destino = marker('destino', 'mapMarker.llegada');
    if (this.conductorPosition) {
      this.conductor = marker('conductor', 'mapMarker.conductor', this.conductorPosition);
      this.conductor.show();
    }
    this.follow(this.theme.changed, () => this.updateMarkersTheme());
    this.renderer = this.maps.createRouteRenderer(this.map);
    this.initialized = true;
    void this.renderRoute();
  }

  updateMarkersTheme(): void {
    const picture = (name: string) => `assets/icon/${this.theme.mode}/${name}.svg`;
    this.recogida.icon = picture('recogida');
    // The flag's pole stands on the point.
    this.destino.icon = { url: picture('destino'), anchor: new google.maps.Point(0, 32) };
    if (this.conductor) this.conductor.icon = picture('conductor');
  }

  async renderRoute(): Promise<void> {
    const { current, map } = this;
    if (!current) return;
    // The presence of bounds tells a finished route from a request, so a stored route without that
    // field would be sent out as a request.
    if ('bounds' in current) {
      this.renderedRoute = this.maps.renderRoute(map, this.recogida, this.destino, current);
      const { distance, duration } = routeTotals(current) ?? {};
      // Missing totals are written as undefined, which clears earlier figures and hides them in
      // the template.
      Object.assign(this, { distance, duration });
      return;
    }
    // Removes the former drawing before the wait, so an old route does not stand on the map while
    // a new one is sought.
    this.clearRenderedRoute();
    const { renderer } = this;
    const request = current as google.maps.DirectionsRequest;
    const outcome = await this.maps
      .directionsService(request, { host: this, renderer, map })
      .catch(goOnWith());
    // The page may have been closed during the wait. An outcome of exactly false brings up the
    // general error; any other empty outcome ends quietly.
    if (this.destroyed || !outcome) {
      if (outcome === false) void this.showAlert({ header: 'common.error', message: 'maps.genericError' });
      return;
    }
    const [route] = outcome.routes;
    this.recogida.position = toGoogleLatLng(route.start_location);
    this.destino.position = toGoogleLatLng(route.end_location);
    Object.assign(this, { distance: route.distance, duration: route.duration });
  }

  /**
   * Detaches the renderer as well as emptying it, which is why renderRoute passes the map along
   * with the renderer.
   */
  clearRenderedRoute(): void {
    this.renderer?.setDirections(null);
    this.renderer?.setMap(null);
    this.renderedRoute?.setMap(null);
    this.renderedRoute = undefined;
  }
}
