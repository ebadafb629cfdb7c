/** Keys come as numbers or, from an address, as their text. */
const asKey = (key: unknown) => (typeof key === 'string' && key && !Number.isNaN(+key) ? +key : key);
const isKey = (key: unknown) => key !== undefined && key !== null;

let moment = 0;
/** The order of events in this console: what is asked or heard later has a greater one. */
export const nextMoment = (): number => ++moment;

/**
 * Rows by their key, in order of arrival. Each knows the moment of its newest news, so that an answer never beats
 * what was asked or heard after it, also when the row has gone meanwhile.
 */
export class RowStore<Row extends object> {
  private list: Row[] = [];
  private places = new Map<unknown, number>();
  /** How long the list was when its places were written down: its owners may change it themselves. */
  private counted = 0;
  private news = new Map<unknown, number>();

  constructor(private readonly keyOf: (row: Row) => unknown) {}

  get rows(): Row[] {
    return this.list;
  }
  set rows(rows: Row[]) {
    this.list = rows;
    this.counted = -1;
  }

  clear(): void {
    this.rows = [];
    this.news.clear();
  }

  /** The place of the row with the key, given as a number or as text. */
  indexOf(given: unknown): number {
    const key = asKey(given);
    if (!isKey(key)) return -1;
    let place = this.places.get(key);
    const isRight = place === undefined || asKey(this.keyOf(this.list[place] ?? {})) === key;
    if (this.counted !== this.list.length || !isRight) {
      this.count();
      place = this.places.get(key);
    }
    return place ?? -1;
  }

  get(key: unknown): Row | undefined {
    return this.list[this.indexOf(key)];
  }

  /** Rows with news since that moment, and the keys of those that have gone. */
  newsSince(at: number): { rows: Row[]; gone: unknown[] } {
    const keys = [...this.news].filter(([, moment]) => moment > at).map(([key]) => key);
    return {
      rows: keys.map((key) => this.get(key)).filter((row) => row !== undefined),
      gone: keys.filter((key) => this.indexOf(key) < 0),
    };
  }

  /** Whether something newer than that moment is known of the row. */
  isNewer(key: unknown, at: number): boolean {
    return (this.news.get(asKey(key)) ?? 0) > at;
  }

  /** Replaces known rows where they stand and appends the others. Answers those that took the place of another. */
  take(rows: readonly Row[], at = nextMoment()): [former: Row, row: Row][] {
    const replaced: [Row, Row][] = [];
    for (const row of rows) {
      const key = asKey(this.keyOf(row));
      if (isKey(key)) {
        if (this.isNewer(key, at)) continue;
        this.news.set(key, at);
      }
      const place = this.indexOf(key);
      if (place >= 0) {
        replaced.push([this.list[place], row]);
        this.list[place] = row;
        continue;
      }
      const last = this.list.push(row) - 1;
      if (isKey(key)) this.places.set(key, last);
      this.counted = this.list.length;
    }
    return replaced;
  }

  /** Takes rows out, and doesn't let an older answer bring them back. Answers those that were here. */
  remove(keys: Iterable<unknown>, at = nextMoment()): Row[] {
    const gone = new Set<Row>();
    for (const given of keys) {
      const key = asKey(given);
      if (this.isNewer(key, at)) continue;
      this.news.set(key, at);
      const row = this.get(key);
      if (row) gone.add(row);
    }
    if (!gone.size) return [];
    let kept = 0;
    for (const row of this.list) if (!gone.has(row)) this.list[kept++] = row;
    this.list.length = kept;
    this.count();
    return [...gone];
  }

  private count() {
    this.places = new Map();
    this.list.forEach((row, place) => {
      const key = asKey(this.keyOf(row));
      if (isKey(key)) this.places.set(key, place);
    });
    this.counted = this.list.length;
  }
}
