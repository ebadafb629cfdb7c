/*
 * Feeds the shared MenuFrame with itself as the menu, offering one billing action on the list,
 * whose visibility is worked out again each time setVisible is called.
 */
import { Component, inject } from '@angular/core';
import { AbstractMenuComponent, type MenuActionItem } from '@core/pages/menu/abstract-menu.component';
import { MenuFrame } from '@core/pages/menu/menu-frame.component';
import { isStaff } from '../reglas/context';
import type { Servicio } from '../servicio.model';
import { ServiciosService } from '../servicios.service';

/** The side menu of the trips list. */
@Component({
  selector: 'app-menu-servicios-list',
  imports: [MenuFrame],
  template: `<menu-frame [menu]="this" help="servicios" [estadoColor]="estado" />`,
})
export class MenuServiciosListComponent extends AbstractMenuComponent<Servicio> {
  override readonly service = inject(ServiciosService);
  override readonly settingsKey = 'serviciosListSettings';
  /**
   * An arrow property keeps `this` bound when the template hands over the function itself.
   */
  readonly estado = (estado: unknown) => this.service.estadoColorServicio(Number(estado));

  override actions: MenuActionItem[] = [
    {
      label: 'facturas.facturarServicios',
      icon: 'assets/icon/invoice.svg',
      do: () => this.executeAction('facturarPrestaciones'),
      setVisible: () => this.canFacturar,
    },
  ];

  /**
   * Private clients (esParticular) take the same branch as non-clients, so they need canFacturar
   * and isStaff() too; other clients need just the permission. A call center, or a service without
   * facturas, hides the action before any of that.
   */
  private get canFacturar(): boolean {
    const { user, service, callCenter } = this;
    if (callCenter || !service.facturas) return false;
    const isClient = user.isCliente && !user.esParticular;
    return isClient ? user.hasPermission('facturas.facturarPrestaciones') : user.canFacturar && isStaff(user);
  }
}
