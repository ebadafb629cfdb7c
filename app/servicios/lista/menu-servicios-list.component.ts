/*
 * Puts the side menu beside the trips list, with ServiciosService and the settings key handed to
 * the inherited menu, which the frame draws.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

/** The side menu of the trips list. */
@Component({
  selector: 'app-menu-servicios-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="servicios" />`,
})
export class MenuServiciosListComponent extends AbstractMenuComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  /**
   * The same key as the list page's settingsStorageKey, so both work with the same settings;
   * change them together.
   */
  override readonly settingsKey = 'serviciosListSettings';
}
