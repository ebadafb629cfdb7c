import type { ControlField } from './abstract-control';

export type NativeText = HTMLInputElement | HTMLTextAreaElement;

/** A text field of the screen kit. */
export interface TextField extends ControlField {
  setFocus?(): Promise<void>;
  getInputElement?(): Promise<NativeText>;
}

/** Writes a text into a field; the caret of a user who is in it stays where it was. */
export function writeKeepingCaret(field: TextField, text: unknown, native?: NativeText): void {
  if (field.value === text) return;
  const focused = native && native === document.activeElement;
  const [start, end] = focused ? [native.selectionStart, native.selectionEnd] : [null, null];
  field.value = text;
  if (start !== null) native?.setSelectionRange(start, end);
}

/** The native element that a focus event of the kit's field is about. */
export const focusedNative = (event: Event): NativeText | undefined =>
  (event as CustomEvent<FocusEvent | undefined>).detail?.target as NativeText | undefined;

/** Fields that one was drawn away from: another window, or what came up over them, has taken the focus. */
const interrupted = new WeakSet<EventTarget>();
const OVERLAYS = 'ion-alert, ion-action-sheet, ion-loading, ion-modal, ion-popover, ion-toast';

function noteLeaving({ target, relatedTarget }: FocusEvent): void {
  const overlay = (relatedTarget as Element | null)?.closest(OVERLAYS);
  const isDrawnAway = target === document.activeElement || (overlay && !overlay.contains(target as Node));
  if (isDrawnAway) interrupted.add(target!);
  else interrupted.delete(target!);
}

/**
 * Selects the text of a field that was just entered, so that the very next key replaces it. Whoever comes back to half a
 * sentence goes on with it.
 */
export function selectOnEntry(native?: NativeText): void {
  // Added once, however often.
  document.addEventListener('focusout', noteLeaving, true);
  if (native && interrupted.delete(native)) return;
  // Selecting brings the focus back: a window in front that has taken it would take it again, and so on for ever.
  if (!native || native !== document.activeElement) return;
  native.select();
  if (!native.matches(':active')) return;
  // The press that brought the focus sets the caret when it ends; one that was drawn out chose for itself.
  const release = () => {
    const isIn = native === document.activeElement;
    if (isIn && native.selectionStart === native.selectionEnd) native.select();
  };
  document.addEventListener('click', release, { capture: true, once: true });
}
