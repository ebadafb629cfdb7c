import { liesUnder, mayTakeFocus } from './panel-window';
import { STOPS, takeKeys } from './type-ahead';
import { FIELDS } from './typing';

/** Milliseconds between two looks, within which what lay over a page gives the focus back, and until nobody waits any more. */
const LOOK_EVERY_MS = 50;
const FOCUS_BACK_WITHIN_MS = 400;
const GIVE_UP_AFTER_MS = 15_000;

/** What gives the focus back when it has gone. */
export const QUESTIONS = 'ion-alert, ion-action-sheet, ion-loading';
/** What stands beside a page and may have the hands. */
const BESIDE = 'ion-popover, app-panel, .menu-pane-visible';

/** A page as its focus sees it; `AbstractComponent` is one. */
interface FocusedPage {
  readonly elementRef: { nativeElement: HTMLElement };
  readonly isInFront: boolean;
  /** Puts the focus on what is to be done now; false while that isn't there. */
  focusToDo(): boolean;
  /** Puts it where it was left, if one can go on there. */
  focusLeft(left: HTMLElement | undefined): boolean;
}

export const isShown = (element: Element) => element.isConnected && !!element.getClientRects().length;

export function focusOn(element: HTMLElement | null | undefined): boolean {
  if (!element || !isShown(element) || element.matches(':disabled')) return false;
  element.focus({ preventScroll: true });
  if (document.activeElement === element) return true;
  // The kit's elements hold what can be pressed.
  element.shadowRoot?.querySelector<HTMLElement>('button, a, input')?.focus({ preventScroll: true });
  return document.activeElement === element;
}

/** The first thing on a page that can be pressed or typed into; a page that is only read is scrolled by the keys. */
export function focusFirst(page: Element): boolean {
  const entries = [...page.querySelectorAll<HTMLElement>(STOPS)];
  if (entries.some((entry) => !entry.closest('ion-header') && focusOn(entry))) return true;
  const text = page.querySelector('ion-content')?.shadowRoot?.querySelector<HTMLElement>('[part=scroll]');
  if (text) Object.assign(text, { tabIndex: -1 }).style.outline = 'none';
  text?.focus({ preventScroll: true });
  return !!text;
}

/**
 * Where the hands are when a page is entered: on what was left there, else on what is to be done now, else on the first
 * entry. Whoever has begun on the page by then, or types beside it, goes on there.
 */
export class PageFocus {
  private left?: HTMLElement;
  private timer?: ReturnType<typeof setTimeout>;
  private isFollowed = false;

  constructor(private readonly page: FocusedPage) {}

  /** From the page's first moment on it is known where somebody has begun. */
  follow(): void {
    if (this.isFollowed) return;
    this.isFollowed = true;
    const host = this.page.elementRef.nativeElement;
    if (host.contains(document.activeElement)) this.left = document.activeElement as HTMLElement;
    host.addEventListener('focusin', ({ target }) => (this.left = target as HTMLElement));
  }

  enter(): void {
    clearTimeout(this.timer);
    let until = Date.now() + GIVE_UP_AFTER_MS;
    let isFound = false;
    const from = document.activeElement;
    const look = () => {
      if (this.offer(isFound, from) && !isFound) {
        isFound = true;
        until = Date.now() + FOCUS_BACK_WITHIN_MS;
        void takeKeys(this.page.elementRef.nativeElement);
      }
      if (Date.now() < until) this.timer = setTimeout(look, LOOK_EVERY_MS);
    };
    this.timer = setTimeout(look);
  }

  /** The page has been left, or has gone. */
  end(): void {
    clearTimeout(this.timer);
  }

  /** Answers whether somebody's hands are on the page now. Once they were, they only return to where they have been. */
  private offer(isReturn: boolean, from: Element | null): boolean {
    const { page } = this;
    const host = page.elementRef.nativeElement;
    const isCovered = !!host.closest('[aria-hidden=true]') || liesUnder(host, QUESTIONS);
    if (isCovered || !page.isInFront || !mayTakeFocus(host)) return false;
    const { activeElement: active } = document;
    if (active && active !== host && host.contains(active)) return true;
    // Whoever types beside it, or has gone on there since it opened, stays.
    const isBusy = active !== from || active?.matches(FIELDS);
    const around = isBusy && active?.closest(BESIDE);
    if (around && !around.contains(host)) return true;
    return page.focusLeft(this.left) || (!isReturn && page.focusToDo());
  }
}
