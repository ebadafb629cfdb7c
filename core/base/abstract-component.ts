import {
  ApplicationRef,
  booleanAttribute,
  createComponent,
  Directive,
  ElementRef,
  EnvironmentInjector,
  EventEmitter,
  Input,
  Output,
  Renderer2,
  type AfterViewInit,
  type ComponentRef,
  type OnDestroy,
  type OnInit,
  type Type,
} from '@angular/core';
import { ControlContainer, type AbstractControl, type FormGroup } from '@angular/forms';
import { DomSanitizer } from '@angular/platform-browser';
import { AppConfig } from '@core/config/app-config';
import { LocalizeService } from '@core/localization/localize.service';
import { ThemeService } from '@core/themes/theme.service';
import { isBreakpoint } from '@core/util/breakpoint';
import { domId } from '@core/util/dom-id';
import { highlightHtml, type ColorMatchOptions } from '@core/util/highlight';
import { goOnWith } from '@core/util/told';
import type { Observable, Subject, Subscription } from 'rxjs';
import { AbstractBaseClass } from './abstract-base-class';
import { ActiveComponentsService } from './active-components.service';
import {
  controlCssError,
  controlHasError,
  namedControls,
  resolveForeignForm,
  type CssClasses,
} from './form-fields';
import { mayTakeFocus } from './panel-window';
import { focusFirst, focusOn, PageFocus } from './page-focus';
import { Presence } from './presence';
import { SessionScope } from './session-scope';
import type { ScrollButtons } from './scroll-buttons.component';

export type Timer = ReturnType<typeof setTimeout>;

const SCROLL_MS = 500;

/**
 * The base of every page, widget and form control: known to the registry of active screens while it lives,
 * and owner of subscriptions and timers that end with it.
 */
@Directive()
export abstract class AbstractComponent
  extends AbstractBaseClass
  implements OnInit, AfterViewInit, OnDestroy
{
  /** Subjects to complete when the component goes. */
  readonly subscribers: Subject<never>[] = [];
  /** Subscriptions to cancel when the component goes. */
  readonly subscriptions: Subscription[] = [];
  /** The lower-case tag name of the host element. */
  selector = '';
  canScrollToTop = false;
  canScrollToBottom = false;
  /** Set by list pages once they have scrolled to the selected row. */
  scrolled = false;
  /** Set by the screen kit on the page that it shows in a modal or popover. */
  modal?: HTMLIonModalElement = undefined;
  popover?: HTMLIonPopoverElement = undefined;
  /** Set by whoever waits for this page's answer; told once, when the page has gone. */
  onClosed?: (answer: unknown) => void = undefined;
  /** The page stands inside another screen, which has header, menu and buttons. */
  @Input({ transform: booleanAttribute }) embeded = false;
  /** The page stands in a panel of another screen, with a header and a menu of its own. */
  @Input({ transform: booleanAttribute }) callCenter = false;
  /** The header has the colours that stand out. */
  @Input({ transform: booleanAttribute }) contrastarTitulos = false;
  /** False where the screen around the page has said already what it is. */
  @Input({ transform: booleanAttribute }) mostrarTitulos = true;
  /** Width of the window from which the side menu stands beside the page. */
  readonly menuBesideFrom: number = 1600;
  /** There is no main menu beside the page, however wide the window. */
  readonly fillsWindow: boolean = false;

  protected destroyed = false;
  // Out of the way of the names that hundreds of subclasses choose.
  #container?: ControlContainer | null;
  #panelClosed?: EventEmitter<unknown>;
  #focus?: PageFocus;
  #presence?: Presence;
  #scrollButtons?: ComponentRef<ScrollButtons>;
  readonly #isSessionOver = this.injector.get(SessionScope).watchScreen();
  readonly #timers = new Set<Timer>();

  // Hundreds of controls extend this class and few ask for any of these: each is looked up when needed.
  get elementRef(): ElementRef<HTMLElement> {
    return this.injector.get<ElementRef<HTMLElement>>(ElementRef);
  }
  get activeComponents(): ActiveComponentsService {
    return this.injector.get(ActiveComponentsService);
  }
  get localize(): LocalizeService {
    return this.injector.get(LocalizeService);
  }
  get theme(): ThemeService {
    return this.injector.get(ThemeService);
  }
  get sanitizer(): DomSanitizer {
    return this.injector.get(DomSanitizer);
  }
  /** The form that encloses a form control, asked for at every check. */
  get controlContainer(): ControlContainer | null {
    if (this.#container === undefined) this.#container = this.injector.get(ControlContainer, null);
    return this.#container;
  }

  /** How the page is shown: as a page, over one, or inside another screen. */
  get presence(): Presence {
    return (this.#presence ??= new Presence(this));
  }
  /** Tells the screen around an embedded page that it wants to go, with its answer. */
  @Output() get panelClosed(): EventEmitter<unknown> {
    return (this.#panelClosed ??= new EventEmitter<unknown>());
  }
  /** The page's side menu, when it has one. */
  get menuId(): string | undefined {
    return undefined;
  }

  get header(): HTMLElement | null {
    return this.elementRef.nativeElement.querySelector('ion-header');
  }
  /** The content area marked with the class "page-content", else the first one. */
  get content(): HTMLIonContentElement | null {
    const host = this.elementRef.nativeElement;
    return host.querySelector('ion-content.page-content') ?? host.querySelector('ion-content');
  }
  get isDev(): boolean {
    return AppConfig.env === 'dev';
  }

  ngOnInit(): void {
    this.selector = this.elementRef.nativeElement.tagName?.toLowerCase() ?? '';
    this.activeComponents.add(this);
  }

  ngAfterViewInit(): void {
    if (this.embeded || this.callCenter) this.presence.follow();
    if (this.allowScrollToTop || this.allowScrollToBottom) void this.scrollingInitialize();
  }

  ngOnDestroy(): void {
    this.destroyed = true;
    for (const timer of this.#timers) clearTimeout(timer);
    this.#scrollButtons?.destroy();
    if (this.selector) this.activeComponents.remove(this);
    this.#presence?.end();
    this.#focus?.end();
    for (const subject of this.subscribers) subject.complete();
    for (const subscription of this.subscriptions) subscription.unsubscribe();
    this.onClosed?.(this.#presence?.answer);
  }

  ionViewWillEnter(): void {
    this.presence.willEnter();
    this.zone.runOutsideAngular(() => this.#hands.follow());
  }
  ionViewDidEnter(): void {
    this.presence.didEnter();
    this.takeHands();
  }
  /** From here on the hands are on the page; one inside another screen leaves that to it. */
  takeHands(): void {
    if (this.presence.isPart || this.destroyed) return;
    this.zone.runOutsideAngular(() => this.#hands.enter());
  }
  get #hands(): PageFocus {
    return (this.#focus ??= new PageFocus(this));
  }
  ionViewWillLeave(): void {
    this.#focus?.end();
  }
  ionViewDidLeave(): void {
    this.presence.didLeave();
  }

  /**
   * Puts the focus on what is to be done now; false while that isn't there yet. A page that knows better than its first
   * entry says so here.
   */
  focusToDo(): boolean {
    return focusFirst(this.elementRef.nativeElement);
  }

  /** Puts the focus where it was when the page was left. */
  focusLeft(left: HTMLElement | undefined): boolean {
    return focusOn(left);
  }

  override isSessionOver(): boolean {
    return this.#isSessionOver();
  }

  /** Whether this is the page that the user has in front. */
  get isInFront(): boolean {
    return this.presence.isInFront;
  }

  /** Whether the page is shown in a modal or popover, over another one. */
  get isOverlay(): boolean {
    return this.presence.shown === 'overlay';
  }

  /** Leaves the page, however it is shown, with an answer for whoever opened it. */
  close(answer?: unknown): Promise<void> {
    return this.presence.close(answer);
  }

  /** Answers whether another page came; unsaved changes can keep the user here. */
  async leaveRoute(): Promise<boolean> {
    if (this.isSessionOver()) return false;
    const here = this.router.url;
    // With no page below, as after a reload, the way back leads home.
    if ((await this.navPop()) === false) await this.nav.navigateBack('/home');
    return this.router.url !== here;
  }

  /** A timer that ends with the component. */
  later(milliseconds: number, work: () => void): Timer {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      work();
    }, milliseconds);
    this.#timers.add(timer);
    return timer;
  }

  /**
   * Puts the cursor where one begins, once the screen stands still. Whoever has begun elsewhere on it goes on
   * there: half a password must never land in another field. A screen under an alert leaves the cursor to it.
   */
  offerFocus(milliseconds: number, field: () => { setFocus(): unknown } | undefined): void {
    this.later(milliseconds, () => {
      const host = this.elementRef.nativeElement;
      const isCovered = !!host.closest('[aria-hidden=true]');
      if (isCovered || host.contains(document.activeElement) || !mayTakeFocus(host)) return;
      field()?.setFocus();
    });
  }

  /** Listens to a stream for as long as the component lives. */
  follow<T>(stream: Observable<T>, listener: (value: T) => void): void {
    this.subscriptions.push(stream.subscribe(listener));
  }

  /** The control that a form control component edits. */
  get formControl(): AbstractControl | null {
    const name = (this as { formControlName?: string }).formControlName;
    return (name && this.controlContainer?.control?.get([name])) || null;
  }

  /** Makes the controls of a form readable on the page by their path, such as `passwords.password`. */
  createFormControlGetters(group: FormGroup, prefix = ''): void {
    for (const [name, parent, key] of namedControls(group, prefix)) {
      if (!this.hasProperty(name)) this.createFormControlGetter(parent, key, name);
    }
  }

  createFormControlGetter(group: FormGroup, key: string, name = key): void {
    Object.defineProperty(this, name, { get: () => group.controls[key], configurable: true });
  }

  hasProperty(name: string): boolean {
    return name in this;
  }

  controlHasError(group: FormGroup, path: string, checkTouched?: boolean, errorName?: string): boolean {
    return controlHasError(group, path, checkTouched, errorName);
  }

  controlCssError(
    group: FormGroup,
    pathOrFlag: string | boolean,
    checkTouched?: boolean,
    classes?: CssClasses | null,
  ): CssClasses | null {
    return controlCssError(group, pathOrFlag, checkTouched, classes);
  }

  /** Sets the services that a schema names on the targets that lack them. */
  injectDependencies(dependencies: Record<string, Type<unknown>>, ...targets: object[]): void {
    for (const target of targets as Record<string, unknown>[]) {
      for (const [name, service] of Object.entries(dependencies)) {
        if (!this.hasDependency(target, { [name]: service })) target[name] = this.injector.get(service);
      }
    }
  }

  hasDependency(target: object, dependency: Record<string, Type<unknown>>): boolean {
    const [name] = Object.keys(dependency);
    for (const member in target) if (member === name) return true;
    return false;
  }

  colorMatch(text: unknown, match?: string | null, options?: ColorMatchOptions): string {
    return String(highlightHtml(text, match, options) ?? '');
  }

  domId(name: string, suffix?: string | number): string {
    return domId(name, suffix);
  }

  get allowScrollToTop(): boolean {
    return false;
  }
  get allowScrollToBottom(): boolean {
    return false;
  }
  get buildScrollToTopFabButton(): boolean {
    return true;
  }
  get buildScrollToBottomFabButton(): boolean {
    return true;
  }
  get scrollToBottomVerticalPosition(): 'top' | 'center' | 'bottom' {
    return 'top';
  }
  get scrollToTopHeaderCssClass(): string {
    return 'shadow';
  }

  scrollToTop(): Promise<void> | undefined {
    return this.content?.scrollToTop(SCROLL_MS);
  }
  scrollToBottom(): Promise<void> | undefined {
    return this.content?.scrollToBottom(SCROLL_MS);
  }

  /** Follows the content's scrolling and floats the allowed buttons over it. */
  async scrollingInitialize(): Promise<void> {
    const { content } = this;
    if (!content || this.#scrollButtons) return;
    content.scrollEvents = true;
    for (const event of ['ionScrollStart', 'ionScrollEnd']) {
      content.addEventListener(event, (scrolled) => void this.scrolling(scrolled));
    }
    // A page whose buttons can't be fetched does without them.
    const file = await import('./scroll-buttons.component').catch(goOnWith());
    if (!file || this.destroyed) return;
    this.#scrollButtons = createComponent(file.ScrollButtons, {
      environmentInjector: this.injector.get(EnvironmentInjector),
    });
    this.#scrollButtons.instance.page = this;
    this.injector.get(ApplicationRef).attachView(this.#scrollButtons.hostView);
    content.append(this.#scrollButtons.location.nativeElement);
    await this.scrolling();
  }

  async scrolling(_event?: Event): Promise<void> {
    const area = await this.content?.getScrollElement();
    if (!area || this.destroyed) return;
    const { scrollHeight, clientHeight, scrollTop } = area;
    const scrollable = scrollHeight > clientHeight;
    this.canScrollToTop = scrollable && scrollTop !== 0;
    this.canScrollToBottom = scrollable && scrollHeight - clientHeight - Math.abs(scrollTop) > 1;
    this.header?.classList.toggle(this.scrollToTopHeaderCssClass, this.canScrollToTop);
  }

  // Nothing uses these at present.

  get render(): Renderer2 {
    return this.injector.get(Renderer2);
  }

  resolveForeignForm(group: FormGroup, path: string): FormGroup | undefined {
    return resolveForeignForm(group, path);
  }

  getter(name: string): unknown {
    const own = [this, Object.getPrototypeOf(this)].some(
      (holder) => Object.getOwnPropertyDescriptor(holder, name)?.get,
    );
    if (own) return (this as Record<string, unknown>)[name];
    throw new Error(`No se ha encontrado del descriptor de la propiedad '${name}' para mapear el getter.`);
  }

  isBreakpoint(size: string, direction?: string): boolean {
    return isBreakpoint(size, direction);
  }
}
