import { inject, Injectable, NgZone } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { pause } from '@core/util/pause';
import { goOnWith } from '@core/util/told';
import { EMPTY, lastValueFrom, type Observable } from 'rxjs';

/** Milliseconds in which the page that was asked for has the machine to itself. */
const HEAD_START_MS = 1500;
/** Milliseconds between two pages: all of them at once are seconds of work for an office machine. */
const NEXT_PAGE_AFTER_MS = 700;

const idle = () =>
  new Promise((resolve) =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: 1000 }) : setTimeout(resolve),
  );

/** Brings the other pages too, one at a time and only while there is nothing better to do. */
@Injectable({ providedIn: 'root' })
export class CalmPreloading implements PreloadingStrategy {
  private readonly zone = inject(NgZone);
  private readonly waiting = new Map<Route, () => Observable<unknown>>();

  /** The router asks for all of them at once, before its first page shows: here they only line up. */
  preload(route: Route, load: () => Observable<unknown>): Observable<unknown> {
    // Waiting is no reason to check the page that somebody works on.
    if (!this.waiting.size) this.zone.runOutsideAngular(() => void this.bring());
    this.waiting.set(route, load);
    return EMPTY;
  }

  private async bring(): Promise<void> {
    await pause(HEAD_START_MS);
    for (const [route, load] of this.waiting) {
      await pause(NEXT_PAGE_AFTER_MS);
      await idle();
      // Without network for a moment: the next navigation asks again for what is missing.
      await this.zone.run(() => lastValueFrom(load(), { defaultValue: null })).catch(goOnWith());
      this.waiting.delete(route);
    }
  }
}
