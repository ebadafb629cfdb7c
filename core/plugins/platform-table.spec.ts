import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { AppLauncherPlugin } from './app-launcher.plugin';
import { AppPlugin } from './app.plugin';
import { BadgePlugin } from './badge.plugin';
import { BiometricPlugin } from './biometric.plugin';
import { KeepScreenOnPlugin } from './keep-screen-on.plugin';
import { KeyboardPlugin } from './keyboard.plugin';
import { PLUGINS_CONFIG } from './plugins-config';
import { SpeechRecognitionPlugin } from './speech-recognition.plugin';
import { SplashScreenPlugin } from './splash-screen.plugin';
import { StatusBarPlugin } from './status-bar.plugin';
import { TextZoomPlugin } from './text-zoom.plugin';

/** A native side that has every operation and writes down what it is asked. */
function nativeSide(calls: unknown[][]) {
  const plugin = (name: string) =>
    new Proxy(
      {},
      {
        get:
          (_, operation) =>
          (...args: unknown[]) =>
            void calls.push([`${name}.${String(operation)}`, ...args]),
      },
    );
  return new Proxy({}, { get: (_, name) => plugin(String(name)) });
}

const open = <T>(type: Type<T>): T => {
  TestBed.configureTestingModule({ providers: [provideCore()] });
  return TestBed.inject(type);
};

type Wrapper = Record<string, (...args: unknown[]) => Promise<unknown>>;

describe('The platform table', () => {
  afterEach(() => {
    leavePlatform();
    vi.restoreAllMocks();
  });

  const heard = () => undefined;
  const login = { username: 'a@b.test', server: 'com.quendra', password: 'Clave123', idLang: 1 };
  const packed = {
    username: 'a@b.test',
    server: 'com.quendra',
    password: '{"password":"Clave123","idLang":1}',
  };

  const noBiometry = { isAvailable: false, biometryType: 0 };

  // The operation, what it asks of a phone's native side, and its answer in the window and in a browser.
  // prettier-ignore
  const rows: [Type<unknown>, string, unknown[], unknown[] | undefined, unknown?][] = [
    [AppPlugin, 'exitApp', [], ['App.exitApp']],
    [AppPlugin, 'minimizeApp', [], ['App.minimizeApp']],
    [AppPlugin, 'getState', [], ['App.getState'], { isActive: true }],
    [AppLauncherPlugin, 'canOpenUrl', [{ url: 'waze' }], ['AppLauncher.canOpenUrl', { url: 'waze' }]],
    [BadgePlugin, 'setBagde', [3], ['Badge.set', { count: 3 }]],
    [BadgePlugin, 'setBagde', [0], ['Badge.clear']],
    [BadgePlugin, 'setBagde', [], ['Badge.clear']],
    [BiometricPlugin, 'isAvailable', [], ['Biometric.isAvailable'], noBiometry],
    [BiometricPlugin, 'setCredentials', [login], ['Biometric.setCredentials', packed]],
    [KeepScreenOnPlugin, 'enable', [], ['KeepAwake.keepAwake']],
    [KeepScreenOnPlugin, 'disable', [], ['KeepAwake.allowSleep']],
    [KeepScreenOnPlugin, 'isSupported', [], ['KeepAwake.isSupported'], { isSupported: false }],
    [KeyboardPlugin, 'hide', [], ['Keyboard.hide']],
    [KeyboardPlugin, 'addListenerDidHide', [heard], ['Keyboard.addListener', 'keyboardDidHide', heard]],
    [SplashScreenPlugin, 'show', [{ fade: 1 }], ['SplashScreen.show']],
    [StatusBarPlugin, 'setStatusBar', ['light'], ['StatusBar.setStyle', { style: 'DARK' }]],
    [StatusBarPlugin, 'setBackgroundColor', [{ color: '#fff' }], ['EdgeToEdge.setBackgroundColor', { color: '#fff' }]],
    [StatusBarPlugin, 'setOverlaysWebView', [{ overlay: true }], undefined],
    [TextZoomPlugin, 'set', [1.2], ['TextZoom.set', { value: 1.2 }]],
    [SpeechRecognitionPlugin, 'getSupportedLanguages', [], ['SpeechRecognition.getSupportedLanguages'], { languages: [] }],
    [SpeechRecognitionPlugin, 'available', [], ['SpeechRecognition.available'], false],
    [SpeechRecognitionPlugin, 'hasPermission', [], ['SpeechRecognition.hasPermission'], false],
    [SpeechRecognitionPlugin, 'start', [{ language: 'es-ES', delayEnd: 1 }], ['SpeechRecognition.start', { language: 'es-ES', popup: false }]],
  ];

  it.each(rows)('%o %s', async (type, operation, args, asked, elsewhere) => {
    const calls: unknown[][] = [];
    const native = nativeSide(calls);
    const device = { getInfo: async () => ({ platform: 'android', isVirtual: false }) };
    standOn(
      'android',
      new Proxy(
        { Device: device },
        { get: (own, name) => Reflect.get(own, name) ?? Reflect.get(native, name) },
      ),
    );
    await (open(type) as Wrapper)[operation](...args);
    const own = calls.filter(
      ([name]) => !/^App\.addListener|^SpeechRecognition\.addListener/.test(name as string),
    );
    expect(own).toEqual(asked ? [asked] : []);

    for (const platform of ['desktop', 'web'] as const) {
      TestBed.resetTestingModule();
      standOn(platform);
      expect(await (open(type) as Wrapper)[operation](...args)).toEqual(elsewhere);
    }
  });

  it('tells the version in the desktop window, where the version check needs it, and not in a browser', async () => {
    standOn('desktop');
    expect(await open(AppPlugin).getInfo()).toMatchObject({ version: '1' });
    TestBed.resetTestingModule();
    standOn('web');
    expect(await open(AppPlugin).getInfo()).toBeUndefined();
  });

  it('sets the text of the status bar the other way round on iOS', async () => {
    const setStyle = vi.fn();
    standOn('ios', { StatusBar: { setStyle } });
    await open(StatusBarPlugin).setStatusBar('light');
    expect(setStyle).toHaveBeenCalledWith({ style: 'LIGHT' });
  });

  it('gives back the biometric credentials it was given, and never fails a refused check', async () => {
    let stored: unknown;
    standOn('ios', {
      Biometric: {
        setCredentials: async (record: unknown) => (stored = record),
        getCredentials: async () => stored,
        verifyIdentity: () => Promise.reject(new Error('not you')),
      },
    });
    const biometric = open(BiometricPlugin);
    expect(await biometric.getCredentials({ server: 'com.quendra' })).toBeUndefined();
    await biometric.setCredentials(login);
    expect(await biometric.getCredentials({ server: 'com.quendra' })).toEqual({
      username: 'a@b.test',
      password: 'Clave123',
      idLang: 1,
    });
    expect(await biometric.auth({ reason: 'login' })).toBe(false);
  });

  it('hands quitting, the badge and outside addresses to the desktop window', async () => {
    const shell = { exitApp: vi.fn(), setBadge: vi.fn(), openWindow: vi.fn() };
    standOn('desktop', { OrvalenDesktopShell: shell });
    await open(AppPlugin).exitApp();
    await TestBed.inject(BadgePlugin).setBagde();
    await TestBed.inject(AppLauncherPlugin).openUrl({ url: 'https://maps.test' });
    expect(shell.exitApp).toHaveBeenCalled();
    expect(shell.setBadge).toHaveBeenCalledWith({ value: 0 });
    expect(shell.openWindow).toHaveBeenCalledWith({ url: 'https://maps.test' });
  });

  it('writes to the console only for the wrappers that are switched on, and never a secret', async () => {
    const log = vi.spyOn(console, 'log').mockReturnValue();
    const say = async (debugEnabled: boolean, debugPlugins: string[]) => {
      TestBed.resetTestingModule();
      TestBed.overrideProvider(PLUGINS_CONFIG, { useValue: { debugEnabled, debugPlugins } });
      await open(KeyboardPlugin).setStyle({ style: 'DARK' });
      await TestBed.inject(BiometricPlugin).setCredentials(login);
    };
    await say(false, ['KeyboardPlugin']);
    await say(true, ['Other']);
    expect(log).not.toHaveBeenCalled();
    await say(true, ['KeyboardPlugin', 'BiometricPlugin']);
    expect(log.mock.calls).toEqual([
      ['KeyboardPlugin.setStyle()', { style: 'DARK' }],
      ['BiometricPlugin.setCredentials()'],
    ]);
  });
});
