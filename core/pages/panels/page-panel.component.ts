import {
  ApplicationRef,
  Component,
  type ComponentRef,
  createComponent,
  ElementRef,
  EnvironmentInjector,
  inject,
  Injector,
  Input,
  type OnChanges,
  type OnDestroy,
  type OnInit,
  type SimpleChanges,
  ViewEncapsulation,
} from '@angular/core';
import { ActivatedRoute, Router, type UrlTree } from '@angular/router';
import type { AbstractComponent } from '@core/base/abstract-component';
import { AlertQueue } from '@core/base/alert-queue';
import { panelAround, type PanelPageOptions, PanelWindow, registerPanel } from '@core/base/panel-window';
import { followScreen } from '@core/base/presence';
import { matchRoute, overlayRoute } from '@core/base/route-match';
import { Subject } from 'rxjs';
import { UnsavedChangesGuard } from '../unsaved-changes.guard';
import { placePopover } from './place-popover';

/** One page of the panel, which fills it. */
interface Layer {
  url: string;
  element: HTMLElement;
  page: ComponentRef<AbstractComponent>;
}

type Overlay = HTMLElement & {
  backdropDismiss?: boolean;
  keyboardClose?: boolean;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
};

const BLOCKING = 'ion-action-sheet, ion-alert, ion-loading, ion-modal, ion-popover';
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
 * The pages above the first one have a way back, which asks before it drops what was typed.
 */
@Component({
  selector: 'app-panel',
  encapsulation: ViewEncapsulation.None,
  host: {
    '(document:ionAlertWillPresent)': 'takeList($event)',
    '(document:ionPopoverWillPresent)': 'takeList($event)',
    '(document:ionActionSheetWillPresent)': 'takeList($event)',
    '(keydown.escape)': 'closeOverlay($event)',
  },
  styleUrl: './page-panel.component.css',
  template: '',
})
export class PagePanel extends PanelWindow implements OnChanges, OnDestroy, OnInit {
  @Input({ required: true }) route!: string;
  /** Fields of the first page, which follows them. */
  @Input() inputs: Record<string, unknown> = {};
  /** The headers of all its pages have the colours that stand out. */
  @Input() contrastarTitulos = false;

  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly moved = new Subject<void>();
  private readonly application = inject(ApplicationRef);
  private readonly environment = inject(EnvironmentInjector);
  private readonly router = inject(Router);
  private readonly guard = inject(UnsavedChangesGuard);
  readonly injector = Injector.create({
    parent: this.application.injector,
    providers: [{ provide: PanelWindow, useValue: this }, { provide: AlertQueue }],
  });

  private readonly layers: Layer[] = [];
  private readonly blocking = new Set<EventTarget>();
  /** On its way. */
  private opening?: string;
  private isEntered = false;
  private stopFollowing?: () => void;

  constructor() {
    super();
    registerPanel(this);
  }

  get url(): string {
    return this.top?.url ?? '';
  }
  private get top(): Layer | undefined {
    return this.layers.at(-1);
  }

  ngOnInit(): void {
    this.stopFollowing = followScreen(
      this.element,
      () => this.enter(true),
      () => this.enter(false),
    );
    void this.run(() => this.open(this.router.parseUrl(`/${this.route}`), { inputs: this.inputs }));
  }

  ngOnChanges({ inputs, contrastarTitulos }: SimpleChanges): void {
    const [first] = this.layers;
    if (inputs && first) setInputs(first.page, this.inputs);
    if (contrastarTitulos) {
      for (const { page } of this.layers) page.setInput('contrastarTitulos', this.contrastarTitulos);
    }
  }

  ngOnDestroy(): void {
    this.stopFollowing?.();
    for (const layer of this.layers.splice(0).reverse()) remove(layer);
    this.moved.complete();
  }

  // Pages

  async open(target: UrlTree, { inputs = {}, replaceUrl }: PanelPageOptions = {}) {
    const url = this.router.serializeUrl(target);
    if (url === this.url || url === this.opening) return undefined;
    this.opening = url;
    try {
      const segments = target.root.children['primary']?.segments.map(({ path }) => path) ?? [];
      const match = await matchRoute(this.injector, this.router.config, segments);
      if (!match || this.opening !== url) return undefined;
      const replaced = replaceUrl ? this.top : undefined;
      const injector = Injector.create({
        parent: this.injector,
        providers: [{ provide: ActivatedRoute, useValue: overlayRoute(match, target.queryParams) }],
      });
      return this.run(() => {
        const page = createComponent(match.component, {
          environmentInjector: this.environment,
          elementInjector: injector,
        }) as ComponentRef<AbstractComponent>;
        const { contrastarTitulos } = this;
        setInputs(page, { callCenter: true, contrastarTitulos, ...inputs });
        this.show({ url, page, element: document.createElement('div') }, replaced);
        return page.instance;
      });
    } finally {
      if (this.opening === url) this.opening = undefined;
    }
  }

  private show(layer: Layer, replaced?: Layer): void {
    const below = this.top;
    const { element, page } = layer;
    element.className = this.isEntered ? 'ion-page' : 'ion-page ion-page-invisible';
    element.append(page.location.nativeElement as HTMLElement);
    if (below) {
      this.moved.next();
      tell(below, 'Leave');
      page.instance.panelClosed.subscribe((answer) => void this.close(layer, answer));
    }
    this.layers.push(layer);
    this.element.append(element);
    this.application.attachView(page.hostView);
    // What the page begins with is begun here and now, so that it belongs to this panel.
    page.changeDetectorRef.detectChanges();
    if (!below) return;
    void slide(element, OUTSIDE, INSIDE).then(() => {
      if (this.top !== below) below.element.classList.add('ion-page-hidden');
      if (replaced) this.drop(replaced);
    });
  }

  /** Closes a page with all that was opened from it, unless somebody wants to keep what they typed there. */
  private async close(layer: Layer, answer?: unknown): Promise<void> {
    const at = this.layers.indexOf(layer);
    if (at < 1) return;
    for (const { page } of this.layers.slice(at).reverse()) {
      if (!(await this.run(() => this.guard.canDeactivate(page.instance)))) return;
    }
    const leaving = this.layers.splice(at);
    if (!leaving.length) return;
    layer.page.instance.presence.answer = answer;
    this.moved.next();
    tell(leaving.at(-1)!, 'Leave');
    const { top } = this;
    top?.element.classList.remove('ion-page-hidden');
    for (const { element } of leaving) element.inert = true;
    if (top) this.run(() => tell(top, 'Enter'));
    await slide(leaving.at(-1)!.element, INSIDE, OUTSIDE);
    leaving.reverse().forEach(remove);
  }

  private drop(layer: Layer): void {
    const at = this.layers.indexOf(layer);
    if (at >= 0) this.layers.splice(at, 1).forEach(remove);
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
    if (!overlay.matches(BLOCKING)) return;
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
    if (!overlay && !document.querySelector(`app-panel > :is(${BLOCKING})`)) return;
    event.stopPropagation();
    if (overlay?.backdropDismiss) void overlay.dismiss(undefined, 'backdrop');
  }
}

function setInputs(page: ComponentRef<unknown>, inputs: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(inputs)) page.setInput(name, value);
}

/** As the router's outlet tells its pages. */
function tell({ element }: Layer, what: 'Enter' | 'Leave'): void {
  for (const moment of ['Will', 'Did']) {
    element.dispatchEvent(new CustomEvent(`ionView${moment}${what}`));
  }
}

function remove({ element, page }: Layer): void {
  page.destroy();
  element.remove();
}

async function slide(element: HTMLElement, from: Keyframe, to: Keyframe): Promise<void> {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  if (!isCalm) await element.animate?.([from, to], SLIDE).finished.catch(() => undefined);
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
