/** Keys come as numbers or, from an address, as their text. */
const asKey = (key: unknown) => (typeof key === 'string' && key && !Number.isNaN(+key) ? +key : key);
const isKey = (key: unknown) => key !== undefined && key !== null;

let moment = 0;
/** The order of events in this console: what is asked or heard later has a greater one. */
export const nextMoment = (): number => ++moment;

interface Slot {
  key: unknown;
  /** In the list; negative when the row isn't there. */
  place: number;
  /** The moment of the newest news. */
  at: number;
}

/** Declared as a method, so that rows of one kind may stand where any rows are asked for. */
type KeyOf<Row> = { of(row: Row): unknown }['of'];

/**
 * Rows by their key, in order of arrival. Each knows the moment of its newest news, so that an answer never beats
 * what was asked or heard after it, also when the row has gone meanwhile.
 */
export class RowStore<Row extends object> {
  private list: Row[] = [];
  /** By place, as the list was when they were last counted: its owners may change it themselves. */
  private order: (Slot | undefined)[] = [];
  private readonly slots = new Map<unknown, Slot>();

  constructor(private readonly keyOf: KeyOf<Row>) {}

  get rows(): Row[] {
    return this.list;
  }
  set rows(rows: Row[]) {
    this.list = rows;
    this.count();
  }

  clear(): void {
    this.slots.clear();
    this.rows = [];
  }

  /** The place of the row with the key, given as a number or as text. */
  indexOf(given: unknown): number {
    const key = asKey(given);
    return isKey(key) ? this.placeOf(key) : -1;
  }

  /** The row was here, and has gone. */
  hasLeft(given: unknown): boolean {
    const key = asKey(given);
    return this.slots.has(key) && this.placeOf(key) < 0;
  }

  private placeOf(key: unknown): number {
    let place = this.slots.get(key)?.place ?? -1;
    const isRight = place < 0 || asKey(this.keyOf(this.list[place])) === key;
    if (this.order.length !== this.list.length || !isRight) {
      this.count();
      place = this.slots.get(key)?.place ?? -1;
    }
    return place;
  }

  /** Rows with news since that moment, and the keys of those that have gone. */
  newsSince(at: number): { rows: Row[]; gone: unknown[] } {
    this.count();
    const news = [...this.slots.values()].filter((slot) => slot.at > at);
    return {
      rows: news.filter(({ place }) => place >= 0).map(({ place }) => this.list[place]),
      gone: news.filter(({ place }) => place < 0).map(({ key }) => key),
    };
  }

  /** Replaces known rows where they stand and appends the others. Answers those that took the place of another. */
  take(rows: readonly Row[], at = nextMoment()): [former: Row, row: Row][] {
    const replaced: [Row, Row][] = [];
    for (const row of rows) {
      const key = asKey(this.keyOf(row));
      if (!isKey(key)) {
        this.list.push(row);
        this.order.push(undefined);
        continue;
      }
      const place = this.placeOf(key);
      const slot = this.slotOf(key);
      if (slot.at > at) continue;
      slot.at = at;
      if (place >= 0) {
        replaced.push([this.list[place], row]);
        this.list[place] = row;
      } else {
        slot.place = this.list.push(row) - 1;
        this.order.push(slot);
      }
    }
    return replaced;
  }

  /** Takes rows out, and doesn't let an older answer bring them back. Answers those that were here. */
  remove(keys: Iterable<unknown>, at = nextMoment()): Row[] {
    const gone: Row[] = [];
    let first = this.list.length;
    for (const given of keys) {
      const key = asKey(given);
      const place = this.placeOf(key);
      const slot = this.slotOf(key);
      if (slot.at > at) continue;
      slot.at = at;
      if (place < 0) continue;
      gone.push(this.list[place]);
      first = Math.min(first, place);
      slot.place = -1;
    }
    if (gone.length) this.closeUp(first);
    return gone;
  }

  /** The rows behind those that have gone move up. */
  private closeUp(first: number) {
    const { list, order } = this;
    let kept = first;
    for (let place = first; place < list.length; place++) {
      const slot = order[place];
      if (slot && slot.place < 0) continue;
      if (slot) slot.place = kept;
      list[kept] = list[place];
      order[kept++] = slot;
    }
    list.length = order.length = kept;
  }

  private slotOf(key: unknown): Slot {
    let slot = this.slots.get(key);
    if (!slot) this.slots.set(key, (slot = { key, place: -1, at: 0 }));
    return slot;
  }

  private count() {
    for (const slot of this.slots.values()) slot.place = -1;
    this.order = this.list.map((row, place) => {
      const key = asKey(this.keyOf(row));
      if (!isKey(key)) return undefined;
      const slot = this.slotOf(key);
      slot.place = place;
      return slot;
    });
  }
}
