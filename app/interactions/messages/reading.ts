/** Pixels that still count as the end. */
const NEARLY = 24;

/**
 * Where somebody reads in a conversation. It stays there when older messages come above and new ones below; at the end
 * it stays at the end.
 */
export class Reading {
  isAtEnd = true;
  private area?: HTMLElement;
  private held?: { element: Element; top: number };
  private readonly scrolled = () => {
    this.isAtEnd = this.rest <= NEARLY;
    this.look();
  };
  private readonly resized = new ResizeObserver(() => this.isAtEnd && this.goToEnd());

  constructor(
    /** One has come near the beginning of what is there. */
    private readonly nearStart: () => void,
    private readonly early: number,
  ) {}

  start(area: HTMLElement): void {
    this.area = area;
    // Words alone take no focus: the arrows scroll them from here.
    area.tabIndex = 0;
    area.addEventListener('scroll', this.scrolled, { passive: true });
    this.resized.observe(area);
    this.goToEnd();
  }

  end(): void {
    this.area?.removeEventListener('scroll', this.scrolled);
    this.resized.disconnect();
  }

  private get rest(): number {
    const { scrollHeight, clientHeight, scrollTop } = this.area!;
    return scrollHeight - clientHeight - scrollTop;
  }

  look(): void {
    const { area, early } = this;
    if (area?.clientHeight && area.scrollTop < early) this.nearStart();
  }

  goToEnd(): void {
    this.isAtEnd = true;
    if (this.area) this.area.scrollTop = this.area.scrollHeight;
  }

  /** Before the messages change: what stands first on the screen. */
  remember(): void {
    const { area } = this;
    this.held = undefined;
    if (!area || this.isAtEnd) return;
    const { top } = area.getBoundingClientRect();
    // The kit scrolls the page's own elements from within.
    const rows = (area.getRootNode() as ShadowRoot).host.getElementsByClassName('msg');
    let [first, last] = [0, rows.length];
    while (first < last) {
      const middle = (first + last) >> 1;
      if (rows[middle].getBoundingClientRect().bottom > top) last = middle;
      else first = middle + 1;
    }
    const element = rows[first];
    if (element) this.held = { element, top: element.getBoundingClientRect().top };
  }

  restore(): void {
    const { area, held } = this;
    if (!area) return;
    if (this.isAtEnd) return this.goToEnd();
    if (held?.element.isConnected) area.scrollTop += held.element.getBoundingClientRect().top - held.top;
  }
}
