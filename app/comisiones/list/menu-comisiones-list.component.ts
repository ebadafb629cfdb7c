/*
 * Connects the shared menu frame with the commissions list, through the service and the key under
 * which that list's settings are kept.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { ComisionRow } from '../comision.model';
import { ComisionesService } from '../comisiones.service';

@Component({
  selector: 'app-menu-comisiones-list',
  imports: [MenuFrame],
  template: `<menu-frame help="comisiones" [menu]="this" />`,
})
export class MenuComisionesListComponent extends AbstractMenuComponent<ComisionRow> {
  override readonly service = inject(ComisionesService);
  /**
   * The list's translation keys for the companies start with it too.
   */
  override readonly settingsKey = 'comisionesListSettings';
}
