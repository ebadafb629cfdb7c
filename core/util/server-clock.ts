import dayjs from 'dayjs';
import { Subject } from 'rxjs';
import { dayText, secondText } from './timestamp';

/** What the server tells has whole seconds, and takes a moment to arrive. */
const UNNOTICED_MS = 2_000;
/** Time zones lie whole quarters of an hour apart; what differs beyond that is a clock that goes wrong. */
const ZONES_APART_MS = 15 * 60_000;

/**
 * The server's clock, as its answers tell it; until the first of them, this device's own. It shows what hangs on the
 * wall there: a computer whose clock is wrong, or that is set to another part of the world, decides alike.
 */
class ServerClock {
  private ahead = 0;
  /** It shows another time than one would have expected. */
  readonly corrected = new Subject<void>();

  told(time: string | null | undefined): void {
    const told = dayjs(time || null);
    if (!told.isValid()) return;
    const before = this.ahead;
    this.ahead = told.valueOf() - Date.now();
    if (Math.abs(this.ahead - before) > UNNOTICED_MS) this.corrected.next();
  }

  /** The date whose local fields are those of the server's wall. */
  now(): Date {
    return new Date(Date.now() + this.ahead);
  }

  /** "YYYY-MM-DD" */
  today(): string {
    return dayText(this.now());
  }

  /** When the server's clock shows this, as a moment for others on this device, such as its calendar. */
  momentOf(shown: string | null | undefined): Date {
    return new Date(dayjs(shown).valueOf() - Math.round(this.ahead / ZONES_APART_MS) * ZONES_APART_MS);
  }

  /** What the server's clock showed at a moment of this device's clock. */
  at(moment = Date.now()): string {
    return secondText(new Date(moment + this.ahead));
  }
}

/** For everything that decides, offers or compares by "now" or "today". */
export const serverClock = new ServerClock();
