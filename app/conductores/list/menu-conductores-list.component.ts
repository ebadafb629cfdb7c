/*
 * Supplies the menu of the people's list with its service, the key of its settings and its help
 * topic; everything else it does comes from the base menu, which this class leaves unchanged.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { ConductorRow } from '../conductor.model';
import { ConductoresService } from '../conductores.service';

@Component({
  selector: 'app-menu-conductores-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="conductores" />`,
})
export class MenuConductoresListComponent extends AbstractMenuComponent<ConductorRow> {
  override readonly service = inject(ConductoresService);
  override readonly settingsKey = 'conductoresListSettings';
}
