import { nativePlugin } from './native-host';

export interface OutsideWindow {
  url: string;
  optionsWindow?: { width: number; height: number };
}

interface DesktopNotice<N = unknown> {
  package: string;
  title: string;
  message: string;
  /** The notification it was raised for; the answer when the user clicks the notice. */
  nu: N;
}

/** What the desktop window does for the page. */
interface OrvalenDesktopShellSide {
  exitApp(): Promise<void>;
  getTextClipboard(): Promise<string>;
  openWindow(options: OutsideWindow): Promise<unknown>;
  closeWindow(): Promise<void>;
  getUrl(): Promise<{ url: string; isClosed: boolean }>;
  setBadge(options: { value: number }): Promise<void>;
  showNotification<N>(notice: DesktopNotice<N>): Promise<N | undefined>;
  playSound(options: unknown): Promise<void>;
  stopSound(): Promise<void>;
}

const notOnWeb = async (options: unknown) => console.log('not implemented on web', options);

const webForm: OrvalenDesktopShellSide = {
  exitApp: async () => undefined,
  getTextClipboard: async () => '',
  openWindow: async (options) => options,
  closeWindow: async () => undefined,
  getUrl: async () => ({ url: 'not implemented', isClosed: true }),
  setBadge: notOnWeb,
  showNotification: async (notice) => void (await notOnWeb(notice)),
  playSound: notOnWeb,
  stopSound: async () => undefined,
};

/** Asked anew at each call, since the window puts its side into the page before the page's own scripts. */
export const OrvalenDesktopShell: OrvalenDesktopShellSide = new Proxy(webForm, {
  get: (form, name: keyof OrvalenDesktopShellSide) =>
    nativePlugin<OrvalenDesktopShellSide>('OrvalenDesktopShell')?.[name] ?? form[name],
});
