import {
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { CapitalizePipe } from '@core/localization/capitalize.pipe';
import type { ThemeMode } from '@core/themes/theme-records';
import type { DisplayMode } from '@core/themes/theme.service';
import { PinnablePopover } from '@core/widgets/pinnable-popover.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonPopover, IonRange, IonToggle } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import {
  type MapToolbarPreferences,
  MapToolbarService,
  type MapTypeId,
  ZONE_CATEGORIES,
  ZONE_FILL_OPACITY_MAX,
  type ZoneCategory,
  type ZoneVisibility,
} from '../map-toolbar.service';
import { MapsService } from '../maps.service';
import { MapTool } from './map-tool.directive';
import type { MapView } from './map-view';

let toolbars = 0;

const PLACES = ['zona.tipoAeropuerto', 'zona.tipoTren', 'zona.tipoPuerto', 'zona.tipoBus'];

/**
 * The bar over a map: which zones it shows, and how it looks. What is chosen here holds for every map with a toolbar.
 * The screen around it keeps the state of its own map and is told what to change in it.
 */
@Component({
  selector: 'app-map-toolbar',
  imports: [
    CapitalizePipe,
    IonPopover,
    IonRange,
    IonToggle,
    MapTool,
    PinnablePopover,
    RowIcon,
    TranslatePipe,
  ],
  encapsulation: ViewEncapsulation.None,
  templateUrl: './map-toolbar.component.html',
  styleUrl: './map-toolbar.component.css',
})
export class MapToolbarComponent extends AbstractComponent {
  private readonly maps = inject(MapsService);
  readonly toolbar = inject(MapToolbarService);

  @Input({ transform: booleanAttribute }) fitDisabled = false;
  /** What the map shows now. */
  @Input() set zoneVisibility(visibility: ZoneVisibility) {
    this.shown = { ...visibility };
  }
  get zoneVisibility(): ZoneVisibility {
    return this.shown;
  }
  @Input() zoneLabelsVisible = false;
  @Output() readonly fitRequested = new EventEmitter<void>();
  @Output() readonly zoneCategoryToggled = new EventEmitter<ZoneCategory>();
  @Output() readonly zoneLabelsToggled = new EventEmitter<void>();
  /** The map has other colours, and what the screen draws on it should have too. */
  @Output() readonly mapThemeApplied = new EventEmitter<ThemeMode>();

  @ViewChild(IonPopover) panel?: IonPopover;

  mapTypeId: MapTypeId = 'roadmap';
  readonly visualizationTriggerId = `map-visualization-trigger-${++toolbars}`;
  readonly maximumZoneFillOpacity = ZONE_FILL_OPACITY_MAX;
  readonly themes: readonly { mode: DisplayMode; icon: string; text: string }[] = [
    { mode: 'light', icon: 'sunny', text: 'visualizacion.claro' },
    { mode: 'dark', icon: 'moon', text: 'visualizacion.oscuro' },
    { mode: 'system', icon: 'contrast', text: 'visualizacion.sistema' },
  ];
  readonly types: readonly { id: MapTypeId; text: string }[] = [
    { id: 'roadmap', text: 'mapTypeId.ROADMAP' },
    { id: 'satellite', text: 'mapTypeId.SATELLITE' },
  ];

  /** The host's state, and what it has been told to change before the next check brings that back. */
  private shown: ZoneVisibility = { infrastructures: false, stands: false, business: false };
  private shownMap?: MapView;
  private typeListener?: google.maps.MapsEventListener;

  /** The host's map. It may come before its library does: `ready` of the map is the time to hand it over. */
  @Input() set map(map: MapView | undefined) {
    this.typeListener?.remove();
    this.shownMap = map;
    const googleMap = map?.googleMap;
    if (!googleMap) return;
    this.mapTypeId = this.toolbar.preferences.mapTypeId;
    this.typeListener = googleMap.addListener('maptypeid_changed', () =>
      this.zone.run(() => {
        this.mapTypeId = (googleMap.getMapTypeId() as MapTypeId | undefined) ?? 'roadmap';
        this.applyMapTheme(false);
      }),
    );
    this.updateMap({ mapTypeId: this.mapTypeId });
  }
  get map(): MapView | undefined {
    return this.shownMap;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.toolbar.mapThemeModeChanged, () => this.applyMapTheme());
    this.follow(this.theme.changed, () => this.applyMapTheme());
    // The host is still being drawn: what it hears now, it could no longer show.
    queueMicrotask(() => {
      if (this.destroyed) return;
      this.follow(this.toolbar.preferencesChanged, (preferences) =>
        this.applyToolbarPreferences(preferences),
      );
    });
  }

  override ngOnDestroy(): void {
    this.typeListener?.remove();
    void this.panel?.dismiss(undefined, 'component-destroy');
    super.ngOnDestroy();
  }

  get placesText(): string {
    return PLACES.map((key) => this.translate.instant(key) as string).join(', ');
  }
  get themesAvailable() {
    return this.theme.matchMediaAvailable ? this.themes : this.themes.slice(0, 2);
  }

  /** Tells the host of everything in which its own state differs. */
  private applyToolbarPreferences({
    zoneVisibility,
    zoneLabelsVisible,
    mapTypeId,
  }: MapToolbarPreferences): void {
    for (const category of ZONE_CATEGORIES) {
      if (zoneVisibility[category] === this.shown[category]) continue;
      this.shown[category] = zoneVisibility[category];
      this.zoneCategoryToggled.emit(category);
    }
    if (zoneLabelsVisible !== this.zoneLabelsVisible) {
      this.zoneLabelsVisible = zoneLabelsVisible;
      this.zoneLabelsToggled.emit();
    }
    if (mapTypeId === this.mapTypeId) return;
    this.mapTypeId = mapTypeId;
    this.updateMap({ mapTypeId });
  }

  private applyMapTheme(tells = true): void {
    if (!this.updateMap()) return;
    if (tells) this.mapThemeApplied.emit(this.toolbar.effectiveMapThemeMode);
  }

  private updateMap(options?: google.maps.MapOptions): boolean {
    if (!this.shownMap?.googleMap) return false;
    this.maps.updateMapOptions(this.shownMap, options, this.toolbar.effectiveMapThemeMode);
    return true;
  }

  toggleZoneCategory(category: ZoneCategory): void {
    void this.toolbar.toggleMapZoneCategory(category);
  }

  setMapTypeId(mapTypeId: MapTypeId): void {
    if (!this.shownMap?.googleMap) return;
    this.mapTypeId = mapTypeId;
    this.updateMap({ mapTypeId });
    void this.toolbar.setMapTypeId(mapTypeId);
  }

  setZoneFillOpacity(opacity: unknown): void {
    if (opacity !== null && opacity !== undefined) void this.toolbar.setMapZoneFillOpacity(Number(opacity));
  }
}
