import { nextMoment } from '@core/entity/row-store';

/**
 * Knows when the newest of a row was asked for or heard. Answers come in any order: what was asked for before that may
 * be older and isn't shown, since only another reading tells.
 */
export class Newest<Row> {
  private at = 0;
  private coming?: Promise<Row>;

  constructor(private readonly readAgain: () => Promise<void>) {}

  get isComing(): boolean {
    return !!this.coming;
  }
  async hasCome(): Promise<void> {
    await Promise.allSettled([this.coming]);
  }

  heard(at = nextMoment()): void {
    this.at = Math.max(this.at, at);
  }
  isAfter(moment = Infinity): boolean {
    return this.at > moment;
  }

  /** Reads until nothing is heard meanwhile, or it is enough. */
  async read(read: () => Promise<Row>, isEnough: (readings: number) => boolean) {
    for (let readings = 1; ; readings++) {
      const at = nextMoment();
      const row = await read();
      if (!this.isAfter(at) || isEnough(readings)) return { row, at };
    }
  }

  /** Shows what was asked for at that moment, one answer at a time; says whether it did. */
  async bringIn(read: () => Promise<Row>, show: (row: Row) => void, at = nextMoment()): Promise<boolean> {
    if (!this.coming && !this.isAfter(at)) {
      try {
        const row = await (this.coming = read());
        if (!this.isAfter(at)) {
          this.at = at;
          show(row);
          return true;
        }
      } finally {
        this.coming = undefined;
      }
    }
    void this.readAgain();
    return false;
  }
}
