const LOOK_EVERY_MS = 2_000;
/** Longer pauses than these are no busy page: a page that nobody looks at hears its clock once a minute. */
const LONGEST_PAUSE_MS = { visible: 10_000, hidden: 75_000 };

/**
 * Notices that the machine has slept, or that somebody has set its clock. What arrives at waking may have been sent before the lid closed: whoever takes
 * it for a sign of life asks `look` first.
 */
export class SleepWatch {
  private awake = Date.now();
  private readonly timer = setInterval(() => this.look(), LOOK_EVERY_MS);

  /** `woke` is told the last moment at which the page was certainly awake. */
  constructor(private readonly woke: (since: number) => void) {}

  stop(): void {
    clearInterval(this.timer);
  }

  look(): void {
    const since = this.awake;
    this.awake = Date.now();
    const passed = this.awake - since;
    if (passed < -LOOK_EVERY_MS || passed > LONGEST_PAUSE_MS[document.hidden ? 'hidden' : 'visible'])
      this.woke(Math.min(since, this.awake));
  }
}
