/*
 * Lays out calls, trips and fleet as panels that fit the window, and keeps the user's arrangement
 * on the device. The stored preferences hold the arrangement; layout, line, tabs and the panel in
 * front are worked out from them and from media queries by arrange. Changes made through the menu
 * or the panels go through keep, which replaces the preferences, arranges anew and stores them.
 * Nothing is drawn until the stored preferences have been read, and the fleet's tracking runs only
 * while the page is entered.
 */
import { ChangeDetectorRef, Component, inject, ViewChild } from '@angular/core';
import { SituacionFlotaService } from '@app/situacion-flota/situacion-flota.service';
import { ToggleIncomingCallsButtonComponent } from '@app/voice-ip/shared/toggle-incoming-calls-button.component';
import { AbstractComponent } from '@core/base/abstract-component';
import { focusOn } from '@core/base/page-focus';
import { handOver } from '@core/base/panel-window';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { PagePanel } from '@core/pages/panels/page-panel.component';
import { Panel, PanelGrid } from '@core/pages/panels/panel-grid.component';
import {
  mergeLayout,
  type PanelLine,
  shownKinds,
  withAlone,
  withShown,
} from '@core/pages/panels/panels-layout';
import type { PanelsChoice } from '@core/pages/panels/panels-menu';
import { StoragePlugin } from '@core/plugins/storage.plugin';
import { TranslatePipe } from '@ngx-translate/core';
import { fromEvent } from 'rxjs';
import { CallCenterService } from './call-center.service';
import { CallCenterInteractionsComponent } from './interactions/call-center-interactions.component';
import { CallCenterMenuComponent } from './menus/call-center-menu.component';
import {
  createPreferences,
  type InteractionsPanelsLayout,
  mergePreferences,
  type SituacionFlotaPanelsLayout,
} from './reglas/layout';
import { CallCenterServiciosComponent } from './servicios/call-center-servicios.component';
import { CallCenterSituacionFlotaComponent } from './situacion-flota/call-center-situacion-flota.component';

const STORAGE_KEY = 'interactionsLayoutPreferences';
/** Pixels. */
const WIDE = 1920;
/**
 * Wider than a window gets, so the menu never stays beside the panels.
 */
const NEVER = 99_999;

/**
 * The fractions close the gap below 576 pixels, which zoomed windows can fall into.
 */
const NARROW = '(max-width: 575.98px) and (orientation: portrait)';
const LOW = '(max-height: 575.98px) and (orientation: landscape)';
/** Three panels would be too small to read, however the telephone is held. */
const TELEPHONE = `${NARROW}, (max-height: 575.98px) and (max-width: 959.98px)`;

/** Where a call becomes a taxi: calls and chats, trips, and the fleet, side by side. */
@Component({
  selector: 'app-call-center',
  imports: [
    CallCenterInteractionsComponent,
    CallCenterMenuComponent,
    CallCenterServiciosComponent,
    CallCenterSituacionFlotaComponent,
    PageHeader,
    PagePanel,
    Panel,
    PanelGrid,
    SideMenu,
    ToggleIncomingCallsButtonComponent,
    TranslatePipe,
  ],
  styleUrl: './call-center.page.css',
  host: {
    style: '--side-menu: var(--panel-menu); outline: none',
    '(keydown.arrowdown)': 'goToTrips($event)',
    '(keydown.arrowup)': 'goToTrips($event)',
  },
  template: `
    <page-header title="Centre d'operacions" [page]="this">
      @if (!service.showsCalls) {
        <toggle-incoming-calls-button headerStart />
      }
      @if (tabs.length > 1) {
        <div class="tabs">
          @for (kind of tabs; track kind) {
            <button type="button" [attr.aria-pressed]="kind === inFront" (click)="show(kind)">
              {{ 'callCenter.' + kind | translate }}
            </button>
          }
        </div>
      }
    </page-header>
    <div class="page-child" [class.under-tabs]="tabs.length > 1">
      @if (isReady) {
        <panel-grid
          role="main"
          [layout]="layout"
          [line]="line"
          [resizable]="resizeActive"
          (kept)="setLayoutPreferences()"
        >
          <app-panel panel="interactions">
            <app-call-center-interactions
              [contrastarTitulos]="contrastar"
              [interactionsLayout]="preferences.interactionsLayout"
              (interactionsLayoutChange)="setInteractionsLayout($event)"
            />
          </app-panel>
          <app-call-center-servicios
            panel="servicios"
            [contrastarTitulos]="contrastar"
            (wanted)="show('servicios')"
          />
          <app-panel panel="situacionFlota">
            <app-call-center-situacion-flota
              [contrastarTitulos]="contrastar"
              [situacionFlotaLayout]="preferences.situacionFlotaLayout"
              (situacionFlotaLayoutChange)="setSituacionFlotaLayout($event)"
            />
          </app-panel>
        </panel-grid>
      }
    </div>
    <side-menu [page]="this">
      <app-call-center-menu
        [contrastarTitulos]="contrastar"
        [isLine]="!!line"
        [menuFixed]="menuFixed"
        [menuFixedAllowed]="isWide"
        [panelsLayout]="preferences.layout"
        [resizeActive]="resizeActive"
        (contrastarTitulosChange)="contrastar = $event"
        (menuFixedChange)="menuFixed = $event"
        (panelsLayoutChange)="panelsLayout = $event"
        (resizeActiveChange)="resizeActive = $event"
      />
    </side-menu>
  `,
})
export class CallCenterPage extends AbstractComponent {
  readonly service = inject(CallCenterService);
  private readonly storage = inject(StoragePlugin);
  private readonly situacionFlota = inject(SituacionFlotaService);
  private readonly changes = inject(ChangeDetectorRef);
  /**
   * Exists only once the grid is drawn, thus not before isReady.
   */
  @ViewChild(CallCenterServiciosComponent) private servicios?: CallCenterServiciosComponent;

  override readonly fillsWindow = true;
  /**
   * The width from which the menu stands beside the page. It is set by arrange and depends on
   * whether the menu is fixed.
   */
  override menuBesideFrom = NEVER;
  preferences = createPreferences();
  /** What was stored has been read: nothing is arranged twice. */
  isReady = false;
  isWide = false;
  isSmallLayout = false;
  /**
   * Panels in one column or one row; undefined leaves them in the grid's own arrangement.
   */
  line?: PanelLine;
  /** What the window has room for: on a telephone one panel at a time. */
  layout = this.preferences.layout;
  /** By which one goes from panel to panel there, and the one that shows. */
  tabs: readonly string[] = [];
  /**
   * Has a value only where one panel shows at a time, so it also tells that case apart.
   */
  inFront?: string;
  /**
   * Between entering and leaving. It pairs each subscription to the tracking with one
   * cancellation.
   */
  private isInside = false;

  override get menuId(): string {
    return 'call-center-menu';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    // Called before the stored preferences are there, so this first arrangement uses the defaults.
    this.updateLayoutBreakpoint();
    // Each query reports only when its own answer flips, so together they cover every border that
    // the arrangement depends on, without listening to each resize.
    for (const query of [NARROW, LOW, TELEPHONE, `(min-width: ${WIDE}px)`]) {
      this.follow(fromEvent(matchMedia(query), 'change'), () => this.updateLayoutBreakpoint());
    }
    this.follow(this.situacionFlota.locateOnMapSubject, () => this.showDriver());
  }

  /**
   * A page can be destroyed without having been left first. If it was left, the second call does
   * nothing.
   */
  override ngOnDestroy(): void {
    this.leave();
    super.ngOnDestroy();
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    this.isInside = true;
    this.situacionFlota.subscribeTracking();
    // Read at each entry; what follows from it, such as showing a driver, is therefore done each
    // time too.
    void this.getLayoutPreferences();
  }

  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    this.leave();
  }

  private leave() {
    if (!this.isInside) return;
    this.isInside = false;
    // The service must not go on handing trips to a panel that is out of sight.
    this.service.trips = undefined;
    this.situacionFlota.unsubscribeTracking();
  }

  /** Nothing is to be done here until somebody rings: then Enter answers. */
  override focusToDo(): boolean {
    const host = this.elementRef.nativeElement;
    // Lets a script focus the host without making it a stop for the Tab key. With the focus there,
    // the arrow keys reach goToTrips.
    host.tabIndex = -1;
    return focusOn(host);
  }

  /** Whoever begins without a call begins among the trips. */
  goToTrips(event: Event): void {
    const panel = this.servicios?.panel;
    // Arrow keys pressed in a field or a list bubble up to here as well and must keep their own
    // meaning, so just those pressed on the host itself count. A trips panel that is put away
    // can't take the focus.
    if (event.target !== this.elementRef.nativeElement || !panel?.element.checkVisibility()) return;
    // Otherwise the key would scroll as well.
    event.preventDefault();
    handOver(panel);
    panel.activeRoutedComponent?.takeHands?.();
  }

  // The window

  private updateLayoutBreakpoint() {
    const fits = (query: string) => matchMedia(query).matches;
    this.isWide = fits(`(min-width: ${WIDE}px)`);
    // A telephone held upright, 390 by 844, gets a column; held sideways, 844 by 390, a row, and
    // so does a window of 1920 or more. One of 1280 by 800 gets neither.
    this.line = fits(NARROW) ? 'column' : fits(LOW) || this.isWide ? 'row' : undefined;
    const wasSmall = this.isSmallLayout;
    // Set before the menu is released below, since that arranges the page and reads it.
    this.isSmallLayout = fits(NARROW) || fits(LOW);
    // Below 1920 pixels the menu can't stay fixed. In a wide but low window it is released only at
    // the moment the window becomes low, so that whoever fixes it again there keeps it.
    const isTooSmall = !this.isWide || (this.isSmallLayout && !wasSmall);
    // Not before the preferences are read: releasing the menu stores them, and would write the
    // defaults over what is kept.
    if (this.isReady && this.menuFixed && isTooSmall) this.menuFixed = false;
    this.arrange();
  }

  /**
   * Works out all that depends on both window and preferences. It stores nothing, so it can be
   * called as often as needed.
   */
  private arrange() {
    this.menuBesideFrom = this.menuFixed && !this.isSmallLayout ? WIDE : NEVER;
    const { layout } = this.preferences;
    const isAlone = matchMedia(TELEPHONE).matches;
    this.layout = isAlone ? withAlone(layout, this.inFront) : layout;
    // Taken from the whole layout and not from the reduced one, which would leave a single tab.
    this.tabs = isAlone ? shownKinds(layout) : [];
    // Read back from the result, so that there is a panel in front even when none was chosen or
    // the chosen one has been put away.
    [this.inFront] = isAlone ? shownKinds(this.layout) : [];
  }

  // What is kept on this device

  private async getLayoutPreferences(): Promise<void> {
    // A failed read isn't fatal: the page goes on with undefined, and thus with the preferences it
    // already has.
    const stored = await this.storage.get(STORAGE_KEY).catch((error: unknown) => {
      console.warn('CallCenterPage: no preferences =>', error);
      return undefined;
    });
    // The page may have gone while the storage was being read.
    if (this.destroyed) return;
    this.preferences = mergePreferences(this.preferences, stored);
    this.isReady = true;
    // Called again now that isReady is set: a menu stored as fixed is released here if this window
    // is too narrow for it.
    this.updateLayoutBreakpoint();
    // Somebody may have been looked for before the page was ready, when the call from the subject
    // had no effect.
    this.showDriver();
    // The trips panel is created only when isReady has been drawn, so it is handed over a turn
    // later, and not at all if the page was left in between.
    this.later(0, () => {
      if (this.isInside) this.service.trips = this.servicios;
    });
  }

  setLayoutPreferences(): void {
    // A copy of this moment, so that changes made while it is being written don't get into it. A
    // failure costs only the memory of the arrangement, so it is logged and the page works on.
    void this.storage
      .set(STORAGE_KEY, structuredClone(this.preferences))
      .catch((error: unknown) => console.warn('CallCenterPage: preferences not stored =>', error));
  }

  /**
   * The one way to change preferences: a new object replaces the old one, the page is arranged
   * from it, and then it is stored.
   */
  private keep(changes: Partial<typeof this.preferences>) {
    this.preferences = { ...this.preferences, ...changes };
    this.arrange();
    this.setLayoutPreferences();
  }

  /** A panel that was put away, or lies behind another one, comes back at once for what opens in it. */
  show(kind: string): void {
    // An unchanged object means that the panel is already part of the layout; the comparisons
    // below rest on that.
    const layout = withShown(this.preferences.layout, kind);
    // Nothing to do if it shows already: either the panels are side by side, or it is the one in
    // front.
    if (layout === this.preferences.layout && (!this.inFront || this.inFront === kind)) return;
    // Sets the panel only where there is one in front at all; elsewhere it stays undefined. It
    // comes before the arranging, which reads it.
    this.inFront &&= kind;
    // Bringing a panel to the front is a matter of the moment and isn't stored; bringing back one
    // that was put away is.
    if (layout === this.preferences.layout) this.arrange();
    else this.panelsLayout = layout;
    // Draws at once, so that the caller finds the panel in place when it returns.
    this.changes.detectChanges();
  }

  /** Whoever is looked for is shown on the map. */
  private showDriver() {
    // Called both when somebody is looked for and when the preferences arrive. Whichever comes
    // last finds all three conditions met.
    if (!this.isReady || !this.isInside || !this.situacionFlota.toLocate) return;
    const { situacionFlotaLayout } = this.preferences;
    const withMap = withShown(situacionFlotaLayout, 'mapa');
    // The map is put back inside the fleet's panel first, then the panel itself is shown. Without
    // this check each search would store the preferences again.
    if (withMap !== situacionFlotaLayout) this.setSituacionFlotaLayout(withMap);
    this.show('situacionFlota');
  }

  get panelsLayout(): PanelsChoice {
    return this.preferences.layout;
  }
  set panelsLayout(choice: PanelsChoice) {
    // The menu's choice is merged into the present layout and not taken over as it is, then
    // arranged and stored like any other change.
    this.keep({ layout: mergeLayout(this.preferences.layout, choice, { reset: true }) });
  }

  setInteractionsLayout(record: InteractionsPanelsLayout): void {
    this.keep({ interactionsLayout: mergeLayout(this.preferences.interactionsLayout, record) });
  }
  setSituacionFlotaLayout(record: SituacionFlotaPanelsLayout): void {
    this.keep({ situacionFlotaLayout: mergeLayout(this.preferences.situacionFlotaLayout, record) });
  }

  get menuFixed(): boolean {
    return this.preferences.isMenuFixed;
  }
  set menuFixed(isMenuFixed: boolean) {
    // Setting the value it already has would arrange and store for nothing.
    if (isMenuFixed !== this.menuFixed) this.keep({ isMenuFixed });
  }

  get resizeActive(): boolean {
    return this.preferences.isResizeActive;
  }
  set resizeActive(isResizeActive: boolean) {
    this.keep({ isResizeActive });
  }

  get contrastar(): boolean {
    return this.preferences.isContrastarTitulos;
  }
  set contrastar(isContrastarTitulos: boolean) {
    this.keep({ isContrastarTitulos });
  }
}
