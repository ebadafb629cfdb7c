import { OrvalenDesktopShell } from './desktop-shell';

/** The text on the clipboard; the desktop window, where the page has no right to read it, asks its shell. */
export function readClipboard(): Promise<string> {
  return globalThis.desktopPlatform ? OrvalenDesktopShell.getTextClipboard() : navigator.clipboard.readText();
}

/** Copies a text. Call it from the click itself: this way needs the user's hand, but no permission. */
export function writeClipboard(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position: fixed; opacity: 0';
  // Beside the focused element: an open dialog takes the focus back from anything outside itself.
  (focused?.parentElement ?? document.body).append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return copied;
}
