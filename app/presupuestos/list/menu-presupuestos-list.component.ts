/*
 * Renders the shared menu frame with itself as the menu, handing it the quotes service, the key of
 * the list's settings and a function that colours states.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Presupuesto } from '../presupuesto.model';
import { PresupuestosService } from '../presupuestos.service';

@Component({
  selector: 'app-menu-presupuestos-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="presupuestos" [estadoColor]="estado" />`,
})
export class MenuPresupuestosListComponent extends AbstractMenuComponent<Presupuesto> {
  override readonly service = inject(PresupuestosService);
  /**
   * An arrow field, so `this` holds when the template passes it on.
   */
  readonly estado = (estado: unknown) => this.service.estadoColorPresupuesto(Number(estado));
  override readonly settingsKey = 'presupuestosListSettings';
}
