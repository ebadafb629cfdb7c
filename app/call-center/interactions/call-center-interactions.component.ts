/*
 * Sets the operators beside or above the calls and chats in one grid, and passes a single layout
 * record down to both panels and to the side menu. The record arrives from the parent as an input;
 * switches in the menu go through handlers inherited from PanelsHost, and the grid's kept event
 * sends the record back up as a copy. In a window that is low yet wide enough, a computed line
 * takes precedence over stacking, and the menu is told so.
 */
import { Component, EventEmitter, Input, Output } from '@angular/core';
import { PageHeader } from '@core/pages/header/page-header.component';
import { SideMenu } from '@core/pages/menu/side-menu.component';
import { Panel, PanelGrid } from '@core/pages/panels/panel-grid.component';
import { CallCenterInteractionsMenuComponent } from '../menus/call-center-interactions-menu.component';
import { PanelsHost } from '@core/pages/panels/panels-host';
import type { PanelLine } from '@core/pages/panels/panels-layout';
import { createPreferences, type InteractionsPanelsLayout } from '../reglas/layout';
import { CallCenterOperadoresComponent } from './call-center-operadores.component';
import { CallCenterSessionsComponent } from './call-center-sessions.component';

/** Pixels below which there is no room for calls below the operators, and those that two columns need. */
const [LOW, DIVIDED] = [640, 480];

/** The operators, and the calls and chats that reach them. */
@Component({
  selector: 'app-call-center-interactions',
  imports: [
    CallCenterInteractionsMenuComponent,
    CallCenterOperadoresComponent,
    CallCenterSessionsComponent,
    PageHeader,
    Panel,
    PanelGrid,
    SideMenu,
  ],
  styles: `
    /* On a telephone a conversation has all the room, also above the keyboard. */
    @media (max-width: 576px) {
      panel-grid:has(app-interaction-messages) {
        app-call-center-operadores,
        ::ng-deep .resizer {
          display: none;
        }
        app-call-center-sessions {
          grid-area: 1 / 1 / -1 / -1 !important;
        }
      }
    }
  `,
  template: `
    <page-header title="Call Center" [page]="this" />
    <div class="page-child">
      <panel-grid snug [layout]="layout" [line]="line" (kept)="emitLayoutChange()">
        <app-call-center-operadores
          panel="operadores"
          [contrastarTitulos]="contrastarTitulos"
          [mostrarMetricas]="layout.mostrarMetricas"
          [mostrarOperadoresAusentes]="layout.mostrarOperadoresAusentes"
          [mostrarTitulos]="layout.mostrarTitulos"
        />
        <app-call-center-sessions
          panel="llamadas"
          [contrastarTitulos]="contrastarTitulos"
          [mostrarMetricas]="layout.mostrarMetricas"
          [mostrarTitulos]="layout.mostrarTitulos"
        />
      </panel-grid>
    </div>
    <side-menu [page]="this">
      <app-call-center-interactions-menu
        [isLine]="!!line"
        [mostrarMetricas]="layout.mostrarMetricas"
        [mostrarOperadoresAusentes]="layout.mostrarOperadoresAusentes"
        [panelsLayout]="layout"
        [mostrarTitulos]="layout.mostrarTitulos"
        (mostrarMetricasChange)="turn('mostrarMetricas', $event)"
        (mostrarOperadoresAusentesChange)="turn('mostrarOperadoresAusentes', $event)"
        (mostrarTitulosChange)="turn('mostrarTitulos', $event)"
        (panelsLayoutChange)="onMenuPanelsLayoutChange($event)"
      />
    </side-menu>
  `,
})
export class CallCenterInteractionsComponent extends PanelsHost<InteractionsPanelsLayout> {
  /**
   * Stands in until the parent binds a layout, so the template can read its switches from the
   * first render.
   */
  layout = createPreferences().interactionsLayout;
  @Input() set interactionsLayout(record: InteractionsPanelsLayout) {
    this.setLayout(record, false, false);
  }
  @Output() readonly interactionsLayoutChange = new EventEmitter<InteractionsPanelsLayout>();

  /** One below the other would show neither. */
  protected override lineIn(width: number, height: number): PanelLine | undefined {
    // Both limits must hold: 600 high and 500 wide gives 'row', while 600 by 400 gives undefined,
    // since two columns would not fit. A height of exactly 640 is no longer low, and a width of
    // exactly 480 is already enough.
    return height < LOW && width >= DIVIDED ? 'row' : undefined;
  }

  emitLayoutChange(): void {
    // The parent gets a deep copy, so later changes to the layout here don't reach what it has
    // received. The layout must stay plain data: structuredClone throws on functions.
    this.interactionsLayoutChange.emit(structuredClone(this.layout));
  }

  override get menuId(): string {
    return 'call-center-interactions-menu';
  }
}
