import { inject, Injectable, NgZone } from '@angular/core';
import { pause } from '@core/util/pause';

/** Milliseconds without a key after which whoever has the cursor in a field no longer types: callers take their time. */
const STOPPED_TYPING_AFTER_MS = 10_000;
const LOOK_EVERY_MS = 500;
/** Milliseconds without a key or a click after which nobody is about to press the next one. */
export const HANDS_REST_AFTER_MS = 1_200;

export const FIELDS =
  'textarea, [contenteditable=true], input:not([type=button], [type=checkbox], [type=radio])';

/** A page that leads from question to question: its buttons take letters and figures, too. */
const GUIDED = '.guided';

/** Where one chooses: a list, a question, a calendar. */
const CHOOSERS = 'ion-modal, ion-popover, ion-action-sheet, ion-alert, [popover]:popover-open';

/**
 * Whether somebody is typing, choosing or dragging. What takes the keyboard and can wait, waits: half a sentence must not
 * answer it.
 */
@Injectable({ providedIn: 'root' })
export class Typing {
  private lastUse = -Infinity;
  private isDragging = false;

  constructor() {
    // At the window: keys that are kept for a page on its way get no further.
    const listen = (event: string, isDragging?: boolean) =>
      window.addEventListener(
        event,
        () => {
          this.lastUse = Date.now();
          this.isDragging = isDragging ?? this.isDragging;
        },
        { capture: true },
      );
    inject(NgZone).runOutsideAngular(() => {
      listen('keydown');
      listen('pointerdown', true);
      listen('pointerup', false);
      listen('pointercancel', false);
    });
  }

  get isActive(): boolean {
    // Whoever has just pressed a key or a button is about to press the next one, wherever that is.
    if (this.isDragging || Date.now() - this.lastUse < HANDS_REST_AFTER_MS) return true;
    const isAsked = () =>
      !!document.activeElement?.matches(FIELDS) ||
      !!document.activeElement?.closest(GUIDED) ||
      !!document.querySelector(CHOOSERS);
    return Date.now() - this.lastUse < STOPPED_TYPING_AFTER_MS && isAsked();
  }

  /** Milliseconds since the last key or click. */
  get idle(): number {
    return Date.now() - this.lastUse;
  }

  /** Nobody is in the middle of something, not even on the way through a list: a button may be laid under their hands. */
  get isResting(): boolean {
    const { activeElement: active, body } = document;
    if (this.isDragging) return false;
    if (!active || active === body) return true;
    return (
      Date.now() - this.lastUse > HANDS_REST_AFTER_MS &&
      !active.matches(FIELDS) &&
      !active.closest(`${GUIDED}, ${CHOOSERS}`)
    );
  }

  /** Something is begun under the hands: a text, an answer, a way through questions. An empty field is no beginning. */
  get hasBegun(): boolean {
    const active = document.activeElement as HTMLInputElement | null;
    if (this.isDragging || active?.closest(`${GUIDED}, ${CHOOSERS}`)) return true;
    return !!active?.matches(FIELDS) && !!(active.value ?? active.textContent);
  }

  /** Settles when nobody does. */
  async pause(): Promise<void> {
    while (this.isActive) await pause(LOOK_EVERY_MS);
  }
}
