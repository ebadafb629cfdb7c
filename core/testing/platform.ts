import type { NativeHost } from '@core/plugins/native-host';

type Plugins = Record<string, Record<string, unknown>>;

/** Puts the page on a phone, into the desktop window or into a plain browser, with the given native plug-ins. */
export function standOn(platform: 'ios' | 'android' | 'desktop' | 'web', plugins: Plugins = {}): void {
  const host = { name: platform, plugins } as NativeHost;
  const isPhone = platform === 'ios' || platform === 'android';
  if (isPhone) (plugins['Device'] ??= {})['getId'] ??= async () => platform;
  globalThis.phonePlatform = isPhone ? host : undefined;
  globalThis.desktopPlatform = platform === 'desktop' ? host : undefined;
  const agent = `Test ${platform === 'desktop' ? 'QuendraDesktop/1.0' : 'Browser/1.0'}`;
  Object.defineProperty(navigator, 'userAgent', { value: agent, configurable: true });
}

export function leavePlatform(): void {
  globalThis.phonePlatform = globalThis.desktopPlatform = undefined;
  Reflect.deleteProperty(navigator, 'userAgent');
}
