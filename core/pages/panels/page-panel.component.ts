import {
  ApplicationRef,
  Component,
  type ComponentRef,
  createComponent,
  ElementRef,
  EventEmitter,
  HostAttributeToken,
  EnvironmentInjector,
  inject,
  Injector,
  Input,
  type OnChanges,
  type OnDestroy,
  type OnInit,
  Output,
  type SimpleChanges,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { ActivatedRoute, Router, type UrlTree } from '@angular/router';
import type { AbstractComponent } from '@core/base/abstract-component';
import { AlertQueue } from '@core/base/alert-queue';
import { OVERLAYS } from '@core/base/covered-page';
import {
  hasOpened,
  panelAround,
  type PanelPageOptions,
  PanelWindow,
  registerPanel,
} from '@core/base/panel-window';
import { setInputs } from '@core/base/page-inputs';
import { followScreen } from '@core/base/presence';
import { matchRoute, overlayRoute } from '@core/base/route-match';
import { Subject } from 'rxjs';
import { UnsavedChangesGuard } from '../unsaved-changes.guard';
import { placePopover } from './place-popover';

/** One page of the panel, which fills it. */
interface Layer {
  url: string;
  element: HTMLElement;
  /** None where the screen around it has put something else on the ground. */
  page?: ComponentRef<AbstractComponent>;
  isApart?: boolean;
}

type Overlay = HTMLElement & {
  backdropDismiss?: boolean;
  keyboardClose?: boolean;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
};

/** By this class the kit knows an overlay beside which one may go on working. */
const SHARES_FOCUS = 'ion-disable-focus-trap';
const SLIDE = { duration: 543, easing: 'cubic-bezier(.32, .72, 0, 1)' };
const OUTSIDE = { transform: 'translateX(100%)' };
const INSIDE = { transform: 'none' };

/**
 * A small window inside a screen: it shows the page of a route, and above it whatever that page opens.
 *
 *     <app-panel route="servicios" [inputs]="{ idFlota }" />
 *
 * The pages above the first one have a way back, which asks before it drops what was typed. What is put into the panel
 * stands below the first page, marked `panelStart` above it, or in its place where there is no route; the pages that
 * open cover that too. Marked `part`, a panel is only a place for a page: what that opens lies over the panel around.
 */
@Component({
  selector: 'app-panel',
  encapsulation: ViewEncapsulation.None,
  host: {
    '[class.covered]': 'isCovered',
    '(document:ionAlertWillPresent)': 'takeList($event)',
    '(document:ionPopoverWillPresent)': 'takeList($event)',
    '(document:ionActionSheetWillPresent)': 'takeList($event)',
    '(keydown.escape)': 'closeOverlay($event)',
    '(keydown.alt.arrowleft)': 'goBack($event)',
  },
  providers: [
    { provide: PanelWindow, useFactory: () => inject(PagePanel).window },
    // The address of the screen around it says nothing about what stands in it.
    { provide: ActivatedRoute, useFactory: () => inject(Router).routerState.root },
  ],
  styleUrl: './page-panel.component.css',
  template: `
    <div #ground class="ion-page ion-page-invisible panel-ground">
      <ng-content select="[panelStart]" />
      @if (route) {
        <div class="page-child"></div>
      }
      <ng-content />
    </div>
  `,
})
export class PagePanel extends PanelWindow implements OnChanges, OnDestroy, OnInit {
  @Input() route?: string;
  /** Fields of the first page, which follows them. */
  @Input() inputs: Record<string, unknown> = {};
  /** The headers of all its pages have the colours that stand out. */
  @Input() contrastarTitulos = false;
  /** A page has been made in it, the first one too. */
  @Output() readonly pageMade = new EventEmitter<AbstractComponent>();

  @ViewChild('ground', { static: true }) private ground!: ElementRef<HTMLElement>;

  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Over which the pages in it open others. */
  readonly window = this.findWindow();
  readonly moved = new Subject<void>();
  private readonly application = inject(ApplicationRef);
  private readonly environment = inject(EnvironmentInjector);
  private readonly router = inject(Router);
  private readonly guard = inject(UnsavedChangesGuard);
  readonly injector = Injector.create({
    parent: this.application.injector,
    providers: [{ provide: PanelWindow, useValue: this.window }, { provide: AlertQueue }],
  });

  private readonly layers: Layer[] = [];
  private readonly blocking = new Set<EventTarget>();
  /** On its way. */
  private opening?: string;
  private isEntered = false;
  private stopFollowing?: () => void;
  private readonly showLandmarks = hideLandmarks(this.element);

  constructor() {
    super();
    registerPanel(this.element, this.window);
  }

  private findWindow(): PanelWindow {
    const around = inject(PanelWindow, { optional: true, skipSelf: true });
    const isPart = inject(new HostAttributeToken('part'), { optional: true }) !== null;
    return (isPart && around) || this;
  }

  get url(): string {
    return this.top?.url ?? '';
  }
  /** Something was opened from the first page. */
  get isCovered(): boolean {
    return this.layers.length > 1;
  }
  /** What was opened from the first page, the newest last. */
  get opened(): readonly AbstractComponent[] {
    return this.layers.slice(1).map(({ page }) => page!.instance);
  }
  private get top(): Layer | undefined {
    return this.layers.at(-1);
  }

  ngOnInit(): void {
    this.layers.push({ url: '', element: this.ground.nativeElement });
    this.stopFollowing = followScreen(
      this.element,
      () => this.enter(true),
      () => this.enter(false),
    );
    if (this.route) void this.begin(this.route);
  }

  private async begin(route: string): Promise<void> {
    const made = await this.create(this.router.parseUrl(`/${route}`), this.inputs);
    const [ground] = this.layers;
    if (!made || !ground) return made?.page.destroy();
    Object.assign(ground, made);
    this.draw(made.page, ground.element.querySelector(':scope > .page-child')!);
  }

  ngOnChanges({ inputs, contrastarTitulos }: SimpleChanges): void {
    const [first] = this.layers;
    if (inputs && first?.page) setInputs(first.page, this.inputs);
    if (contrastarTitulos) {
      for (const { page } of this.layers) page?.setInput('contrastarTitulos', this.contrastarTitulos);
    }
  }

  ngOnDestroy(): void {
    this.stopFollowing?.();
    this.showLandmarks();
    for (const layer of this.layers.splice(0).reverse()) remove(layer);
    this.moved.complete();
  }

  // Pages

  async open(target: UrlTree, { inputs, isApart, replaceUrl }: PanelPageOptions = {}) {
    const url = this.router.serializeUrl(target);
    if ((!isApart && url === this.url) || url === this.opening) return undefined;
    this.opening = url;
    try {
      const made = await this.create(target, inputs);
      // Nobody is left to see it in a panel that has gone meanwhile.
      if (!made || this.opening !== url || !this.top) return void made?.page.destroy();
      const layer = { ...made, element: document.createElement('div'), isApart };
      this.show(layer, replaceUrl ? this.top : undefined);
      return made.page.instance;
    } finally {
      if (this.opening === url) this.opening = undefined;
    }
  }

  private async create(target: UrlTree, inputs: Record<string, unknown> = {}) {
    const segments = target.root.children['primary']?.segments.map(({ path }) => path) ?? [];
    const match = await matchRoute(this.injector, this.router.config, segments);
    if (!match) return undefined;
    const route = { provide: ActivatedRoute, useValue: overlayRoute(match, target.queryParams) };
    return this.window.run(() => {
      const page = createComponent(match.component, {
        environmentInjector: this.environment,
        elementInjector: Injector.create({ parent: this.injector, providers: [route] }),
      }) as ComponentRef<AbstractComponent>;
      setInputs(page, { callCenter: true, contrastarTitulos: this.contrastarTitulos, ...inputs });
      return { page, url: this.router.serializeUrl(target) };
    });
  }

  private draw(page: ComponentRef<AbstractComponent>, place: Element): void {
    place.append(page.location.nativeElement as HTMLElement);
    this.application.attachView(page.hostView);
    this.pageMade.emit(page.instance);
    // What the page begins with is begun here and now, so that it belongs to this panel.
    this.window.run(() => page.changeDetectorRef.detectChanges());
  }

  private show(layer: Layer & { page: ComponentRef<AbstractComponent> }, replaced?: Layer): void {
    const { element, page } = layer;
    const below = this.top!;
    element.className = this.isEntered ? 'ion-page' : 'ion-page ion-page-invisible';
    this.moved.next();
    tell(below, 'Leave');
    // What can't be seen any more has no keys either.
    const { activeElement } = document;
    if (below.element.contains(activeElement)) (activeElement as HTMLElement).blur();
    hasOpened(this.window);
    page.instance.panelClosed.subscribe((answer) => void this.close(layer, answer));
    this.layers.push(layer);
    this.element.append(element);
    this.draw(page, element);
    void slide(element, OUTSIDE, INSIDE).then(() => {
      if (this.top !== below) below.element.classList.add('ion-page-hidden');
      if (replaced && this.layers.indexOf(replaced) > 0) {
        this.layers.splice(this.layers.indexOf(replaced), 1).forEach(remove);
      }
    });
  }

  /** Closes a page that stands here, if nothing typed in it is to be kept. */
  async leave(page: object): Promise<boolean> {
    const isThere = () => this.layers.find((one) => one.page?.instance === page);
    if (isThere()) await this.settleAlerts();
    const layer = isThere();
    return !layer || this.close(layer);
  }

  /** The keys of the window's way back lead back here, while there is something to go back to: the newest first. */
  goBack(event: Event): void {
    const menu = this.top?.page?.instance.presence.sideMenu;
    if (!this.isCovered && !this.blocking.size && !menu?.isOpen()) return;
    event.preventDefault();
    if (this.blocking.size) return this.closeOverlay(event);
    event.stopPropagation();
    void (menu?.isOpen() ? menu.close() : this.leave(this.top!.page!.instance));
  }

  /** A question that nobody has answered is taken back; what is only said is read first. */
  private async settleAlerts(): Promise<void> {
    const alerts = [...this.blocking].filter((one) => (one as Element).localName === 'ion-alert');
    for (const alert of (alerts as HTMLIonAlertElement[]).reverse()) {
      const gone = alert.onDidDismiss();
      const isQuestion = alert.buttons.some(
        (button) => typeof button === 'object' && button.role === 'cancel',
      );
      if (isQuestion) void alert.dismiss(undefined, 'cancel');
      await gone;
    }
  }

  /** Closes a page with all that was opened from it, unless somebody wants to keep what they typed there. */
  private async close(layer: Layer, answer?: unknown): Promise<boolean> {
    if (this.layers.indexOf(layer) < 1) return false;
    for (const { page } of this.withOpened(layer).reverse()) {
      if (!(await this.run(() => this.guard.canDeactivate(page!.instance)))) return false;
    }
    // While one was asked, somebody may have closed it.
    if (!this.layers.includes(layer)) return true;
    const leaving = this.withOpened(layer);
    const isInFront = leaving.at(-1) === this.top;
    this.layers.splice(this.layers.indexOf(layer), leaving.length);
    layer.page!.instance.presence.answer = answer;
    if (!isInFront) {
      leaving.reverse().forEach(remove);
      return true;
    }
    this.moved.next();
    tell(leaving.at(-1)!, 'Leave');
    const top = this.top!;
    top.element.classList.remove('ion-page-hidden');
    for (const { element } of leaving) element.inert = true;
    this.run(() => tell(top, 'Enter'));
    void slide(leaving.at(-1)!.element, INSIDE, OUTSIDE).then(() => leaving.reverse().forEach(remove));
    return true;
  }

  /** A page with those that were opened from it. */
  private withOpened(layer: Layer): Layer[] {
    const rest = this.layers.slice(this.layers.indexOf(layer));
    const next = rest.findIndex(({ isApart }, index) => index > 0 && isApart);
    return next < 0 ? rest : rest.slice(0, next);
  }

  private enter(isEntered: boolean): void {
    this.isEntered = isEntered;
    for (const { element } of this.layers) element.classList.remove('ion-page-invisible');
    if (this.top) this.run(() => tell(this.top!, isEntered ? 'Enter' : 'Leave'));
  }

  // Overlays

  ownOptions(options: { injector?: Injector; component?: unknown }): object {
    if (!options.component) return options;
    const parent = options.injector ?? this.injector;
    const providers = [{ provide: PanelWindow, useValue: this }];
    return { ...options, injector: Injector.create({ parent, providers }) };
  }

  take(overlay: Overlay): void {
    // Nobody would see it over a panel that is put away.
    if (!this.element.checkVisibility()) return;
    // What is only told, or being worked on, asks for no hands.
    if (overlay.matches(OVERLAYS) && overlay.localName !== 'ion-loading') hasOpened(this.window);
    const { activeElement: field, body } = document;
    if (field && field !== body && !this.element.contains(field)) keepTyping(field as HTMLElement, overlay);
    overlay.classList.add(SHARES_FOCUS);
    overlay.addEventListener(`${eventOf(overlay)}WillPresent`, () => this.block(overlay));
    overlay.addEventListener(`${eventOf(overlay)}DidDismiss`, () => this.unblock(overlay));
    if (overlay.localName === 'ion-popover') placePopover(overlay as HTMLIonPopoverElement, this.element);
    this.element.append(overlay);
  }

  /** The list of a choice field, which the kit opens by itself. */
  takeList({ target }: Event): void {
    const overlay = target as Overlay;
    if (panelAround(overlay) || !this.element.querySelector('ion-select.select-expanded')) return;
    this.take(overlay);
    this.block(overlay);
  }

  private block(overlay: Overlay): void {
    if (!overlay.matches(OVERLAYS)) return;
    this.blocking.add(overlay);
    this.setInert();
  }
  private unblock(overlay: Overlay): void {
    this.blocking.delete(overlay);
    this.setInert();
  }
  /** What lies under a question waits for its answer. */
  private setInert(): void {
    for (const { element } of this.layers) element.inert = this.blocking.size > 0;
  }

  /** Escape closes what lies over this panel, never over another one. */
  closeOverlay(event: Event): void {
    const overlay = [...this.blocking].at(-1) as Overlay | undefined;
    if (!overlay && !document.querySelector(`app-panel > :is(${OVERLAYS})`)) return;
    event.stopPropagation();
    if (overlay?.backdropDismiss) void overlay.dismiss(undefined, 'backdrop');
  }
}

/** As the router's outlet tells its pages. */
function tell({ element }: Layer, what: 'Enter' | 'Leave'): void {
  for (const moment of ['Will', 'Did']) {
    element.dispatchEvent(new CustomEvent(`ionView${moment}${what}`));
  }
}

function remove({ element, page }: Layer): void {
  page?.destroy();
  element.remove();
}

async function slide(element: HTMLElement, from: Keyframe, to: Keyframe): Promise<void> {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (!isCalm) await element.animate?.([from, to], SLIDE).finished.catch(() => undefined);
}

const LANDMARKS = '[role=banner], [role=contentinfo], [role=main]';

/** The kit takes each page for the only one: for screen readers the headers of panels are no second top of the window. */
function hideLandmarks(panel: HTMLElement): () => void {
  const hide = (element: Element) => element.matches(LANDMARKS) && element.setAttribute('role', 'none');
  const observer = new MutationObserver((changes) =>
    changes.forEach(({ target }) => hide(target as Element)),
  );
  observer.observe(panel, { attributeFilter: ['role'], subtree: true });
  return () => observer.disconnect();
}

const eventOf = ({ localName }: Element) =>
  localName.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());

/** The kit takes the focus from whoever types beside the panel, and gives it to what appears. */
function keepTyping(field: HTMLElement, overlay: Overlay): void {
  overlay.keyboardClose = false;
  field.blur = () => undefined;
  const letGo = () => delete (field as Partial<HTMLElement>).blur;
  overlay.addEventListener(`${eventOf(overlay)}WillPresent`, letGo, { once: true });
}
