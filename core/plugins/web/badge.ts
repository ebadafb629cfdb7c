import { nativePlugin } from '../native-host';

/** The unattended count: on the desktop window's icon, or in the tab's title and on an installed page's icon. */
let shown = 0;

interface BadgeNavigator {
  setAppBadge?(count: number): Promise<void>;
}

async function set(count: number): Promise<void> {
  shown = Math.max(0, Math.floor(count) || 0);
  const shell = nativePlugin<{ setBadge(options: { value: number }): Promise<void> }>('OrvalenDesktopShell');
  if (shell?.setBadge) return shell.setBadge({ value: shown });
  const title = document.title.replace(/^\(\d+\) /, '');
  document.title = shown ? `(${shown}) ${title}` : title;
  await (navigator as BadgeNavigator).setAppBadge?.(shown).catch(() => undefined);
}

export const pageBadge = {
  isSupported: () => ({ isSupported: true }),
  get: () => ({ count: shown }),
  set,
  increase: () => set(shown + 1),
  decrease: () => set(shown - 1),
  clear: () => set(0),
};
