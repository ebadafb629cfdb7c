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
import { MapComponent } from '@app/mapas/shared/map.component';
import { mutedLabels } from '@app/mapas/shared/map-styles';
import { MapTool } from '@app/mapas/shared/map-tool.directive';
import { MapToolbarComponent } from '@app/mapas/shared/map-toolbar.component';
import { failureText } from '@core/api/api-error';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { FIELDS } from '@core/base/typing';
import { ZONA_CUSTOM } from '@core/constants/places';
import { ListFailure } from '@core/pages/list/list-failure.component';
import { type RowAction, RowActionChannel, rowActionsOf } from '@core/realtime/row-actions';
import { escapeHtml } from '@core/util/html';
import { Latest } from '@core/util/latest';
import { PinnablePopover } from '@core/widgets/pinnable-popover.directive';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonPopover, IonProgressBar, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { ColorPickerComponent } from '../shared/color-picker/color-picker.component';
import { type Box, type Point, readPoint, writePoint } from '../shared/rings';
import { DEFAULT_ZONE_COLOR } from '../shared/zone-colors';
import { hasVisibleZoneCategory } from '../shared/zone-overlays';
import { hasName, isStored, type Zona, zoneCategory } from '../zona.model';
import { ZonasService } from '../zonas.service';
import { Board } from './board';
import { ZoneDrawing } from './drawing';
import { type Grip, VertexDrag, ZonesDrag } from './drags';
import { type Gesture, Gestures } from './gestures';
import { inflated, MapView, type Place, toPlace } from './plane';
import { heldInside, vertexKey, verticesWithin, withoutVertices } from './vertices';

/** They have the keyboard. */
const OPEN_WINDOWS = ['ion-alert', 'ion-modal', 'ion-action-sheet']
  .map((name) => `${name}:not(.overlay-hidden)`)
  .join();

/** What the pointer does to zones; one thing at a time. */
type Mode = 'move' | 'labels' | 'select' | 'remove';

const TITLES: Record<Mode, string> = {
  move: 'zonas.moveActiveZones',
  labels: 'zonas.moveZoneLabels',
  select: 'zonas.selectMultipleVertices',
  remove: 'zonas.removeVertices',
};

/** From which zoom on zones have their names. */
const LABELS_FROM = 12;
/** Pixels around a corner that still belong to it. */
const REACH = 12;

const MESSAGES = {
  nameless: 'Cal indicar una descripció per a totes les zones abans de desar.',
  heldByMagnet: 'No es pot eliminar el node perquè algun polígon imantat quedaria amb menys de tres nodes.',
  tooFew:
    'No es poden eliminar els nodes seleccionats perquè algun polígon quedaria amb menys de tres nodes.',
};

/** Selecting, with what a key does to what is chosen already. */
type Band = 'replace' | 'add' | 'subtract';
const bandOf = ({ shiftKey, altKey, metaKey }: MouseEvent | KeyboardEvent): Band =>
  altKey || metaKey ? 'subtract' : shiftKey ? 'add' : 'replace';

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
export class ZonasMapComponent extends AbstractComponent {
  @ViewChild(MapComponent, { static: true }) map!: MapComponent;
  @ViewChild('band', { static: true }) private bandElement!: ElementRef<HTMLElement>;
  @ViewChild('colors', { static: true }) private colors!: IonPopover;
  @ViewChild(PinnablePopover, { static: true }) private pinnable!: PinnablePopover;

  /** The fleet's box, on which the map begins. */
  @Input() bounds?: Box | null;
  @Input({ transform: booleanAttribute }) showSaveButton = true;
  @Input() set idFlota(idFlota: number | null | undefined) {
    const isOther = this.fleet !== undefined && this.fleet !== (idFlota ?? null);
    this.fleet = idFlota ?? null;
    if (isOther && this.selector) void this.reloadZones();
  }
  get idFlota(): number | null {
    return this.fleet ?? null;
  }
  private fleet?: number | null;

  @Output() readonly activeZoneChange = new EventEmitter<number | undefined>();
  @Output() readonly activeZoneIdsChange = new EventEmitter<readonly number[]>();
  @Output() readonly revealedBusinessZonesChange = new EventEmitter<readonly number[]>();
  /** Zones have come, gone, or got other names. */
  @Output() readonly zonesChange = new EventEmitter<void>();

  private readonly service = inject(ZonasService);
  private readonly user = inject(UserService);
  private readonly maps = inject(MapsService);
  private readonly toolbar = inject(MapToolbarService);

  readonly name = this.translate.instant('maps.mapa') as string;
  readonly drawing = new ZoneDrawing((zona) => this.isEditable(zona));
  /** The map, once things can be put on it. */
  started?: MapComponent;
  loading = false;
  saving = false;
  deleting = false;
  failure?: unknown;
  saveInProgress?: Promise<boolean>;

  viewZonas: ZoneVisibility = { infrastructures: false, stands: false, business: true };
  zoneLabels = false;
  private zoneFillOpacity = this.toolbar.preferences.zoneFillOpacity;
  editable = false;
  magneticVertices = true;
  private mode?: Mode;

  private board?: Board;
  private gestures?: Gestures;
  private readonly loads = new Latest();
  private around?: { idFlota: number | null; zonas: Promise<Zona[]> };
  /** Names that are being written. */
  private isNaming = false;
  /** What was tried out of a colour is to stay. */
  private keepsColor = false;
  private spacePressed = false;
  /** News that come while a pointer holds something, or a save is on its way. */
  private news: RowAction[] = [];
  private told: ReadonlySet<number> = new Set();
  private groundStyles = '';

  // What there is

  isEditable({ tipo, idFlota }: Zona): boolean {
    return this.user.isDeveloper || (tipo === ZONA_CUSTOM && !!idFlota);
  }
  get canEditActiveZone(): boolean {
    return !!this.drawing.primary;
  }
  get hasChanges(): boolean {
    return this.drawing.pending.length > 0;
  }
  get canSaveChanges(): boolean {
    return this.hasChanges && !this.saving && this.drawing.pending.every(hasName);
  }
  /** Whoever leaves is only offered to save what can be saved. */
  get canSaveAndLeave(): boolean {
    return this.canSaveChanges && !this.brokenZones.length;
  }
  private get brokenZones(): Zona[] {
    return this.drawing.pending.filter(({ idreg }) => this.drawing.invalid.has(idreg));
  }
  get canDeleteActiveZone(): boolean {
    return this.canEditActiveZone && !this.saving && !this.deleting;
  }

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

  override ngOnInit(): void {
    super.ngOnInit();
    void this.reloadZones();
    this.follow(this.toolbar.preferencesChanged, (preferences) => {
      const { zoneVisibility, zoneLabelsVisible, zoneFillOpacity } = preferences;
      if (this.viewZonas.business && !zoneVisibility.business) this.resetRevealedBusinessZones();
      if (this.zoneLabels && !zoneLabelsVisible && this.editingZoneLabels) this.mode = undefined;
      this.viewZonas = { ...zoneVisibility };
      this.zoneLabels = zoneLabelsVisible;
      this.zoneFillOpacity = zoneFillOpacity;
      if (this.showsOthers) void this.loadSupplementaryZones();
      this.refresh();
    });
    const channel = this.injector.get(RowActionChannel);
    this.follow(rowActionsOf(channel, 'zonas'), (action) => {
      this.news.push(action);
      this.takeNews();
    });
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
    this.loads.forget();
    void this.colors.dismiss(undefined, 'component-destroy');
    this.gestures?.end();
    this.board?.clear();
    this.board = undefined;
    super.ngOnDestroy();
  }

  start(): void {
    const googleMap = this.map.googleMap!;
    this.started = this.map;
    this.zone.runOutsideAngular(() => {
      this.board = new Board(googleMap, this.drawing);
      const ground = googleMap.getDiv();
      this.gestures = new Gestures(ground, (event) => this.press(event));
      ground.addEventListener('pointermove', (event) => this.hover(event));
      // Names come and go with the zoom.
      googleMap.addListener('idle', () => this.refresh());
    });
    this.refresh();
    if (!this.loading) this.fitFleet();
  }

  // Loading

  retry(): void {
    void this.reloadZones();
  }

  async reloadZones(): Promise<void> {
    const { idFlota } = this;
    const isNewest = this.loads.begin();
    this.failure = undefined;
    this.loading = true;
    this.around = undefined;
    // Nobody draws on another fleet's zones, not even while the own ones are on their way.
    this.drawing.load([]);
    this.publish();
    try {
      const rows = await this.service.getFleetZones(idFlota);
      if (!isNewest()) return;
      this.drawing.load(rows);
      this.told = this.drawing.invalid;
      this.fitFleet();
    } catch (error) {
      if (isNewest()) this.failure = error;
    } finally {
      if (isNewest()) this.loading = false;
    }
    if (!isNewest()) return;
    this.publish();
    this.takeNews();
    if (!this.failure && this.showsOthers) void this.loadSupplementaryZones();
  }

  private fitFleet() {
    if (this.bounds) this.started?.fitBounds(this.bounds);
  }

  private get showsOthers(): boolean {
    const { infrastructures, stands } = this.viewZonas;
    return hasVisibleZoneCategory({ infrastructures, stands });
  }

  /** Those of all fleets, once for each fleet: they are seen, and corners are drawn onto theirs. */
  async loadSupplementaryZones(): Promise<void> {
    const { idFlota } = this;
    if (this.loading || this.failure) return;
    if (this.around?.idFlota !== idFlota) {
      this.around = { idFlota, zonas: this.service.getFleetMapContext(idFlota) };
    }
    const asked = this.around;
    try {
      const zonas = await asked!.zonas;
      if (this.destroyed || this.around !== asked) return;
      this.drawing.add(zonas);
      this.publish();
    } catch (error) {
      // The fleet's own can be drawn without them; the next one who wants to see them asks again.
      if (this.around === asked) this.around = undefined;
      console.warn('ZonasMapComponent: no zones around =>', error);
    }
  }

  /** What others have changed, when nobody holds anything. */
  private takeNews() {
    if (this.loading || this.saving || this.deleting || this.gestures?.isOn) return;
    for (const { data, isIncomplete } of this.news.splice(0)) {
      if (isIncomplete) void this.readAgain();
      const rows = [data].flat() as object[] as Zona[];
      this.takeRows(
        rows.filter((zona) => zona.idreg > 0),
        rows.filter(({ idreg }) => idreg < 0).map(({ idreg }) => -idreg),
      );
    }
  }

  /** More may have changed than the channel could tell. */
  private async readAgain() {
    const isNewest = this.loads.begin();
    const rows = await this.service.getFleetZones(this.idFlota).catch(() => undefined);
    if (!rows || !isNewest()) return;
    const there = new Set(rows.map(({ idreg }) => idreg));
    const gone = this.drawing.zones.filter(
      (zona) => isStored(zona) && zona.idFlota && !there.has(zona.idreg),
    );
    this.takeRows(
      rows,
      gone.map(({ idreg }) => idreg),
    );
  }

  private takeRows(rows: readonly Zona[], gone: readonly number[]) {
    const isHere = ({ idreg, idFlota }: Zona) =>
      this.drawing.zone(idreg) ?? (idFlota === this.idFlota || (!idFlota && this.showsOthers));
    const changed = this.drawing.take(rows.filter(isHere));
    const deleted = this.drawing.drop(gone);
    if (changed.length) this.tellOthers('zonas.modificadasPorOtro', changed);
    if (deleted.length) this.tellOthers('zonas.eliminadasPorOtro', deleted);
    this.publish();
  }

  private tellOthers(message: string, zonas: readonly Zona[]) {
    const names = zonas.map((zona) => nameOf(zona)).join(', ');
    void this.showToast({ message, interpolateMessage: { zonas: names }, duration: 8_000 });
  }

  // What one sees

  /** Tells the screen around, and draws. */
  private publish() {
    if (this.destroyed) return;
    const { active, primary, revealed } = this.drawing;
    this.activeZoneChange.emit(primary?.idreg);
    this.activeZoneIdsChange.emit(active);
    this.revealedBusinessZonesChange.emit([...revealed]);
    this.zonesChange.emit();
    this.refresh();
  }

  private refresh() {
    const { board, started } = this;
    if (!board || !started) return;
    const isClose = (started.zoom ?? 0) >= LABELS_FROM;
    this.zone.runOutsideAngular(() =>
      board.show({
        theme: this.maps.effectiveMapThemeMode,
        opacity: this.zoneFillOpacity,
        visible: this.viewZonas,
        showsLabels: this.editingZoneLabels || (this.zoneLabels && isClose),
        showsVertices: this.editable,
        showsMiddles: this.editable && !this.mode,
      }),
    );
    this.applyZoneBaseMapStyles();
  }

  refreshMapThemeDependants(): void {
    this.groundStyles = '';
    this.refresh();
  }

  /** Where the fleet's own zones have names, those of the ground step back. */
  private applyZoneBaseMapStyles() {
    const { started, board, drawing, zoneLabels } = this;
    const mode = this.maps.effectiveMapThemeMode;
    const isMuted =
      zoneLabels && drawing.zones.some((zona) => zona.tipo === ZONA_CUSTOM && board?.isVisible(zona));
    const styles = `${mode} ${isMuted}`;
    if (!started || styles === this.groundStyles) return;
    this.groundStyles = styles;
    this.maps.setAdditionalMapStyles(started, isMuted ? mutedLabels(mode) : [], mode);
  }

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
    const boxes = keys.flatMap((key) => this.drawing.shapes.get(key)?.box ?? []);
    if (!boxes.length) return;
    const most = (edge: keyof Box) => Math.max(...boxes.map((box) => box[edge]));
    const least = (edge: keyof Box) => Math.min(...boxes.map((box) => box[edge]));
    const all = { north: most('north'), south: least('south'), east: most('east'), west: least('west') };
    this.started?.fitBounds(inflated(all), 0);
  }

  // Choosing zones

  setActiveZone(id?: number | null, fit = false, additive = false): void {
    if (this.selectingVertices && id) return;
    this.finishDescriptionEdit();
    this.drawing.commit();
    const { active, primary, vertices } = this.drawing;
    const target = id && this.drawing.canEdit(id) ? id : undefined;
    if (additive && target) {
      if (active.includes(target)) {
        const left = active.filter((key) => key !== target);
        this.drawing.select(left, target === primary?.idreg ? left.at(-1) : primary?.idreg);
      } else this.drawing.select([...active, target], target);
    } else if (target !== primary?.idreg || active.length !== Number(!!target)) {
      this.drawing.select(target ? [target] : []);
      vertices.clear();
    }
    if (!this.drawing.primary && this.pinnable.pinned) this.closePinnedColorPicker();
    if (fit && target) this.fitTo([target]);
    this.publish();
  }

  onMapClick({ latLng, domEvent }: google.maps.MapMouseEvent): void {
    if (latLng) this.click({ lat: latLng.lat(), lng: latLng.lng() }, (domEvent as MouseEvent).shiftKey);
  }

  private click(point: Point, isAdditive = false) {
    const zona = this.zoneAt(point);
    if (zona && (this.selectingVertices || this.editingZoneLabels)) return;
    this.setActiveZone(zona?.idreg, false, isAdditive);
  }

  /** The topmost that one sees there. */
  private zoneAt(point: Point): Zona | undefined {
    const { drawing, board } = this;
    const place = toPlace(point);
    const heightOf = (zona: Zona) => board!.overlayOf(zona)?.options.zIndex ?? 0;
    return drawing.zones
      .filter((zona) => drawing.shapes.get(zona.idreg)!.reaches(place) && board?.isVisible(zona))
      .filter(({ idreg }) => drawing.shapes.get(idreg)!.contains(point))
      .reduce<Zona | undefined>(
        (top, zona) => (top && heightOf(top) > heightOf(zona) ? top : zona),
        undefined,
      );
  }

  // Modes

  toggleEditable(): void {
    this.editable = !this.editable;
    if (!this.editable) {
      if (this.pinnable.pinned) this.closePinnedColorPicker();
      else void this.colors.dismiss();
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
    if (this.editingZoneLabels) void this.toolbar.setMapZoneLabelsVisible(true);
  }

  private setMode(mode?: Mode) {
    this.gestures?.cancel();
    if (this.selectingVertices) this.drawing.vertices.clear();
    this.mode = mode;
    this.spacePressed = false;
    this.showCursor(mode === 'select' ? 'crosshair' : undefined);
    this.refresh();
  }

  toggleMagneticVertices(): void {
    this.magneticVertices = !this.magneticVertices;
    if (this.magneticVertices) void this.loadSupplementaryZones();
  }

  private showCursor(cursor?: string) {
    const { googleMap } = this.map;
    if (!googleMap || cursor === this.cursor) return;
    this.cursor = cursor;
    googleMap.setOptions({ draggableCursor: cursor ?? null });
  }
  private cursor?: string;

  // Pointers. Until one is let go nothing here is Angular's affair.

  private get view(): MapView | undefined {
    const { googleMap } = this.map;
    const [center, zoom] = [googleMap?.getCenter(), googleMap?.getZoom()];
    if (!center || zoom === undefined) return undefined;
    return new MapView(center.toJSON(), zoom, googleMap!.getDiv().getBoundingClientRect());
  }

  private hover(event: PointerEvent) {
    if (event.buttons || this.gestures?.isOn) return;
    const view = this.view;
    if (!view || this.selectingVertices) return;
    const at = view.placeOf(event);
    const isOverActive = () => {
      const zona = this.zoneAt(view.pointAt(at));
      return !!zona && this.drawing.active.includes(zona.idreg);
    };
    const isTaken =
      this.editable &&
      (this.draggable
        ? isOverActive()
        : this.editingZoneLabels
          ? !!this.labelAt(at, view)
          : !!this.gripAt(at, view));
    this.showCursor(isTaken ? (this.removableAnchors ? 'pointer' : 'move') : undefined);
  }

  private press(event: PointerEvent): Gesture | undefined {
    const view = this.view;
    if (!view || !this.editable || this.spacePressed) return undefined;
    const at = view.placeOf(event);
    if (this.selectingVertices) return this.startVertexSelection(event, view);
    if (this.editingZoneLabels) {
      const zona = this.labelAt(at, view);
      return zona && this.dragLabel(zona, view);
    }
    if (this.draggable) {
      const zona = this.zoneAt(view.pointAt(at));
      return zona && this.drawing.active.includes(zona.idreg)
        ? this.dragZones(view, view.pointAt(at))
        : undefined;
    }
    const grip = this.gripAt(at, view);
    return grip && this.dragVertex(grip, view);
  }

  /** The nearest corner within reach; a corner goes before the middle of an edge. */
  private gripAt(at: Place, view: MapView): Grip | undefined {
    let [nearest, least]: [Grip | undefined, number] = [undefined, REACH];
    for (const grip of this.board?.grips() ?? []) {
      const { x, y } = view.pixelOf(grip.at);
      const away = Math.hypot(x - at.x, y - at.y) + (grip.isNew ? 3 : 0);
      if (away <= least) [nearest, least] = [grip, away];
    }
    return nearest;
  }

  private labelAt(at: Place, view: MapView): Zona | undefined {
    return this.drawing.zones.find((zona) => {
      const { labelPosition, labelOptions } = this.board!.overlayOf(zona) ?? {};
      const [, , width, height] = labelOptions?.shape?.coords ?? [];
      if (!labelPosition || !width || !this.isEditable(zona) || !this.board!.isVisible(zona)) return false;
      const { x, y } = view.pixelOf(labelPosition);
      return Math.abs(x - at.x) <= width / 2 && Math.abs(y - at.y) <= height / 2;
    });
  }

  /** What every gesture begins and ends with. */
  private gesture(work: { move: Gesture['move']; end: Gesture['end']; clear?: () => void }): Gesture {
    this.zone.run(() => this.finishDescriptionEdit());
    this.drawing.commit();
    const rest = () => {
      work.clear?.();
      this.refresh();
      this.zone.run(() => this.takeNews());
    };
    return {
      move: work.move,
      end: (event, hasMoved) => {
        work.clear?.();
        this.zone.run(() => work.end(event, hasMoved));
        rest();
      },
      cancel: rest,
    };
  }

  private dragVertex(grip: Grip, view: MapView): Gesture {
    const { drawing, magneticVertices: isMagnetic } = this;
    const board = this.board!;
    const { shapes } = drawing;
    const drag = new VertexDrag(grip, {
      ...{ shapes, scale: view.scale, isMagnetic },
      isEditable: (key) => drawing.canEdit(key),
    });
    let isShown = false;
    return this.gesture({
      move: (event) => {
        const pointer = view.pointAt(view.placeOf(event));
        if (!isShown) {
          isShown = true;
          board.held = vertexKey(grip);
          const along = drag.moving.slice(1).map(({ zone }) => zone);
          board.along = new Set(along);
          // What changes is seen, whatever the map hides.
          for (const zone of along) drawing.revealed.add(zone);
          this.refresh();
        }
        drag.moveTo(pointer);
        board.preview(drag.rings);
        board.guide(drag.magnet?.around(pointer) ?? [], view.scale);
      },
      end: (_, hasMoved) => {
        if (hasMoved) {
          drawing.reshape(drag.rings);
          this.finishShapes();
        } else if (this.removableAnchors) this.removeVertex(drag);
      },
      clear: () => {
        board.held = undefined;
        board.along = new Set();
        board.guide([], 1);
      },
    });
  }

  /** Those of the neighbours that meet there go, too. */
  private removeVertex({ moving: [own, ...linked] }: VertexDrag) {
    const { shapes } = this.drawing;
    const left = (zone: number) => {
      const gone = [own, ...linked].filter((one) => one.zone === zone);
      return withoutVertices(shapes.get(zone)!.rings, gone);
    };
    const rings = new Map([own, ...linked].map(({ zone }) => [zone, left(zone)]));
    if (!rings.get(own.zone)) return;
    if ([...rings.values()].some((ring) => !ring)) return void this.warn(MESSAGES.heldByMagnet);
    this.drawing.reshape(rings as ReadonlyMap<number, NonNullable<ReturnType<typeof left>>>);
    this.finishShapes();
  }

  private dragZones(view: MapView, from: Point): Gesture {
    const { drawing } = this;
    const drag = new ZonesDrag(
      drawing.active.map((key) => [key, drawing.shapes.get(key)!]),
      from,
    );
    return this.gesture({
      move: (event) => {
        drag.moveTo(view.pointAt(view.placeOf(event)));
        this.board!.preview(drag.rings, drag.by);
      },
      end: (event, hasMoved) => {
        if (!hasMoved) return this.click(from, event.shiftKey);
        drawing.reshape(drag.rings, drag.by);
        this.finishShapes();
      },
    });
  }

  private dragLabel(zona: Zona, view: MapView): Gesture {
    const { rings } = this.drawing.shapes.get(zona.idreg)!;
    let at = readPoint(zona.labelPoint)!;
    return this.gesture({
      move: (event) => {
        at = heldInside(view.pointAt(view.placeOf(event)), at, rings);
        this.board!.previewLabel(zona.idreg, at);
      },
      end: (_, hasMoved) => {
        if (!hasMoved) return;
        this.drawing.edit(new Map([[zona.idreg, { labelPoint: writePoint(at) }]]));
        this.drawing.commit();
        this.publish();
      },
    });
  }

  // Many corners at once

  private band?: { from: Place; to: Place; mode: Band; hadChosen: boolean };

  private startVertexSelection(event: PointerEvent, view: MapView): Gesture {
    const from = view.placeOf(event);
    const hadChosen = this.drawing.vertices.size > 0;
    this.band = { from, to: from, hadChosen, mode: hadChosen ? bandOf(event) : 'replace' };
    return this.gesture({
      move: (moved) => {
        this.band!.to = view.within(view.placeOf(moved));
        this.showBand();
      },
      end: (ended, hasMoved) => {
        if (hasMoved) this.chooseVertices(view);
        else {
          if (this.band!.mode === 'replace') this.drawing.vertices.clear();
          this.click(view.pointAt(view.placeOf(ended)));
        }
      },
      clear: () => {
        // What it took is still asked for while it ends.
        this.bandElement.nativeElement.hidden = true;
        this.showCursor('crosshair');
      },
    });
  }

  private showBand() {
    const { from, to, mode } = this.band!;
    const { nativeElement: element } = this.bandElement;
    element.hidden = false;
    element.className = `rubber-band ${mode}`;
    element.style.transform = `translate(${Math.min(from.x, to.x)}px, ${Math.min(from.y, to.y)}px)`;
    element.style.width = `${Math.abs(from.x - to.x)}px`;
    element.style.height = `${Math.abs(from.y - to.y)}px`;
    this.showCursor(mode === 'replace' ? 'crosshair' : badgeCursor(mode));
  }

  private chooseVertices(view: MapView) {
    const { drawing, band } = this;
    const { from, to, mode } = band!;
    const shapes = new Map(
      drawing.zones
        .filter((zona) => this.isEditable(zona) && this.board!.isVisible(zona))
        .map(({ idreg }) => [idreg, drawing.shapes.get(idreg)!]),
    );
    const corner = (place: Place) => toPlace(view.pointAt(place));
    const found = verticesWithin(shapes, corner(from), corner(to));
    if (mode === 'replace') drawing.vertices.clear();
    for (const vertex of found) drawing.vertices[mode === 'subtract' ? 'delete' : 'add'](vertexKey(vertex));
    const active = [...new Set([...drawing.active, ...found.map(({ zone }) => zone)])];
    drawing.select(active, drawing.primary?.idreg ?? found[0]?.zone);
    this.publish();
  }

  /** Whole zones go at once, and for good. */
  async deleteSelectedVertices(): Promise<void> {
    const { drawing } = this;
    if (!drawing.vertices.size || this.deleting || this.saving) return;
    const removal = drawing.withoutChosen();
    if (!removal) return this.warn(MESSAGES.tooFew);
    const { gone, left } = removal;
    if (gone.length) {
      const message =
        gone.length === 1
          ? `La selecció elimina tots els nodes de la zona «${escapeHtml(gone[0].descripcion ?? '')}». Voleu eliminar la zona?`
          : `La selecció elimina tots els nodes de ${gone.length} zones. Voleu eliminar-les?`;
      if (!(await this.ask(message, gone))) return;
    }
    drawing.commit();
    const isDone = await this.deleteZones(gone);
    drawing.vertices.clear();
    if (isDone) drawing.reshape(left);
    this.finishShapes();
    if (gone.length) drawing.restart();
  }

  /** Only what is stored is lost for good; nothing else needs to be said. */
  private ask(question: string, zonas: readonly Zona[]): Promise<boolean> {
    const isFinal = zonas.some(isStored);
    const message = isFinal ? `${question}<br><br>${this.translate.instant('zonas.sinVuelta')}` : question;
    return this.showAlert({ header: 'common.Atencion', message, YesNo: true, isRisky: true });
  }

  /** Answers whether all are gone; whatever could be deleted is, also on the map. */
  private async deleteZones(zonas: readonly Zona[]): Promise<boolean> {
    this.deleting = true;
    try {
      for (const zona of zonas) {
        if (isStored(zona)) await this.service.deleteZone(zona, this.idFlota);
        this.drawing.remove([zona.idreg]);
      }
      return true;
    } catch (error) {
      void this.warn(failureText(error));
      return false;
    } finally {
      this.deleting = false;
      this.takeNews();
    }
  }

  // Steps

  /** Makes a step of new shapes, and names those that are broken now. */
  private finishShapes() {
    const { drawing, told } = this;
    drawing.commit();
    const broken = drawing.zones.filter(({ idreg }) => drawing.invalid.has(idreg) && !told.has(idreg));
    this.told = drawing.invalid;
    this.publish();
    if (broken.length) void this.showInvalidZonesAlert(broken);
  }

  showInvalidZonesAlert(zonas: readonly Zona[]): Promise<boolean> {
    const what =
      zonas.length === 1 ? 'La zona següent ha quedat malmesa' : 'Les zones següents han quedat malmeses';
    const names = zonas.map((zona) => `«${escapeHtml(nameOf(zona))}»`).join(', ');
    return this.showAlert({
      header: 'common.Atencion',
      message: `${what}: ${names}. Corregiu-ne la geometria o desfeu l’última operació abans de desar.`,
    });
  }

  undo(): void {
    this.step(() => this.drawing.undo());
  }
  redo(): void {
    this.step(() => this.drawing.redo());
  }
  private step(go: () => void) {
    this.gestures?.cancel();
    go();
    this.told = this.drawing.invalid;
    this.publish();
  }

  private async warn(message: string): Promise<void> {
    await this.showAlert({ header: 'common.Atencion', message });
  }

  // The name of the active zone, as it is written in the list

  onDescriptionFocus(): void {
    if (!this.isNaming) this.drawing.commit();
    this.isNaming = true;
  }
  setDescriptionValue(descripcion: string): void {
    const { primary } = this.drawing;
    if (!primary || primary.descripcion === descripcion) return;
    this.drawing.edit(new Map([[primary.idreg, { descripcion }]]));
    this.refresh();
  }
  finishDescriptionEdit(): void {
    if (!this.isNaming) return;
    this.isNaming = false;
    const { primary } = this.drawing;
    if (primary) this.setDescriptionValue((primary.descripcion ?? '').trim());
    if (this.drawing.commit()) this.publish();
  }
  cancelDescriptionEdit(): void {
    if (!this.isNaming) return;
    this.isNaming = false;
    this.drawing.revert();
    this.publish();
  }

  // New zones, saving and deleting

  createZone(tipo = ZONA_CUSTOM): void {
    const bounds = this.map.googleMap?.getBounds();
    if (!bounds || this.loading || this.failure) return;
    this.finishDescriptionEdit();
    this.drawing.create(bounds.toJSON(), this.idFlota, tipo);
    this.editable = true;
    this.setMode('move');
    this.publish();
  }

  /** Answers whether nothing is left to be saved. */
  saveChanges(): Promise<boolean> {
    return (this.saveInProgress ??= this.save().finally(() => (this.saveInProgress = undefined)));
  }

  private async save(): Promise<boolean> {
    const { drawing } = this;
    this.finishDescriptionEdit();
    drawing.commit();
    const sent = drawing.pending;
    if (!sent.length) return true;
    const nameless = sent.find((zona) => !hasName(zona));
    if (nameless) {
      drawing.select([nameless.idreg]);
      this.publish();
      await this.warn(MESSAGES.nameless);
      return false;
    }
    const { brokenZones } = this;
    if (brokenZones.length) {
      await this.showInvalidZonesAlert(brokenZones);
      return false;
    }
    this.saving = true;
    try {
      const answer = await this.service.storeZones(sent, this.idFlota);
      drawing.saved(sent, answer);
    } catch (error) {
      // Nobody waits for the answer to a question that is still open.
      void this.warn(failureText(error));
      return false;
    } finally {
      this.saving = false;
      this.publish();
      this.takeNews();
    }
    return !this.hasChanges;
  }

  async deleteActiveZone(): Promise<void> {
    if (!this.canDeleteActiveZone) return;
    this.finishDescriptionEdit();
    const zona = this.drawing.primary!;
    const question = `Voleu eliminar la zona «${escapeHtml(zona.descripcion ?? '')}»?`;
    if (!(await this.ask(question, [zona])) || !(await this.deleteZones([zona]))) return;
    this.drawing.select([]);
    this.drawing.restart();
    this.publish();
  }

  /** The order that was given by hand: it is stored already, or about to be. */
  setOrder(zonas: readonly Pick<Zona, 'idreg' | 'zIndex'>[]): void {
    this.drawing.order(new Map(zonas.map(({ idreg, zIndex }) => [idreg, zIndex])));
    this.publish();
  }

  // Colours

  get colorPickerColor(): string {
    return this.drawing.primary?.color || DEFAULT_ZONE_COLOR;
  }
  get colorPickerIndeterminate(): boolean {
    const colors = this.drawing.active.map((key) =>
      (this.drawing.zone(key)?.color || DEFAULT_ZONE_COLOR).toUpperCase(),
    );
    return new Set(colors).size > 1;
  }

  openColorPicker(click: Event): void {
    if (!this.canEditActiveZone) return;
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
    this.keepsColor = true;
    void this.colors.dismiss();
  }
  /** What was only tried out goes with it. */
  onColorPickerDismissed(): void {
    if (this.keepsColor || this.isNaming) return;
    this.drawing.revert();
    this.publish();
  }

  // The keyboard

  private readonly onKeyboardShortcut = (event: KeyboardEvent): void => {
    const isTyping = (event.target as Element).matches?.(FIELDS);
    const act = (work: () => unknown) => {
      event.preventDefault();
      this.zone.run(work);
    };
    if (!this.isInFront || document.querySelector(OPEN_WINDOWS)) return;
    if (this.changeBand(event)) return;
    // In a menu it closes that.
    const isElsewhere = isTyping || !!(event.target as Element).closest?.('side-menu, ion-popover');
    if (event.key === 'Escape' && !isElsewhere) return this.escape();
    if (this.selectingVertices && !isTyping) {
      if (event.code === 'Space') return act(() => this.holdSpace(true));
      const isDelete = event.key === 'Delete' || event.key === 'Backspace';
      if (isDelete && this.drawing.vertices.size) return act(() => this.deleteSelectedVertices());
    }
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
    const key = event.key.toLowerCase();
    if (key === 'z' && !event.shiftKey && this.drawing.canUndo) act(() => this.undo());
    else if ((key === 'y' || (key === 'z' && event.shiftKey)) && this.drawing.canRedo) act(() => this.redo());
  };

  private readonly onKeyboardShortcutKeyup = (event: KeyboardEvent): void => {
    if (!this.changeBand(event) && event.code === 'Space' && this.spacePressed) this.holdSpace(false);
  };

  private readonly onWindowBlur = (): void => {
    if (this.spacePressed) this.holdSpace(false);
  };

  /** A drag ends where it began; then the mode does. */
  private escape() {
    if (this.gestures?.isOn) this.gestures.cancel();
    else if (this.editable && this.mode) this.zone.run(() => this.setMode(undefined));
  }

  /** While it is held, a pointer moves the map. */
  private holdSpace(isHeld: boolean) {
    this.spacePressed = isHeld;
    this.showCursor(isHeld ? undefined : 'crosshair');
  }

  private changeBand(event: KeyboardEvent): boolean {
    const { band, gestures } = this;
    const isModifier = ['Shift', 'Alt', 'Meta'].includes(event.key);
    if (!this.selectingVertices || !gestures?.isOn || !band?.hadChosen || !isModifier) return false;
    event.preventDefault();
    band.mode = bandOf(event);
    this.showBand();
    return true;
  }
}

const nameOf = (zona: Zona): string =>
  zona.descripcion?.trim() || (isStored(zona) ? `#${zona.idreg}` : 'nova zona');

/** A cross with a plus or a minus beside it. */
function badgeCursor(mode: 'add' | 'subtract'): string {
  const [color, sign] = mode === 'add' ? ['2e7d32', 'M19 24h10M24 19v10'] : ['c62828', 'M19 24h10'];
  const svg = `<svg xmlns='http://www.w3.org/2000/svg' width='32' height='32' fill='none' stroke='%23${color}' stroke-width='2'><path d='M10 1v18M1 10h18'/><path d='${sign}'/></svg>`;
  return `url("data:image/svg+xml,${svg}") 10 10, crosshair`;
}
