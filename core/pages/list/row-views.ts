import type { EmbeddedViewRef, TemplateRef } from '@angular/core';
import type { EntityRow } from '@core/entity/entity-schema';
import { rowKey } from '@core/util/rows';
import type { ListRowContext } from './list-slots';
import type { RowGroup } from './row-groups';

/** What a row's template is given; a group's title has its group alone. */
export class Item implements Partial<ListRowContext<EntityRow>> {
  constructor(
    public group: RowGroup<EntityRow>,
    public $implicit?: EntityRow,
  ) {}
  /** For the page's template inside the row's. */
  get self(): this {
    return this;
  }
  get index(): number {
    return this.group.rows.indexOf(this.$implicit!);
  }
}

interface RowTemplates {
  /** Of one element each. */
  row: TemplateRef<Item>;
  title: TemplateRef<Item>;
  between: TemplateRef<Item>;
}

export interface Section {
  group: RowGroup<EntityRow>;
  /** The group stands under a title. */
  isTitled: boolean;
  isFolded: boolean;
}

interface Drawn {
  key: unknown;
  item: Item;
  view: EmbeddedViewRef<Item>;
  element: HTMLElement;
  block?: Block;
}

/** Neighbours that come into the document and leave it together. All that waits between two drawn ones is one block. */
interface Block {
  element: HTMLElement;
  group: RowGroup<EntityRow>;
  rows: EntityRow[];
  keys: unknown[];
  /** Where it begins in its group. */
  from: number;
  /** Nothing while the rows are not in the document. */
  drawn?: Drawn[];
  /** Of an empty one. */
  height?: string;
  /** On the screen. */
  isSeen: boolean;
  /** There, or soon: checked with every event. */
  isNear: boolean;
  isOutdated: boolean;
  turn: number;
}

/** Some rows of a block. */
interface Stretch {
  block: Block;
  from: number;
  to: number;
}

interface SectionView extends Pick<Section, 'group' | 'isTitled'> {
  element: HTMLElement;
  /** Drawn with the first of its blocks: of a thousand groups few are near the screen. */
  title?: Drawn;
  /** A folded group has an empty one. */
  blocks: Block[];
}

/** Rows in a new block (a number that fills lines of two, three and four), and the most and fewest that one comes to hold before it is divided or joined. */
const SIZE = 12;
const MOST = 24;
const FEW = 4;
/** A list of ordinary length is in the document as a whole, for the browser's search and for screen readers. */
const WHOLE = 600;
/** Rows that have left the document and may come back as they were: the last letter of a search is taken back. */
const KEPT = 300;
/** Rows this far from the screen are drawn before they are scrolled to it. In pixels. */
export const MARGIN = 600;
/** In a longer one, what lies further away than this leaves it again. */
const FAR = 5000;
/** Blocks that are drawn where nothing is laid out, as on a page under another one. */
const UNSEEN = 4;

/**
 * The elements of a long list. Only what is near the screen is drawn, in blocks that keep their rows: a live change
 * draws one row, and thousands of loaded rows cost no more than the few that the user sees.
 */
export class RowViews {
  /** The area that scrolls the rows. */
  scroller?: Element;
  /** Every block has the same number of rows, so that they fill the lines of a grid. */
  isEven = false;
  /** The groups run down a first column, then a second. */
  isPaired = false;
  /** What changes is a row here and there, so that what was drawn far from the screen is worth keeping. */
  isLive = false;
  private templates!: RowTemplates;
  private isMarked?: (row: EntityRow, group: RowGroup<EntityRow>, index: number) => boolean;
  private sections = new Map<unknown, SectionView>();
  /** The same, as they stand under each other. */
  private runs: SectionView[][] = [];
  private readonly shown = new Map<unknown, Drawn>();
  /** Drawn before, and not in the document; whoever left it last stands last. */
  private readonly resting = new Map<unknown, Drawn>();
  private readonly byElement = new WeakMap<Node, Drawn>();
  private between?: EmbeddedViewRef<Item>;
  private readonly columns = [createBox('list-half'), createBox('list-half')];
  private count = 0;
  private rowHeight = 'var(--row)';
  private turn = 0;
  private isWaiting = false;

  constructor(
    private readonly host: HTMLElement,
    /** Runs what is drawn later. */
    private readonly run: (work: () => void) => void,
  ) {}

  /** Brings the document in step. `isMarked` tells before which rows the template `between` stands. */
  show(sections: readonly Section[], templates: RowTemplates, isMarked?: RowViews['isMarked']): void {
    this.turn++;
    this.templates = templates;
    this.isMarked = isMarked;
    const [before, formerly] = [this.sections, this.blocks];
    this.sections = new Map();
    const taken = new Set<unknown>();
    for (const { group, isTitled, isFolded } of sections) {
      const known = before.get(group.key);
      const view: SectionView = known ?? { element: createBox('list-group'), group, isTitled, blocks: [] };
      Object.assign(view, { group, isTitled });
      before.delete(group.key);
      this.sections.set(group.key, view);
      this.head(view);
      view.blocks = this.divide(view.blocks, group, isFolded ? [] : group.rows, taken);
      place(view.element, [view.title, ...view.blocks].filter((part) => !!part).map(elementOf));
    }
    this.arrange([...this.sections.values()]);
    const { blocks } = this;
    this.count = blocks.reduce((sum, { rows }) => sum + rows.length, 0);
    for (const { title } of before.values()) title?.view.destroy();
    for (const block of formerly) if (block.drawn && block.turn !== this.turn) this.release(block);
    for (const block of blocks) block.isSeen = false;
    // What was drawn may be lower than it was thought, and leave room for more.
    for (let round = 0; round < 4 && this.drawSeen(); round++) this.measure();
    this.drawLater();
  }

  private get blocks(): Block[] {
    return this.runs.flatMap((sections) => sections.flatMap(({ blocks }) => blocks));
  }

  /**
   * Draws what has come to the screen. What is within `margin` pixels of it is drawn with as much again: some rows at a
   * time, not one with each turn of the wheel.
   */
  drawNear(margin: number): void {
    this.drawSeen();
    if (!this.isDrawnWithin(margin)) this.drawAhead(2 * margin);
    this.findNear();
  }

  /** Whether nothing on the screen is new, and all that is so near is drawn. */
  isComplete(margin: number): boolean {
    return (
      !this.isLaidOut || (this.within(0).every(({ block }) => block.isSeen) && this.isDrawnWithin(margin))
    );
  }

  private isDrawnWithin(margin: number): boolean {
    return this.within(margin).every(({ block }) => isDrawn(block));
  }

  /** Answers whether there was anything new. */
  private drawSeen(): boolean {
    const seen = new Set(this.isLaidOut ? this.within(0).flatMap((part) => this.cut(part)) : this.cutFirst());
    let hasDrawn = false;
    for (const block of this.blocks) {
      const wasSeen = block.isSeen;
      block.isSeen = seen.has(block);
      if (!block.isSeen || wasSeen) continue;
      this.fill(block);
      hasDrawn = true;
    }
    return hasDrawn;
  }

  /** In a long list, what lies far away leaves the document. */
  private drawAhead(margin: number) {
    if (!this.isLaidOut) return;
    if (this.isLong) {
      const inReach = new Set(this.within(FAR).map(({ block }) => block));
      // All is read before anything is written.
      const left = this.blocks
        .filter(
          (block) => block.drawn && !inReach.has(block) && !block.element.contains(document.activeElement),
        )
        .map((block) => ({ block, height: block.element.getBoundingClientRect().height }));
      for (const { block, height } of left) this.release(block, height);
    }
    for (const block of this.within(margin).flatMap((part) => this.cut(part))) {
      if (!isDrawn(block)) this.fill(block);
    }
  }

  private findNear() {
    if (!this.isLaidOut) return;
    const near = new Set(this.within(MARGIN).map(({ block }) => block));
    for (const block of this.blocks) block.isNear = near.has(block);
  }

  private get isLaidOut(): boolean {
    return this.host.getClientRects().length > 0;
  }

  /** What is so near the screen. The blocks stand in their order, so few are measured. */
  private within(margin: number): Stretch[] {
    const screen = this.screen;
    const [top, bottom] = [screen.top - margin, screen.bottom + margin];
    return this.runs.flatMap((sections) => {
      const blocks = sections.flatMap((section) => section.blocks);
      let [first, end] = [0, blocks.length];
      while (first < end) {
        const middle = (first + end) >> 1;
        if (blocks[middle].element.getBoundingClientRect().bottom > top) end = middle;
        else first = middle + 1;
      }
      while (blocks[end]?.element.getBoundingClientRect().top < bottom) end++;
      return blocks.slice(first, end).map((block) => partOf(block, top, bottom));
    });
  }

  private get screen(): { top: number; bottom: number } {
    return this.scroller?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight };
  }

  /** Redraws what changed in place, near the screen. */
  check(): void {
    for (const { title, blocks } of this.sections.values()) {
      if (blocks.some(isChecked)) title?.view.detectChanges();
    }
    for (const block of this.blocks) {
      if (isChecked(block)) for (const { view } of block.drawn ?? []) view.detectChanges();
    }
    this.between?.detectChanges();
  }

  /** Redraws one row, if it is near the screen: the others are checked when they come there. */
  redraw(row: EntityRow): void {
    const drawn = this.shown.get(keyOf(row));
    if (drawn?.block && isChecked(drawn.block)) drawn.view.detectChanges();
  }

  /** What the element, or one around it, was drawn from. */
  itemAt(target: EventTarget | null): Item | undefined {
    for (let node = target as Node | null; node && node !== this.host; node = node.parentNode) {
      const drawn = this.byElement.get(node);
      if (drawn) return drawn.item;
    }
    return undefined;
  }

  elementOf(row: EntityRow): HTMLElement | undefined {
    return (this.shown.get(keyOf(row)) ?? this.shown.get(row))?.element;
  }

  titleOf(key: unknown): HTMLElement | undefined {
    const view = this.sections.get(key);
    if (view && !view.title) this.drawTitle(view);
    return view?.title?.element;
  }

  /** The row's element, drawn for the purpose if need be; nothing when the row doesn't show. */
  reach(row: EntityRow): HTMLElement | undefined {
    const key = keyOf(row);
    const block = this.blocks.find(({ keys }) => keys.includes(key));
    if (block) this.fillAround(block, block.keys.indexOf(key));
    return this.shown.get(key)?.element;
  }

  /** What stands between two rows, wherever it is. */
  reachBetween(): HTMLElement | undefined {
    const { isMarked } = this;
    if (!isMarked) return undefined;
    for (const block of this.blocks) {
      const at = block.rows.findIndex((row, i) => isMarked(row, block.group, block.from + i));
      if (at < 0) continue;
      this.fillAround(block, at);
      return this.between?.rootNodes[0] as HTMLElement;
    }
    return undefined;
  }

  /** The row or title that stands so many places further on; from nowhere, the first or last row. */
  neighbour(from: HTMLElement | undefined, steps: number): HTMLElement | undefined {
    const places: (SectionView | EntityRow)[] = [];
    for (const view of this.sections.values()) {
      if (view.isTitled) places.push(view);
      for (const { rows } of view.blocks) places.push(...rows);
    }
    const item = from && this.byElement.get(from)?.item;
    const here = places.indexOf(item?.$implicit ?? this.sections.get(item?.group.key)!);
    const last = places.length - 1;
    const isRow = (place: SectionView | EntityRow) => !('blocks' in place);
    const end = steps > 0 ? places.findIndex(isRow) : last;
    const next = places[here < 0 ? end : Math.min(Math.max(here + steps, 0), last)];
    if (!next) return undefined;
    return isRow(next) ? this.reach(next) : this.titleOf((next as SectionView).group.key);
  }

  /** Rows on the screen, from its top. */
  get seen(): HTMLElement[] {
    return this.blocks.flatMap(({ isSeen, drawn }) => (isSeen ? drawn!.map(elementOf) : []));
  }

  clear(): void {
    for (const { title } of this.sections.values()) title?.view.destroy();
    for (const { view } of [...this.shown.values(), ...this.resting.values()]) view.destroy();
    this.between?.destroy();
    this.between = undefined;
    this.sections.clear();
    this.shown.clear();
    this.resting.clear();
    this.runs = [];
    this.host.replaceChildren();
    this.rowHeight = 'var(--row)';
  }

  /** Two columns are divided between groups, where both come nearest to the same length. */
  private arrange(sections: readonly SectionView[]) {
    const elements = sections.map(elementOf);
    this.runs = [[...sections]];
    if (!this.isPaired) return place(this.host, elements);
    const lengths = sections.map(({ blocks }) => blocks.reduce((sum, { rows }) => sum + rows.length, 1));
    const whole = lengths.reduce((sum, length) => sum + length, 0);
    let [first, best] = [0, whole];
    lengths.reduce((sum, length, i) => {
      const apart = Math.abs(whole - 2 * (sum + length));
      if (apart < best) [first, best] = [i + 1, apart];
      return sum + length;
    }, 0);
    place(this.columns[0], elements.slice(0, first));
    place(this.columns[1], elements.slice(first));
    place(this.host, this.columns);
    this.runs = [sections.slice(0, first), sections.slice(first)];
  }

  /** Leaves room for a title that isn't drawn yet. */
  private head(view: SectionView) {
    const { element, group, isTitled, title } = view;
    if (title && isTitled) title.item.group = group;
    else if (title) {
      title.view.destroy();
      view.title = undefined;
    }
    element.classList.toggle('list-untitled', isTitled && !title);
  }

  private drawTitle(view: SectionView) {
    const { element, group, isTitled } = view;
    if (!isTitled) return;
    if (!view.title) {
      view.title = this.create(undefined, new Item(group), this.templates.title);
      element.prepend(view.title.element);
      element.classList.remove('list-untitled');
    }
    view.title.view.detectChanges();
  }

  /** The rows in blocks that keep what they had: what comes or goes touches its own block alone. */
  private divide(
    blocks: readonly Block[],
    group: RowGroup<EntityRow>,
    shown: readonly EntityRow[],
    taken: Set<unknown>,
  ): Block[] {
    const { turn, isEven } = this;
    const keys = shown.map((row) => {
      const known = keyOf(row);
      const key = taken.has(known) ? row : known;
      taken.add(key);
      return key;
    });
    const waiting = blocks.filter(({ drawn }) => !drawn?.length);
    const homes = new Map<unknown, Block>();
    for (const block of blocks) {
      if (block.drawn) for (const key of isEven ? [block.from] : block.keys) homes.set(key, block);
    }
    const divided: Block[] = [];
    let block: Block | undefined;
    let from = 0;
    let [first, known] = [0, -1];
    /** Where the row goes: few new ones go with the known one below them. */
    const homeOf = (i: number) => {
      if (isEven) return i % SIZE ? block : homes.get(i);
      if (known < i) for (first = known = i; known < keys.length && !homes.has(keys[known]);) known++;
      if (i < known && known - first >= FEW) return undefined;
      return known < keys.length ? homes.get(keys[known]) : block;
    };
    const end = (to: number) => {
      if (!block) return;
      const [rows, own] = [shown.slice(from, to), keys.slice(from, to)];
      const isOther = !!block.drawn && !isChecked(block) && !sameItems(own, block.keys);
      if (isOther && !this.isLive) this.release(block);
      block.isOutdated ||= !!block.drawn && !sameItems(rows, block.rows);
      Object.assign(block, { group, rows, keys: own, from });
      if (!block.drawn) this.size(block);
    };
    for (let i = 0; i < keys.length || !block; i++) {
      const home = homeOf(i);
      const isFree = !!home && home.turn !== turn;
      const size = i - from;
      const isOver = isFree || (!!block?.drawn && (!home || size >= MOST));
      if (block && (!isOver || size < FEW)) continue;
      end(i);
      block = isFree ? home : Object.assign(waiting.shift() ?? createBlock(group), { drawn: undefined });
      block.turn = turn;
      from = i;
      divided.push(block);
    }
    end(keys.length);
    return divided;
  }

  /** Makes blocks of their own of some rows that wait in a longer one. */
  private cut({ block, from, to }: Stretch): Block[] {
    if (block.drawn) return [block];
    const cut: Block[] = [];
    let rest = from ? this.split(block, from) : block;
    for (let at = from; rest && at < Math.max(to, 1); at += SIZE) {
      cut.push(rest);
      rest = this.split(rest, SIZE);
    }
    return cut;
  }

  /** Leaves the block with so many of its rows; the others, if there are any, follow in a new one. */
  private split(block: Block, count: number): Block | undefined {
    const { group, rows, keys, from } = block;
    // What would be too few for a block of their own stay with it.
    if (rows.length < count + (this.isEven ? 1 : FEW)) return undefined;
    const rest = createBlock(group);
    Object.assign(rest, { rows: rows.slice(count), keys: keys.slice(count), from: from + count });
    Object.assign(block, { rows: rows.slice(0, count), keys: keys.slice(0, count) });
    const { blocks } = this.sections.get(group.key)!;
    blocks.splice(blocks.indexOf(block) + 1, 0, rest);
    block.element.after(rest.element);
    for (const part of [block, rest]) this.size(part);
    return rest;
  }

  /** Where nothing is laid out, as on a page under another one, the first rows count as near. */
  private cutFirst(): Block[] {
    for (let i = 0; i < UNSEEN && i < this.blocks.length; i++) {
      this.cut({ block: this.blocks[i], from: 0, to: SIZE });
    }
    return this.blocks.slice(0, UNSEEN);
  }

  /** Draws one row with its neighbours, wherever it is. */
  private fillAround(block: Block, at: number) {
    const from = at - (at % SIZE);
    if (!isDrawn(block)) this.fill(this.cut({ block, from, to: from + SIZE })[0]);
  }

  private fill(block: Block) {
    const { group, rows, keys, from, drawn: before = [] } = block;
    const children: HTMLElement[] = [];
    block.isOutdated = false;
    this.drawTitle(this.sections.get(group.key)!);
    block.drawn = rows.map((row, i) => {
      if (this.isMarked?.(row, group, from + i)) children.push(this.mark(row, group));
      const drawn = this.take(keys[i], row, group);
      drawn.block = block;
      children.push(drawn.element);
      return drawn;
    });
    const kept = new Set(block.drawn);
    for (const drawn of before) if (drawn.block === block && !kept.has(drawn)) this.rest(drawn);
    place(block.element, children);
    if (block.height) block.element.style.height = block.height = '';
    for (const { view } of block.drawn) view.detectChanges();
  }

  private take(key: unknown, row: EntityRow, group: RowGroup<EntityRow>): Drawn {
    let drawn = this.shown.get(key) ?? this.resting.get(key);
    this.resting.delete(key);
    if (drawn) Object.assign(drawn.item, { group, $implicit: row });
    else drawn = this.create(key, new Item(group, row), this.templates.row);
    this.shown.set(key, drawn);
    return drawn;
  }

  private create(key: unknown, item: Item, template: TemplateRef<Item>): Drawn {
    const view = template.createEmbeddedView(item);
    const element = view.rootNodes[0] as HTMLElement;
    const drawn = { key, item, view, element };
    this.byElement.set(element, drawn);
    return drawn;
  }

  private mark(row: EntityRow, group: RowGroup<EntityRow>): HTMLElement {
    this.between ??= this.templates.between.createEmbeddedView(new Item(group, row));
    this.between.detectChanges();
    return this.between.rootNodes[0] as HTMLElement;
  }

  /** Takes the rows of a block out of the document; it stays as high as it was, if that is known. */
  private release(block: Block, height?: number) {
    block.element.replaceChildren();
    for (const drawn of block.drawn ?? []) if (drawn.block === block) this.rest(drawn);
    block.drawn = undefined;
    block.isSeen = block.isNear = block.isOutdated = false;
    if (height) block.element.style.height = block.height = `${height}px`;
    else this.size(block);
  }

  /** Rows that are not drawn take as much room as the others. */
  private size(block: Block) {
    const height = `calc(${block.rows.length} * ${this.rowHeight})`;
    if (height !== block.height) block.element.style.height = block.height = height;
  }

  private rest(drawn: Drawn) {
    drawn.block = undefined;
    drawn.element.remove();
    this.shown.delete(drawn.key);
    this.resting.set(drawn.key, drawn);
    if (this.resting.size <= KEPT) return;
    const [[key, { view }]] = this.resting;
    view.destroy();
    this.resting.delete(key);
  }

  private get isLong(): boolean {
    return this.count > WHOLE;
  }

  private measure() {
    const seen = this.blocks.filter(({ isSeen }) => isSeen);
    const rows = seen.reduce((sum, block) => sum + block.rows.length, 0);
    const height = seen.reduce((sum, { element }) => sum + element.offsetHeight, 0) / rows;
    const share = height / parseFloat(this.rowHeight);
    // Some higher rows are no reason to move all that is below.
    if (!height || (share > 0.6 && share < 1.7)) return;
    this.rowHeight = `${height.toFixed(1)}px`;
    for (const block of this.blocks) if (!block.drawn) this.size(block);
  }

  /** What comes next on the way down, and all of a list of ordinary length, is drawn while nobody waits. */
  private drawLater() {
    const isDue = (block: Block) => block.isOutdated || (!block.drawn && !this.isLong);
    if (this.isWaiting || this.blocks.every(isDrawn)) return;
    this.isWaiting = true;
    whenIdle((idle) =>
      this.run(() => {
        this.isWaiting = false;
        this.drawAhead(MARGIN);
        this.findNear();
        for (let block; (block = this.blocks.find(isDue));) {
          if (idle.timeRemaining() < 2) return this.drawLater();
          this.fill(this.cut({ block, from: 0, to: SIZE })[0]);
        }
      }),
    );
  }
}

const isDrawn = ({ drawn, isOutdated }: Block) => !!drawn && !isOutdated;

const isChecked = ({ isSeen, isNear }: Block) => isSeen || isNear;

const elementOf = ({ element }: { element: HTMLElement }) => element;

/** Rows without a key of their own are told apart as they are. */
const keyOf = (row: EntityRow): unknown => rowKey(row) ?? row;

const sameItems = (some: readonly unknown[], others: readonly unknown[]) =>
  some.length === others.length && some.every((item, i) => item === others[i]);

function createBox(name: string): HTMLElement {
  const element = document.createElement('div');
  element.className = name;
  return element;
}

/** The rows of a block between two heights; of those that are drawn, all. */
function partOf(block: Block, top: number, bottom: number): Stretch {
  const { rows, drawn, element } = block;
  if (drawn || rows.length <= SIZE) return { block, from: 0, to: rows.length };
  const box = element.getBoundingClientRect();
  const step = (box.height / rows.length) * SIZE;
  const [first, last] = [top, bottom].map((y) => Math.max(Math.floor((y - box.top) / step), 0) * SIZE);
  return { block, from: first, to: last + SIZE };
}

const createBlock = (group: RowGroup<EntityRow>): Block => ({
  element: createBox('list-block'),
  group,
  rows: [],
  keys: [],
  from: 0,
  isSeen: false,
  isNear: false,
  isOutdated: false,
  turn: 0,
});

/** Leaves the parent with exactly these children, moving as few as it can: what is moved is laid out anew. */
function place(parent: HTMLElement, children: readonly HTMLElement[]) {
  const kept = new Set<Node>(children);
  for (const child of [...parent.childNodes]) if (!kept.has(child)) child.remove();
  let next = parent.firstChild;
  for (const child of children) {
    if (child === next) next = next.nextSibling;
    else parent.insertBefore(child, next);
  }
}

/** Not every phone's browser says when it is idle. */
const whenIdle: (work: (idle: Pick<IdleDeadline, 'timeRemaining'>) => void) => unknown =
  globalThis.requestIdleCallback ?? ((work) => setTimeout(() => work({ timeRemaining: () => 50 })));
