/*
 * Shows the drivers of the default fleet and their map as two panels of a grid, and keeps the
 * layout of both. A layout comes in through the input, is changed by the grid or the side menu,
 * and goes out again as a copy. What the panels receive is built in refresh, which both template
 * calls share, so that they get the same objects until the fleet or the title setting changes.
 */
import { Component, EventEmitter, inject, Input, Output } from '@angular/core';
import { parseMapBounds } from '@app/flotas/flota.model';
import { FlotasService } from '@app/flotas/flotas.service';
import { FlotasSelectorComponent } from '@app/flotas/shared/flotas-selector.component';
import { ConnectionStrip } from '@core/pages/connection-strip.component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { PagePanel } from '@core/pages/panels/page-panel.component';
import { Panel, PanelGrid } from '@core/pages/panels/panel-grid.component';
import { TranslatePipe } from '@ngx-translate/core';
import { CallCenterSituacionFlotaMenuComponent } from '../menus/call-center-situacion-flota-menu.component';
import { PanelsHost } from '@core/pages/panels/panels-host';
import type { PanelLine } from '@core/pages/panels/panels-layout';
import { createPreferences, type SituacionFlotaPanelsLayout } from '../reglas/layout';

/** Pixels that list and map need beside each other. */
const DIVIDED = 800;

/** Who drives for the default fleet, and where. */
@Component({
  selector: 'app-call-center-situacion-flota',
  imports: [
    CallCenterSituacionFlotaMenuComponent,
    ConnectionStrip,
    FlotasSelectorComponent,
    PageHeader,
    PagePanel,
    Panel,
    PanelGrid,
    SideMenu,
    TranslatePipe,
  ],
  styles: `
    /* Low panels need each line for drivers. */
    @container panel (width >= 60rem) and (height < 40rem) {
      .beside-title {
        /* One thing, though it reaches over the boundary of list and map. */
        background: var(--page);
        border-radius: var(--radius);
        margin: calc(2px - var(--panel-bar)) 48px 2px 11rem;
        max-width: calc(100% - 48px - 11rem);
        min-height: calc(var(--panel-bar) - 4px);
        padding-inline: 0;
        position: relative;
        width: fit-content;
        z-index: 11;
      }
    }
  `,
  template: `
    <page-header [page]="this" [title]="'generic.situacionFlota' | translate">
      @if (flotas.allFlotas.length > 1) {
        <app-flotas-selector [class.beside-title]="!contrastarTitulos" />
      }
      @if (!showsDrivers) {
        <connection-strip />
      }
    </page-header>
    <div class="page-child">
      <panel-grid [layout]="layout" [line]="line" (kept)="emitLayoutChange()">
        <app-panel part panel="conductores" route="situacion-flota-conductores" [inputs]="forList()" />
        <app-panel part panel="mapa" route="situacion-flota-mapa" [inputs]="forMap()" />
      </panel-grid>
    </div>
    <side-menu [page]="this">
      <app-call-center-situacion-flota-menu
        [isLine]="!!line"
        [panelsLayout]="layout"
        [mostrarTitulos]="layout.mostrarTitulos"
        (mostrarTitulosChange)="turn('mostrarTitulos', $event)"
        (panelsLayoutChange)="onMenuPanelsLayoutChange($event)"
      />
    </side-menu>
  `,
})
export class CallCenterSituacionFlotaComponent extends PanelsHost<SituacionFlotaPanelsLayout> {
  readonly flotas = inject(FlotasService);
  /**
   * Stands until the input brings a layout, so the template has one from the start.
   */
  layout = createPreferences().situacionFlotaLayout;
  /**
   * The values from which the current records were built; undefined until the first call of
   * refresh.
   */
  private known?: readonly unknown[];
  /**
   * The records last handed to the panels. They are replaced as a whole and not changed in place,
   * since a new object is what tells the panels of news.
   */
  private given = { list: {}, map: {} };

  /**
   * A setter, so that each layout bound from outside goes through setLayout instead of just
   * replacing the field.
   */
  @Input() set situacionFlotaLayout(record: SituacionFlotaPanelsLayout) {
    this.setLayout(record, false, false);
  }
  @Output() readonly situacionFlotaLayoutChange = new EventEmitter<SituacionFlotaPanelsLayout>();

  emitLayoutChange(): void {
    // A deep copy, so that whoever keeps the record doesn't see it change with later moves of the
    // panels.
    this.situacionFlotaLayoutChange.emit(structuredClone(this.layout));
  }

  /** Half of a narrow, high panel is no map. */
  protected override lineIn(width: number, height: number): PanelLine | undefined {
    // Both conditions must hold: 700 by 900 gives a column, while 700 by 500 and 900 by 1200
    // don't.
    return width < DIVIDED && height > width ? 'column' : undefined;
  }

  override get menuId(): string {
    return 'call-center-situacion-flota-menu';
  }

  /** Their list says by itself when it stands still. */
  get showsDrivers(): boolean {
    // A layout without this panel counts as not showing it. The header then shows the connection
    // strip instead.
    return !!this.layout.panels.find(({ kind }) => kind === 'conductores')?.visible;
  }

  /**
   * Called from the template at each check, so it must return the same object while nothing has
   * changed.
   */
  forList(): Record<string, unknown> {
    return this.refresh().list;
  }
  forMap(): Record<string, unknown> {
    return this.refresh().map;
  }

  /** New records only when something in them is new. */
  private refresh() {
    const { flotaPredeterminada: flota } = this.flotas;
    const { mostrarTitulos } = this.layout;
    // Whatever the records depend on has to be listed here; a value that is used below but missing
    // here would leave the panels with old inputs.
    const news = [flota, mostrarTitulos];
    // Compared by identity: another fleet object gives new records even with the same id, while a
    // change within the same object goes unnoticed. The first call has nothing to compare with and
    // always builds.
    if (!this.known || news.some((value, index) => value !== this.known![index])) {
      this.known = news;
      const list = { idFlota: flota?.idreg, mostrarTitulos };
      // The map gets what the list gets, and the bounds besides. They are parsed only here, so a
      // map isn't given new bounds at each check.
      this.given = { list, map: { ...list, bounds: parseMapBounds(flota?.mapBounds) } };
    }
    return this.given;
  }
}
