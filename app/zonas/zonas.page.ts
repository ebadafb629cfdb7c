/*
 * Shows a fleet's zones in two panels and carries messages between them: the map editor holds the
 * drawing, the list gets the editor's state as inputs, and the list's events become calls on the
 * editor. One layout object serves both the grid and the menu. Which fleet is shown is worked out
 * at the start, on each return to the page and when the fleets change, unless something is
 * unsaved. Questions about leaving are answered from the editor.
 */
import { Component, EventEmitter, inject, Input, Output, ViewChild } from '@angular/core';
import { type MapBounds, parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { UserService } from '@core/auth/user.service';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { Panel, PanelGrid } from '@core/pages/panels/panel-grid.component';
import { PanelsHost } from '@core/pages/panels/panels-host';
import { type PanelsLayout, withShown } from '@core/pages/panels/panels-layout';
import { UnsavedChangesGuard } from '@core/pages/unsaved-changes.guard';
import { TranslatePipe } from '@ngx-translate/core';
import { merge } from 'rxjs';
import { ZonasMapComponent } from './editor/zonas-map.component';
import { ZonasListComponent } from './list/zonas-list.component';
import { ZonasMenuComponent } from './zonas-menu.component';

export interface ZonasPanelsLayout extends PanelsLayout {
  /**
   * Travels with the layout, so it is emitted together with the arrangement of the panels; the map
   * and the list both get it as an input.
   */
  mostrarTitulos: boolean;
}

/** A fleet's zones: the map on which they are drawn, and beside it their names. */
@Component({
  selector: 'app-zonas-page',
  imports: [
    PageHeader,
    Panel,
    PanelGrid,
    SideMenu,
    TranslatePipe,
    ZonasListComponent,
    ZonasMapComponent,
    ZonasMenuComponent,
  ],
  host: { style: '--side-menu: var(--panel-menu)' },
  template: `
    <page-header
      backTo="/config"
      [loading]="loading"
      [name]="fleetName"
      [page]="this"
      [title]="'common.zonas' | translate"
    />
    <div class="page-child">
      <panel-grid [layout]="layout" [line]="line" (kept)="emitLayoutChange()">
        <app-zonas-map
          #editor
          embeded
          panel="mapa"
          role="region"
          [attr.aria-label]="'maps.mapa' | translate"
          [bounds]="bounds"
          [idFlota]="idFlota"
          [mostrarTitulos]="layout.mostrarTitulos"
          [showSaveButton]="!isListVisible"
          (activeZoneChange)="activeZoneId = $event"
          (activeZoneIdsChange)="activeZoneIds = toSet($event)"
          (revealedBusinessZonesChange)="revealedBusinessZoneIds = toSet($event)"
          (zonesChange)="list.rowsChanged()"
        />
        <app-zonas-list
          #list
          callCenter
          panel="zonas"
          [activeZoneId]="activeZoneId"
          [activeZoneIds]="activeZoneIds"
          [createDisabled]="!editor.canCreate"
          [deleteDisabled]="!editor.canDeleteActiveZone"
          [deleting]="editor.deleting"
          [idFlota]="idFlota"
          [mostrarTitulos]="layout.mostrarTitulos"
          [revealedBusinessZoneIds]="revealedBusinessZoneIds"
          [saveDisabled]="!editor.canSaveChanges"
          [saving]="editor.saving"
          [showDeleteButton]="isListVisible"
          [showSaveButton]="isListVisible"
          [zones]="editor.drawing.rows"
          (deleteRequested)="editor.deleteActiveZone()"
          (saveRequested)="editor.saveChanges()"
          (zoneAdditiveSelected)="editor.setActiveZone($event, false, true)"
          (zoneCreateRequested)="createZone($event)"
          (zoneDescriptionChanged)="editor.setDescriptionValue($event)"
          (zoneDescriptionEditCancelled)="editor.cancelDescriptionEdit()"
          (zoneDescriptionEditFinished)="editor.finishDescriptionEdit()"
          (zoneDescriptionEditStarted)="editor.onDescriptionFocus()"
          (zoneSelected)="editor.setActiveZone($event, true)"
          (zonesReordered)="editor.setOrder($event)"
        />
      </panel-grid>
    </div>
    <side-menu [page]="this">
      <app-zonas-menu
        [isLine]="!!line"
        [panelsLayout]="layout"
        (panelsLayoutChange)="onMenuPanelsLayoutChange($event)"
      />
    </side-menu>
  `,
})
export class ZonasPage extends PanelsHost<ZonasPanelsLayout> {
  /**
   * Static, so it is there before `ngOnInit`, where `takeFleet` already asks the editor for
   * unsaved changes. It must therefore stay outside conditional blocks of the template.
   */
  @ViewChild(ZonasMapComponent, { static: true }) private editor!: ZonasMapComponent;
  @ViewChild(ZonasListComponent, { static: true }) private list!: ZonasListComponent;
  readonly flotas = inject(FlotasService);
  private readonly user = inject(UserService);

  override callCenter = false;
  /** The menu is asked for, and never stands beside the map. */
  override readonly menuBesideFrom = 99_999;
  /**
   * Holds until the input brings another one. The shares in each direction add up to 1: 0.75 +
   * 0.25, and 1 alone.
   */
  layout: ZonasPanelsLayout = {
    panels: [
      { kind: 'mapa', visible: true, order: 1 },
      { kind: 'zonas', visible: true, order: 2 },
    ],
    distribution: { two: 'horizontal' },
    fractions: { column: [0.75, 0.25], row: [1] },
    mostrarTitulos: false,
  };
  /**
   * Null stands for the platform; 0 doesn't occur, as `takeFleet` turns it into null.
   */
  idFlota: number | null = null;
  bounds: MapBounds | null = null;
  fleetName?: string;
  /**
   * Set only by the editor's event. A choice made in the list goes to `setActiveZone` first and
   * comes back this way, so both panels agree on it.
   */
  activeZoneId?: number;
  activeZoneIds: ReadonlySet<number> = new Set();
  revealedBusinessZoneIds: ReadonlySet<number> = new Set();

  @Input() loading = false;
  @Input() set situacionFlotaLayout(record: ZonasPanelsLayout) {
    this.setLayout(record, false, false);
  }
  @Output() readonly situacionFlotaLayoutChange = new EventEmitter<ZonasPanelsLayout>();

  override get menuId(): string {
    return 'zonas-menu';
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.takeFleet();
    const { flotaChangedSubject, flotasLoadedSubject } = this.flotas;
    // Fleets may arrive after the page has opened; name and bounds are looked up again then.
    this.follow(merge(flotaChangedSubject, flotasLoadedSubject), () => this.takeFleet());
    this.subscriptions.push(this.injector.get(UnsavedChangesGuard).watch(this));
  }

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    // Ionic can keep a page alive beneath others, and `ngOnInit` doesn't run again on the return
    // to it.
    this.takeFleet();
  }

  /** The one that is chosen everywhere, else the one that was asked for, else the user's own. */
  private takeFleet() {
    // Nobody loses what they have drawn because another fleet is chosen elsewhere.
    if (this.hasUnsavedChanges()) return;
    const { flotaPredeterminada: flota } = this.flotas;
    const { user } = this;
    // "null" is the platform itself, which draws for everybody.
    const { idFlota: asked = user.idFlota } = this.route.snapshot.queryParams;
    // The address gives text: "7" becomes 7, while "null" becomes NaN and then null. The default
    // of `asked` steps in only where the address has no `idFlota` at all, so an explicit "null"
    // isn't replaced by the user's own fleet.
    this.idFlota = Number(flota?.idreg ?? asked) || null;
    // The first match wins. An absent entry yields undefined, which is not null, so it isn't taken
    // for a match when the platform is shown.
    const known = [flota, user.flota, ...this.flotas.allFlotas].find((one) => one?.idreg === this.idFlota);
    const bounds = parseMapBounds(known?.mapBounds as MapBounds | undefined);
    // Read again, they are no other ones: the map stays where somebody has moved it.
    if (JSON.stringify(bounds) !== JSON.stringify(this.bounds)) this.bounds = bounds;
    // Who has but one fleet needs no telling.
    this.fleetName = this.flotas.allFlotas.length > 1 ? known?.nombre : undefined;
  }

  /** On the map, which may have been put away. */
  protected createZone(tipo: number): void {
    const layout = withShown(this.layout, 'mapa');
    // The same object back means that there was nothing to show, and the layout is left alone.
    if (layout !== this.layout) this.setLayout(layout, false, true);
    this.editor.createZone(tipo);
  }

  /**
   * Decides where the save button stands: in the list while that is visible, otherwise on the map,
   * so it is in one place at a time.
   */
  get isListVisible(): boolean {
    return this.layout.panels.some(({ kind, visible }) => kind === 'zonas' && visible);
  }
  /**
   * Called from event handlers, not from bindings: there, a new set at each check would count as a
   * changed input every time.
   */
  toSet(keys: readonly number[]): ReadonlySet<number> {
    return new Set(keys);
  }

  override focusToDo(): boolean {
    return this.list.focusToDo();
  }

  emitLayoutChange(): void {
    // A deep copy, so whoever keeps it isn't touched by later changes to the layout in use.
    this.situacionFlotaLayoutChange.emit(structuredClone(this.layout));
  }

  // Leaving

  hasUnsavedChanges(): boolean {
    // While this holds, `takeFleet` leaves fleet, name and bounds as they are.
    return this.editor.hasChanges;
  }
  canSaveChanges(): boolean {
    // Not the editor's `canSaveChanges`, which rules the list's save button; leaving has a
    // condition of its own.
    return this.editor.canSaveAndLeave;
  }
  get saveInProgress(): Promise<boolean> | undefined {
    return this.editor.saveInProgress;
  }
  /**
   * The same call as for the list's save button, so both ways of saving go through the editor.
   */
  saveChanges(): Promise<boolean> {
    return this.editor.saveChanges();
  }
}
