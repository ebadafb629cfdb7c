import type { EmbeddedViewRef, TemplateRef, ViewContainerRef } from '@angular/core';

export interface KeyedItem<Context> {
  key: unknown;
  template: TemplateRef<Context>;
  /** Where the item stands may change without a redraw; its `$implicit` may not. */
  context: Context;
}

interface Shown<Context> extends KeyedItem<Context> {
  view: EmbeddedViewRef<Context>;
  /** Off the screen: the browser skips its rendering, and Angular its checks. */
  asleep: boolean;
}

/**
 * The views of a long list. Each lives as long as its key: a change draws one row, and a row that a search hides
 * comes back as it was. Checks reach only the rows on screen, so thousands of loaded rows cost no more than the
 * few that the user sees.
 */
export class KeyedViews<Context extends { $implicit?: unknown }> {
  private shown = new Map<unknown, Shown<Context>>();
  /** Taken out of the document by a search or a folded group. */
  private readonly resting = new Map<unknown, Shown<Context>>();
  private readonly byElement = new WeakMap<Node, Shown<Context>>();

  constructor(private readonly container: ViewContainerRef) {}

  /** Brings the document in step; `isLoaded` tells which of the hidden ones may still come back. */
  show(items: readonly KeyedItem<Context>[], isLoaded: (key: unknown) => boolean): void {
    const focused = document.activeElement as HTMLElement | null;
    const next = new Map<unknown, Shown<Context>>();
    for (const item of items) next.set(item.key, this.take(item));
    this.removeOthers(next);
    let place = 0;
    for (const shown of next.values()) this.put(shown, place++);
    this.shown = next;
    for (const [key, { view }] of this.resting) {
      if (isLoaded(key)) continue;
      view.destroy();
      this.resting.delete(key);
    }
    if (focused?.isConnected && document.activeElement !== focused) focused.focus({ preventScroll: true });
  }

  /** The context of the item drawn by the element, or around it. */
  itemAt(target: EventTarget | null, within: Element): Context | undefined {
    for (let node = target as Node | null; node && node !== within; node = node.parentNode) {
      const shown = this.byElement.get(node);
      if (shown) return shown.context;
    }
    return undefined;
  }

  elementOf(key: unknown): HTMLElement | undefined {
    return this.shown.get(key)?.view.rootNodes.find((node) => node instanceof HTMLElement);
  }

  /** Draws one item again, on screen or not. */
  redraw(key: unknown): void {
    this.shown.get(key)?.view.detectChanges();
  }

  /** The browser tells which elements it skips because they are off the screen. */
  rendered(element: EventTarget | null, skipped: boolean): void {
    const shown = element && this.byElement.get(element as Node);
    if (!shown || shown.asleep === skipped) return;
    shown.asleep = skipped;
    if (skipped) {
      shown.view.detach();
    } else {
      shown.view.reattach();
      shown.view.detectChanges();
    }
  }

  clear(): void {
    for (const { view } of [...this.shown.values(), ...this.resting.values()]) view.destroy();
    this.shown.clear();
    this.resting.clear();
  }

  private take(item: KeyedItem<Context>): Shown<Context> {
    const known = this.shown.get(item.key) ?? this.resting.get(item.key);
    if (!known || known.template !== item.template) return this.create(item);
    this.resting.delete(item.key);
    const isOther = known.context.$implicit !== item.context.$implicit;
    Object.assign(known.context, item.context);
    if (isOther && known.asleep) known.view.detectChanges();
    return known;
  }

  private create(item: KeyedItem<Context>): Shown<Context> {
    const view = item.template.createEmbeddedView(item.context);
    const { key, template, context } = item;
    const shown = { key, template, context, view, asleep: false };
    for (const node of view.rootNodes) this.byElement.set(node, shown);
    return shown;
  }

  private removeOthers(next: ReadonlyMap<unknown, Shown<Context>>) {
    const staying = new Set<unknown>([...next.values()].map(({ view }) => view));
    for (let i = this.container.length - 1; i >= 0; i--) {
      if (!staying.has(this.container.get(i))) this.container.detach(i);
    }
    for (const [key, shown] of this.shown) {
      const now = next.get(key);
      if (!now) this.resting.set(key, shown);
      else if (now !== shown) shown.view.destroy();
    }
  }

  private put(shown: Shown<Context>, place: number) {
    const { container } = this;
    const { view } = shown;
    if (container.get(place) === view) return;
    // The one that stands here has moved on: it is put back where it belongs when its turn comes.
    if (container.get(place + 1) === view) {
      container.detach(place);
      return;
    }
    const from = container.indexOf(view);
    if (from >= 0) container.detach(from);
    container.insert(view, place);
    shown.asleep = false;
  }
}
