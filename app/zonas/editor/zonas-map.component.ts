/*
 * Shows a fleet's zones on a map and turns clicks, buttons, pointer work and keys into changes of
 * one shared drawing. Loading, saving and news from others are inherited; this half holds what is
 * seen, chosen and in which mode. Nothing is drawn until start has made the board and the pointer
 * tools, and refresh does nothing before that. Changes are edited into the drawing first, then
 * committed or reverted; after that publish emits the events and lets refresh hand the view's
 * state to the board. Map, tools and key listeners are set up outside Angular's zone, so what the
 * template shows has to be changed through run or zone.run.
 */
import {
  booleanAttribute,
  Component,
  type ElementRef,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewChild,
  ViewEncapsulation,
} from '@angular/core';
import { MapToolbarService, type ZoneVisibility } from '@app/mapas/map-toolbar.service';
import { MapsService } from '@app/mapas/maps.service';
import { boxAround } from '@app/mapas/shared/lat-lng';
import { MapComponent } from '@app/mapas/shared/map.component';
import { MapTool } from '@app/mapas/shared/map-tool.directive';
import { MapToolbarComponent } from '@app/mapas/shared/map-toolbar.component';
import { FIELDS } from '@core/base/typing';
import { ZONA_CUSTOM } from '@core/constants/places';
import { ListFailure } from '@core/pages/list/list-failure.component';
import { PinnablePopover } from '@core/widgets/pinnable-popover.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonPopover, IonProgressBar, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ColorPickerComponent } from '../shared/color-picker/color-picker.component';
import type { Box, Point } from '../shared/rings';
import { DEFAULT_ZONE_COLOR } from '../shared/zone-colors';
import { hasVisibleZoneCategory } from '../shared/zone-overlays';
import { hasName, zoneCategory } from '../zona.model';
import { Board } from './board';
import { inflated } from './plane';
import { type Desk, type Mode, PointerTools } from './pointer-tools';
import { ZoneRecords } from './zone-records';

/** They have the keyboard. */
const OPEN_WINDOWS = ['ion-alert', 'ion-modal', 'ion-action-sheet']
  .map((name) => `${name}:not(.overlay-hidden)`)
  .join();

const TITLES: Record<Mode, string> = {
  move: 'zonas.moveActiveZones',
  labels: 'zonas.moveZoneLabels',
  select: 'zonas.selectMultipleVertices',
  remove: 'zonas.removeVertices',
};

/** The editor's own steps hold what is typed there. */
const ZONE_NAME = 'app-zonas-list input.name';
/** From which zoom on zones have their names. */
const LABELS_FROM = 12;
/** Where a fleet's zones are drawn. What they are like is the drawing's affair, what one sees of them the board's. */
@Component({
  selector: 'app-zonas-map',
  imports: [
    ColorPickerComponent,
    IonPopover,
    IonProgressBar,
    IonSpinner,
    ListFailure,
    MapComponent,
    MapTool,
    MapToolbarComponent,
    PinnablePopover,
    RowIcon,
    TranslatePipe,
  ],
  encapsulation: ViewEncapsulation.None,
  host: { role: 'region', '[attr.aria-label]': 'name' },
  templateUrl: './zonas-map.component.html',
  styleUrl: './zonas-map.component.css',
})
export class ZonasMapComponent extends ZoneRecords implements Desk {
  /**
   * Static, like the three below: Angular fills them before ngOnInit, so start and ngOnDestroy can
   * rely on them.
   */
  @ViewChild(MapComponent, { static: true }) map!: MapComponent;
  @ViewChild('band', { static: true }) private bandElement!: ElementRef<HTMLElement>;
  @ViewChild('colors', { static: true }) private colors!: IonPopover;
  @ViewChild(PinnablePopover, { static: true }) private pinnable!: PinnablePopover;

  /** The fleet's box, on which the map begins. */
  @Input() bounds?: Box | null;
  @Input({ transform: booleanAttribute }) showSaveButton = true;
  @Output() readonly activeZoneChange = new EventEmitter<number | undefined>();
  @Output() readonly activeZoneIdsChange = new EventEmitter<readonly number[]>();
  @Output() readonly revealedBusinessZonesChange = new EventEmitter<readonly number[]>();
  /** Zones have come, gone, or got other names. */
  @Output() readonly zonesChange = new EventEmitter<void>();

  private readonly maps = inject(MapsService);
  private readonly toolbar = inject(MapToolbarService);

  readonly name = this.translate.instant('maps.mapa') as string;
  /** The map, once things can be put on it. */
  started?: MapComponent;
  viewZonas: ZoneVisibility = { infrastructures: false, stands: false, business: true };
  zoneLabels = false;
  /**
   * Read while the object is built, so the toolbar has to be injected above this line.
   */
  private zoneFillOpacity = this.toolbar.preferences.zoneFillOpacity;
  editable = false;
  magneticVertices = true;
  /**
   * One mode at a time, or none. It can outlast editable, which is why modeTitle and refresh look
   * at both.
   */
  mode?: Mode;

  private board?: Board;
  private tools?: PointerTools;
  /** Names that are being written. */
  private isNaming = false;
  /** Kind of a zone that waits for the map. */
  private wanted?: number;
  /** What was tried out of a colour is to stay. */
  private keepsColor = false;

  get draggable(): boolean {
    return this.mode === 'move';
  }
  get removableAnchors(): boolean {
    return this.mode === 'remove';
  }
  get selectingVertices(): boolean {
    return this.mode === 'select';
  }
  get editingZoneLabels(): boolean {
    return this.mode === 'labels';
  }
  get modeTitle(): string | undefined {
    return this.editable && this.mode ? TITLES[this.mode] : undefined;
  }

  /**
   * The base class starts loading first; the preferences are followed from then on.
   */
  override ngOnInit(): void {
    super.ngOnInit();
    this.follow(this.toolbar.preferencesChanged, (preferences) => {
      const { zoneVisibility, zoneLabelsVisible, zoneFillOpacity } = preferences;
      // Compares with the old visibility, so it has to run before viewZonas is replaced below. The
      // same holds for zoneLabels in the next line.
      if (this.viewZonas.business && !zoneVisibility.business) this.resetRevealedBusinessZones();
      // Names that have just been switched off can't be moved. A change from hidden to shown
      // leaves the mode alone.
      if (this.zoneLabels && !zoneLabelsVisible && this.editingZoneLabels) this.mode = undefined;
      this.viewZonas = { ...zoneVisibility };
      this.zoneLabels = zoneLabelsVisible;
      this.zoneFillOpacity = zoneFillOpacity;
      if (this.showsOthers) void this.loadSupplementaryZones();
      this.refresh();
    });
    // Each key pressed anywhere on the page would otherwise set off change detection. The handlers
    // enter the zone themselves once there is something to do.
    this.zone.runOutsideAngular(() => {
      document.addEventListener('keydown', this.onKeyboardShortcut);
      document.addEventListener('keyup', this.onKeyboardShortcutKeyup);
      window.addEventListener('blur', this.onWindowBlur);
    });
  }

  override ngOnDestroy(): void {
    document.removeEventListener('keydown', this.onKeyboardShortcut);
    document.removeEventListener('keyup', this.onKeyboardShortcutKeyup);
    window.removeEventListener('blur', this.onWindowBlur);
    void this.colors.dismiss(undefined, 'component-destroy');
    this.tools?.end();
    this.board?.clear();
    // An answer that comes late finds no board, and refresh returns early.
    this.board = undefined;
    super.ngOnDestroy();
  }

  /**
   * Needs a Google map that exists already; the board and the tools are built on it.
   */
  start(): void {
    const googleMap = this.map.googleMap!;
    this.started = this.map;
    this.zone.runOutsideAngular(() => {
      this.board = new Board(googleMap, this.drawing);
      this.tools = new PointerTools(googleMap, this.board, this, this.bandElement.nativeElement);
      // Names come and go with the zoom.
      googleMap.addListener('idle', () => {
        // Runs whenever the map comes to rest, which is also when its zoom can have crossed
        // LABELS_FROM.
        this.refresh();
        const { wanted } = this;
        // A zone asked for before the map knew its bounds is made now. createZone clears the wish
        // once there are bounds, so later rests don't add another.
        if (wanted !== undefined) this.run(() => this.createZone(wanted));
      });
    });
    this.refresh();
    // Zones and map may be ready in either order. If the zones came first, their call to fitFleet
    // found no map and did nothing, so it is made up for here; otherwise the load will do it.
    if (!this.loading) this.fitFleet();
  }

  protected fitFleet() {
    if (this.bounds) this.started?.fitBounds(this.bounds);
  }

  /**
   * Business zones are left out on purpose of this test: showing them alone doesn't fetch the
   * zones of all fleets.
   */
  protected get showsOthers(): boolean {
    const { infrastructures, stands } = this.viewZonas;
    return hasVisibleZoneCategory({ infrastructures, stands });
  }

  /**
   * While this is true, news from others wait in ZoneRecords; rest lets them in.
   */
  protected get isHolding(): boolean {
    return !!this.tools?.isOn;
  }

  // What one sees

  /** Tells the screen around, and draws. */
  publish() {
    if (this.destroyed) return;
    const { active, primary, revealed } = this.drawing;
    this.activeZoneChange.emit(primary?.idreg);
    this.activeZoneIdsChange.emit(active);
    // A copy, since the drawing's own set goes on changing.
    this.revealedBusinessZonesChange.emit([...revealed]);
    this.zonesChange.emit();
    this.refresh();
  }

  refresh() {
    const { board, started } = this;
    if (!board || !started) return;
    // An unknown zoom counts as 0, so names stay hidden: at 11 there are none, at 12 there are.
    const isClose = (started.zoom ?? 0) >= LABELS_FROM;
    this.zone.runOutsideAngular(() =>
      board.show({
        theme: this.maps.effectiveMapThemeMode,
        opacity: this.zoneFillOpacity,
        visible: this.viewZonas,
        showsLabels: this.editingZoneLabels ? 'all' : this.zoneLabels && isClose,
        showsVertices: this.editable,
        showsMiddles: this.editable && !this.mode,
      }),
    );
    // Comes after show, because hasLabels is to be read once the board has the new state.
    this.maps.applyZoneBaseMapStyles(started, board.hasLabels);
  }

  refreshMapThemeDependants(): void {
    this.refresh();
  }

  /**
   * Active zones stay revealed, or hiding the business zones would take away what is being worked
   * on.
   */
  private resetRevealedBusinessZones() {
    const { revealed, active, zones } = this.drawing;
    for (const { idreg, tipo } of zones) {
      if (zoneCategory(tipo) === 'business' && !active.includes(idreg)) revealed.delete(idreg);
    }
    this.revealedBusinessZonesChange.emit([...revealed]);
  }

  fitBounds(): void {
    this.fitTo(this.drawing.active);
  }
  private fitTo(keys: readonly number[]) {
    // Zones without a box drop out here. If none is left, the map stays where it is.
    const boxes = keys.flatMap((key) => this.drawing.shapes.get(key)?.box ?? []);
    if (boxes.length) this.started?.fitBounds(inflated(boxAround(boxes)), 0);
  }

  // Choosing zones

  setActiveZone(id?: number | null, fit = false, additive = false): void {
    // While corners are being selected another zone can't be chosen, but an empty id still gets
    // through and clears the choice.
    if (this.selectingVertices && id) return;
    this.finishDescriptionEdit();
    this.drawing.commit();
    const { active, primary, vertices } = this.drawing;
    // A zone that may not be edited counts as no zone: choosing it empties the selection, even
    // with additive set.
    const target = id && this.drawing.canEdit(id) ? id : undefined;
    if (additive && target) {
      if (active.includes(target)) {
        const left = active.filter((key) => key !== target);
        // With 3, 5 and 8 active and 8 primary, taking out 8 leaves 3 and 5 with 5 primary; taking
        // out 3 leaves 8 primary.
        this.drawing.select(left, target === primary?.idreg ? left.at(-1) : primary?.idreg);
      } else this.drawing.select([...active, target], target);
    } else if (target !== primary?.idreg || active.length !== Number(!!target)) {
      this.drawing.select(target ? [target] : []);
      vertices.clear();
    }
    // A pinned picker doesn't close by itself, and without a primary zone it would have nothing to
    // colour.
    if (!this.drawing.primary && this.pinnable.pinned) this.closePinnedColorPicker();
    if (fit && target) this.fitTo([target]);
    this.publish();
  }

  onMapClick({ latLng, domEvent }: google.maps.MapMouseEvent): void {
    if (latLng) this.click({ lat: latLng.lat(), lng: latLng.lng() }, (domEvent as MouseEvent).shiftKey);
  }

  click(point: Point, isAdditive = false) {
    const zona = this.board?.zoneAt(point);
    // In these modes a click on a zone is ignored, while one beside all zones still clears the
    // selection.
    if (zona && (this.selectingVertices || this.editingZoneLabels)) return;
    this.setActiveZone(zona?.idreg, false, isAdditive);
  }

  // While a pointer is at work

  begin(): void {
    // A name that is half written becomes its own step before the pointer changes anything, so
    // that undoing the drag leaves the name.
    this.run(() => this.finishDescriptionEdit());
    this.drawing.commit();
  }
  rest(): void {
    this.refresh();
    // News that came during the drag were held back, and are taken now.
    this.run(() => this.takeNews());
  }
  run(work: () => void): void {
    this.zone.run(work);
  }

  /** A grey button says what it waits for. */
  protected get saveLabel(): string {
    const text = (key: string) => this.translate.instant(key) as string;
    // The same test as in canSaveChanges, so the label names the reason when a missing name blocks
    // saving.
    const lacksName = this.drawing.pending.some((zona) => !hasName(zona));
    return text('buttons.save') + (lacksName ? ` (${text('common.falta')}: ${text('common.nombre')})` : '');
  }

  // Modes

  toggleEditable(): void {
    this.editable = !this.editable;
    if (!this.editable) {
      // Closing a pinned picker keeps its colour; dismissing one that isn't pinned takes back what
      // was only tried out.
      if (this.pinnable.pinned) this.closePinnedColorPicker();
      else void this.colors.dismiss();
      // Moving and removing stay set, and are in force again when editing is switched back on.
      if (this.selectingVertices || this.editingZoneLabels) this.setMode(undefined);
    }
    this.refresh();
  }
  toggleDraggable(): void {
    this.setMode(this.draggable ? undefined : 'move');
  }
  toggleRemoveAnchors(): void {
    this.setMode(this.removableAnchors ? undefined : 'remove');
  }
  toggleVertexSelection(): void {
    this.setMode(this.selectingVertices ? undefined : 'select');
  }
  toggleZoneLabelEditing(): void {
    this.setMode(this.editingZoneLabels ? undefined : 'labels');
    // Switches the preference on as well, so that the names remain once the mode has ended.
    if (this.editingZoneLabels) void this.toolbar.setMapZoneLabelsVisible(true);
  }

  private setMode(mode?: Mode) {
    // The order matters: a drag is cancelled while its mode still holds, and the next line has to
    // see the old mode to know whether chosen corners must go.
    this.tools?.cancel();
    if (this.selectingVertices) this.drawing.vertices.clear();
    this.mode = mode;
    // A space bar held down in the old mode must not carry over into the new one.
    this.tools?.holdSpace(false);
    this.refresh();
  }

  toggleMagneticVertices(): void {
    this.magneticVertices = !this.magneticVertices;
    // Corners of other fleets' zones attract too, so these are fetched even if they aren't shown.
    if (this.magneticVertices) void this.loadSupplementaryZones();
  }

  undo(): void {
    this.step(() => this.drawing.undo());
  }
  redo(): void {
    this.step(() => this.drawing.redo());
  }
  private step(go: () => void) {
    this.tools?.cancel();
    go();
    // Zones that are broken after the step count as told, so finishShapes doesn't raise an alert
    // for them at the next change.
    this.told = this.drawing.invalid;
    this.publish();
  }

  // The name of the active zone, as it is written in the list

  onDescriptionFocus(): void {
    // Runs again with each change of the text. Without this test every letter would be committed
    // as a step of its own.
    if (!this.isNaming) this.drawing.commit();
    this.isNaming = true;
  }
  setDescriptionValue(descripcion: string): void {
    // A save that ends just now has ended the naming too.
    this.onDescriptionFocus();
    this.describe(descripcion);
  }
  private describe(descripcion: string): void {
    const { primary } = this.drawing;
    if (!primary || primary.descripcion === descripcion) return;
    // Edited but not committed: finishDescriptionEdit makes one step of all that was typed,
    // cancelDescriptionEdit reverts it.
    this.drawing.edit(new Map([[primary.idreg, { descripcion }]]));
    this.refresh();
  }
  finishDescriptionEdit(): void {
    if (!this.isNaming) return;
    // Cleared first, so a second call, as from a save or a click, returns at once.
    this.isNaming = false;
    const { primary } = this.drawing;
    if (primary) this.describe((primary.descripcion ?? '').trim());
    if (this.drawing.commit()) this.publish();
  }
  cancelDescriptionEdit(): void {
    if (!this.isNaming) return;
    this.isNaming = false;
    this.drawing.revert();
    this.publish();
  }

  // New zones, saving and deleting

  get canCreate(): boolean {
    return !this.loading && !this.failure && !this.map.failed;
  }

  createZone(tipo = ZONA_CUSTOM): void {
    if (!this.canCreate) return;
    const bounds = this.map.googleMap?.getBounds();
    // A map that was out of sight has yet to find out what it shows.
    this.wanted = bounds ? undefined : tipo;
    if (!bounds) return;
    this.finishDescriptionEdit();
    this.drawing.create(bounds.toJSON(), this.idFlota, tipo);
    this.editable = true;
    // A new zone can be dragged to its place straight away.
    this.setMode('move');
    this.publish();
  }

  // Colours

  get colorPickerColor(): string {
    // An empty colour falls back to the default too, not just a missing one.
    return this.drawing.primary?.color || DEFAULT_ZONE_COLOR;
  }
  get colorPickerIndeterminate(): boolean {
    const colors = this.drawing.active.map((key) =>
      (this.drawing.zone(key)?.color || DEFAULT_ZONE_COLOR).toUpperCase(),
    );
    // Case is levelled above, so #ff0000 and #FF0000 are one colour. Without active zones the size
    // is 0, which isn't mixed.
    return new Set(colors).size > 1;
  }

  openColorPicker(click: Event): void {
    if (!this.canEditActiveZone) return;
    // Whatever was open becomes a step now, so that the revert on dismissal takes back nothing but
    // the colours tried out.
    this.drawing.commit();
    this.keepsColor = false;
    // The popover stands at whatever was clicked.
    void (this.colors as unknown as { present(event: Event): Promise<void> }).present(click);
  }
  previewPolygonColor(color: string): void {
    this.drawing.edit(new Map(this.drawing.active.map((key) => [key, { color }])));
    this.refresh();
  }
  setPolygonColor(color: string): void {
    this.previewPolygonColor(color);
    // Has to come before the dismissal, whose revert would otherwise undo the colour just chosen.
    this.drawing.commit();
    this.publish();
    if (!this.pinnable.pinned) void this.colors.dismiss();
  }
  onColorPickerPinnedChange(): void {
    if (this.pinnable.pinned) this.closePinnedColorPicker();
    else this.pinnable.togglePin();
  }
  private closePinnedColorPicker() {
    this.drawing.commit();
    // Set before dismissing, since onColorPickerDismissed reads it to decide whether to revert.
    this.keepsColor = true;
    void this.colors.dismiss();
  }
  /** What was only tried out goes with it. */
  onColorPickerDismissed(): void {
    // A name being written is uncommitted as well, and a revert would take it along.
    if (this.keepsColor || this.isNaming) return;
    this.drawing.revert();
    this.publish();
  }

  // The keyboard

  private readonly onKeyboardShortcut = (event: KeyboardEvent): void => {
    // The target can be the document itself, which has no matches method; hence the optional call.
    const isTyping = (event.target as Element).matches?.(FIELDS);
    const act = (work: () => unknown) => {
      event.preventDefault();
      this.zone.run(work);
    };
    if (!this.isInFront || document.querySelector(OPEN_WINDOWS)) return;
    // The tools see the key first; what they use for the band goes no further.
    if (this.tools?.changeBand(event)) return;
    // In a menu it closes that.
    const isElsewhere = isTyping || !!(event.target as Element).closest?.('side-menu, ion-popover');
    if (event.key === 'Escape' && !isElsewhere) return this.escape();
    if (this.selectingVertices && !isTyping) {
      if (event.code === 'Space') return act(() => this.tools?.holdSpace(true));
      const isDelete = event.key === 'Delete' || event.key === 'Backspace';
      // With no corner chosen the key isn't held up, and nothing is deleted.
      if (isDelete && this.drawing.vertices.size) return act(() => this.deleteSelectedVertices());
    }
    // Alt is ruled out because AltGr reports itself as Ctrl with Alt on some keyboards.
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
    // What is typed elsewhere, such as a search, is undone there.
    if (isTyping && !(event.target as Element).matches(ZONE_NAME)) return;
    // With Shift held the key arrives as a capital Z.
    const key = event.key.toLowerCase();
    // When there is nothing to undo the browser keeps the key, as preventDefault is called only
    // inside act.
    if (key === 'z' && !event.shiftKey && this.drawing.canUndo) act(() => this.undo());
    else if ((key === 'y' || (key === 'z' && event.shiftKey)) && this.drawing.canRedo) act(() => this.redo());
  };

  private readonly onKeyboardShortcutKeyup = (event: KeyboardEvent): void => {
    // Doesn't ask where the focus is, so a space bar let go in a field or under a dialog is
    // noticed too.
    if (!this.tools?.changeBand(event) && event.code === 'Space' && this.tools?.spacePressed)
      this.tools?.holdSpace(false);
  };

  private readonly onWindowBlur = (): void => {
    // The release of the key goes to another window then, and space would seem held for good.
    if (this.tools?.spacePressed) this.tools?.holdSpace(false);
  };

  /** A drag ends where it began; then the mode does. */
  private escape() {
    // During a drag in a mode it takes two presses: the first cancels the drag, the second ends
    // the mode.
    if (this.tools?.isOn) this.tools.cancel();
    else if (this.editable && this.mode) this.zone.run(() => this.setMode(undefined));
  }
}
