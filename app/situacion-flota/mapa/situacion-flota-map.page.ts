/*
 * Shows the vehicles of a fleet and its zones on a Google map, with a window for one driver. Rows
 * come from the fleet service and go to the vehicle layer and to the open window; zones are asked
 * for per fleet, built into overlays and filtered by what is in sight whenever the map comes to
 * rest. Both ways end in arrange, which makes room between vehicles, names and zone names. Nothing
 * can be drawn before start has run, so whatever arrives earlier is kept in fields or in the
 * service, and start catches up on it.
 */
import { Component, inject, Input, ViewChild, ViewEncapsulation } from '@angular/core';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { FlotasSelectorComponent } from '@app/flotas/shared/flotas-selector.component';
import { MapToolbarService, type ZoneCategory } from '@app/mapas/map-toolbar.service';
import { MapsService } from '@app/mapas/maps.service';
import { type AnyBounds, boundsAroundPosition, boxAround, toBoundsLiteral } from '@app/mapas/shared/lat-lng';
import { MapComponent } from '@app/mapas/shared/map.component';
import { MapToolbarComponent } from '@app/mapas/shared/map-toolbar.component';
import type { Zona } from '@app/zonas/zona.model';
import { ZonasService } from '@app/zonas/zonas.service';
import {
  buildZoneOverlay,
  filterVisibleZoneOverlays,
  hasVisibleZoneCategory,
  type ZoneOverlay,
} from '@app/zonas/shared/zone-overlays';
import { ZoneLayer } from '@app/zonas/shared/zone-layer';
import { isRefusal } from '@core/api/api-error';
import { ASK_AGAIN_AFTER_MS } from '@core/api/until-answered';
import { AbstractComponent } from '@core/base/abstract-component';
import { focusOn } from '@core/base/page-focus';
import type { ThemeMode } from '@core/themes/theme-records';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonProgressBar } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ConnectionStrip } from '@core/pages/connection-strip.component';
import { first, fromEvent, merge, startWith, takeUntil } from 'rxjs';
import { FleetFailure } from '../fleet-failure.component';
import { trackingPosition, type SituacionFlotaRow } from '../situacion-flota.model';
import { SituacionFlotaService } from '../situacion-flota.service';
import { DriverWindow } from './driver-window.component';
import { VehicleIcons } from './vehicle-icons';
import { VehicleLayer } from './vehicle-layer';

/** How far beyond the screen zones are drawn, and from which zoom on their names are. */
const [EXPANSION, LABELS_FROM] = [0.35, 12];
/** Milliseconds from what vehicles tell until they make room for each other. */
const ARRANGED_AFTER_MS = 400;
/** Metres to every side of a driver who is looked for, and of all of them. */
const [AROUND, AROUND_ALL] = [150, 500];
/** In pixels, around all of them: the outermost have room for their names. */
const FOR_NAMES = { top: 45, right: 70, bottom: 45, left: 70 };

/** Where everybody is. */
@Component({
  selector: 'app-situacion-flota-map',
  imports: [
    DriverWindow,
    ConnectionStrip,
    FleetFailure,
    FlotasSelectorComponent,
    IonProgressBar,
    MapComponent,
    MapToolbarComponent,
    PageHeader,
    RowIcon,
    TranslatePipe,
  ],
  encapsulation: ViewEncapsulation.None,
  styleUrl: '../situacion-flota.css',
  host: { '(keydown.escape)': 'closeWindow()' },
  template: `
    <page-header [page]="this" title="Mapa">
      @if (!callCenter) {
        @if (flotas.allFlotas.length > 1) {
          <div class="fleets"><app-flotas-selector (flotaChange)="fitBounds()" /></div>
        }
        <connection-strip />
        <fleet-failure />
      }
    </page-header>
    <section class="ground" [attr.aria-label]="'maps.mapa' | translate">
      @if (service.loading || loadingZones) {
        <ion-progress-bar type="indeterminate" [attr.aria-label]="'common.loading' | translate" />
      }
      <app-map hasToolbar (ready)="start()">
        <app-map-toolbar
          [fitDisabled]="!isFilteredByFlota"
          [map]="started"
          [zoneVisibility]="ui.viewZonas"
          [zoneLabelsVisible]="ui.zoneLabels"
          (fitRequested)="fitBounds()"
          (mapThemeApplied)="refreshMapThemeDependants()"
          (zoneCategoryToggled)="toggleViewZonas($event)"
          (zoneLabelsToggled)="toggleZoneLabels()"
        />
        <driver-window
          [map]="started?.googleMap"
          [shiftOf]="shiftOf"
          (chosen)="callCenter && service.locateOnListSubject.next($event)"
          (rowChange)="vehicles?.mark($event)"
          (handsFreed)="goOn()"
        />
      </app-map>
      @if (!callCenter) {
        <button
          type="button"
          id="showListButton"
          class="to-view"
          [attr.aria-label]="'generic.conductores' | translate"
          [title]="'generic.conductores' | translate"
          (click)="showList()"
        >
          <i rowIcon="list"></i>
        </button>
      }
    </section>
  `,
})
export class SituacionFlotaMapPage extends AbstractComponent {
  @ViewChild(MapComponent, { static: true }) map!: MapComponent;
  @ViewChild(DriverWindow, { static: true }) driverWindow!: DriverWindow;

  readonly service = inject(SituacionFlotaService);
  readonly flotas = inject(FlotasService);
  private readonly maps = inject(MapsService);
  private readonly toolbar = inject(MapToolbarService);
  private readonly zonas = inject(ZonasService);

  /** The map, once things can be put on it. */
  started?: MapComponent;
  loadingZones = false;
  /**
   * With every category off, start asks for no zones; the first one switched on does.
   */
  ui = {
    viewZonas: { infrastructures: false, stands: false, business: false },
    zoneLabels: false,
    zoneFillOpacity: this.toolbar.preferences.zoneFillOpacity,
  };
  /**
   * Missing until start has made it, which is why its users check for it or use a question mark.
   */
  vehicles?: VehicleLayer;

  private readonly icons = new VehicleIcons();
  private zoneLayer?: ZoneLayer;
  /**
   * What was built from the last answer, visible or not. Switching a category or moving the map
   * filters this list again and asks for nothing.
   */
  private overlays: readonly ZoneOverlay[] = [];
  /**
   * Holds the promises, not the answers, by fleet: whoever asks while a request is under way
   * shares it, and going back to an earlier fleet needs no new one. A failed request is taken out,
   * and a cleared cache empties it.
   */
  private readonly zoneRequests = new Map<string, Promise<Zona[]>>();
  /** An answer to a question of an earlier one is too late. */
  private zoneGeneration = 0;
  private fleet?: number;
  /**
   * The last place asked for. It outlives the wait for the map, and once set it also keeps
   * fitVehicles from moving the map elsewhere.
   */
  private wantedBounds?: AnyBounds;

  /** Whose zones are drawn; without a fleet, all that the user may see. */
  @Input() set idFlota(idFlota: number | null | undefined) {
    // Null, 0 and what isn't a number all become undefined, so a change from null to 0 loads
    // nothing anew.
    const fleet = Number(idFlota) > 0 ? Number(idFlota) : undefined;
    if (fleet === this.fleet) return;
    this.fleet = fleet;
    this.forgetZones();
  }
  @Input() set bounds(bounds: AnyBounds) {
    this.wantedBounds = bounds;
    // Does nothing while there is no map; start applies the bounds then.
    this.applyBounds();
  }

  get isFilteredByFlota(): boolean {
    return !!this.flotas.flotaPredeterminada;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    const { service } = this;
    // If this comes before the map is ready, both calls return without effect, and the wanted
    // driver stays noted in the service. Start repeats both.
    this.follow(service.situacionFlotaInitializedSubject, () => {
      void this.refreshMarkers();
      this.locateWanted();
    });
    this.follow(service.situacionFlotaChangedSubject, (rows) => this.updateMarkers(rows));
    // The map comes to the front with the next check.
    this.follow(service.locateOnMapSubject, () => this.later(0, () => this.locateWanted()));
    this.follow(this.zonas.cacheCleared, () => {
      this.zoneRequests.clear();
      this.forgetZones();
    });
    // The opacity is built into the overlays, so a new one means building them again; other
    // preferences are of no concern here.
    this.follow(this.toolbar.preferencesChanged, ({ zoneFillOpacity }) => {
      if (zoneFillOpacity === this.ui.zoneFillOpacity) return;
      this.ui.zoneFillOpacity = zoneFillOpacity;
      this.refreshMapThemeDependants();
    });
  }

  /** One looks at the map, and moves it with the arrows. */
  override focusToDo(): boolean {
    return !!this.started && focusOn(this.map.ground.nativeElement);
  }

  /** Everything on the map lives outside the zone: a vehicle that moves is no reason to check a page. */
  start(): void {
    const { map, driverWindow } = this;
    const googleMap = map.googleMap!;
    // Has to be set before the view is chosen: applyBounds and hasFitVehicles reach the map
    // through this field and would silently do nothing.
    this.started = map;
    // Between two whole steps all vehicles may just fit.
    googleMap.set('isFractionalZoomEnabled', true);
    // Bounds asked for from outside come first, then the view that was left, provided the default
    // fleet is still the same, and last the place of the vehicles. Two views without a default
    // fleet count as the same.
    const { lastView } = this.service;
    if (this.wantedBounds) this.applyBounds();
    else if (lastView && lastView.idFlota === this.idFlotaPredeterminada)
      googleMap.setOptions(lastView.place);
    else this.fitVehicles();
    this.zone.runOutsideAngular(() => {
      this.zoneLayer = new ZoneLayer(googleMap);
      const listener = {
        enter: (row: SituacionFlotaRow) => driverWindow.open(row),
        leave: () => driverWindow.leave(),
        click: (row: SituacionFlotaRow) => driverWindow.open(row),
      };
      // Has to exist before refreshMarkers below, which returns at once without it.
      this.vehicles = new VehicleLayer(googleMap, this.icons, listener, this.mode, colorsOn(this.mode));
      googleMap.addListener('bounds_changed', () => driverWindow.place());
      googleMap.addListener('click', () => driverWindow.close());
      // Bounds and zoom are settled here, so zones are filtered once per movement and not with
      // every step of it, as the window is placed.
      googleMap.addListener('idle', () => {
        this.refreshVisibleZones();
        this.keepView(googleMap);
      });
      void this.refreshMarkers();
    });
    // A category switched on before there was a map has loaded nothing, since loadZones returns
    // without one.
    if (this.hasVisibleZoneCategory) void this.loadZones();
    // The window has been told of the map with the next check.
    this.later(0, () => this.locateWanted());
  }

  /** Whoever comes back finds the map where it was. */
  private keepView(googleMap: google.maps.Map) {
    const place = { center: googleMap.getCenter(), zoom: googleMap.getZoom() };
    if (!this.callCenter) this.service.lastView = { idFlota: this.idFlotaPredeterminada, place };
  }
  private get idFlotaPredeterminada() {
    return this.flotas.flotaPredeterminada?.idreg;
  }

  private get mode() {
    return this.maps.effectiveMapThemeMode;
  }

  // What it shows

  /** To the default fleet. */
  fitBounds(): void {
    const bounds = parseMapBounds(this.flotas.flotaPredeterminada?.mapBounds);
    if (bounds) this.bounds = bounds;
  }

  /** One begins where the vehicles are, unless one has moved the map by then. */
  private fitVehicles() {
    const { flotas, service } = this;
    const ground = this.map.ground.nativeElement;
    const taken = merge(...['pointerdown', 'wheel', 'keydown'].map((type) => fromEvent(ground, type)));
    // Tries at once and again whenever fleets or vehicles arrive, until vehicles were fitted or
    // bounds were asked for. A try without vehicles may already have shown the towns and still
    // goes on waiting. The first touch of the map ends it, so that a late answer doesn't pull the
    // map away.
    this.subscriptions.push(
      merge(flotas.flotasLoadedSubject, service.situacionFlotaInitializedSubject)
        .pipe(
          startWith(undefined),
          first(() => !!this.wantedBounds || this.hasFitVehicles()),
          takeUntil(taken),
        )
        .subscribe(),
    );
  }

  /** Whoever has driven far away isn't waited for; until vehicles are known, their towns show. */
  private hasFitVehicles(): boolean {
    const { flotaPredeterminada, allFlotas } = this.flotas;
    const { user, isCallCenter } = this.service.user;
    // The default fleet comes first, then that of the user's own company. In the call centre, or
    // without such a fleet, the towns of all fleets count.
    const fleet = flotaPredeterminada ?? (isCallCenter ? undefined : user?.proveedor?.empresa?.flota);
    const fleets = fleet ? [fleet] : allFlotas;
    const towns = fleets.flatMap(({ mapBounds }) => parseMapBounds(mapBounds as string | undefined) ?? []);
    if (!towns.length) return false;
    const { north, south, east, west } = boxAround(towns);
    // Those out of service, without a position or outside the box around the towns are left out.
    // Each of the others becomes a box of 500 metres to every side, so a single vehicle still
    // gives a view of about a kilometre and not the closest zoom.
    const vehicles = this.service.rows
      .flatMap((row) => (row.fueraServicio ? [] : (trackingPosition(row) ?? [])))
      .filter(({ lat, lng }) => lat < north && lat > south && lng < east && lng > west)
      .map((position) => boundsAroundPosition(position, AROUND_ALL));
    this.started?.fitBounds(boxAround(vehicles.length ? vehicles : towns), FOR_NAMES);
    return vehicles.length > 0;
  }

  private applyBounds() {
    const bounds = toBoundsLiteral(this.wantedBounds);
    if (bounds.south !== undefined) this.started?.fitBounds(bounds as google.maps.LatLngBoundsLiteral);
  }

  // Vehicles

  async refreshMarkers(): Promise<void> {
    // All appear together, and nobody without a picture.
    if (!this.vehicles || !(await this.icons.load()) || this.destroyed) return;
    // Read after the wait for the pictures, so rows that came in the meantime are shown too.
    const { rows } = this.service;
    this.vehicles.show(rows);
    this.arrange(true);
    this.followOpen(rows);
    // Whoever isn't of the fleet any more is nowhere.
    const { row } = this.driverWindow;
    // Compared by idreg, as the same driver may come back as another object.
    if (row && !rows.some(({ idreg }) => idreg === row.idreg)) this.driverWindow.close();
  }

  updateMarkers(rows: readonly SituacionFlotaRow[]): void {
    // Changes that come too early can be dropped: refreshMarkers takes the full list from the
    // service once the pictures are here.
    if (!this.vehicles || !this.icons.isLoaded) return;
    this.vehicles.update(rows);
    // A timer that runs is kept and not started again. Changes at 0, 100 and 300 ms lead to one
    // arrangement at 400 ms, so a steady stream of them can't put it off for ever.
    this.zone.runOutsideAngular(() => {
      this.arranging ??= this.later(ARRANGED_AFTER_MS, () => this.arrange());
    });
    this.followOpen(rows);
    // Whoever was looked for has been seen.
    const { row } = this.driverWindow;
    // The map moves there once: showAround forgets the lost one as soon as there is a position. If
    // the window shows somebody else by now, or nobody, the map stays where it is.
    if (this.lost && this.lost === row && trackingPosition(row)) this.zone.run(() => this.showAround(row));
  }
  /**
   * Who was looked for and had no position. Set and cleared in showAround.
   */
  private lost?: SituacionFlotaRow;

  /** Vehicles and their names, so that each can be told from the others. */
  private arrange(anew = false) {
    // Lets the next change start a timer again; while this is set, updateMarkers starts none.
    this.arranging = undefined;
    const { pins = [], names = [] } = this.zoneLayer ?? {};
    this.vehicles?.arrange(pins, names, anew);
    // The window stands where the vehicle is drawn, and that place may just have shifted.
    this.driverWindow.place();
  }
  private arranging?: ReturnType<typeof setTimeout>;
  /**
   * A function in a field, because the window gets it as an input and calls it by itself, where a
   * method would lose its this.
   */
  readonly shiftOf = (row: SituacionFlotaRow) => this.vehicles?.shiftOf(row) ?? [0, 0];

  /** The open window goes with its driver. */
  private followOpen(rows: readonly SituacionFlotaRow[]) {
    const { driverWindow } = this;
    // The rows may be just those that changed. If the open driver isn't among them, the window
    // stays as it is.
    const open = driverWindow.row && rows.find(({ idreg }) => idreg === driverWindow.row!.idreg);
    if (open) driverWindow.follow(open);
  }

  /**
   * The wish stays in the service until both the row and the map are here, so it can be tried from
   * several places in whatever order they come. It is cleared before the driver is shown, so that
   * it is met once.
   */
  private locateWanted() {
    const { service, started } = this;
    const row = service.rows.find(({ idreg }) => Number(idreg) === service.toLocate);
    if (!row || !started) return;
    service.toLocate = undefined;
    this.locate(row);
  }

  private showAround(row: SituacionFlotaRow) {
    const position = trackingPosition(row);
    this.lost = position ? undefined : row;
    // Goes through the setter, so the place is also kept as the wanted one and fitVehicles gives
    // up. 150 metres to every side make a view of at least 300 by 300.
    if (position) this.bounds = boundsAroundPosition(position, AROUND);
  }

  locate(row: SituacionFlotaRow): void {
    this.showAround(row);
    // Opening draws the window at once, and focus needs the button that this creates.
    this.driverWindow.open(row);
    // In the list beside the map one goes on from row to row.
    if (!this.callCenter) this.driverWindow.focus();
  }

  closeWindow(): void {
    this.driverWindow.close();
    // If the keyboard was in the window, closing it has already called goOn through handsFreed.
    // This is for a focus that is outside the page by now.
    if (!this.elementRef.nativeElement.contains(document.activeElement)) this.goOn();
  }
  /** The keyboard goes on to the way back to the list. */
  goOn(): void {
    focusOn(this.elementRef.nativeElement.querySelector<HTMLElement>('#showListButton'));
  }

  // Zones

  private get hasVisibleZoneCategory(): boolean {
    return hasVisibleZoneCategory(this.ui.viewZonas);
  }

  private forgetZones() {
    // Makes the answer under way count as late. Such a request no longer clears the progress bar
    // itself, so that is done here, and the old zones leave the map before new ones are asked for.
    this.zoneGeneration++;
    this.loadingZones = false;
    this.overlays = [];
    this.refreshVisibleZones();
    if (this.hasVisibleZoneCategory) void this.loadZones();
  }

  /** Once there is a map: zones are drawn with its library. */
  async loadZones(): Promise<void> {
    if (!this.started) return;
    // With fleet 3 under way as generation 1, a change to fleet 5 raises it to 2 in forgetZones
    // and to 3 here. The answer for fleet 3 still carries 1 and isn't drawn, but its promise stays
    // in the map for later.
    const generation = ++this.zoneGeneration;
    const key = this.fleet ? `fleet-${this.fleet}` : 'authorized';
    const request = this.zoneRequests.get(key) ?? this.zonas.getFleetMapContext(this.fleet);
    // Stored before anything is awaited, so a second call can't slip in between and ask again.
    this.zoneRequests.set(key, request);
    this.loadingZones = true;
    try {
      const zonas = await request;
      if (generation !== this.zoneGeneration || this.destroyed) return;
      this.overlays = this.build(zonas);
      this.refreshVisibleZones();
    } catch (error) {
      // Otherwise the next try would get the same failed promise. A refusal isn't asked again;
      // after other errors there is a new try, unless a later load or another fleet has taken
      // over.
      this.zoneRequests.delete(key);
      console.warn('SituacionFlotaMapPage: no zones =>', error);
      if (!isRefusal(error))
        this.later(ASK_AGAIN_AFTER_MS, () => generation === this.zoneGeneration && void this.loadZones());
    } finally {
      // A late request must not hide the bar of the one that replaced it.
      if (generation === this.zoneGeneration) this.loadingZones = false;
    }
  }

  private build(zonas: readonly Zona[]): ZoneOverlay[] {
    const options = { themeMode: this.mode, fillOpacity: this.ui.zoneFillOpacity };
    // A zone that gives no overlay is left out.
    return zonas.flatMap((zona) => buildZoneOverlay(zona, options) ?? []);
  }

  refreshVisibleZones(): void {
    const { started, zoneLayer, overlays, ui } = this;
    const googleMap = started?.googleMap;
    if (!googleMap || !zoneLayer) return;
    const [bounds, zoom] = [googleMap.getBounds(), googleMap.getZoom()];
    const { viewZonas, zoneLabels } = ui;
    const visible = filterVisibleZoneOverlays(
      ...([overlays, viewZonas, bounds, zoom, EXPANSION, zoneLabels, LABELS_FROM] as const),
    );
    this.zone.runOutsideAngular(() => {
      // The layer comes first, for arrange reads its pins and names, and the map style below
      // depends on whether it has labels now.
      zoneLayer.show(visible.overlays, visible.showLabels);
      this.arrange(true);
    });
    this.maps.applyZoneBaseMapStyles(started, zoneLayer.hasLabels);
  }

  toggleViewZonas(category: ZoneCategory): void {
    const { viewZonas } = this.ui;
    // A new object, not a changed one: Angular compares inputs by identity, and the toolbar would
    // not be told.
    this.ui.viewZonas = { ...viewZonas, [category]: !viewZonas[category] };
    // One answer serves every category. After stands have loaded, switching on business just
    // filters the overlays that are there.
    if (this.hasVisibleZoneCategory && !this.overlays.length) void this.loadZones();
    else this.refreshVisibleZones();
  }
  toggleZoneLabels(): void {
    this.ui.zoneLabels = !this.ui.zoneLabels;
    this.refreshVisibleZones();
  }

  refreshMapThemeDependants(): void {
    // Built from the rows that the overlays carry, without a request, since colours and opacity
    // are fixed when an overlay is built.
    this.overlays = this.build(this.overlays.map(({ row }) => row));
    this.refreshVisibleZones();
    const { vehicles } = this;
    if (!vehicles) return;
    // The page's own colours change a moment after the theme.
    this.later(0, () => {
      // Pictures are kept by the name of their colour, not by its value, so after a change of
      // theme the old ones would be found again. They have to be forgotten, and mode and colours
      // set, before the redraw.
      this.icons.forget();
      Object.assign(vehicles, { mode: this.mode, colors: colorsOn(this.mode) });
      this.zone.runOutsideAngular(() => vehicles.redraw());
    });
  }

  showList(): Promise<boolean> {
    // The list takes the place of the map in the browser's history, so going back doesn't lead
    // from one to the other.
    return this.navigate(['/situacion-flota/list'], { replaceUrl: true });
  }
}

/** A canvas knows no variables. */
function colorsOn(mode: ThemeMode) {
  const style = getComputedStyle(document.documentElement);
  // The variable holds bare numbers, perhaps with a space in front: " 1, 2, 3" becomes "rgb(1, 2,
  // 3)".
  const rgb = (name: string) => `rgb(${style.getPropertyValue(`--ion-color-${name}-rgb`).trim()})`;
  const name = style.getPropertyValue(`--map-${mode}-contrast`).trim();
  return { alarm: rgb('danger'), open: rgb('tertiary'), name };
}
