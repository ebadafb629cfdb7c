import { Injectable, type Injector } from '@angular/core';
import type { UrlTree } from '@angular/router';
import { EventManager } from '@angular/platform-browser';
import type { Observable } from 'rxjs';
import type {} from 'zone.js';
import type { ActiveComponent } from './active-components.service';
import type { PageInputs } from './page-inputs';
import { FIELDS } from './typing';

/** What a page that is opened in a panel gets besides its address. */
export interface PanelPageOptions {
  inputs?: PageInputs;
  /** It takes the place of the page in front. */
  replaceUrl?: boolean;
  /** It has nothing to do with the page in front, which may end below it, or have the same address. */
  isApart?: boolean;
}

const ZONE = 'panel-window';
const SELECTOR = 'app-panel';

/**
 * A panel is a small window inside a screen. What begins in one of its pages stays in it: the pages, questions and
 * pickers that follow lie over this panel alone, also when a service that knows of no panels opens them, and long
 * after the click. `app-panel` is one.
 */
export abstract class PanelWindow {
  abstract readonly element: HTMLElement;
  /** Knows what each window has for itself, such as its queue of alerts. */
  abstract readonly injector: Injector;
  /** Address of the page in front. */
  abstract readonly url: string;
  /** Another page has come in front: what was open over the one before closes. */
  abstract readonly moved: Observable<unknown>;

  /** The page that was entered last. */
  activeRoutedComponent?: ActiveComponent;

  private readonly zones = new WeakMap<Zone, Zone>();
  private readonly letters = new WeakMap<object, object>();

  /** What was left in a service for this panel's next page: others open pages from the same service meanwhile. */
  lettersIn<Service extends object>(service: Service): Partial<Service> {
    if (!this.letters.has(service)) this.letters.set(service, {});
    return this.letters.get(service)!;
  }

  /** Shows a page above those that are there; answers nothing when there is none, or when it is in front already. */
  abstract open(target: UrlTree, options?: PanelPageOptions): Promise<object | undefined>;
  /** What is to be shown over this panel knows it. */
  abstract ownOptions(options: object): object;
  /** An overlay that is about to appear lies over this panel. */
  abstract take(overlay: HTMLElement): void;

  /** Whatever this work begins is of this panel, now and later. */
  run<T>(work: () => T): T {
    const here = Zone.current;
    if (here.get(ZONE) === this) return work();
    let zone = this.zones.get(here);
    if (!zone) this.zones.set(here, (zone = here.fork({ name: ZONE, properties: { [ZONE]: this } })));
    return zone.run(work);
  }
}

/** The panel in which a screen stands, or in which this code began; none where it is the whole window's. */
export const panelOf = (injector?: Injector): PanelWindow | undefined =>
  injector?.get(PanelWindow, null) ?? (Zone.current.get(ZONE) as PanelWindow | undefined);

const panels = new WeakMap<Element, PanelWindow>();

export const registerPanel = (element: Element, panel: PanelWindow): unknown => panels.set(element, panel);

export function panelAround(place: EventTarget | null | undefined): PanelWindow | undefined {
  const element = place instanceof Element ? place.closest(SELECTOR) : null;
  return element ? panels.get(element) : undefined;
}

/** Whether such a window lies over a place: one of its own panel, or of the whole screen. */
export function liesUnder(place: Element, windows: string): boolean {
  const panel = panelAround(place);
  return [...document.querySelectorAll(windows)].some((one) => {
    const around = panelAround(one);
    return !around || around === panel;
  });
}

type Listen = EventManager['addEventListener'];
type Listening = Parameters<Listen>;

/** What one does in a panel is done for it: a listener knows the panel by its place in the page. */
@Injectable()
export class PanelEvents extends EventManager {
  override addEventListener(...[element, name, listener, ...rest]: Listening): ReturnType<Listen> {
    const inPanel = (event: Event) => {
      const panel = panelAround(element);
      return panel ? panel.run(() => listener(event)) : listener(event);
    };
    return super.addEventListener(element, name, inPanel, ...rest);
  }
}

let hands: PanelWindow | undefined;
for (const touch of ['focusin', 'pointerdown']) {
  globalThis.document?.addEventListener(touch, ({ target }) => (hands = panelAround(target)), {
    capture: true,
    passive: true,
  });
}

/** What somebody has asked for in one panel goes on in another one: there are their hands from now on. */
export function handOver(to: PanelWindow): void {
  hands = to;
  (document.activeElement as HTMLElement | null)?.blur();
}

/** What is on its way to a panel, and where the hands were when it was asked for. */
interface Expected {
  panel: PanelWindow;
  from: Element | null;
  /** What stood there before; none of it is meant. */
  before: Element[];
}
let expected: Expected | undefined;

/**
 * Opens something in another panel. The hands stay where it was asked for until that, or a question about it, is there:
 * a key pressed meanwhile does nothing to what happens to stand in that panel.
 */
export async function openIn<T>(panel: PanelWindow, open: () => T | Promise<T>): Promise<T> {
  const mine = { panel, from: document.activeElement, before: [...panel.element.children] };
  expected = mine;
  try {
    return await panel.run(open);
  } finally {
    if (expected === mine) expected = undefined;
  }
}

/** Something has opened in a panel. Whoever has begun elsewhere since they asked for it goes on there. */
export function hasOpened(panel: PanelWindow): void {
  if (expected?.panel !== panel) return;
  const { activeElement: active } = document;
  if (active === expected.from || !active?.matches(FIELDS)) handOver(panel);
}

/** Whoever works in one panel, or beside them, never loses the keyboard to another one. */
export function mayTakeFocus(element: Element): boolean {
  const panel = panelAround(element);
  if (!panel) return true;
  const isMeant = expected?.panel !== panel || !expected.before.some((one) => one.contains(element));
  return panel === hands && isMeant;
}
