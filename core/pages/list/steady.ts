interface Spot {
  element: HTMLElement;
  box: DOMRect;
}

interface Point {
  x: number;
  y: number;
}

/**
 * Leaves what one looks at where it is, whatever comes and goes around it: the row under the pointer, else the one
 * with the focus, else the first on the screen. Where the rows can't be scrolled far enough, room is made above or
 * below them until the pointer has left.
 */
export class Steady {
  /** The area that scrolls. */
  scroller?: Element;
  /** Where the mouse stands over the rows, while it does. */
  private pointer?: Point;
  private room = { above: 0, below: 0 };
  /** Where a list stands that nobody has scrolled: new rows may have pushed it down from its top. */
  private start = 0;

  constructor(private readonly host: HTMLElement) {}

  pointAt(pointer: Point): void {
    this.pointer = pointer;
  }

  /** Nobody aims at a row any more: what came above shows. */
  release(): void {
    const { scroller, room, start } = this;
    this.pointer = undefined;
    if (room.above || room.below) this.makeRoom(0, 0);
    if (start && scroller?.scrollTop === start) scroller.scrollTop = 0;
    this.start = 0;
  }

  /** Changes the rows. `near` are the elements on the screen, `held` the one that must not move if it's known. */
  around(near: readonly HTMLElement[], change: () => void, held?: HTMLElement): void {
    const { scroller, pointer } = this;
    const focused = near.find((row) => row === document.activeElement);
    const isAtStart = scroller?.scrollTop === this.start;
    if (!scroller || (isAtStart && pointer === undefined && !focused && !held)) return change();
    const screen = scroller.getBoundingClientRect();
    const spots = (held ? [held] : near)
      .map((element): Spot => ({ element, box: element.getBoundingClientRect() }))
      .filter(({ box }) => box.bottom > screen.top && box.top < screen.bottom);
    const aim = pointer ?? focused?.getBoundingClientRect() ?? screen;
    change();
    const by = shiftOf(spots, aim);
    if (Math.abs(by) < 1) return;
    this.shift(by);
    this.start = isAtStart && !held ? scroller.scrollTop : 0;
  }

  private shift(by: number) {
    const scroller = this.scroller!;
    const given = Math.min(this.room.above, Math.max(by, 0));
    if (given) this.makeRoom(this.room.above - given, this.room.below);
    const wanted = scroller.scrollTop + by - given;
    scroller.scrollTop = wanted;
    const missing = wanted - scroller.scrollTop;
    if (Math.abs(missing) < 1 || this.pointer === undefined) return;
    this.makeRoom(this.room.above + Math.max(-missing, 0), this.room.below + Math.max(missing, 0));
    if (missing > 0) scroller.scrollTop = wanted;
  }

  private makeRoom(above: number, below: number) {
    this.room = { above, below };
    this.host.style.paddingBlock = above || below ? `${above}px ${below}px` : '';
  }
}

/**
 * How far the row at the aim has moved. One that has a new place in the list is not followed there: its neighbours,
 * which stay together, tell.
 */
function shiftOf(spots: readonly Spot[], { x, y }: Point): number {
  const moved = spots
    .filter(({ element }) => element.isConnected)
    .map(({ element, box: { top, bottom, left, right } }) => ({
      away: Math.max(top - y, y - bottom, 0) + Math.max(left - x, x - right, 0),
      by: element.getBoundingClientRect().top - top,
    }));
  const staysBeside = (place: number) =>
    [place - 1, place + 1].some((other) => Math.abs(moved[other]?.by - moved[place].by) < 1);
  const places = [...moved.keys()].sort((a, b) => moved[a].away - moved[b].away);
  return moved[places.find(staysBeside) ?? places[0]]?.by ?? 0;
}

/** The area that scrolls the element, through the shadow trees of the kit; nothing before those are drawn. */
export function scrollerOf(element: Element): Element | undefined {
  for (let node: Element | null = element; node;) {
    const parent: Element | null = node.parentElement;
    if (parent?.localName === 'ion-content' && !node.assignedSlot) return undefined;
    node = node.assignedSlot ?? parent ?? ((node.getRootNode() as ShadowRoot).host || null);
    if (node && /auto|scroll/.test(getComputedStyle(node).overflowY)) return node;
  }
  return undefined;
}
