import { Subject } from 'rxjs';
import { dayText, MINUTE_MS, secondText, timesOf } from './timestamp';

/** What the server tells has whole seconds, and takes a moment to arrive. */
const UNNOTICED_MS = 2_000;

/** When this page was opened, by this device's clock of now. */
const lifeBegan = () => Date.now() - performance.now();

/**
 * The server's clock, as the channel's greeting tells it; before that as its first answers do, and until then this
 * device's own. A computer whose clock is wrong decides alike; one that is set to another part of the world does, too,
 * since `timestamp` knows where the server's wall is.
 */
class ServerClock {
  private ahead = 0;
  /** When this page was opened, as the device's clock had it at the greeting; nothing before one. */
  private greetedAt?: number;
  /** It shows another time than one would have expected. */
  readonly corrected = new Subject<void>();

  /** What its wall shows. In the hour that comes twice, that is the time nearer to what one would have expected. */
  told(shown: string | null | undefined): void {
    const now = this.now().getTime();
    const [first, second = first] = timesOf(shown);
    if (first === undefined) return;
    this.greetedAt = lifeBegan();
    this.set(Math.abs(second - now) < Math.abs(first - now) ? second : first);
  }

  /**
   * The date of an answer. The greeting is nearer to the back-end's own clock, and holds until somebody sets that of this
   * device, as a computer does by itself some time after its start.
   */
  answered(date: string | null): void {
    const moment = Date.parse(date ?? '');
    const isGreeted = Math.abs(lifeBegan() - (this.greetedAt ?? Infinity)) < MINUTE_MS;
    if (!isGreeted && !Number.isNaN(moment)) this.set(moment);
  }

  private set(moment: number): void {
    const before = this.ahead;
    this.ahead = moment - Date.now();
    if (Math.abs(this.ahead - before) > UNNOTICED_MS) this.corrected.next();
  }

  now(): Date {
    return new Date(Date.now() + this.ahead);
  }

  /** "YYYY-MM-DD" */
  today(): string {
    return dayText(this.now());
  }

  /** What the server's clock showed at a moment of this device's clock. */
  at(moment = Date.now()): string {
    return secondText(new Date(moment + this.ahead));
  }
}

/** For everything that decides, offers or compares by "now" or "today". */
export const serverClock = new ServerClock();
