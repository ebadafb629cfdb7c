import type { Place } from './plane';

/** What a pressed pointer does until it is let go. */
export interface Gesture {
  move(at: PointerEvent): void;
  /** A pointer that was let go where it was pressed has only clicked. */
  end(at: PointerEvent, hasMoved: boolean): void;
  /** All is as it was before. */
  cancel(): void;
}

/** Pixels that a hand moves while it clicks. */
const STILL = 3;

/** What the library puts over its map by itself. */
const CONTROLS = 'a, button, [role=button], .gm-control-active, .gm-style-mtc, .gmnoprint';

/**
 * Pointers on a map, before its library hears of them: `begin` says what a press is to do, and what it leaves alone moves
 * the map. So a drag is the same with any library, and each event puts things where they belong.
 */
export class Gestures {
  private running?: { gesture: Gesture; pointerId: number; from: Place; hasMoved: boolean };
  /** The click that follows a gesture is none. */
  private swallows = false;
  private readonly ending = new AbortController();

  constructor(
    element: HTMLElement,
    private readonly begin: (event: PointerEvent) => Gesture | undefined,
  ) {
    const { signal } = this.ending;
    const listen = (target: EventTarget, types: string[], listener: (event: never) => void) => {
      const options = { capture: true, signal, passive: false };
      for (const type of types) target.addEventListener(type, listener as EventListener, options);
    };
    listen(element, ['pointerdown'], (event: PointerEvent) => this.press(event));
    // Some libraries listen to these as well.
    listen(
      element,
      ['mousedown', 'touchstart', 'touchmove'],
      (event: Event) => this.running && event.stopPropagation(),
    );
    // The map stays under what is held.
    listen(element, ['wheel'], (event: Event) => {
      if (!this.running) return;
      event.stopPropagation();
      event.preventDefault();
    });
    listen(element, ['click', 'dblclick'], (event: Event) => this.swallows && event.stopPropagation());
    listen(document, ['pointermove'], (event: PointerEvent) => this.follow(event));
    listen(document, ['pointerup'], (event: PointerEvent) => this.release(event));
    listen(document, ['pointercancel'], () => this.cancel());
  }

  get isOn(): boolean {
    return !!this.running;
  }

  private press(event: PointerEvent): void {
    this.swallows = false;
    if (this.running || event.button || !event.isPrimary || (event.target as Element).closest(CONTROLS))
      return;
    const gesture = this.begin(event);
    if (!gesture) return;
    event.stopPropagation();
    const { pointerId, clientX: x, clientY: y } = event;
    this.running = { gesture, pointerId, from: { x, y }, hasMoved: false };
  }

  private follow(event: PointerEvent): void {
    const { running } = this;
    if (running?.pointerId !== event.pointerId) return;
    event.stopPropagation();
    event.preventDefault();
    const { from } = running;
    running.hasMoved ||= Math.hypot(event.clientX - from.x, event.clientY - from.y) > STILL;
    if (running.hasMoved) running.gesture.move(event);
  }

  private release(event: PointerEvent): void {
    const { running } = this;
    if (running?.pointerId !== event.pointerId) return;
    event.stopPropagation();
    this.running = undefined;
    this.swallows = true;
    running.gesture.end(event, running.hasMoved);
  }

  cancel(): void {
    const { running } = this;
    this.running = undefined;
    this.swallows = !!running;
    running?.gesture.cancel();
  }

  end(): void {
    this.cancel();
    this.ending.abort();
  }
}
