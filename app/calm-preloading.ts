import { inject, Injectable, NgZone } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { pause } from '@core/util/pause';
import { catchError, EMPTY, from, type Observable, switchMap } from 'rxjs';

/** Milliseconds in which the page that was asked for has the machine to itself. */
const HEAD_START = 1500;
/** Milliseconds between two pages: all of them at once are seconds of work for an office machine. */
const BREATH = 700;

const idle = () =>
  new Promise((resolve) =>
    'requestIdleCallback' in window ? requestIdleCallback(resolve, { timeout: 1000 }) : setTimeout(resolve),
  );

/** Brings the other pages too, one at a time and only while there is nothing better to do. */
@Injectable({ providedIn: 'root' })
export class CalmPreloading implements PreloadingStrategy {
  private readonly zone = inject(NgZone);
  private last: Promise<unknown> = this.zone.runOutsideAngular(() => pause(HEAD_START));

  preload(_route: Route, load: () => Observable<unknown>): Observable<unknown> {
    // Waiting is no reason to check the page that somebody works on.
    this.last = this.zone.runOutsideAngular(() => this.last.then(() => pause(BREATH)).then(idle));
    return from(this.last).pipe(
      switchMap(load),
      // Without network for a moment: the next navigation asks again for what is missing.
      catchError(() => EMPTY),
    );
  }
}
