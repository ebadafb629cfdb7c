/** How many screens follow each key, so that one that leaves never takes it from another. */
export class Followers<Key> {
  private readonly counts = new Map<Key, number>();

  get keys(): Key[] {
    return [...this.counts.keys()];
  }

  /** Answers whether this is the first. */
  add(key: Key): boolean {
    const count = this.counts.get(key) ?? 0;
    this.counts.set(key, count + 1);
    return !count;
  }

  /** Answers whether this was the last. */
  remove(key: Key): boolean {
    const count = this.counts.get(key);
    if (!count) return false;
    if (count > 1) this.counts.set(key, count - 1);
    else this.counts.delete(key);
    return count === 1;
  }
}
