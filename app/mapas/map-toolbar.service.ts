/*
 * Holds the choices of the map toolbar in memory, publishes them and stores them on the device.
 * The constructor starts reading the stored record without waiting, so the defaults hold at first;
 * what is chosen meanwhile is collected in `early` and laid over the stored values. Setters check
 * their value and pass it to `change`, which puts a new record, and `savePreferences` publishes it
 * before writing. The theme mode is also held in `mapThemeMode`, which has to stay equal to the
 * one in the record.
 */
import { inject, Injectable, NgZone, type OnDestroy } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import type { ThemeMode } from '@core/themes/theme-records';
import { type DisplayMode, ThemeService } from '@core/themes/theme.service';
import { deepClone } from '@core/util/deep';
import { within } from '@core/util/number';
import { goOnWith } from '@core/util/told';
import { BehaviorSubject } from 'rxjs';

export type ZoneCategory = 'infrastructures' | 'stands' | 'business';
export type ZoneVisibility = Record<ZoneCategory, boolean>;
export type MapTypeId = 'roadmap' | 'satellite';

/** What the toolbar of one map says for all of them. */
export interface MapToolbarPreferences {
  mapTypeId: MapTypeId;
  themeMode: DisplayMode;
  zoneVisibility: ZoneVisibility;
  zoneLabelsVisible: boolean;
  zoneFillOpacity: number;
}

export const ZONE_FILL_OPACITY_DEFAULT = 0.12;
/** How much fuller an active zone is drawn. */
export const ZONE_ACTIVE_OPACITY_DELTA = 0.3;
/** Leaves room for it. */
export const ZONE_FILL_OPACITY_MAX = 1 - ZONE_ACTIVE_OPACITY_DELTA;

export const ZONE_CATEGORIES: readonly ZoneCategory[] = ['infrastructures', 'stands', 'business'];

/**
 * A zone or label switch that the configuration leaves out is off.
 */
function shownAtFirst(): Pick<MapToolbarPreferences, 'zoneVisibility' | 'zoneLabelsVisible'> {
  const {
    labels = false,
    infrastructures = false,
    stands = false,
    business = false,
  } = AppConfig.google?.maps.zones ?? {};
  return { zoneVisibility: { infrastructures, stands, business }, zoneLabelsVisible: labels };
}

/** The preferences of the map toolbar: one record for the whole application, kept on the device. */
@Injectable({ providedIn: 'root' })
export class MapToolbarService implements OnDestroy {
  readonly preferencesStorageKey = 'mapToolbarPreferences';
  /**
   * Stands above `preferences`, which clones it while the fields are being set up.
   */
  readonly defaultPreferences: Readonly<MapToolbarPreferences> = {
    mapTypeId: 'roadmap',
    themeMode: 'system',
    ...shownAtFirst(),
    zoneFillOpacity: ZONE_FILL_OPACITY_DEFAULT,
  };

  private readonly storage = inject(StoragePlugin);
  private readonly theme = inject(ThemeService);
  private readonly zone = inject(NgZone);

  /**
   * The same value as `preferences.themeMode`; `loadPreferences` and `setMapThemeMode` change
   * both.
   */
  mapThemeMode: DisplayMode = 'system';
  /** Every change puts a new record: one that was handed out stays as it was. */
  preferences: MapToolbarPreferences = deepClone(this.defaultPreferences);
  /**
   * May send 'system' again when the device turns light or dark, so listeners should ask
   * `effectiveMapThemeMode` and not skip equal values.
   */
  readonly mapThemeModeChanged = new BehaviorSubject<DisplayMode>(this.mapThemeMode);
  readonly preferencesChanged = new BehaviorSubject<MapToolbarPreferences>(deepClone(this.preferences));

  /**
   * Undefined where the browser has no `matchMedia`; then nothing is listened to.
   */
  private readonly systemThemeQuery = window.matchMedia?.('(prefers-color-scheme: dark)');
  /**
   * Kept in a field, because `ngOnDestroy` has to remove the very function that was added.
   */
  private readonly onSystemTheme = () =>
    this.zone.run(() => {
      if (this.mapThemeMode === 'system') this.mapThemeModeChanged.next('system');
    });
  /** What was chosen before the stored record had been read, and holds against it. */
  private early?: Partial<MapToolbarPreferences> = {};

  constructor() {
    this.systemThemeQuery?.addEventListener('change', this.onSystemTheme);
    void this.loadPreferences();
  }

  ngOnDestroy(): void {
    this.systemThemeQuery?.removeEventListener('change', this.onSystemTheme);
  }

  get effectiveMapThemeMode(): ThemeMode {
    if (this.mapThemeMode !== 'system') return this.mapThemeMode;
    const { systemThemeQuery: query } = this;
    // Light only when the system can be asked and doesn't prefer dark; in every other case dark.
    return this.theme.matchMediaAvailable && query && !query.matches ? 'light' : 'dark';
  }

  /** A stored value that makes no sense gives way to its default, and the mended record is written back. */
  async loadPreferences(): Promise<void> {
    // A failed read is caught and a missing record counts as empty, so the defaults step in field
    // by field.
    const stored = await this.storage
      .get<Partial<MapToolbarPreferences>>(this.preferencesStorageKey)
      .catch(goOnWith());
    const { mapTypeId, themeMode, zoneVisibility, zoneLabelsVisible, zoneFillOpacity } = stored ?? {};
    const defaults = this.defaultPreferences;
    // A stored visibility is taken as a whole: with `{ stands: true }` the other two are off,
    // whatever their defaults say.
    const isShown = (category: ZoneCategory) =>
      (zoneVisibility ?? defaults.zoneVisibility)[category] === true;
    // `early` is spread last, so a choice made during the read wins over the stored one.
    this.preferences = {
      mapTypeId: this.isToolbarMapTypeId(mapTypeId) ? mapTypeId : defaults.mapTypeId,
      themeMode: this.isThemeMode(themeMode) ? themeMode : defaults.themeMode,
      zoneVisibility: {
        infrastructures: isShown('infrastructures'),
        stands: isShown('stands'),
        business: isShown('business'),
      },
      zoneLabelsVisible: (zoneLabelsVisible ?? defaults.zoneLabelsVisible) === true,
      zoneFillOpacity: this.isZoneFillOpacity(zoneFillOpacity) ? zoneFillOpacity : defaults.zoneFillOpacity,
      ...this.early,
    };
    // From here `change` collects nothing more. There is no `await` between the merge and this
    // line, so no choice can fall in between.
    this.early = undefined;
    this.mapThemeMode = this.preferences.themeMode;
    await this.savePreferences();
    // Reads the field again, since the mode may have been changed during the write.
    this.mapThemeModeChanged.next(this.mapThemeMode);
  }

  async savePreferences(): Promise<void> {
    // Published before the write, so maps don't wait for the device; a clone keeps listeners from
    // changing the record.
    this.preferencesChanged.next(deepClone(this.preferences));
    // A device that keeps nothing has them until the window closes.
    await this.storage.set(this.preferencesStorageKey, this.preferences).catch((error: unknown) => {
      console.warn('MapToolbarService.savePreferences() =>', error);
    });
  }

  async setMapThemeMode(mode: DisplayMode): Promise<void> {
    if (!this.isThemeMode(mode) || mode === this.mapThemeMode) return;
    // Set before `change`, so that whoever hears `preferencesChanged` already finds the new
    // effective mode.
    this.mapThemeMode = mode;
    await this.change({ themeMode: mode });
    this.mapThemeModeChanged.next(mode);
  }

  async setMapTypeId(mapTypeId: MapTypeId): Promise<void> {
    // The same value again causes neither a write nor an event.
    if (!this.isToolbarMapTypeId(mapTypeId) || mapTypeId === this.preferences.mapTypeId) return;
    await this.change({ mapTypeId });
  }

  toggleMapZoneCategory(category: ZoneCategory): Promise<void> {
    const { zoneVisibility } = this.preferences;
    // The visibility is copied with one category flipped, so records handed out earlier keep
    // theirs.
    return this.change({ zoneVisibility: { ...zoneVisibility, [category]: !zoneVisibility[category] } });
  }

  async setMapZoneLabelsVisible(visible: boolean): Promise<void> {
    if (visible !== this.preferences.zoneLabelsVisible) await this.change({ zoneLabelsVisible: visible });
  }

  async setMapZoneFillOpacity(opacity: number): Promise<void> {
    // Brought into the range: 5 becomes 0.7, which leaves 0.3 for an active zone. NaN fails the
    // next check and is dropped.
    const zoneFillOpacity = within(opacity, 0, ZONE_FILL_OPACITY_MAX);
    if (!Number.isFinite(zoneFillOpacity) || zoneFillOpacity === this.preferences.zoneFillOpacity) return;
    await this.change({ zoneFillOpacity });
  }

  private change(values: Partial<MapToolbarPreferences>): Promise<void> {
    // While the stored record is being read the values are noted as well; a later choice of the
    // same field replaces the earlier one.
    if (this.early) Object.assign(this.early, values);
    this.preferences = { ...this.preferences, ...values };
    return this.savePreferences();
  }

  isThemeMode(mode: unknown): mode is DisplayMode {
    return ['light', 'dark', 'system'].includes(mode as string);
  }
  isToolbarMapTypeId(id: unknown): id is MapTypeId {
    return id === 'roadmap' || id === 'satellite';
  }
  /**
   * Both ends belong to the range, and the text '0.3' is refused. Unlike the setter, which clips,
   * this makes a stored 0.8 fall back to the default.
   */
  isZoneFillOpacity(opacity: unknown): opacity is number {
    return (
      typeof opacity === 'number' &&
      Number.isFinite(opacity) &&
      opacity >= 0 &&
      opacity <= ZONE_FILL_OPACITY_MAX
    );
  }

  // Nothing uses this at present.

  toggleMapZoneLabels(): Promise<void> {
    return this.setMapZoneLabelsVisible(!this.preferences.zoneLabelsVisible);
  }
}
