/*
 * Ties the shared menu frame to the collaborations list, by giving it the service and the key of
 * the list's settings.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { ColaboracionRow } from '../colaboracion.model';
import { ColaboracionesService } from '../colaboraciones.service';

@Component({
  selector: 'app-menu-colaboraciones-list',
  imports: [MenuFrame],
  template: `<menu-frame help="colaboraciones" [menu]="this" />`,
})
export class MenuColaboracionesListComponent extends AbstractMenuComponent<ColaboracionRow> {
  override readonly service = inject(ColaboracionesService);
  /**
   * Also the prefix of translation keys in this list's columns, as in
   * `colaboracionesListSettings.tipo`.
   */
  override readonly settingsKey = 'colaboracionesListSettings';
}
