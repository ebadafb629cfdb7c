import { inject, Injectable, NgZone } from '@angular/core';

/** Milliseconds without a key after which whoever has the cursor in a field no longer types: callers take their time. */
const PAUSE = 10_000;
const LOOK = 500;

export const FIELDS =
  'textarea, [contenteditable=true], input:not([type=button], [type=checkbox], [type=radio])';

/** Whether somebody is typing. What takes the keyboard and can wait, waits: half a sentence must not answer it. */
@Injectable({ providedIn: 'root' })
export class Typing {
  private lastKey = -Infinity;

  constructor() {
    const noted = () => (this.lastKey = Date.now());
    inject(NgZone).runOutsideAngular(() => document.addEventListener('keydown', noted, { capture: true }));
  }

  get isActive(): boolean {
    return Date.now() - this.lastKey < PAUSE && !!document.activeElement?.matches(FIELDS);
  }

  /** Settles when nobody types. */
  async pause(): Promise<void> {
    while (this.isActive) await new Promise((resolve) => setTimeout(resolve, LOOK));
  }
}
