/*
 * Runs the theme service against a stubbed store, device and system preference, and checks what it
 * stores, announces and writes on the document. The start helper brings a service to rest before a
 * test begins to record announcements. The document and the local storage are real and outlive a
 * single start, which one of the tests relies on. The colour helpers for the status bar are
 * checked at the end.
 */
import { TestBed } from '@angular/core/testing';
import { DevicePlugin } from '@core/plugins/device.plugin';
import { StatusBarPlugin } from '@core/plugins/status-bar.plugin';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { pause } from '@core/util/pause';
import { RGBToHex } from './spare';
import { getRGBComponents, idealTextColor } from './status-bar-colors';
import { themes } from './theme-records';
import { ThemeService } from './theme.service';

describe('ThemeService', () => {
  let stored: Record<string, unknown>;
  let systemDark: boolean;
  let systemChanges: ((event: { matches: boolean }) => void)[];

  // Starts the service with the given settings in the store, or with an empty store. The first
  // entry of the emitted list is the theme worn at that moment, because the subject repeats its
  // latest value to a new subscriber.
  async function start(settings?: object): Promise<{ theme: ThemeService; emitted: string[] }> {
    stored = settings ? { app_theme: settings } : {};
    const storage = {
      get: async (key: string) => stored[key],
      set: async (key: string, value: unknown) => !!(stored[key] = value),
    };
    // No platform is reported, so only root maps reach the document, and the empty status bar is
    // enough because the service calls it on real phones only.
    TestBed.configureTestingModule({
      providers: [
        { provide: StoragePlugin, useValue: storage },
        { provide: DevicePlugin, useValue: { isIos: false, isAndroid: false, isRealPhone: false } },
        { provide: StatusBarPlugin, useValue: {} },
      ],
    });
    const theme = TestBed.inject(ThemeService);
    await theme.initialize(themes);
    await vi.waitFor(() => expect(stored['app_theme']).toBeTruthy());
    // With settings given, the wait above is met at once. The pause lets the start finish, so that
    // its own announcement isn't recorded as a further one.
    await pause();
    const emitted: string[] = [];
    theme.changed.subscribe(({ mode, name }) => emitted.push(`${mode}/${name}`));
    return { theme, emitted };
  }

  beforeEach(() => {
    systemDark = false;
    systemChanges = [];
    // Reads the flag at each call, so a test can switch the system's preference midway. The
    // listeners are collected to be fired by hand.
    vi.stubGlobal('matchMedia', () => ({
      matches: systemDark,
      addEventListener: (_: string, listener: (event: { matches: boolean }) => void) =>
        systemChanges.push(listener),
    }));
  });
  afterEach(() => vi.unstubAllGlobals());

  const primary = () => document.documentElement.style.getPropertyValue('--color-primary');

  it('follows the system at first, and keeps its settings from the first start', async () => {
    const { theme, emitted } = await start();
    expect(stored['app_theme']).toEqual({
      light: 'default',
      dark: 'default',
      mode: 'system',
      statusBarVisible: true,
      textZoom: 100,
    });
    // The flag and the event must agree: the event picks the theme, but the service asks
    // matchMedia again before it puts that theme on.
    systemDark = true;
    systemChanges.forEach((changed) => changed({ matches: true }));
    await vi.waitFor(() => expect(emitted).toEqual(['light/default', 'dark/default']));
    expect(document.documentElement.classList.contains('palette-dark')).toBe(true);
    expect(theme.resource('home/header.jpg')).toBe('assets/themes/dark/default/home/header.jpg');
  });

  it('applies stored themes, and the default for a name that is gone', async () => {
    // The zoom of 0 is there because it counts as not set and must come back as 100.
    const { theme } = await start({
      light: 'ocean',
      dark: 'gone',
      mode: 'light',
      statusBarVisible: true,
      textZoom: 0,
    });
    expect([theme.current.name, theme.dark.name, theme.textZoom, primary()]).toEqual([
      'ocean',
      'default',
      100,
      '#3880ff',
    ]);
  });

  it('wears at once what it wore last, whatever the database takes', async () => {
    await start({ light: 'ocean', dark: 'default', mode: 'light' });
    // The document still wears ocean from the first start; without this the check below would pass
    // even if nothing was painted.
    document.documentElement.style.removeProperty('--color-primary');
    TestBed.resetTestingModule();
    // The database never answers, so the colour can only come from the copy in local storage, and
    // it has to be there before initialize first waits for anything.
    const never = { get: () => new Promise(() => undefined) };
    TestBed.configureTestingModule({ providers: [{ provide: StoragePlugin, useValue: never }] });
    void TestBed.inject(ThemeService).initialize(themes);
    expect(primary()).toBe('#3880ff');
  });

  it('announces a mode only when it looks different', async () => {
    const { theme, emitted } = await start({ light: 'default', dark: 'silver', mode: 'system' });
    // The system prefers light here, so going from "system" to "light" is stored but changes
    // nothing to be seen, and no entry is added.
    await theme.setMode('light');
    expect(emitted).toEqual(['light/default']);
    await theme.setMode('dark');
    expect(emitted).toEqual(['light/default', 'dark/silver']);
    expect(primary()).toBe('#dedede');
    // With a fixed mode, a change of the system's preference must be ignored.
    systemChanges.forEach((changed) => changed({ matches: false }));
    expect(emitted).toHaveLength(2);
  });

  // The two greys stand on either side of the limit: 255 - 150 is 105, not below it, so white; 255
  // - 151 is 104, so black. The last form gives NaN, which fails the comparison and ends in white.
  it.each([
    ['#ffce00', '#000000'],
    ['#3e3e3e', '#ffffff'],
    ['#969696', '#ffffff'],
    ['#979797', '#000000'],
    ['rgb(1, 2, 3)', '#ffffff'],
  ])('writes on %s in %s', (colour, text) => expect(idealTextColor(colour)).toBe(text));

  it('reads and writes colours', () => {
    expect(getRGBComponents('#ffce00')).toEqual({ R: 255, G: 206, B: 0 });
    expect([RGBToHex('rgb(255, 206, 0)'), RGBToHex('rgb(255 206 0)')]).toEqual(['#ffce00', '#ffce00']);
  });
});
