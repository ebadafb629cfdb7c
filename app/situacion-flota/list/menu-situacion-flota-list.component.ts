/*
 * The side menu of the fleet list. It hands itself to the menu frame, which draws it, and adds to
 * the base class just the fleet's service and the key of this list's settings.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { SituacionFlotaRow } from '../situacion-flota.model';
import { SituacionFlotaService } from '../situacion-flota.service';

@Component({
  selector: 'app-menu-situacion-flota-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="situacion-flota-list" />`,
})
export class MenuSituacionFlotaListComponent extends AbstractMenuComponent<SituacionFlotaRow> {
  override readonly service = inject(SituacionFlotaService);
  override readonly settingsKey = 'situacionFlotaListSettings';
}
