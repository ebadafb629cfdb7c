/**
 * What surrounds the page: the desktop window or a phone's web view. Each offers its plug-ins by name; in a
 * plain browser there is neither.
 */
export interface NativeHost {
  /** "ios" or "android" on a phone, "desktop" in the desktop window. */
  name: string;
  plugins: Record<string, NativePlugin | undefined>;
}

type NativePlugin = Record<string, ((...args: never[]) => unknown) | undefined>;

/** A listener on a native event; `remove` ends it. */
export interface ListenerHandle {
  remove(): unknown;
}

declare global {
  var desktopPlatform: NativeHost | undefined;
  var phonePlatform: NativeHost | undefined;
}

/** A plug-in's native side, or nothing where the host has none. */
export function nativePlugin<T extends object>(name: string): Partial<T> | undefined {
  const host = globalThis.phonePlatform ?? globalThis.desktopPlatform;
  return host?.plugins[name] as Partial<T> | undefined;
}
