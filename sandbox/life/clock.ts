import { Heap } from '../engine/heap.ts';

/** How often a running clock looks what is due, in milliseconds. */
const BEAT_MS = 250;
/** After a pause of the machine life goes on where it was. */
const LONGEST_BEAT_S = 2;

/**
 * Everything that moves is planned here. The clock runs at a pace, stands still, or goes on by as many seconds
 * as a test asks for: what happens then is the same each time.
 */
export class Clock {
  /** Seconds lived since the beginning. */
  seconds = 0;
  private plans = new Heap<() => void>();
  private beat: NodeJS.Timeout | null = null;
  private speed = 0;

  /** Seconds lived in each second; 0 stands still. */
  get pace(): number {
    return this.speed;
  }

  set pace(pace: number) {
    this.speed = pace;
    if (this.beat) clearInterval(this.beat);
    this.beat = null;
    if (!pace) return;
    let last = performance.now();
    this.beat = setInterval(() => {
      const now = performance.now();
      const passed = Math.min(LONGEST_BEAT_S, (now - last) / 1000);
      last = now;
      try {
        this.step(passed * pace);
      } catch (error) {
        // One failure must not end a day's work with the sandbox.
        console.error('Life:', error);
      }
    }, BEAT_MS);
    this.beat.unref();
  }

  after(seconds: number, run: () => void): void {
    this.plans.push(run, this.seconds + seconds);
  }

  /** Lives through everything that is due in so many seconds, at once. */
  step(seconds: number): void {
    const until = this.seconds + seconds;
    while (this.plans.least <= until) {
      this.seconds = this.plans.least;
      this.plans.pop()();
    }
    this.seconds = until;
  }

  /** Forgets all plans. The pace stays. */
  restart(): void {
    this.plans = new Heap();
    this.seconds = 0;
  }
}
