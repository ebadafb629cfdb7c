/*
 * Sets up a Google map and keeps its options and styles right afterwards. `initializeMap` puts the
 * platform's options on a new map and finds its centre; later changes go through
 * `updateMapOptions`, which builds the whole style list anew from the settings, the dark styles
 * and the rules stored for that map. Those stored rules therefore have to be in `additionalStyles`
 * before the options are updated. The settings arrive through a callback, so whatever reads them
 * has a fallback.
 */
import { inject } from '@angular/core';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { BlobService } from '@core/api/blob.service';
import { UserService } from '@core/auth/user.service';
import { AbstractBaseClass } from '@core/base/abstract-base-class';
import { AppConfig } from '@core/config/app-config';
import type { ThemeMode } from '@core/themes/theme-records';
import { ThemeService } from '@core/themes/theme.service';
import { deepClone } from '@core/util/deep';
import { memoLast } from '@core/util/memo';
import { first, type Observable } from 'rxjs';
import { MapToolbarService } from './map-toolbar.service';
import { MapsLibrary } from './maps-library';
import type { MapsSettings } from './maps.model';
import { toBoundsLiteral, toGoogleBounds } from './shared/lat-lng';
import { darkMapStyles, mutedLabels } from './shared/map-styles';
import type { MapView } from './shared/map-view';
import { deepMergeOptions } from './shared/marker-handle';

type Position = google.maps.LatLng | google.maps.LatLngLiteral;

const FIRST_ZOOM = 9;
/** Closer up one reads in which street somebody is. */
const STREETS_FROM = 16;

/** How a map looks: its options, its styles, where it begins. */
export abstract class MapLooksService extends AbstractBaseClass {
  protected readonly theme = inject(ThemeService);
  private readonly library = inject(MapsLibrary);
  private readonly toolbar = inject(MapToolbarService);
  private readonly user = inject(UserService);
  private readonly flotas = inject(FlotasService);

  /**
   * Undefined until the first value has come, hence the `?.` and the fallback wherever it is read.
   */
  mapsSettings?: MapsSettings;

  /** Style rules that screens add to their own map. */
  private readonly additionalStyles = new WeakMap<google.maps.Map, google.maps.MapTypeStyle[]>();

  constructor() {
    super();
    void inject(BlobService).follow<MapsSettings>('mapsSettings', (value) => (this.mapsSettings = value));
  }

  /** Whether the maps library is there; it is asked for when it isn't. */
  googleApiReady(): Promise<boolean> {
    return this.library.load();
  }

  get googleApiRefused(): Observable<void> {
    return this.library.refused;
  }

  /**
   * The mode of the maps, which may differ from that of the application; `stylesFor` takes the
   * application's when no mode is passed.
   */
  get effectiveMapThemeMode(): ThemeMode {
    return this.toolbar.effectiveMapThemeMode;
  }

  /** Gives a new map its options, its styles and the place where it begins. */
  initializeMap(
    map: MapView,
    location?: Position | null,
    themeMode?: ThemeMode,
    additionalStyles?: google.maps.MapTypeStyle[],
  ): void {
    const { googleMap } = map;
    if (!googleMap) return;
    // A clone, so that the map isn't given the objects of the shared settings.
    googleMap.setOptions(deepClone(this.mapsSettings?.options ?? {}, deepMergeOptions()));
    // Before the options are updated, because `stylesFor` reads the stored rules.
    this.storeAdditionalMapStyles(map, additionalStyles);
    // A given location comes first, then the centre of the fleet, then the default of the
    // settings, and last that of the configuration.
    const center = location ?? this.resolveUserFleetMapCenter();
    const somewhere = this.mapsSettings?.defaultLocation ?? AppConfig.google.maps.defaultLocation;
    this.updateMapOptions(map, { location: center ?? somewhere }, themeMode);
    // The fleets of a call centre may still be on their way. With a location given, `center` is
    // set and the map doesn't jump later.
    if (!center && this.user.isCallCenter) this.centerOnceFleetsAreLoaded(googleMap);
    this.solveIssueAvoidOverlayGreyDivOnClick(map);
    googleMap.addListener('click', () => this.solveIssueAvoidInfoWindowOnMapClick(map));
  }

  /** Unless somebody has moved the map in the meantime. */
  private centerOnceFleetsAreLoaded(googleMap: google.maps.Map): void {
    // Only dragging counts as moving; a zoom alone doesn't stop the centring.
    let moved = false;
    const drag = googleMap.addListener('dragstart', () => (moved = true));
    this.flotas.flotasLoadedSubject.pipe(first()).subscribe(() => {
      drag.remove();
      const center = this.resolveUserFleetMapCenter();
      if (center && !moved) googleMap.setCenter(center);
    });
  }

  resolveUserFleetMapCenter(): google.maps.LatLng | undefined {
    return this.userFleetBounds?.getCenter();
  }
  /** Where the user's fleet drives. */
  get userFleetBounds(): google.maps.LatLngBounds | undefined {
    // A client has no fleet area. A call centre takes its default fleet, or else the first of the
    // list; others take the fleet of their own company.
    const { user, flotas } = this;
    if (user.isCliente) return undefined;
    const flota = user.isCallCenter
      ? (flotas.flotaPredeterminada ?? flotas.allFlotas[0])
      : user.user?.proveedor?.empresa?.flota;
    const bounds = parseMapBounds(flota?.mapBounds as string | undefined);
    return toGoogleBounds(toBoundsLiteral(bounds));
  }

  /** Where the fleet's own zones have names, those of the ground step back, until one looks for a street. */
  applyZoneBaseMapStyles(map: MapView, areNamed: boolean): void {
    const mode = this.effectiveMapThemeMode;
    // A zoom that isn't known yet counts as 0, thus as far: at 15 the labels are muted, at 16 they
    // are back.
    const isFar = (map.googleMap?.getZoom() ?? 0) < STREETS_FROM;
    const styles = areNamed && isFar ? this.muted(mode) : undefined;
    // Compared by reference, so it holds only while `muted` gives the same array for the same
    // mode. Without this check each call would set all the styles again.
    const isSame = !map.googleMap || styles === this.additionalStyles.get(map.googleMap);
    if (!isSame) this.setAdditionalMapStyles(map, styles ?? [], mode);
  }
  private readonly muted = memoLast(mutedLabels);

  /**
   * There is one list for each map: what is passed replaces the rules stored before, and an empty
   * list removes them.
   */
  setAdditionalMapStyles(map: MapView, styles: google.maps.MapTypeStyle[], themeMode?: ThemeMode): void {
    if (!map.googleMap) return;
    this.storeAdditionalMapStyles(map, styles);
    this.updateMapOptions(map, {}, themeMode);
  }

  storeAdditionalMapStyles({ googleMap }: MapView, styles?: google.maps.MapTypeStyle[]): void {
    if (!googleMap) return;
    // An empty list isn't kept, so `get` gives undefined, which `applyZoneBaseMapStyles` compares
    // with when nothing is to be muted.
    if (styles?.length) this.additionalStyles.set(googleMap, styles);
    else this.additionalStyles.delete(googleMap);
  }

  /**
   * `location` is taken out because the library calls it `center`. The other options are spread
   * last and win over the values set here.
   */
  updateMapOptions(
    map: MapView | undefined,
    { location, ...options }: google.maps.MapOptions & { location?: Position | null } = {},
    themeMode?: ThemeMode,
  ): void {
    const { googleMap } = map ?? {};
    if (!googleMap) return;
    // The type that is being set counts before the present one, so a change to satellite drops the
    // dark styles in the same call.
    const type = options.mapTypeId ?? googleMap.getMapTypeId();
    googleMap.setOptions({
      disableDefaultUI: true,
      styles: this.stylesFor(googleMap, type, themeMode),
      zoom: googleMap.getZoom() ?? FIRST_ZOOM,
      ...(location && { center: location }),
      ...options,
    });
  }

  private stylesFor(
    googleMap: google.maps.Map | undefined,
    type: string | undefined,
    mode: ThemeMode = this.theme.mode,
  ): google.maps.MapTypeStyle[] {
    // Pictures from above have no night.
    const isDark = mode === 'dark' && (type ?? 'roadmap') === 'roadmap';
    // The order matters, as later rules win over earlier ones: settings, then dark, then those of
    // the screen.
    return [
      ...deepClone(this.mapsSettings?.options?.styles ?? []),
      ...(isDark ? darkMapStyles : []),
      ...((googleMap && this.additionalStyles.get(googleMap)) ?? []),
    ];
  }

  // What the maps library leaves lying on a map

  /** A grey sheet over the whole map, some time after it was drawn. */
  solveIssueAvoidOverlayGreyDivOnClick({ googleMap }: MapView, attempts = 15): void {
    const page = googleMap?.getDiv();
    if (!page) return;
    // Looks every 300 ms until the sheet is found or the map has left the page. With 15 attempts
    // the last look comes after about 4.5 seconds.
    const look = (left: number) => {
      const sheet = greySheetIn(page);
      sheet?.style.setProperty('background-color', 'transparent', 'important');
      sheet?.style.setProperty('border', 'none', 'important');
      if (!sheet && left > 1 && page.isConnected) setTimeout(look, 300, left - 1);
    };
    // Outside Angular, so that the repeated timers don't set off change detection.
    this.zone.runOutsideAngular(() => setTimeout(look, 300, attempts));
  }

  /** The window of a place that was clicked. */
  solveIssueAvoidInfoWindowOnMapClick({ googleMap }: MapView): void {
    // The parent is hidden and not removed, so the library's elements stay in place.
    for (const opened of googleMap?.getDiv().querySelectorAll('.gm-style-iw[role=dialog]') ?? []) {
      opened.parentElement!.style.display = 'none';
    }
  }

  // Nothing uses this at present.

  defaultMapStyles({ googleMap }: MapView, themeMode?: ThemeMode): google.maps.MapTypeStyle[] {
    return this.stylesFor(googleMap, googleMap?.getMapTypeId(), themeMode);
  }
}

/**
 * Searches the children first and then what lies below them. Only inline styles are read: a
 * missing `zIndex` gives 0 and is no sheet.
 */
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
