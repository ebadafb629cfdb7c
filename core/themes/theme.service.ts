/*
 * Holds the chosen light and dark theme and the display mode, and writes the resulting variables
 * on the document's root element. A start paints twice: at once from a copy of the settings in
 * local storage, then again when the database has answered. After that, a change of mode, of theme
 * or of the system's preference ends in the same steps: paint if the look is affected, save, and
 * announce the current theme through the subject. Apart from this, the phone's status bar is
 * coloured after the screen in front.
 */
import { inject, Injectable } from '@angular/core';
import { AppConfig } from '@core/config/app-config';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { StatusBarPlugin } from '@core/plugins/status-bar.plugin';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { BehaviorSubject } from 'rxjs';
import { findBackgroundColor, idealTextColor } from './status-bar-colors';
import {
  defaultDarkTheme,
  defaultLightTheme,
  type StyleMap,
  type ThemeMode,
  type ThemeScheme,
} from './theme-records';

export type DisplayMode = ThemeMode | 'system';

/**
 * Both theme names are kept whatever the mode, so that a switch finds its theme. Only names are
 * stored; the colours come from the registered themes at each start.
 */
export interface ThemeSettings {
  light: string;
  dark: string;
  mode: DisplayMode;
  statusBarVisible: boolean;
  textZoom: number;
}

/** A screen as the status bar sees it: the tag name of its host element. */
interface ThemedScreen {
  selector?: string;
}

/**
 * Serves as the key in the database and in local storage alike.
 */
const STORAGE_KEY = 'app_theme';
/**
 * Stands in for the system's preference when that can't be asked.
 */
const PREFERRED_MODE: ThemeMode = 'dark';
const DARK_QUERY = '(prefers-color-scheme: dark)';

/** The settings as they were last applied here, at hand at once: the first screen waits for no database. */
const lastLook = {
  get(): Partial<ThemeSettings> | undefined {
    try {
      // With nothing stored this parses "null" and turns it into undefined, because the default
      // parameter of adopt applies to undefined but not to null.
      return JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null') ?? undefined;
    } catch {
      return undefined;
    }
  },
  set(settings: ThemeSettings): void {
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(settings));
    } catch {
      // Without it the next start wears the default colours until the settings have been read.
    }
  },
};

/** Decides how the console looks: the chosen themes, the display mode, and the variables on the document. */
@Injectable({ providedIn: 'root' })
export class ThemeService {
  private readonly storage = inject(StoragePlugin);
  private readonly device = inject(DevicePlugin);
  private readonly statusBar = inject(StatusBarPlugin);

  /**
   * Holds one theme for each mode from the beginning, so that there is something to fall back on
   * before initialize has run.
   */
  availables: ThemeScheme[] = [defaultLightTheme, defaultDarkTheme];
  currentLight = defaultLightTheme;
  currentDark = defaultDarkTheme;
  currentMode: DisplayMode = 'system';
  matchMediaAvailable = true;
  currentStatusBarVisibility = true;
  textZoom = 100;
  bgHeaderColor = '';
  /**
   * Gives its latest value to new subscribers at once; until the stored settings are applied that
   * is the default light theme, whatever is painted.
   */
  readonly changed = new BehaviorSubject<ThemeScheme>(defaultLightTheme);
  readonly checkedComponents: { current?: ThemedScreen; previous?: ThemedScreen } = {};

  /** Adds the deployment's themes; the stored settings are applied a little later. */
  async initialize(themes?: ThemeScheme[]): Promise<void> {
    for (const theme of themes ?? []) {
      // A theme whose name and mode are taken is skipped, so a deployment can't replace the two
      // defaults this way.
      if (!this.findTheme(theme, theme.mode)) this.availables.push(theme);
    }
    // Must follow the loop, since adopt looks the names up among the registered themes. Nothing in
    // this method is awaited, so the first paint is done before the caller gets its promise back.
    this.adopt(lastLook.get());
    this.paint(this.current);
    void this.applyStoredSettings();
    this.followSystem();
  }

  /**
   * Replaces all five settings: what is missing goes back to its default, and so does a theme name
   * that is no longer registered. A zoom of 0 counts as missing, while a status bar visibility of
   * false is kept.
   */
  private adopt(settings: Partial<ThemeSettings> = {}): void {
    this.currentMode = settings.mode ?? 'system';
    this.currentLight = this.findTheme(settings.light ?? '', 'light') ?? defaultLightTheme;
    this.currentDark = this.findTheme(settings.dark ?? '', 'dark') ?? defaultDarkTheme;
    this.currentStatusBarVisibility = settings.statusBarVisible ?? true;
    this.textZoom = settings.textZoom || 100;
  }

  private async applyStoredSettings(): Promise<void> {
    try {
      this.adopt(await this.storage.get<ThemeSettings>(STORAGE_KEY));
    } catch (error) {
      // If reading fails, the look taken from local storage stays and is applied in full below.
      this.log('applyStoredSettings', error);
    }
    await this.setTheme(this.current);
    // Announced even when nothing differs from the first paint, so subscribers learn that the
    // settings are in.
    this.changed.next(this.current);
  }

  private followSystem(): void {
    try {
      // A query object without addEventListener throws here as well and is handled like a missing
      // matchMedia.
      matchMedia(DARK_QUERY).addEventListener('change', ({ matches }) => {
        if (this.currentMode === 'system')
          void this.setCurrent(matches ? this.currentDark : this.currentLight);
      });
    } catch (error) {
      this.systemPreferenceFailed(error);
    }
  }

  private systemPreferenceFailed(error: unknown): void {
    this.log('systemPreference', error);
    // Has to be cleared before setMode, which reads the mode itself and would otherwise ask the
    // failing query again.
    this.matchMediaAvailable = false;
    if (this.currentMode === 'system') void this.setMode(PREFERRED_MODE);
  }

  /** The mode in effect: "system" is resolved to what the system prefers now. */
  get mode(): ThemeMode {
    if (this.currentMode === 'system' && this.matchMediaAvailable) {
      try {
        return matchMedia(DARK_QUERY).matches ? 'dark' : 'light';
      } catch (error) {
        this.systemPreferenceFailed(error);
      }
    }
    return this.currentMode === 'system' ? PREFERRED_MODE : this.currentMode;
  }
  set mode(mode: DisplayMode) {
    void this.setMode(mode);
  }

  async setMode(mode: DisplayMode): Promise<void> {
    // Taken before the change, because the comparison is between looks and not settings: from
    // "system" on a light system to "light", the choice is saved but nothing is painted or
    // announced.
    const before = this.mode;
    this.currentMode = mode;
    await this.saveStorage();
    if (this.mode === before) return;
    await this.setTheme(this.current);
    this.changed.next(this.current);
  }

  get light(): ThemeScheme {
    return this.currentLight;
  }
  /**
   * Changes the choice alone: nothing is painted, saved or announced until another call does so.
   * Undefined is ignored.
   */
  set light(theme: ThemeScheme | undefined) {
    if (theme) this.currentLight = theme;
  }
  get dark(): ThemeScheme {
    return this.currentDark;
  }
  set dark(theme: ThemeScheme | undefined) {
    if (theme) this.currentDark = theme;
  }

  get current(): ThemeScheme {
    return this.mode === 'light' ? this.currentLight : this.currentDark;
  }
  set current(theme: ThemeScheme) {
    void this.setCurrent(theme);
  }

  /**
   * Chooses a theme for its own mode and leaves the display mode as it is. Picking silver in light
   * mode, for instance, saves it as the dark theme, paints nothing and announces the light theme
   * once more. A theme that isn't registered changes nothing.
   */
  async setCurrent(theme: ThemeScheme): Promise<void> {
    const found = this.findTheme(theme, theme.mode);
    if (!found) return;
    if (found.mode === 'light') this.currentLight = found;
    else this.currentDark = found;
    if (found.mode === this.mode) await this.setTheme(found);
    await this.saveStorage();
    this.changed.next(this.current);
  }

  findTheme(theme: ThemeScheme | string, mode: ThemeMode = this.mode): ThemeScheme | undefined {
    const name = typeof theme === 'string' ? theme : theme.name;
    return this.availables.find((available) => available.name === name && available.mode === mode);
  }

  /**
   * The class follows the mode in effect and not the theme handed in, so callers pass a theme of
   * that mode. It sets the root map only and needs no platform answer, which lets the first paint
   * happen without waiting.
   */
  private paint(theme: ThemeScheme): void {
    document.documentElement.classList.toggle('palette-dark', this.mode === 'dark');
    this.applyStyle(theme.style.root);
  }

  /** Writes a theme on the document in one batch. A failure is logged: the console works in any colour. */
  async setTheme(theme?: ThemeScheme): Promise<void> {
    if (!theme) return;
    try {
      // Asked before anything is written: the writes below then run without a pause, and the
      // browser can't show the root colours before the platform's map has covered them.
      const [isIos, isAndroid] = await Promise.all([this.device.isIos, this.device.isAndroid]);
      this.paint(theme);
      if (isIos) this.applyStyle(theme.style.ios);
      if (isAndroid) this.applyStyle(theme.style.md);
      // This saves the settings too, so even a first start with an empty store ends with a full
      // record.
      await this.setStatusBarVisible(this.currentStatusBarVisibility);
    } catch (error) {
      this.log('setTheme', error);
    }
  }

  /**
   * The values go into the root element's inline style, where a later map overrides an earlier
   * one; the platform's map therefore has to come after the root map.
   */
  applyStyle(map: StyleMap): void {
    for (const [name, value] of Object.entries(map)) {
      document.documentElement.style.setProperty(name, value);
      if (name === '--header-color') this.bgHeaderColor = value;
    }
  }

  /** The value a theme wrote for a variable; maps, charts and markers take their colours here. */
  getPropertyValue(name: string): string {
    // Reads the inline style and not the computed one, so a variable set only by a style sheet
    // comes back as an empty string.
    return document.documentElement.style.getPropertyValue(name);
  }

  async saveStorage(): Promise<void> {
    const settings: ThemeSettings = {
      light: this.currentLight.name,
      dark: this.currentDark.name,
      mode: this.currentMode,
      statusBarVisible: this.currentStatusBarVisibility,
      textZoom: this.textZoom,
    };
    // Written first and without waiting, so the next start finds the new look even if the database
    // is slow or refuses.
    lastLook.set(settings);
    await this.storage.set(STORAGE_KEY, settings);
  }

  /** Path of a picture of the current theme. */
  resource(path: string): string {
    return path ? `assets/themes/${this.mode}/${this.current.name}/${path}` : '';
  }

  /** Colours the phone's status bar after the screen in front; without one, after the screen below. */
  async checkStatusBar(component?: ThemedScreen): Promise<void> {
    const checked = this.checkedComponents;
    if (component) {
      // One step back is remembered. After screens A and B, a call without a component returns to
      // A, and a second such call stays there.
      checked.previous = checked.current;
      // Its name is enough: a page that has gone must not live on in here.
      checked.current = { selector: component.selector };
    } else {
      checked.current = checked.previous;
    }
    if (!checked.current?.selector || !(await this.device.isRealPhone)) return;
    const element = document.getElementsByTagName(checked.current.selector)[0];
    if (!element) return;
    let background = findBackgroundColor(element);
    // The screen has neither header nor content, or no background set on them. If it sits inside
    // another screen's content, the surrounding screen is asked instead.
    if (!background) {
      const around = element.closest('ion-content')?.parentElement;
      if (!around) return;
      background = findBackgroundColor(around);
    }
    // An unknown colour counts as dark and gets white text.
    const blackText = idealTextColor(background ?? '') === '#000000';
    // The two branches pass opposite words for the same text colour: a header of #ffce00 calls for
    // black text and sends "dark" on Android but "light" elsewhere. Only Android is given the
    // background as well.
    if (await this.device.isAndroid) {
      await this.statusBar.setBackgroundColor({ color: background ?? '' });
      await this.statusBar.setStatusBar(blackText ? 'dark' : 'light');
    } else {
      await this.statusBar.setStatusBar(blackText ? 'light' : 'dark');
    }
  }

  private log(operation: string, error: unknown): void {
    if (AppConfig.debugEnabled) console.error(`ThemeService.${operation} =>`, error);
  }

  // Nothing uses these at present.

  get lightAvailables(): ThemeScheme[] {
    return this.availables.filter(({ mode }) => mode === 'light');
  }

  get darkAvailables(): ThemeScheme[] {
    return this.availables.filter(({ mode }) => mode === 'dark');
  }

  get statusBarVisible(): boolean {
    return this.currentStatusBarVisibility;
  }

  set statusBarVisible(visible: boolean) {
    void this.setStatusBarVisible(visible);
  }

  private async setStatusBarVisible(visible: boolean): Promise<void> {
    this.currentStatusBarVisibility = visible;
    await this.saveStorage();
    if ((await this.device.isRealPhone) && (await this.device.isAndroid)) await this.statusBar.show();
  }

  isModal(element: Element): boolean {
    return !!element.closest('ion-modal');
  }

  /**
   * Goes by the modal's computed --width, which must be exactly "100%"; an element outside a modal
   * gives false.
   */
  isFullModal(element: Element): boolean {
    const modal = element.closest('ion-modal');
    return !!modal && getComputedStyle(modal).getPropertyValue('--width').trim() === '100%';
  }
}
