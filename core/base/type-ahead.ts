import { pause } from '@core/util/pause';
import { FIELDS } from './typing';

/** Milliseconds after which nobody types for what was to open. */
const OPEN_WITHIN_MS = 15_000;
/** The same where all is there already. */
const READY_WITHIN_MS = 1_000;
/** Milliseconds between two looks for the next question of a page that leads through them. */
const LOOK_EVERY_MS = 20;

const QUESTIONS = 'ion-alert:not(.answered), ion-action-sheet';
const KEYS = /^(.|Backspace|Enter|Tab|Arrow(Up|Down))$/u;
/** Where the focus can stand. */
export const STOPS = ':is(button, input, textarea, a[href], [tabindex="0"]):not(:disabled, [tabindex="-1"])';

/** What is on its way, and what was typed for it by now. */
interface Awaited {
  keys: string[];
  /** Where the hands were when it was asked for. */
  from: Element | null;
  until: number;
  /** What confirms before anything was typed is meant for the page, too. */
  hasEnter: boolean;
  /** The page that it is, where others are entered on the way. */
  selector?: string;
  /** It opens over the pages that are there, also over one that has just come and has opened it by itself. */
  isOverlay?: boolean;
  /** It comes where the hands are. */
  isHere?: boolean;
  /** Somebody presses the keys, or will say who does. */
  isTaken?: boolean;
}

let awaited: Awaited | undefined;
/** A text that comes now is one that was kept. */
let isPressing = false;

/** A page opens in which one types at once. Whoever doesn't wait for it loses no key. */
export function expectKeys({ hasEnter = false, ...more }: Partial<Awaited> = {}): void {
  if (!awaited) {
    addEventListener('keydown', keep, { capture: true });
    addEventListener('beforeinput', keepText, { capture: true });
    addEventListener('pointerdown', forgetKeys, { capture: true });
  }
  const until = Date.now() + OPEN_WITHIN_MS;
  awaited = { keys: awaited?.keys ?? [], from: document.activeElement, until, hasEnter, ...more };
}

/** What is about to be shown is typed into at once; should it not come, the keys are free again. */
export async function withKeys<Shown>(create: () => Promise<Shown>): Promise<Shown> {
  expectKeys({ isOverlay: true });
  try {
    return await create();
  } catch (error) {
    forgetKeys();
    throw error;
  }
}

/**
 * What is looked for comes where the hands are, and what is typed meanwhile waits with it: `takeKeys` gives it back. False
 * when somebody has given it up. `keys` were pressed for it already.
 */
export async function keepKeysUntil(isThere: () => boolean, keys?: string[]): Promise<boolean> {
  expectKeys({ hasEnter: true, ...(keys && { keys }) });
  // A page that is entered meanwhile has nothing to do with it.
  const mine: Awaited = Object.assign(awaited!, { from: null, isHere: true, isTaken: true });
  do await pause(LOOK_EVERY_MS);
  while (awaited === mine && !isThere() && Date.now() < mine.until);
  mine.isTaken = false;
  return awaited === mine;
}

/** Whoever types now does so for a page on its way. */
export const isExpected = (): boolean => !!awaited && Date.now() < awaited.until;

/** What the next key is that was typed ahead. */
export const nextKey = (): string | undefined => awaited?.keys[0];

/** It won't come. */
export function forgetKeys(): void {
  awaited = undefined;
  removeEventListener('keydown', keep, { capture: true });
  removeEventListener('beforeinput', keepText, { capture: true });
  removeEventListener('pointerdown', forgetKeys, { capture: true });
}

function keep(event: KeyboardEvent): void {
  const { key, isTrusted, repeat, altKey, ctrlKey, metaKey, shiftKey } = event;
  if (!awaited || !isTrusted || altKey || ctrlKey || metaKey || (repeat && key === 'Enter')) return;
  if (key === 'Escape' || Date.now() > awaited.until || document.querySelector(QUESTIONS))
    return forgetKeys();
  const isFirst = !awaited.keys.length && !awaited.isHere;
  // Somebody types elsewhere, or has pressed the button twice.
  const isElsewhere = document.activeElement?.matches(FIELDS) || (key === 'Enter' && !awaited.hasEnter);
  if ((isFirst && isElsewhere) || !KEYS.test(key) || (key === 'Tab' && (isFirst || shiftKey))) return;
  awaited.keys.push(key);
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Some letters, such as those put together of two keys, come as text alone. */
function keepText(event: InputEvent): void {
  const { data, inputType, isTrusted } = event;
  if (!awaited?.keys.length || isPressing || !isTrusted || inputType !== 'insertText' || !data) return;
  awaited.keys.push(...data);
  event.preventDefault();
}

/** What was to open has gone, or another page follows, which then waits for its keys itself. */
export function goOnTyping(): void {
  const mine = awaited;
  setTimeout(() => {
    if (!mine || awaited !== mine) return;
    mine.until = Date.now() + READY_WITHIN_MS;
    mine.isTaken = false;
    void takeKeys(document.body);
  });
}

/** The hands are on a page: it gets what was typed for it, in its order and before what is typed now. */
export async function takeKeys(page: Element): Promise<void> {
  const mine = awaited;
  if (!mine || mine.isTaken || page.contains(mine.from) || !page.matches(mine.selector ?? '*')) return;
  if (mine.isOverlay && !page.closest('ion-modal, ion-popover')) return;
  mine.isTaken = true;
  while (awaited === mine && mine.keys.length) {
    const { activeElement: active } = document;
    if (active && active !== document.body && page.contains(active)) {
      press(active as HTMLElement, mine.keys.shift()!);
      // A word falls into its field at once: whoever takes the mouse now has typed it.
      while (awaited === mine && mine.keys[0]?.length === 1 && document.activeElement?.matches(FIELDS))
        press(document.activeElement as HTMLElement, mine.keys.shift()!);
    } else if (Date.now() > mine.until || !page.isConnected) break;
    await pause(LOOK_EVERY_MS);
  }
  if (awaited === mine) forgetKeys();
}

/** Does what the browser would have done with the key. */
function press(element: HTMLElement, key: string): void {
  const tell = (type: string) =>
    (document.activeElement ?? element).dispatchEvent(
      new KeyboardEvent(type, { key, bubbles: true, cancelable: true, composed: true }),
    );
  if (tell('keydown')) {
    const target = document.activeElement as HTMLInputElement;
    const isField = target.matches(FIELDS);
    if (key === 'Tab') stopAfter(target)?.focus();
    else if (isField && key === 'Enter') target.form?.requestSubmit();
    else if (isField && key === 'Backspace') document.execCommand('delete');
    else if (isField && key.length === 1) {
      isPressing = true;
      document.execCommand('insertText', false, key);
      isPressing = false;
    } else if (!isField && (key === 'Enter' || key === ' ')) target.click();
  }
  tell('keyup');
}

function stopAfter(element: HTMLElement): HTMLElement | undefined {
  const stops = [...document.querySelectorAll<HTMLElement>(STOPS)].filter(
    (stop) =>
      stop === element || (stop.getClientRects().length && !stop.closest('[inert], [aria-hidden=true]')),
  );
  return stops[stops.indexOf(element) + 1];
}
