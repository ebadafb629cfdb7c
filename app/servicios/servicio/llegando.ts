import { type Signal, signal } from '@angular/core';
import { timeOf, twoDigits } from '@core/util/timestamp';
import type { Arrival } from '../reglas/display';

/** The time left until a taxi is there. */
export interface LlegandoInterval {
  /** "mm:ss"; the template that reads it is drawn again by itself, and nothing else. */
  readonly time: string;
}

class Countdown implements LlegandoInterval {
  readonly text = signal('');
  constructor(
    /** In milliseconds, by the server's clock. */
    readonly end: number,
  ) {}

  get time(): string {
    return this.text();
  }

  /** Answers whether there is time left. */
  update(now: number): boolean {
    const left = secondsLeft(this.end, now);
    if (left > 0) this.text.set(clockText(left));
    return left > 0;
  }
}

const secondsLeft = (end: number, now: number) => Math.trunc((end - now) / 1000);

/** Minutes of the hour and seconds. */
const clockText = (seconds: number) =>
  `${twoDigits(Math.floor(seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;

/** Below this many seconds a countdown is not worth beginning. */
const TOO_SHORT_S = 5;

/** The countdowns of arriving taxis, by vehicle of a trip: one clock for all, shared by every screen. */
export class ArrivalCountdowns {
  private readonly running = signal<Readonly<Record<number, Countdown>>>({});
  private timer?: ReturnType<typeof setInterval>;

  readonly intervals: Signal<Readonly<Record<number, LlegandoInterval>>> = this.running;

  /** `now` tells the server's time, in milliseconds. */
  constructor(private readonly now: () => number) {}

  /** Begins again where one is running; one that is nearly over isn't begun. */
  start({ idPrestacion, initial, duration }: Arrival): void {
    this.stop(idPrestacion);
    const countdown = new Countdown(timeOf(initial) + duration * 1000);
    const now = this.now();
    if (!(secondsLeft(countdown.end, now) > TOO_SHORT_S)) return;
    countdown.update(now);
    this.running.update((others) => ({ ...others, [idPrestacion]: countdown }));
    this.timer ??= setInterval(() => this.tick(), 1000);
  }

  stop(...ids: readonly number[]): void {
    if (!ids.some((id) => id in this.running())) return;
    const left = Object.entries(this.running()).filter(([id]) => !ids.includes(Number(id)));
    this.running.set(Object.fromEntries(left));
    if (left.length) return;
    clearInterval(this.timer);
    this.timer = undefined;
  }

  stopAll(): void {
    this.stop(...Object.keys(this.running()).map(Number));
  }

  private tick() {
    const now = this.now();
    const over = Object.entries(this.running()).filter(([, countdown]) => !countdown.update(now));
    this.stop(...over.map(([id]) => Number(id)));
  }
}
