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

/**
 * Selects the text of a field that was just entered, so that typing replaces it. A key that came in the
 * meantime has replaced the text already: what it wrote must not be selected away.
 */
export function selectUntouched(native: NativeText, isFocused: () => boolean): void {
  const shown = native.value;
  setTimeout(() => {
    if (isFocused() && native.value === shown) native.select();
  });
}
