/** Gives things back in the order of their ranks; equals come in the order in which they went in. */
export class Heap<Item> {
  private readonly items: Item[] = [];
  private readonly ranks: number[] = [];
  private readonly turns: number[] = [];
  private turn = 0;

  /** The lowest rank; nothing comes before what there isn't. */
  get least(): number {
    return this.items.length ? this.ranks[0] : Infinity;
  }

  push(item: Item, rank: number): void {
    let index = this.items.length;
    while (index) {
      const parent = (index - 1) >> 1;
      if (this.ranks[parent] <= rank) break;
      this.copy(parent, index);
      index = parent;
    }
    this.put(index, item, rank, this.turn++);
  }

  /** Asked only while there is something. */
  pop(): Item {
    const first = this.items[0];
    const item = this.items.pop() as Item;
    const rank = this.ranks.pop() as number;
    const turn = this.turns.pop() as number;
    const count = this.items.length;
    if (!count) return first;
    let index = 0;
    for (let child = 1; child < count; child = 2 * index + 1) {
      if (child + 1 < count && this.isBefore(child + 1, this.ranks[child], this.turns[child])) child++;
      if (!this.isBefore(child, rank, turn)) break;
      this.copy(child, index);
      index = child;
    }
    this.put(index, item, rank, turn);
    return first;
  }

  private isBefore(index: number, rank: number, turn: number): boolean {
    return this.ranks[index] < rank || (this.ranks[index] === rank && this.turns[index] < turn);
  }

  private copy(from: number, to: number): void {
    this.put(to, this.items[from], this.ranks[from], this.turns[from]);
  }

  private put(index: number, item: Item, rank: number, turn: number): void {
    this.items[index] = item;
    this.ranks[index] = rank;
    this.turns[index] = turn;
  }
}
