import { isBreakpoint } from '@core/util/breakpoint';
import type { ActiveComponent, ActiveComponentsService } from './active-components.service';
import { panelAround } from './panel-window';

/** In place by its route, over another page in a modal or popover, or inside another screen. */
type ShownAs = 'page' | 'overlay' | 'embedded';

/** What a page offers for leaving it: the way back, a cross, or nothing where the screen around it decides. */
export type Exit = 'back' | 'close' | 'none';

/** What may stand around an embedded page. */
const PLACES = 'app-panel, .page-panel, .page-part';

/** The page's side menu, as the frame has placed it. */
interface SideMenuPlace {
  isOpen(): boolean;
  toggle(): Promise<void>;
  close(): Promise<void>;
}

/** The window, or a panel in it: each knows which of its pages was entered last. */
type Front = Partial<Pick<ActiveComponentsService, 'activeRoutedComponent'>>;

/** A page as its presence sees it; `AbstractComponent` is one. */
interface PresentPage extends ActiveComponent {
  readonly elementRef: { nativeElement: HTMLElement };
  readonly activeComponents: ActiveComponentsService;
  readonly modal?: HTMLIonModalElement;
  readonly popover?: HTMLIonPopoverElement;
  readonly embeded: boolean;
  readonly callCenter: boolean;
  readonly mostrarTitulos?: boolean;
  readonly menuId?: string;
  readonly menuBesideFrom: number;
  /** A record that isn't there yet. */
  readonly isNew?: boolean;
  readonly panelClosed: { readonly observed: boolean; emit(answer: unknown): void };
  ionViewWillEnter(): void;
  ionViewDidEnter(): void;
  ionViewWillLeave(): void;
  ionViewDidLeave(): void;
  leaveRoute(): Promise<unknown>;
}

/**
 * How a page is shown, and what follows from it. Pages ask it instead of finding out by themselves; the frames draw
 * header and side menu after it.
 */
export class Presence {
  /** Another page was opened from this one and stands in front. */
  isCovered = false;
  /** What the page said when it was left. */
  answer?: unknown;
  sideMenu?: SideMenuPlace;
  /** The page wants to go, and the way back belongs to the one that covers it. */
  private leaving?: { answer?: unknown };
  /** It is on its way out: to leave once more would take the page below along. */
  private hasLeft = false;
  private below?: ActiveComponent;
  private among?: Front;
  private stopListening?: () => void;

  constructor(private readonly page: PresentPage) {}

  get shown(): ShownAs {
    const { modal, popover, embeded, callCenter } = this.page;
    return (modal ?? popover) ? 'overlay' : embeded || callCenter ? 'embedded' : 'page';
  }

  /** Whether this is what the user has in front; an embedded page is, together with the screen around it. */
  get isInFront(): boolean {
    const { page } = this;
    const { activeComponents, elementRef } = page;
    const panel = panelAround(elementRef.nativeElement);
    const isShownBy = ({ activeRoutedComponent }: Front) => {
      const front: Partial<PresentPage> | undefined = activeRoutedComponent;
      if (front === page) return true;
      const isAround = panel || this.shown === 'embedded';
      return !!isAround && !!front?.elementRef?.nativeElement.contains(elementRef.nativeElement);
    };
    return isShownBy(activeComponents) && (!panel || isShownBy(panel));
  }

  get exit(): Exit {
    const { shown } = this;
    if (shown === 'embedded') return this.page.panelClosed.observed ? 'back' : 'none';
    return shown === 'page' ? 'back' : 'close';
  }

  /** Some pages are embedded with all that belongs to them, others only with what they show. */
  get hasHeader(): boolean {
    return !this.page.embeded && this.page.mostrarTitulos !== false;
  }

  /** The page's side menu, where it has a place. */
  get menuId(): string | undefined {
    return this.shown === 'overlay' || this.page.embeded ? undefined : this.page.menuId;
  }

  /**
   * The menu stands beside the page instead of lying over it when it is opened. With a new record there is nothing to do
   * yet but to fill it in: its help isn't worth a column.
   */
  get isMenuBeside(): boolean {
    const { isNew, menuBesideFrom } = this.page;
    return !!this.menuId && !isNew && this.shown === 'page' && isBreakpoint(`${menuBesideFrom}px`);
  }

  /** A part of a page is never in front by itself, and leaves the hands to it; alone in a panel it is that one's page. */
  get isPart(): boolean {
    const { embeded, elementRef } = this.page;
    const around = embeded && elementRef.nativeElement.parentElement?.closest(PLACES);
    return embeded && !(around && around === panelAround(around)?.element);
  }

  willEnter(): void {
    this.isCovered = this.hasLeft = false;
    const { page, shown } = this;
    const panel = panelAround(page.elementRef.nativeElement);
    if (this.isPart || (shown === 'embedded' && !panel)) return;
    // The screen around the panel stays the one that the window has in front.
    const among = (this.among = panel ?? page.activeComponents);
    const front = among.activeRoutedComponent;
    if (shown === 'overlay' && front !== page) this.below = front;
    among.activeRoutedComponent = page;
  }

  didLeave(): void {
    this.isCovered = true;
  }

  /**
   * No router tells an embedded page that it is entered and left: it goes with the screen around it, or comes when it
   * is put into one that is already there.
   */
  follow(): void {
    const { page } = this;
    const element = page.elementRef.nativeElement;
    element.classList.add(page.embeded ? 'page-part' : 'page-panel');
    this.stopListening = followScreen(
      element,
      () => {
        page.ionViewWillEnter();
        page.ionViewDidEnter();
      },
      () => {
        page.ionViewWillLeave();
        page.ionViewDidLeave();
      },
    );
  }

  /** Leaves the page, however it is shown, with an answer for whoever opened it. */
  async close(answer?: unknown): Promise<void> {
    const { page } = this;
    const overlay = page.modal ?? page.popover;
    if (overlay) {
      await overlay.dismiss(answer);
    } else if (this.shown === 'embedded') {
      page.panelClosed.emit(answer);
    } else if (this.isCovered) {
      this.leaving = { answer };
    } else if (!this.hasLeft) {
      this.answer = answer;
      this.hasLeft = !!(await page.leaveRoute());
      if (!this.hasLeft) this.answer = undefined;
    }
  }

  /** The page is in front. One that wanted to go while another covered it goes now. */
  didEnter(): void {
    const { leaving } = this;
    this.leaving = undefined;
    if (leaving) void this.close(leaving.answer);
  }

  /** The page goes for good. Nothing enters again when a modal closes, so the page under it is told to be in front. */
  end(): void {
    this.stopListening?.();
    this.stopListening = undefined;
    const { among, below, page } = this;
    if (below && among?.activeRoutedComponent === page) among.activeRoutedComponent = below;
  }
}

/** Tells what stands inside a screen when that is entered and left; answers how to stop. */
export function followScreen(element: Element, enter: () => void, leave: () => void): () => void {
  let isInside = false;
  let around: Element | null | undefined;
  const turn = (becomesInside: boolean, tell: () => void) => () => {
    if (isInside === becomesInside) return;
    isInside = becomesInside;
    tell();
  };
  const entered = turn(true, enter);
  const left = turn(false, leave);
  // The kit marks the screen around it as a page only once it has been drawn.
  const starting = setTimeout(() => {
    around = element.parentElement?.closest('.ion-page');
    around?.addEventListener('ionViewDidEnter', entered);
    around?.addEventListener('ionViewWillLeave', left);
    if (!around?.matches('.ion-page-invisible, .ion-page-hidden')) entered();
  });
  return () => {
    clearTimeout(starting);
    around?.removeEventListener('ionViewDidEnter', entered);
    around?.removeEventListener('ionViewWillLeave', left);
  };
}
