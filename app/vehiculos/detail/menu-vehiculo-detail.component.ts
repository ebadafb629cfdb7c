import { Component, inject } from '@angular/core';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import type { Vehiculo } from '../vehiculo.model';
import { VehiculosService } from '../vehiculos.service';

@Component({
  selector: 'app-menu-vehiculo-detail',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="ficha-vehiculo" />`,
})
export class MenuVehiculoDetailComponent extends AbstractMenuComponent<Vehiculo> {
  override readonly service = inject(VehiculosService);

  override actions: MenuActionItem[] = [
    {
      label: 'menu.vehiculosDispositivos',
      icon: 'bluetooth',
      setVisible: () => !!this.row && !this.isNew && !this.isLocked,
      do: () => this.executeAction('goToVehiculosDispositivos'),
    },
  ];
}
