import { dayText, MINUTE_MS, timeOf } from '@core/util/timestamp';
import { serverClock } from '../util/server-clock';
import {
  computed,
  DestroyRef,
  DOCUMENT,
  inject,
  Injectable,
  NgZone,
  signal,
  type Signal,
} from '@angular/core';

/**
 * The time of day for all that changes by itself as it passes: what is late, the line of now, windows that open and
 * close. It moves on at each full minute of the server's clock.
 */
@Injectable({ providedIn: 'root' })
export class MinuteClock {
  private readonly time = signal(serverClock.now());
  private timer?: ReturnType<typeof setTimeout>;

  readonly now: Signal<Date> = this.time.asReadonly();
  /** At midnight, the start of the day; it changes once a day. */
  readonly today = computed(() => timeOf(dayText(this.time())));

  constructor() {
    const page = inject(DOCUMENT);
    const zone = inject(NgZone);
    // Timers of a page in the background come late.
    const resume = () => page.visibilityState === 'visible' && this.tick();
    zone.runOutsideAngular(() => {
      page.addEventListener('visibilitychange', resume);
      this.tick();
    });
    const corrections = serverClock.corrected.subscribe(() => this.tick());
    inject(DestroyRef).onDestroy(() => {
      corrections.unsubscribe();
      clearTimeout(this.timer);
      page.removeEventListener('visibilitychange', resume);
    });
  }

  private tick(): void {
    clearTimeout(this.timer);
    const now = serverClock.now();
    this.time.set(now);
    this.timer = setTimeout(() => this.tick(), MINUTE_MS - (now.getTime() % MINUTE_MS));
  }
}
