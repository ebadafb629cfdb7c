import { ListenerHandle, nativePlugin } from './native-host';
import { applicationInfo, applicationState, launchAddress } from './web/application';
import { pageBadge } from './web/badge';
import { openOutside } from './web/open-outside';

/**
 * Who answers an operation on each platform: a native operation by its name, or a function of our own. Where a
 * platform has no entry, or the native side lacks the operation, the caller gets the neutral answer.
 */
export interface Row<A extends unknown[], R> {
  phone?: Side<A, R>;
  desktop?: Side<A, R>;
  web?: Side<A, R>;
  neutral?: R;
  /** The arguments hold secrets and never reach the console. */
  secret?: boolean;
}

type Side<A extends unknown[], R> =
  `${string}.${string}` | ((...args: A) => R | undefined | Promise<R | undefined>);

function row<F extends (...args: never[]) => unknown>(
  sides: Row<Parameters<F>, ReturnType<F>>,
): Row<Parameters<F>, ReturnType<F>> {
  return sides;
}

type Nothing = () => void;
type Handler = (event: unknown) => void;
type AddListener = (handler: Handler) => ListenerHandle | undefined;

interface Listening {
  addListener(event: string, handler: Handler): ListenerHandle | Promise<ListenerHandle>;
}

const listen = (plugin: string, event: string) =>
  row<AddListener>({
    phone: (handler) => nativePlugin<Listening>(plugin)?.addListener?.(event, handler),
  });

export interface BiometricCredentials {
  /** The user's e-mail address. */
  username: string;
  password: string;
  /** The application's package identifier. */
  server: string;
  idLang: number;
}

interface BiometricSide {
  setCredentials(record: { username: string; password: string; server: string }): Promise<void>;
  getCredentials(options: { server: string }): Promise<{ username: string; password: string } | undefined>;
  verifyIdentity(options: BiometricPrompt): Promise<unknown>;
}

interface BiometricPrompt {
  reason?: string;
  title?: string;
}

const biometric = () => nativePlugin<BiometricSide>('Biometric');

interface StatusBarSide {
  show(): Promise<void>;
  hide(): Promise<void>;
  setOverlaysWebView(options: { overlay: boolean }): Promise<void>;
  setStyle(options: { style: StatusBarStyle }): Promise<void>;
}

type StatusBarStyle = 'DARK' | 'LIGHT' | 'DEFAULT';

const statusBar = () => nativePlugin<StatusBarSide>('StatusBar');
const onIos = () => globalThis.phonePlatform?.name === 'ios';

export interface ListeningOptions {
  language?: string;
  maxResults?: number;
  prompt?: string;
  partialResults?: boolean;
}

interface ListeningAnswer {
  status?: string;
  matches?: string[];
}

interface SpeechSide {
  start(options: ListeningOptions & { popup: boolean }): Promise<ListeningAnswer>;
}

export const platformTable = {
  AppPlugin: {
    exitApp: row<Nothing>({ phone: 'App.exitApp', desktop: 'OrvalenDesktopShell.exitApp' }),
    minimizeApp: row<Nothing>({ phone: 'App.minimizeApp' }),
    getInfo: row<() => ReturnType<typeof applicationInfo> | undefined>({
      phone: 'App.getInfo',
      desktop: applicationInfo,
    }),
    getState: row<() => { isActive: boolean }>({
      phone: 'App.getState',
      desktop: applicationState,
      neutral: { isActive: true },
    }),
    getLaunchUrl: row<() => { url: string } | undefined>({
      phone: 'App.getLaunchUrl',
      desktop: launchAddress,
      web: launchAddress,
    }),
  },

  AppLauncherPlugin: {
    openUrl: row<(options: { url: string }) => unknown>({
      phone: 'AppLauncher.openUrl',
      desktop: 'OrvalenDesktopShell.openWindow',
      web: ({ url }) => openOutside(url),
    }),
    canOpenUrl: row<(options: { url: string }) => { value: boolean } | undefined>({
      phone: 'AppLauncher.canOpenUrl',
    }),
  },

  BadgePlugin: {
    isSupported: row<() => { isSupported: boolean }>({
      phone: 'Badge.isSupported',
      desktop: pageBadge.isSupported,
      web: pageBadge.isSupported,
      neutral: { isSupported: false },
    }),
    get: row<() => { count: number }>({
      phone: 'Badge.get',
      desktop: pageBadge.get,
      web: pageBadge.get,
      neutral: { count: 0 },
    }),
    increase: row<Nothing>({ phone: 'Badge.increase', desktop: pageBadge.increase, web: pageBadge.increase }),
    decrease: row<Nothing>({ phone: 'Badge.decrease', desktop: pageBadge.decrease, web: pageBadge.decrease }),
    clear: row<Nothing>({ phone: 'Badge.clear', desktop: pageBadge.clear, web: pageBadge.clear }),
    checkPermissions: row<() => { display: string }>({
      phone: 'Badge.checkPermissions',
      neutral: { display: 'granted' },
    }),
    requestPermissions: row<() => { display: string }>({
      phone: 'Badge.requestPermissions',
      neutral: { display: 'granted' },
    }),
    setBagde: row<(count?: number) => void>({
      phone: (count = 0) => {
        const badge = nativePlugin<{ set(options: { count: number }): void; clear(): void }>('Badge');
        return count > 0 ? badge?.set?.({ count }) : badge?.clear?.();
      },
      desktop: (count = 0) => pageBadge.set(count),
      web: (count = 0) => pageBadge.set(count),
    }),
  },

  BiometricPlugin: {
    isAvailable: row<() => { isAvailable: boolean; biometryType: number }>({
      phone: 'Biometric.isAvailable',
      neutral: { isAvailable: false, biometryType: 0 },
    }),
    // The native record has one secret field: password and language travel in it together.
    setCredentials: row<(credentials: BiometricCredentials) => void>({
      secret: true,
      phone: ({ username, server, password, idLang }) =>
        biometric()?.setCredentials?.({ username, server, password: JSON.stringify({ password, idLang }) }),
    }),
    getCredentials: row<(options: { server: string }) => Omit<BiometricCredentials, 'server'> | undefined>({
      phone: async (options) => {
        const stored = await biometric()?.getCredentials?.(options);
        return stored?.password ? { username: stored.username, ...JSON.parse(stored.password) } : undefined;
      },
    }),
    deleteCredentials: row<(options: { server: string }) => void>({ phone: 'Biometric.deleteCredentials' }),
    auth: row<(prompt?: BiometricPrompt) => boolean | undefined>({
      phone: async (prompt = {}) => {
        const verify = biometric()?.verifyIdentity;
        if (!verify) return false;
        return verify(prompt).then(
          () => true,
          () => false,
        );
      },
    }),
  },

  KeepScreenOnPlugin: {
    enable: row<Nothing>({ phone: 'KeepAwake.keepAwake' }),
    disable: row<Nothing>({ phone: 'KeepAwake.allowSleep' }),
    isSupported: row<() => { isSupported: boolean }>({
      phone: 'KeepAwake.isSupported',
      neutral: { isSupported: false },
    }),
  },

  KeyboardPlugin: {
    addListenerWillShow: listen('Keyboard', 'keyboardWillShow'),
    addListenerDidShow: listen('Keyboard', 'keyboardDidShow'),
    addListenerWillHide: listen('Keyboard', 'keyboardWillHide'),
    addListenerDidHide: listen('Keyboard', 'keyboardDidHide'),
    setAccessoryBarVisible: row<(options: { isVisible: boolean }) => void>({
      phone: 'Keyboard.setAccessoryBarVisible',
    }),
    setStyle: row<(options: { style: string }) => void>({ phone: 'Keyboard.setStyle' }),
    setResizeMode: row<(options: { mode: string }) => void>({ phone: 'Keyboard.setResizeMode' }),
    setScroll: row<(options: { isDisabled: boolean }) => void>({ phone: 'Keyboard.setScroll' }),
    show: row<Nothing>({ phone: 'Keyboard.show' }),
    hide: row<Nothing>({ phone: 'Keyboard.hide' }),
  },

  SplashScreenPlugin: {
    show: row<(options?: unknown) => void>({
      phone: () => nativePlugin<{ show(): void }>('SplashScreen')?.show?.(),
    }),
    hide: row<Nothing>({ phone: 'SplashScreen.hide' }),
  },

  StatusBarPlugin: {
    show: row<(options?: unknown) => void>({
      phone: async () => {
        if (onIos()) await statusBar()?.setOverlaysWebView?.({ overlay: true });
        await statusBar()?.show?.();
      },
    }),
    hide: row<(options?: unknown) => void>({
      phone: async () => {
        if (onIos()) await statusBar()?.setOverlaysWebView?.({ overlay: false });
        await statusBar()?.hide?.();
      },
    }),
    showStatus: row<(options?: unknown) => void>({ phone: 'StatusBar.show' }),
    hideStatus: row<(options?: unknown) => void>({ phone: 'StatusBar.hide' }),
    setBackgroundColor: row<(options: { color: string }) => void>({
      phone: (options) => {
        const name = onIos() ? 'StatusBar' : 'EdgeToEdge';
        return nativePlugin<{ setBackgroundColor(o: { color: string }): void }>(name)?.setBackgroundColor?.(
          options,
        );
      },
    }),
    getInfo: row<() => unknown>({ phone: 'StatusBar.getInfo' }),
    setOverlaysWebView: row<(options: { overlay: boolean }) => void>({
      phone: (options) => (onIos() ? statusBar()?.setOverlaysWebView?.(options) : undefined),
    }),
    setStyle: row<(options: { style: StatusBarStyle }) => void>({ phone: 'StatusBar.setStyle' }),
    // The two systems name the style after opposite things: the bar's background and its text.
    setStatusBar: row<(mode: 'light' | 'dark') => void>({
      phone: (mode) => statusBar()?.setStyle?.({ style: (mode === 'light') === onIos() ? 'LIGHT' : 'DARK' }),
    }),
    enableEdgeToEdge: row<Nothing>({ phone: 'EdgeToEdge.enable' }),
    disableEdgeToEdge: row<Nothing>({ phone: 'EdgeToEdge.disable' }),
    getInsetsEdgeToEdge: row<() => unknown>({ phone: 'EdgeToEdge.getInsets' }),
  },

  TextZoomPlugin: {
    set: row<(value: number) => void>({
      phone: (value) => nativePlugin<{ set(options: { value: number }): void }>('TextZoom')?.set?.({ value }),
    }),
  },

  SpeechRecognitionPlugin: {
    getSupportedLanguages: row<() => { languages: string[] }>({
      phone: 'SpeechRecognition.getSupportedLanguages',
      neutral: { languages: [] },
    }),
    start: row<(options: ListeningOptions) => ListeningAnswer | undefined>({
      phone: ({ language, maxResults, prompt, partialResults }) =>
        nativePlugin<SpeechSide>('SpeechRecognition')?.start?.({
          language,
          maxResults,
          prompt,
          partialResults,
          popup: false,
        }),
    }),
    stop: row<Nothing>({ phone: 'SpeechRecognition.stop' }),
    available: row<() => { available: boolean } | false>({
      phone: 'SpeechRecognition.available',
      neutral: false,
    }),
    hasPermission: row<() => { permission: boolean } | false>({
      phone: 'SpeechRecognition.hasPermission',
      neutral: false,
    }),
    requestPermissions: row<() => unknown>({ phone: 'SpeechRecognition.requestPermissions' }),
  },
};

export type PlatformTable = typeof platformTable;
