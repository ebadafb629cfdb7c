import type { EmbeddedViewRef, TemplateRef } from '@angular/core';

export interface KeyedItem<Context> {
  key: unknown;
  /** Of one element. */
  template: TemplateRef<Context>;
  /** Where the item stands may change without a redraw; its `$implicit` may not. */
  context: Context;
}

export interface Section<Context> {
  title?: KeyedItem<Context>;
  items: readonly KeyedItem<Context>[];
}

interface Shown<Context> extends KeyedItem<Context> {
  view: EmbeddedViewRef<Context>;
  element: HTMLElement;
  isNew: boolean;
}

/** Neighbours that the browser renders, and Angular checks, only while they are near the screen. */
interface Block<Context> {
  element: HTMLElement;
  items: Shown<Context>[];
  asleep: boolean;
}

/** One block for each row would be laid out anew at every turn of the wheel. Divides by two, three and four. */
const BLOCK_SIZE = 48;
/** Further down, rows that a search brings back as they were wait until the browser says that they come near. */
const NEAR = 2;
/** Rows away from the screen that are drawn along with the others; when more have changed, they can wait. */
const AT_ONCE = 48;

/**
 * The elements of a long list. Each lives as long as its key: a change draws one row, and a row that a search
 * hides comes back as it was. Checks reach the blocks near the screen, so thousands of loaded rows cost no more
 * than the few that the user sees.
 */
export class KeyedViews<Context extends { $implicit?: unknown }> {
  private shown = new Map<unknown, Shown<Context>>();
  /** Taken out of the document by a search or a folded group. */
  private readonly resting = new Map<unknown, Shown<Context>>();
  private titles: Shown<Context>[] = [];
  private blocks: Block<Context>[] = [];
  private readonly byElement = new WeakMap<Node, Shown<Context>>();
  /** Changed away from the screen, and not drawn since. */
  private readonly outdated = new Set<Shown<Context>>();
  private isWaiting = false;

  constructor(private readonly host: HTMLElement) {}

  /** Brings the document in step; `isLoaded` tells which of the hidden items may still come back. */
  show(sections: readonly Section<Context>[], isLoaded: (key: unknown) => boolean): void {
    const focused = document.activeElement as HTMLElement | null;
    const before = this.shown;
    this.shown = new Map();
    this.titles = [];
    const runs: Shown<Context>[][] = [];
    const order: (Shown<Context> | number)[] = [];
    for (const { title, items } of sections) {
      if (title) order.push(this.titles[this.titles.push(this.take(title, before)) - 1]);
      for (let from = 0; from < items.length; from += BLOCK_SIZE) {
        const run = items.slice(from, from + BLOCK_SIZE).map((item) => this.take(item, before));
        order.push(runs.push(run) - 1);
      }
    }
    this.rest(before, isLoaded);
    this.blocks = runs.map((run, i) =>
      this.fill(this.blocks[i] ?? createBlock(i >= NEAR && run.every(isDrawn)), run),
    );
    place(
      this.host,
      order.map((entry) => (typeof entry === 'number' ? this.blocks[entry] : entry).element),
    );
    let drawn = 0;
    this.drawOutdated(() => drawn++ < AT_ONCE);
    if (focused?.isConnected && document.activeElement !== focused) focused.focus({ preventScroll: true });
  }

  /** Checks what is near the screen; what changes elsewhere is drawn when it comes near. */
  check(): void {
    for (const { view } of this.titles) view.detectChanges();
    for (const { asleep, items } of this.blocks) {
      if (!asleep) for (const { view } of items) view.detectChanges();
    }
  }

  /** The browser tells which blocks it skips because they are off the screen. */
  rendered(element: EventTarget | null, skipped: boolean): void {
    const block = this.blocks.find((candidate) => candidate.element === element);
    if (!block) return;
    block.asleep = skipped;
    if (!skipped) for (const { view } of block.items) view.detectChanges();
  }

  /** What the element, or one around it, was drawn from. */
  itemAt(target: EventTarget | null): Context | undefined {
    for (let node = target as Node | null; node && node !== this.host; node = node.parentNode) {
      const shown = this.byElement.get(node);
      if (shown) return shown.context;
    }
    return undefined;
  }

  elementOf(key: unknown): HTMLElement | undefined {
    return this.shown.get(key)?.element;
  }

  /** In the order of the screen. */
  get elements(): HTMLElement[] {
    return Array.from(this.shown.values(), ({ element }) => element);
  }

  clear(): void {
    for (const { view } of [...this.shown.values(), ...this.resting.values()]) view.destroy();
    this.shown.clear();
    this.resting.clear();
    this.blocks = [];
    this.titles = [];
    this.host.replaceChildren();
  }

  private take(item: KeyedItem<Context>, before: ReadonlyMap<unknown, Shown<Context>>): Shown<Context> {
    let shown = before.get(item.key) ?? this.resting.get(item.key);
    this.resting.delete(item.key);
    if (shown) {
      shown.isNew = shown.context.$implicit !== item.context.$implicit;
      Object.assign(shown.context, item.context);
    } else {
      shown = this.create(item);
    }
    this.shown.set(item.key, shown);
    return shown;
  }

  private create({ key, template, context }: KeyedItem<Context>): Shown<Context> {
    const view = template.createEmbeddedView(context);
    const element = view.rootNodes[0] as HTMLElement;
    const shown = { key, template, context, view, element, isNew: true };
    this.byElement.set(element, shown);
    return shown;
  }

  private rest(before: ReadonlyMap<unknown, Shown<Context>>, isLoaded: (key: unknown) => boolean) {
    for (const [key, shown] of before) {
      if (this.shown.has(key)) continue;
      shown.element.remove();
      this.resting.set(key, shown);
    }
    for (const [key, { view }] of this.resting) {
      if (isLoaded(key)) continue;
      view.destroy();
      this.resting.delete(key);
    }
  }

  private fill(block: Block<Context>, items: Shown<Context>[]): Block<Context> {
    block.items = items;
    block.element.style.setProperty('--rows', String(items.length));
    place(
      block.element,
      items.map(({ element }) => element),
    );
    // The others are checked in a moment.
    if (block.asleep) for (const item of items) if (item.isNew) this.outdated.add(item);
    return block;
  }

  private drawOutdated(hasTime: () => boolean) {
    for (const shown of this.outdated) {
      if (!hasTime()) return this.drawLater();
      this.outdated.delete(shown);
      if (!shown.view.destroyed) shown.view.detectChanges();
    }
  }

  private drawLater() {
    if (this.isWaiting) return;
    this.isWaiting = true;
    whenIdle((idle) => {
      this.isWaiting = false;
      this.drawOutdated(() => idle.timeRemaining() > 1);
    });
  }
}

const isDrawn = ({ isNew }: { isNew: boolean }) => !isNew;

function createBlock<Context>(asleep: boolean): Block<Context> {
  const element = document.createElement('div');
  element.className = 'list-block';
  return { element, items: [], asleep };
}

/** Leaves the parent with exactly these children, moving as few as it can. */
function place(parent: HTMLElement, children: readonly HTMLElement[]) {
  let next = parent.firstChild;
  for (const child of children) {
    if (child === next) next = next.nextSibling;
    else parent.insertBefore(child, next);
  }
  while (next) {
    const extra = next;
    next = next.nextSibling;
    extra.remove();
  }
}

/** Not every phone's browser says when it is idle. */
const whenIdle: (work: (idle: Pick<IdleDeadline, 'timeRemaining'>) => void) => unknown =
  globalThis.requestIdleCallback ?? ((work) => setTimeout(() => work({ timeRemaining: () => 50 })));
