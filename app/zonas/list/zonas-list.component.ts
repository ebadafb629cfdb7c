import {
  ApplicationRef,
  booleanAttribute,
  Component,
  EventEmitter,
  inject,
  Input,
  Output,
  ViewEncapsulation,
} from '@angular/core';
import type { ZoneVisibility } from '@app/mapas/map-toolbar.service';
import { MapToolbarService } from '@app/mapas/map-toolbar.service';
import { keepKeysUntil, takeKeys } from '@core/base/type-ahead';
import {
  ZONA_AEROPUERTO,
  ZONA_BUS,
  ZONA_CUSTOM,
  ZONA_PARADA,
  ZONA_PUERTO,
  ZONA_TREN,
} from '@core/constants/places';
import { AbstractListComponent, type SelectRowOptions } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import type { RowTone } from '@core/pages/list/list-view';
import type { RowGroup } from '@core/pages/list/row-groups';
import { IonButton, IonSpinner } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';
import { hasName, isStored, type Zona, zoneCategory, zonaTipoIcon, zonaTipoLabel } from '../zona.model';
import { ZonasService } from '../zonas.service';
import { reordered } from './order';

/** In the order in which they are offered. */
const SHARED = [ZONA_AEROPUERTO, ZONA_PUERTO, ZONA_TREN, ZONA_BUS, ZONA_PARADA];

/** A row that lies nearer to the list's edge than this share of its height is brought to the middle. */
const EDGE = 0.2;
const SCROLL_MS = 500;

/**
 * The zones by their kind: beside the map on which they are drawn (`callCenter`), where it tells what is wanted and leaves
 * the work to the drawing, or to choose one of them.
 */
@Component({
  selector: 'app-zonas-list',
  imports: [...ListParts, IonButton, IonSpinner, TranslatePipe],
  encapsulation: ViewEncapsulation.None,
  templateUrl: './zonas-list.component.html',
  styleUrl: './zonas-list.component.css',
})
export class ZonasListComponent extends AbstractListComponent<Zona> {
  override readonly service = inject(ZonasService);
  private readonly toolbar = inject(MapToolbarService);

  /** Those that are being drawn; without them the list asks for its own. */
  @Input() zones?: Zona[];
  @Input() set activeZoneId(id: number | undefined) {
    const isOther = id !== this.active;
    // A zone that gets its number has another row: whoever writes its name goes on there.
    if (isOther && this.nameField === document.activeElement) this.keepWriting();
    this.active = id;
    if (isOther && id !== undefined && id !== this.chosenHere) this.revealSoon();
    this.chosenHere = undefined;
  }
  @Input() activeZoneIds: ReadonlySet<number> = new Set();
  /** Seen on the map, though it hides their kind. */
  @Input() revealedBusinessZoneIds: ReadonlySet<number> = new Set();
  @Input({ transform: booleanAttribute }) createDisabled = false;
  @Input({ transform: booleanAttribute }) showSaveButton = false;
  @Input({ transform: booleanAttribute }) saveDisabled = true;
  @Input({ transform: booleanAttribute }) saving = false;
  @Input({ transform: booleanAttribute }) showDeleteButton = false;
  @Input({ transform: booleanAttribute }) deleteDisabled = true;
  @Input({ transform: booleanAttribute }) deleting = false;

  @Output() readonly zoneSelected = new EventEmitter<number>();
  @Output() readonly zoneAdditiveSelected = new EventEmitter<number>();
  @Output() readonly zoneCreateRequested = new EventEmitter<number>();
  @Output() readonly zoneDescriptionEditStarted = new EventEmitter<void>();
  @Output() readonly zoneDescriptionChanged = new EventEmitter<string>();
  @Output() readonly zoneDescriptionEditFinished = new EventEmitter<void>();
  @Output() readonly zoneDescriptionEditCancelled = new EventEmitter<void>();
  @Output() readonly saveRequested = new EventEmitter<void>();
  @Output() readonly deleteRequested = new EventEmitter<void>();
  /** They lie above each other in another order. */
  @Output() readonly zonesReordered = new EventEmitter<readonly Pick<Zona, 'idreg' | 'zIndex'>[]>();

  viewZonas: ZoneVisibility = { infrastructures: false, stands: false, business: false };
  reorderEnabled = false;
  reorderSaving = false;
  readonly iconOf = zonaTipoIcon;

  private active?: number;
  /** Who has just clicked a row sees it already. */
  private chosenHere?: number;
  /** The key that adds to what is chosen was held. */
  private isAdditive = false;

  override get rows(): Zona[] {
    return this.zones ?? super.rows;
  }

  override ngOnInit(): void {
    // Nobody has to look for what is on its way.
    this.requestOnInit ||= this.callCenter;
    super.ngOnInit();
    // Whoever draws for a fleet begins at its own zones.
    if (this.callCenter && this.idFlota) this.collapsed = SHARED.map((key) => ({ key, value: true }));
    this.follow(this.toolbar.preferencesChanged, ({ zoneVisibility }) => {
      this.viewZonas = { ...zoneVisibility };
      this.rowsChanged();
    });
    this.zone.runOutsideAngular(() => {
      const note = ({ shiftKey }: MouseEvent | KeyboardEvent) => (this.isAdditive = shiftKey);
      const host = this.elementRef.nativeElement;
      host.addEventListener('click', note, { capture: true });
      host.addEventListener('keydown', note, { capture: true });
      host.addEventListener('keydown', (event) => this.startOrder(event), { capture: true });
    });
  }

  /** Whoever draws beside it keeps the keyboard: the screen around says where one begins. */
  override ionViewDidEnter(): void {
    if (this.callCenter) this.initialized = true;
    else super.ionViewDidEnter();
  }

  override async initialRequest(): Promise<void> {
    if (!this.callCenter) await super.initialRequest();
  }

  /** What others change, the drawing takes in. */
  protected override followRowActions(): void {
    if (!this.callCenter) super.followRowActions();
  }

  /** A fleet's zones are drawn for it; those of everybody are for who looks after the platform. */
  get canCreateZone(): boolean {
    return !!this.idFlota || this.service.user.isDeveloper;
  }
  /** Nobody can save a zone before it has a name. */
  get lacksName(): boolean {
    return this.saveDisabled && this.rows.some((zona) => this.isNameless(zona));
  }

  // Groups

  titleOf(tipo: unknown): string {
    return tipo === ZONA_CUSTOM ? 'zonas.misZonas' : (zonaTipoLabel(Number(tipo)) ?? '');
  }

  /** Those that the map shows, always the fleet's own, and wherever somebody works. */
  override groups(groups: RowGroup<Zona>[]): RowGroup<Zona>[] {
    return groups.filter(({ key, rows }) => {
      const category = zoneCategory(Number(key));
      if (!category) return false;
      return (
        category === 'business' ||
        this.viewZonas[category] ||
        rows.some(({ idreg }) => this.activeZoneIds.has(idreg))
      );
    });
  }

  // Rows

  isNameless(zona: Zona): boolean {
    return !hasName(zona);
  }
  /** The name of the active zone is written in its row. */
  override hasFields({ idreg }: Zona): boolean {
    return this.callCenter && idreg === this.active;
  }
  typed({ target }: Event): string {
    return (target as HTMLInputElement).value;
  }
  cancelEdit(event: Event, zona: Zona): void {
    event.stopPropagation();
    this.zoneDescriptionEditCancelled.emit();
    this.stage?.focus(zona);
  }

  override rowTone(zona: Zona): RowTone | undefined {
    if (!hasName(zona)) return 'wrong';
    return this.activeZoneIds.has(zona.idreg) ? 'current' : undefined;
  }
  /** The map hides its kind, and shows it all the same. */
  isException({ idreg, tipo }: Zona): boolean {
    const category = zoneCategory(tipo);
    return !!category && !this.viewZonas[category] && this.revealedBusinessZoneIds.has(idreg);
  }
  override itemId(zona?: Zona | null): string {
    return `zone-row-${zona?.idreg}`;
  }

  override selectRow(zona?: Zona | 'new' | null, options?: SelectRowOptions): void {
    if (!this.callCenter) return super.selectRow(zona, options);
    if (!zona || zona === 'new') return void this.selectTipoZona();
    this.chosenHere = zona.idreg;
    this[this.isAdditive ? 'zoneAdditiveSelected' : 'zoneSelected'].emit(zona.idreg);
  }

  /** What kind the new zone is, where there is a choice. */
  async selectTipoZona(): Promise<void> {
    const tipos = this.service.user.isDeveloper && !this.idFlota ? SHARED : [ZONA_CUSTOM];
    const buttons = tipos.map((tipo) => ({ text: zonaTipoLabel(tipo)!, handler: () => tipo }));
    const tipo =
      buttons.length > 1
        ? await this.showActionSheet<number | undefined>(buttons, {
            header: 'zonas.tipos',
            cancelHandler: () => undefined,
          })
        : tipos[0];
    if (!tipo) return;
    // No search knows the new one.
    if (this.searchbar) this.searchbar.value = '';
    this.search.match = '';
    const before = this.active;
    this.zoneCreateRequested.emit(tipo);
    // Whoever types ahead types the name: its field is there before the next key, unless the map has yet to come.
    const isThere = () => {
      this.injector.get(ApplicationRef).tick();
      return this.active !== before && this.focusName();
    };
    if (!isThere() && (await keepKeysUntil(isThere))) await takeKeys(this.elementRef.nativeElement);
  }

  private get nameField(): HTMLInputElement | null {
    return this.elementRef.nativeElement.querySelector<HTMLInputElement>('input.name');
  }

  private focusName(): boolean {
    const zona = this.rows.find(({ idreg }) => idreg === this.active);
    const group = this.shown.groups.find(({ rows }) => rows.includes(zona!));
    if (!zona || !group) return false;
    if (this.isCollapsed(group)) {
      this.toggleCollapsed(group);
      this.injector.get(ApplicationRef).tick();
    }
    if (this.stage?.focus(zona)) this.nameField?.focus();
    return !!this.nameField && this.nameField === document.activeElement;
  }

  /** The field has been left, not only moved with its row because other zones have come. */
  finishEdit(): void {
    this.later(0, () => {
      if (this.nameField !== document.activeElement) this.zoneDescriptionEditFinished.emit();
    });
  }

  private keepWriting() {
    const { selectionStart, selectionEnd } = this.nameField!;
    this.later(0, () => {
      if (this.active === undefined) return;
      this.focusName();
      this.nameField?.setSelectionRange(selectionStart, selectionEnd);
    });
  }

  // The order by hand

  isOrderable({ key }: RowGroup<Zona>): boolean {
    return this.callCenter && key === ZONA_CUSTOM && !!this.idFlota;
  }
  override canReorder(group: RowGroup<Zona>): boolean {
    return this.reorderEnabled && !this.reorderSaving && this.isOrderable(group);
  }

  toggleReorder(): void {
    if (this.reorderSaving) return;
    this.reorderEnabled = !this.reorderEnabled;
    if (this.reorderEnabled) this.search.match = '';
    this.list.orderBy = {
      ...this.list.orderBy,
      pipe: this.reorderEnabled ? '-zIndex,descripcion' : this.originalOrderBy,
    };
    this.rowsChanged();
    this.revealSoon();
  }

  /** Whoever puts a row elsewhere by its keys means the order by hand. */
  private startOrder(event: KeyboardEvent) {
    const isMove = event.altKey && ['ArrowUp', 'ArrowDown'].includes(event.key);
    if (isMove && !this.reorderEnabled && this.callCenter && this.idFlota)
      this.zone.run(() => this.toggleReorder());
  }

  override reorder({ rows }: RowGroup<Zona>, from: number, to: number): void {
    void this.storeOrder(rows, reordered(rows, from, to));
  }

  private async storeOrder(rows: readonly Zona[], order: readonly Pick<Zona, 'idreg' | 'zIndex'>[]) {
    const before = rows.map(({ idreg, zIndex }) => ({ idreg, zIndex }));
    this.reorderSaving = true;
    this.zonesReordered.emit(order);
    try {
      const keys = order.filter(isStored).map(({ idreg }) => idreg);
      const stored = await firstValueFrom(this.service.reorderZones(keys, this.idFlota!));
      this.zonesReordered.emit(stored.map(({ idreg, zIndex }) => ({ idreg, zIndex })));
    } catch (error) {
      this.zonesReordered.emit(before);
      void this.tellFailure(error);
    } finally {
      this.reorderSaving = false;
      this.rowsChanged();
      this.revealSoon();
    }
  }

  // The active zone is in sight

  private revealSoon() {
    this.later(0, () => this.revealActiveZone());
  }

  private revealActiveZone() {
    const { active, stage } = this;
    const group = this.shown.groups.find(({ rows }) => rows.some(({ idreg }) => idreg === active));
    const zona = group?.rows.find(({ idreg }) => idreg === active);
    if (!group || !zona || !stage) return;
    if (this.isCollapsed(group)) {
      this.toggleCollapsed(group);
      return this.revealSoon();
    }
    const host = this.elementRef.nativeElement;
    const row = host.querySelector(`#${this.itemId(zona)}`)?.getBoundingClientRect();
    const screen = host.querySelector('ion-content')!.getBoundingClientRect();
    const margin = screen.height * EDGE;
    if (row && row.top > screen.top + margin && row.bottom < screen.bottom - margin) return;
    stage.scrollTo({ row: zona }, 0.45, SCROLL_MS);
  }
}
